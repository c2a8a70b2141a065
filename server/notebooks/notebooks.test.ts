import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { findNotebookElements, notebookKeysOf } from '#shared/notebook/fields'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { startServer } from '../testing'

test('a new notebook has its two lists, whose entries refer to each other both ways', async () => {
  const server = await startServer()
  const ask = server.signIn()
  const { id: workspaceAllId } = await ask('POST workspaces', { name: 'Ideas', resourceType: 'notebook' })
  const lists = await ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId })
  const [notes, tasks] = ['notesList', 'taskList'].map(type => lists.find(list => list.resourceType === type))
  if (!notes || !tasks) throw new Error('A list is missing')
  expect(notes.defaultViewModus).toBe(viewTypes.OUTLINE)

  const elements = findNotebookElements(await ask('GET lists/:listAllId/elements', { listAllId: notes.id }))
  expect(Object.entries(elements).filter(([, element]) => !element)).toEqual([])
  const keys = notebookKeysOf(elements)
  const add = async (listAllId: number, values: object) =>
    (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, { listAllId })).uuid
  const task = await add(tasks.id, {})
  const page = await add(notes.id, { [keys.text]: 'Paper', [keys.connected]: true })
  const referring = await add(notes.id, {
    [keys.text]: '[[Paper]]',
    [keys.connected]: true,
    [keys.mentions]: [page],
    [keys.tasks]: [task],
  })

  const read = (listAllId: number, uuid: string) =>
    ask('GET lists/:listAllId/entries/:entryAllId', { listAllId, entryAllId: uuid })
  expect(await read(notes.id, page)).toMatchObject({ [keys.mentionedBy]: [referring], [keys.connected]: true })
  expect(await read(notes.id, referring)).toMatchObject({ [keys.mentions]: [page], [keys.tasks]: [task] })
  expect(Object.values(await read(tasks.id, task))).toContainEqual([referring])
})

test('the start page opens the notebooks where the address names them', async () => {
  const client = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(client, { recursive: true }))
  writeFileSync(join(client, 'index.html'), '<script id="tavrik-globals" type="application/json">{}</script>')
  const { url } = await startServer({ client })
  const readPage = (host: string) =>
    new Promise<string>((resolve, reject) => {
      get(url, { headers: { host } }, answer => void text(answer).then(resolve, reject)).on('error', reject)
    })
  expect(await readPage('quillbrook.localhost:1')).toContain('"appType":"quillbrook"')
  expect(await readPage('localhost:1')).not.toContain('appType')
})
