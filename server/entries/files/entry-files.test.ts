import { expect, test } from 'vitest'
import type { StoredFile } from '#contract/files'
import { createUUID } from '#shared/utils/random'
import { openList } from '../../lists/testing'

test('files come into an entry, are renamed there, and leave it, seen by everybody on the list only', async () => {
  const { ask, list, field, url, signInSample, share } = await openList()
  const entryAllId = createUUID()
  const elementAllId = field('files').uuid
  await ask('POST lists/:listAllId/entries', { uuid: entryAllId }, list)
  const at = { ...list, entryAllId, elementAllId }
  const upload = async (token: string, uuid: string): Promise<StoredFile & { error?: object }> => {
    const body = new FormData()
    body.set('uuid', uuid)
    body.set('file', new File(['Milk'], 'list.txt', { type: 'text/plain' }))
    const address = `${url}/api/v1/lists/${list.listAllId}/entries/${entryAllId}/elements/${elementAllId}/files`
    return (await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` }, body })).json()
  }
  const readNames = async () => {
    const entry = await ask('GET lists/:listAllId/entries/:entryAllId', at)
    return (entry[`${elementAllId}_filesData`] as StoredFile[]).map(({ fileName }) => fileName)
  }

  const uuid = createUUID()
  const file = await upload(signInSample(), uuid)
  expect(await upload(signInSample(), uuid)).toEqual(file)
  expect(await readNames()).toEqual(['list.txt'])

  const jonas = await share('jonas')
  expect(await upload(jonas.token, createUUID())).toMatchObject({ error: { code: 'C2' } })
  expect(await jonas.ask('GET files/:fileAllId/model', { fileAllId: file.id })).toMatchObject({ error: { code: 'C2' } })
  const amira = await share('amira', 'readOnlyListUser')
  expect(await amira.ask('GET files/:fileAllId/model', { fileAllId: file.id })).toMatchObject({ fileName: 'list.txt' })

  const named = { ...at, fileAllId: file.id }
  await ask(
    'POST lists/:listAllId/elements/:elementAllId/files/:fileAllId',
    { updateParams: { fileName: `${'long '.repeat(9999)}shopping.txt` } },
    named,
  )
  // A longer name would not fit into the answer of the download.
  expect(await readNames()).toEqual([expect.stringMatching(/^.{243}shopping.txt$/)])
  await ask('DELETE lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId', named)
  expect(await readNames()).toEqual([])

  const identifiers = { listId: list.listAllId, uuid: entryAllId }
  const put = {
    uuid: createUUID(),
    action: 'ADD_FILES_TO_LIST_ENTRY',
    identifiers,
    payload: { files: [file], elementUuid: elementAllId },
  }
  const rename = {
    uuid: createUUID(),
    action: 'UPDATE_LIST_ENTRY_FILE',
    identifiers,
    payload: { fileId: file.id, elementUuid: elementAllId, updateParams: { fileName: 'again.txt' } },
  }
  expect(await ask('POST actions', { actions: [put, rename] })).toMatchObject({
    entriesPerList: { [list.listAllId]: [{ uuid: entryAllId }] },
  })
  expect(await readNames()).toEqual(['again.txt'])

  expect(await amira.ask('DELETE files/:fileAllId', { fileAllId: file.id })).toMatchObject({ error: { code: 'A5' } })
  await ask('DELETE files/:fileAllId', { fileAllId: file.id })
  expect(await readNames()).toEqual([])
  expect((await ask('GET lists/:listAllId/entries/:entryAllId', at))[`${elementAllId}_files`]).toEqual([])
})
