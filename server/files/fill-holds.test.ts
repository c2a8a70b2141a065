/*
 * Fills a folder of data with the present code, turns its tables back into their former shape by
 * SQL, and starts a second server on it to see who can still open which file. The files differ in
 * what names them: a field, a text, a comment, a list's picture, or nothing. The first server has
 * to stop before the second opens the folder, and the ids and tokens it gave out are used against
 * the second.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { openContent } from '../lists/testing-content'
import { startServer } from '../testing'
import { aPicture } from './testing'

/** As files lay before anybody noted what names them: each belonged to the place where it was brought. */
const former = `
  DROP TABLE fileHolds;
  DROP TRIGGER bytesOfFile;
  ALTER TABLE files RENAME COLUMN homeListId TO listId;
  ALTER TABLE files RENAME COLUMN homeWorkspaceId TO workspaceId;
  ALTER TABLE files ADD COLUMN isPublic INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE files ADD COLUMN isOrnament INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE files ADD COLUMN isPlaced INTEGER NOT NULL DEFAULT 0;
  CREATE TABLE looseFiles (id INTEGER PRIMARY KEY) STRICT;
  DELETE FROM tableSteps WHERE area = 'fileHolds'`

test('a folder of data from before loses no file, and shows each to those who saw it', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-files-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const { act, upload, addEntry, share, listId, workspaceId, runtime, signInSample, stop } = await openContent({ data })
  const jonas = await share('jonas', 'listUser')
  // The name is also the content, so files with different names differ in their bytes.
  const bring = (name: string, path = `lists/${listId}/files`) => upload(path, new File([name], name))
  const file = async (path?: string): Promise<StoredFile> => bring(createUUID(), path)
  const [inField, inText, inComment, laid, deleted, ownOne] = [
    await file(),
    await file(),
    await file(),
    await file(),
    await file(),
    await file('files'),
  ]
  const { uuid } = await addEntry('Plan', {
    files_files: [inField.id],
    notes_text: `<img src="/api/v1/files/${inText.shortId}">`,
  })
  const enrichments = [{ type: 'File', fileId: inComment.id }] as never
  const at = { listId, listEntryUuid: uuid, uuid: createUUID() }
  await act('CREATE_LIST_ENTRY_COMMENT', at, { message: 'See', enrichments })
  const { imageId } = await upload<List>(`lists/${listId}/image`, await aPicture())
  const inFolder = await file(`workspaces/${workspaceId}/files`)
  const tokens = { mara: signInSample(), jonas: jonas.token }

  const { database } = runtime
  const triggers = database
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'trigger' AND name LIKE 'holdsOf%'")
    .all()
  for (const { name } of triggers) database.exec(`DROP TRIGGER ${name}`)
  // The script also deletes the fileHolds rows of tableSteps, so that the next start takes those
  // steps again.
  database.exec(former)
  // The columns that were just added back hold 0 everywhere, so the marks of a picture and of a
  // deleted file are set by hand.
  database.prepare('UPDATE files SET isOrnament = 1 WHERE id = ?').run(imageId as number)
  database.prepare("UPDATE files SET deprecated_at = '2026-01-05T08:00:00.000Z' WHERE id = ?").run(deleted.id)
  await stop()

  const now = await startServer({ data })
  // Asks for the file once per token and joins the names of those who got it. Promise.all keeps
  // the order of tokens, so the text can be compared as it is.
  const readers = async (id: unknown) => {
    const opens = async ([name, token]: [string, string]) => {
      const headers = { authorization: `Bearer ${token}` }
      return (await fetch(`${now.url}/api/v1/files/${id}`, { headers })).status === 200 ? [name] : []
    }
    return (await Promise.all(Object.entries(tokens).map(opens))).flat().join(' ')
  }
  const ids = { inField, inText, inComment, laid, inFolder, ownOne, deleted }
  const opened = await Promise.all(Object.entries(ids).map(async ([name, { id }]) => [name, await readers(id)]))
  expect({ ...Object.fromEntries(opened), image: await readers(imageId) }).toEqual({
    inField: 'mara jonas',
    inText: 'mara jonas',
    inComment: 'mara jonas',
    laid: 'mara jonas',
    image: 'mara jonas',
    inFolder: 'mara',
    ownOne: 'mara',
    // As what somebody takes out now.
    deleted: 'mara',
  })
  const { total } = await now.signIn(tokens.mara)('POST users/me/files', {
    listIds: [listId],
    workspaceIds: [workspaceId],
  })
  // These are inField, inText, inComment, laid and inFolder. The picture is held without a place,
  // ownOne belongs to no place, and deleted is waiting.
  expect(total).toBe(5)
})
