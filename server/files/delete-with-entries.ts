/**
 * Entries that are deleted for good take their files with them, but for those that something else still names: another
 * entry, also an archived one or one of another list, a comment, a document, or the text of a view.
 */
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Database } from '../runtime'
import { findFile } from './records'

const inAddresses = /\/api\/v1\/files\/([\w-]+)/g

/** By their ids and short ids, as they stand in fields and texts. */
function* findNamed(values: string): Generator<string> {
  for (const [, allId] of values.matchAll(inAddresses)) if (allId) yield allId
}
const filesDataOf = (entry: ListEntry): StoredFile[] =>
  Object.entries(entry).flatMap(([key, value]) => (key.endsWith('_filesData') ? ((value ?? []) as StoredFile[]) : []))

/** Those of the entry's own list: everybody can write the number of any other into an entry. */
function findOwn(database: Database, entry: ListEntry): StoredFile[] {
  const allIds = [...filesDataOf(entry).map(({ id }) => id), ...findNamed(JSON.stringify(entry))]
  return allIds.flatMap(allId => {
    const found = findFile(database, /^\d+$/.test(String(allId)) ? Number(allId) : allId)
    return found && !found.isOrnament && found.file.listId === entry.listId ? found.file : []
  })
}

/** Everything that can name a file. Few rows have one, and only these are read. */
const holders = [
  "SELECT fields AS held FROM entries WHERE instr(fields, '\"fileName\"') OR instr(fields, '/api/v1/files/')",
  `SELECT content AS held FROM activities WHERE type = ${activityTypes.TYPE.COMMENT} AND (instr(content, '"fileId"') OR instr(content, '/api/v1/files/'))`,
  'SELECT content AS held FROM activities WHERE instr(content, \'"files":{\')',
  ...['lists', 'workspaces', 'listViews', 'workspaceViews', 'userViews'].map(
    table => `SELECT settings AS held FROM ${table} WHERE instr(settings, '/api/v1/files/')`,
  ),
  "SELECT template AS held FROM recurrenceRules WHERE instr(template, '/api/v1/files/')",
  "SELECT content AS held FROM documentUpdates WHERE instr(content, CAST('/api/v1/files/' AS BLOB))",
]

/** Its comments go with its row. */
export const noteFilesOfComments = (database: Database, entryId: number): void =>
  void database
    .prepare(
      `INSERT OR IGNORE INTO looseFiles SELECT enrichment.value ->> 'fileId' FROM activities, json_each(content, '$.enrichments') AS enrichment
      WHERE listEntryId = ? AND activities.type = ${activityTypes.TYPE.COMMENT} AND enrichment.value ->> 'fileId' IS NOT NULL`,
    )
    .run(entryId)

export function deleteFilesOfEntries(database: Database, entries: readonly ListEntry[]): void {
  const ofComments = database.prepare('DELETE FROM looseFiles RETURNING id').all() as { id: number }[]
  const candidates = [
    ...entries.flatMap(entry => findOwn(database, entry)),
    ...ofComments.flatMap(({ id }) => findFile(database, id)?.file ?? []),
  ]
  const left = new Map(candidates.flatMap(file => [file.shortId, String(file.id)].map(name => [name, file] as const)))
  const keep = ({ id, shortId }: StoredFile) => [shortId, String(id)].forEach(name => void left.delete(name))
  for (const query of left.size ? holders : []) {
    for (const { held } of database.prepare(query).iterate() as Iterable<{ held: string | Uint8Array }>) {
      if (typeof held === 'string') {
        for (const [name] of held.matchAll(/[\w-]+/g)) {
          const file = left.get(name)
          if (file) keep(file)
        }
      } else {
        // Between the bytes of a document words have no ends.
        const text = Buffer.from(held).toString('latin1')
        for (const [name, file] of left) if (text.includes(name)) keep(file)
      }
    }
  }
  for (const { id, uuid } of new Set(left.values())) {
    database.prepare('INSERT OR IGNORE INTO goneFiles VALUES (?)').run(uuid)
    database.prepare('DELETE FROM files WHERE id = ?').run(id)
  }
}
