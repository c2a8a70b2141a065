import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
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

test('one app leads to the other, where whoever came is signed in', async () => {
  vi.stubEnv('TAVRIK_ADDRESS', 'https://app.example.org')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { url, port, signInSample } = await startServer()
  const open = (host: string, path: string, cookie = '') =>
    new Promise<{ location?: string; cookie?: string }>((resolve, reject) => {
      get(url + path, { headers: { host, cookie } }, answer => {
        answer.resume()
        const { location, 'set-cookie': cookies } = answer.headers
        resolve({ location, cookie: cookies?.[0]?.split(';')[0] })
      }).on('error', reject)
    })
  const way = (appType: string, next: string) => `/api/v1/auth/apps/${appType}?next=${encodeURIComponent(next)}`
  const cookie = `access_token=${signInSample()}`

  const { location = '' } = await open(`localhost:${port}`, way('quillbrook', '/l/7?v=1'), cookie)
  const [, host = '', path = ''] = /^\/\/([^/]+)(.+)/.exec(location) ?? []
  expect(host).toBe(`quillbrook.localhost:${port}`)
  const arrived = await open(host, path)
  expect(arrived).toEqual({ location: '/l/7?v=1', cookie: expect.stringMatching(/^access_token=.{20}/) })
  expect((await open(host, path)).location).toMatch(/^\/login/)

  // Back, where the first session still is.
  const back = await open(host, way('base', '//evil.example/'), arrived.cookie)
  expect(back.location).toMatch(/^\/\/localhost:\d+\/.+\?next=%2F$/)
  expect(await open(`localhost:${port}`, (back.location ?? '').replace(/^\/\/[^/]+/, ''), cookie)).toEqual({
    location: '/',
    cookie: undefined,
  })

  // A host that somebody made up gets no key, nor does a guest.
  const leaves = async (from: string, who?: string) => (await open(from, way('quillbrook', '/'), who)).location
  expect(await leaves('app.evil.example', cookie)).toBeUndefined()
  expect(await leaves('app.example.org')).toBe('//quillbrook.example.org/')
  expect(await leaves('app.example.org', cookie)).toMatch(/^\/\/quillbrook\.example\.org\/api\//)
})
