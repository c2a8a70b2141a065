/*
 * Follows files in entries through requests to a server: uploaded, repeated, shared, renamed,
 * removed, and put back by actions. The second test moves an entry with a colleague's file to
 * another list and reads who brought it. Within a test the steps build on one another, since they
 * share one list, entry and file.
 */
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
  // Sends a form by `fetch`, with the uuid as a parameter so that the same upload can be repeated.
  // The status isn't looked at: a refusal comes back as the parsed body as well, hence the
  // optional `error`.
  const upload = async (token: string, uuid: string): Promise<StoredFile & { error?: object }> => {
    const body = new FormData()
    body.set('uuid', uuid)
    body.set('file', new File(['Milk'], 'list.txt', { type: 'text/plain' }))
    const address = `${url}/api/v1/lists/${list.listAllId}/entries/${entryAllId}/elements/${elementAllId}/files`
    return (await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` }, body })).json()
  }
  // Reads the entry anew at each call, so that the expectations hold for what is stored and not
  // just for the answer to the last request.
  const readNames = async () => {
    const entry = await ask('GET lists/:listAllId/entries/:entryAllId', at)
    return (entry[`${elementAllId}_filesData`] as StoredFile[]).map(({ fileName }) => fileName)
  }

  // Sending the same uuid twice has to give the same file and leave a single one in the entry.
  const uuid = createUUID()
  const file = await upload(signInSample(), uuid)
  expect(await upload(signInSample(), uuid)).toEqual(file)
  expect(await readNames()).toEqual(['list.txt'])

  // Shared without a named role, the list lets Jonas neither add a file to this entry nor read the
  // one in it. As `readOnlyListUser`, Amira can read it.
  const jonas = await share('jonas')
  expect(await upload(jonas.token, createUUID())).toMatchObject({ error: { code: 'C2' } })
  expect(await jonas.ask('GET files/:fileAllId/model', { fileAllId: file.id })).toMatchObject({ error: { code: 'C2' } })
  const amira = await share('amira', 'readOnlyListUser')
  expect(await amira.ask('GET files/:fileAllId/model', { fileAllId: file.id })).toMatchObject({ fileName: 'list.txt' })

  const named = { ...at, fileAllId: file.id }
  // The name has 9999 × 5 + 12 = 50007 characters. Of these 243 + 12 = 255 are to remain, cut from
  // the front, so that the ending of the file survives.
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
  // The removal took the file out of the entry only. The answer to its upload is therefore enough
  // to put it back, without sending the content again.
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
  // The order matters: the entry holds the file again only through the first action, and the
  // second one renames it there.
  expect(await ask('POST actions', { actions: [put, rename] })).toMatchObject({
    entriesPerList: { [list.listAllId]: [{ uuid: entryAllId }] },
  })
  expect(await readNames()).toEqual(['again.txt'])

  expect(await amira.ask('DELETE files/:fileAllId', { fileAllId: file.id })).toMatchObject({ error: { code: 'A5' } })
  // Deletes the file itself instead of taking it out of one entry, so both `_filesData` and
  // `_files` have to end up empty.
  await ask('DELETE files/:fileAllId', { fileAllId: file.id })
  expect(await readNames()).toEqual([])
  expect((await ask('GET lists/:listAllId/entries/:entryAllId', at))[`${elementAllId}_files`]).toEqual([])
})

test('a file says who brought it and when, also after a colleague has moved its entry and its owner has changed names', async () => {
  const { ask, list, listId, workspaceId, field, url, share, runtime, people, signInSample } = await openList()
  const jonas = await share('jonas', 'listUser')
  const entryAllId = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid: entryAllId }, list)
  const body = new FormData()
  body.set('file', new File(['Milk'], 'list.txt', { type: 'text/plain' }))
  const address = `${url}/api/v1/lists/${listId}/entries/${entryAllId}/elements/${field('files').uuid}/files`
  await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${jonas.token}` }, body })
  // A fixed time in the past: a date set anew by the move would differ from it.
  runtime.database.exec("UPDATE files SET created_at = '2026-01-05T08:00:00.000Z'")

  const other = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Later', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  // Somebody other than Jonas moves the entry, so taking the mover for the one who brought the
  // file would show.
  const act = runtime.actAs(people.findCaller(signInSample()) ?? {})
  const move = { targetListId: other.id, listEntryUuids: [entryAllId], deprecateSourceEntries: true }
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, move)
  // The uuid of the files field in the other list isn't known here, so its key is found by the
  // ending.
  const readFile = async () => {
    const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: other.id })
    const key = Object.keys(entry ?? {}).find(name => name.endsWith('_filesData')) as `${string}_filesData`
    return (entry?.[key] as StoredFile[] | undefined)?.[0]
  }
  const brought = { fileName: 'list.txt', created_at: '2026-01-05T08:00:00.000Z', broughtBy: jonas.userId }
  expect(await readFile()).toMatchObject({ ...brought, userDisplayName: 'Jonas Weber' })
  // The displayed name has to follow the person's present one, while `broughtBy` and the date stay
  // as they were.
  await jonas.ask('PUT users/me', { fullname: 'Jonas Holm' })
  expect(await readFile()).toMatchObject({ ...brought, userDisplayName: 'Jonas Holm' })
})
