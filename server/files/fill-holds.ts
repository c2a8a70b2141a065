/**
 * Notes for the first time which records name which files, in a database in which a file belonged to the place where it was
 * brought. Nobody loses one by that: what nothing names stays among the files of its place.
 */
import type { AllId } from '#contract/define'
import { activityTypes } from '#shared/constants/data-model/activities'
import { openContent } from '#shared/documents/content'
import { columnOfAllId } from '../core/table'
import type { Database } from '../runtime'
import { findAddressed, type HolderPart, holderParts, type ShownIn } from './holder'

interface FileRow {
  id: number
  userId: number | null
  homeListId: number | null
  homeWorkspaceId: number | null
  deprecated_at: string | null
}
/**
 * One part of a record and the files it names. The inherited listId and workspaceId are written
 * into the hold and stay empty where the file is not to be shown, while lies serves only to decide
 * whether the naming counts.
 */
interface Naming extends HolderPart, ShownIn {
  names: readonly AllId[]
  /** The place of the record, also where the file is not shown there. */
  lies: ShownIn
  /** Who wrote it, as far as that is known. */
  authorId: number | null
}

/**
 * The parameters are the person, the list and the workspace. Access to a list may come from the
 * list itself or from the workspace it lies in, given to the person or to one of their groups.
 * Accesses with restrictions do not count.
 */
const sees = `SELECT 1 FROM accesses WHERE deprecated_at IS NULL AND entryRestrictions IS NULL AND elementRestrictions IS NULL
  AND (userId = ?1 OR groupId IN (SELECT groupId FROM groupUsers WHERE userId = ?1))
  AND (resourceType = 'List' AND resourceId = ?2 OR resourceType = 'Workspace' AND resourceId IN (?3, (SELECT workspaceId FROM lists WHERE id = ?2)))`

/** So many rows at once. Texts can be long. */
const pieceLength = 200
/**
 * Each piece starts after the last id of the one before, so the query has to yield an id that is
 * positive and unique. Rows sharing an id across the end of a piece would be lost. As a piece is
 * read completely before it is handed out, callers can write in between.
 */
function* readRows<Row extends { id: number }>(database: Database, query: string): Generator<Row> {
  const read = database.prepare(`SELECT * FROM (${query}) WHERE id > ? ORDER BY id LIMIT ${pieceLength}`)
  for (let rows = read.all(0) as unknown as Row[]; rows.length; rows = read.all(rows.at(-1)?.id as number) as never)
    yield* rows
}

/**
 * The records that name files are noted first, in any order. Only then can leaveOthers run: it
 * looks in fileHolds for what is still free, and it clears the deprecated_at that isTheirs reads.
 */
export function fillHolds(database: Database): void {
  const insert = database.prepare(
    `INSERT OR IGNORE INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId, isRefused) VALUES (?, ?, ?, ?, ?, ?, ?)`,
  )
  const findSight = database.prepare(sees)

  /** From elsewhere it counts where its writer could open it there: until now nobody else could. */
  function isTheirs({ id: _, ...file }: FileRow, { lies, authorId }: Naming): boolean {
    // Naming a deleted file gives it no hold that counts, so leaveOthers still finds it free.
    if (file.deprecated_at) return false
    // A file with a list is compared by that list alone; its workspace matters only when it has
    // none.
    if (
      file.homeListId
        ? file.homeListId === lies.listId
        : file.homeWorkspaceId && file.homeWorkspaceId === lies.workspaceId
    )
      return true
    if (authorId === null) return false
    // Say an entry of list 7, written by person 3, names a file of list 4. It counts if person 3
    // brought the file, or has access to list 4 or to its workspace.
    return file.userId === authorId || findSight.get(authorId, file.homeListId, file.homeWorkspaceId) !== undefined
  }
  function note(naming: Naming): void {
    const { names, holder, holderId, part, listId = null, workspaceId = null } = naming
    for (const name of new Set(names)) {
      // The column depends on the kind of name, so the statement can't be prepared once for all of
      // them. A name without a record is passed over.
      const found = database.prepare(`SELECT * FROM files WHERE ${columnOfAllId(name)} = ?`).get(name)
      if (!found) continue
      const file = found as unknown as FileRow
      // A naming that does not count is written too, marked as refused, and leaveOthers disregards
      // such rows.
      insert.run(file.id, holder, holderId, part, listId, workspaceId, Number(!isTheirs(file, naming)))
    }
  }

  /** They are open to all who see the record. */
  const adorn = (table: string, column: string, key = 'id') =>
    database.exec(
      `INSERT OR IGNORE INTO fileHolds (fileId, holder, holderId, part)
      SELECT files.id, '${table}', ${table}.id, '${column}' FROM ${table} JOIN files ON files.${key} = ${table}.${column}`,
    )
  adorn('users', 'imageLink', 'shortId')
  for (const table of ['lists', 'workspaces', 'organizations'])
    for (const column of ['imageId', 'coverImageId']) adorn(table, column)
  // Both columns are matched against shortId, also the one called fileId, unlike the pictures of
  // lists, which are matched by id.
  for (const column of ['fileId', 'previewFileShortId']) adorn('backgrounds', column, 'shortId')

  // The search for plain pieces of text only narrows down what has to be parsed; whether a file is
  // really named is settled below.
  for (const { id, listId, names, fields } of readRows<{ id: number; listId: number; names: string; fields: string }>(
    database,
    `SELECT entries.id, listId, names, fields FROM entries JOIN entryForms ON entryForms.id = formId
    WHERE instr(fields, '"fileName"') OR instr(fields, '/api/v1/files/')`,
  )) {
    const entry = readEntry(names, JSON.parse(fields))
    const authorId = (entry.created_by as number | null | undefined) ?? null
    for (const [key, value] of Object.entries(entry)) {
      // A key such as a uuid followed by _text gives that uuid as the part. The key checklists
      // stands for itself, and other keys are skipped.
      const [, uuid, kind] = /^([\da-f-]{36})_(filesData|text)$/.exec(key) ?? []
      const part = uuid ?? (key === 'checklists' ? key : undefined)
      if (!part || !value) continue
      // File fields hold objects with ids, whereas texts and checklists are searched for
      // addresses.
      const named = kind === 'filesData' ? (value as { id: number }[]).map(file => file.id) : findAddressed(value)
      note({ holder: 'entries', holderId: id, part, listId, names: named, lies: { listId }, authorId })
    }
  }

  interface CommentRow {
    id: number
    listId: number | null
    workspaceId: number | null
    userId: number | null
    content: string
  }
  for (const comment of readRows<CommentRow>(
    database,
    `SELECT id, listId, workspaceId, userId, content FROM activities
    WHERE type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL AND (instr(content, '"fileId"') OR instr(content, '/api/v1/files/'))`,
  )) {
    const { message, enrichments = [] } = JSON.parse(comment.content) as {
      message?: string
      enrichments?: { fileId?: number }[]
    }
    // A comment with a listId is placed by that alone, even if it has a workspaceId as well.
    const place = comment.listId ? { listId: comment.listId } : { workspaceId: comment.workspaceId }
    const of = { holder: 'activities', holderId: comment.id, ...place, lies: place, authorId: comment.userId }
    note({ ...of, part: 'message', names: findAddressed(message) })
    note({ ...of, part: 'enrichments', names: enrichments.flatMap(({ fileId }) => fileId ?? []) })
  }

  interface TextRow {
    id: number
    text: string
    listId: number | null
    workspaceId: number | null
    userId: number | null
  }
  // The place has to be SQL that yields both listId and workspaceId, and author SQL that yields a
  // person or NULL. Without isShown the hold gets no place, yet lies still decides whether the
  // naming counts.
  const noteTexts = (table: string, column: string, place: string, author: string, isShown = true) => {
    const query = `SELECT id, ${column} AS text, ${place}, ${author} AS userId FROM ${table} WHERE instr(${column}, '/api/v1/files/')`
    for (const { id, text, listId, workspaceId, userId } of readRows<TextRow>(database, query)) {
      const lies = { listId, workspaceId }
      const names = findAddressed(text)
      note({ holder: table, holderId: id, part: column, names, lies, authorId: userId, ...(isShown && lies) })
    }
  }
  const inList = 'listId, NULL AS workspaceId'
  for (const column of ['settings', 'description']) {
    noteTexts('lists', column, 'id AS listId, NULL AS workspaceId', 'created_by', false)
    noteTexts('workspaces', column, 'NULL AS listId, id AS workspaceId', 'created_by', false)
    noteTexts('listViews', column, inList, 'userId')
    noteTexts('workspaceViews', column, 'NULL AS listId, workspaceId', 'userId')
    // These lie in no place, so a file counts only if the person brought it or has access to where
    // it lies.
    noteTexts('userViews', column, 'NULL AS listId, NULL AS workspaceId', 'userId')
  }
  // No author is known here, so files from outside the element's list are refused.
  for (const column of ['elementData', 'businessData', 'description'])
    noteTexts('elements', column, inList, 'NULL', false)
  noteTexts('recurrenceRules', 'template', inList, 'created_by', false)

  const readUpdates = database.prepare('SELECT content FROM documentUpdates WHERE workspaceId = ? ORDER BY id')
  // Taking each workspaceId once, under the name id, meets what readRows needs. The updates of one
  // workspace are then opened together, in the order of their ids.
  for (const { id } of readRows<{ id: number }>(database, 'SELECT DISTINCT workspaceId AS id FROM documentUpdates')) {
    const updates = (readUpdates.all(id) as { content: Uint8Array }[]).map(({ content }) => content)
    const place = { workspaceId: id }
    const names = findNamedInDocument(updates)
    note({
      holder: 'workspaces',
      holderId: id,
      part: holderParts.document,
      ...place,
      names,
      lies: place,
      authorId: null,
    })
  }
  interface VersionRow {
    id: number
    workspaceId: number
    snapshot: Uint8Array
  }
  for (const { id, workspaceId, snapshot } of readRows<VersionRow>(
    database,
    'SELECT id, workspaceId, snapshot FROM documentVersions WHERE deprecated_at IS NULL',
  )) {
    const names = findNamedInDocument([snapshot])
    // The hold carries no place: a version keeps its files without showing them in the workspace.
    note({ holder: 'documentVersions', holderId: id, part: 'snapshot', names, lies: { workspaceId }, authorId: null })
  }

  leaveOthers(database)
}

const ownColumns = new Set(['id', 'uuid', 'shortId', 'listId', 'sortOrder', 'updated_at', 'deprecated_at'])
/** As entries lay in their table then: a list of values, whose names stand in a form. */
function readEntry(names: string, values: readonly unknown[]): Record<string, unknown> {
  // Columns left out here have no place among the values, so they must go before counting. From
  // id,uuid,created_by,a_text the values are those of created_by and a_text, at places 0 and 1.
  // One name too many would shift all that follow.
  const stored = names
    .split(',')
    .filter(name => !ownColumns.has(name) && !/_(categories_sort|persons_sort|by_displayname)$/.test(name))
  return Object.fromEntries(stored.map((name, place) => [name, values[place]]))
}

const mark = Buffer.from('file')
/** Few documents hold one, and only these are opened. */
const findNamedInDocument = (updates: readonly Uint8Array[]): AllId[] =>
  updates.some(update => Buffer.from(update).includes(mark))
    ? openContent(updates).findFileAddresses().flatMap(findAddressed)
    : []

/**
 * What was deleted, or replaced by another picture, waits as if that had happened now. All others stay where they lie, also
 * when something elsewhere names them.
 */
function leaveOthers(database: Database): void {
  // A file that has only refused holds is free as well.
  const isFree = 'id NOT IN (SELECT fileId FROM fileHolds WHERE NOT isRefused)'
  const isShown = `EXISTS (SELECT 1 FROM fileHolds WHERE fileId = files.id AND NOT isRefused AND (listId = homeListId OR workspaceId = homeWorkspaceId))`
  // AND binds more tightly than OR, so the last condition means files without a user that were not
  // placed.
  const isGone = '(deprecated_at IS NOT NULL OR isOrnament OR isPublic OR userId IS NULL AND NOT isPlaced)'
  const now = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')"
  const { laid, waiting, own } = holderParts
  // The order matters. What is free and gone starts waiting, what is left is laid in its home
  // unless it is shown there, and what is still free after both goes to its user. Clearing
  // deprecated_at comes last because isGone reads it; from then on released_at carries that state.
  database.exec(`
    INSERT INTO fileHolds (fileId, holder, holderId, part, released_at)
      SELECT id, iif(userId IS NULL, 'lists', 'users'), coalesce(userId, homeListId, 0), '${waiting}', ${now} FROM files
      WHERE ${isFree} AND ${isGone};
    INSERT INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId)
      SELECT id, iif(homeListId IS NULL, 'workspaces', 'lists'), coalesce(homeListId, homeWorkspaceId), '${laid}', homeListId,
        iif(homeListId IS NULL, homeWorkspaceId, NULL)
      FROM files WHERE coalesce(homeListId, homeWorkspaceId) IS NOT NULL AND NOT ${isGone} AND NOT ${isShown};
    INSERT INTO fileHolds (fileId, holder, holderId, part) SELECT id, 'users', userId, '${own}' FROM files WHERE ${isFree};
    UPDATE files SET deprecated_at = NULL`)
}
