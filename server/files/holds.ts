/**
 * Notes which records name which files, in the write that changes them. Whoever writes a name that they may not open gives
 * nobody anything, and that stays so when others go on with their text.
 */
import type { AllId } from '#contract/define'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { findAddressed, type HolderPart, holderParts, type ShownIn } from './holder'
import { type FoundFile, findFile } from './records'
import { isLeftByGuest, mayOpen } from './rights'

interface HoldRow extends HolderPart {
  fileId: number
  released_at: string | null
  released_by: number | null
  isRefused: number
}
const readPart = (database: Database, { holder, holderId, part }: HolderPart) =>
  database
    .prepare('SELECT * FROM fileHolds WHERE holder = ? AND holderId = ? AND part = ?')
    .all(holder, holderId, part) as unknown as HoldRow[]

const { waiting, laid } = holderParts
const lies = `EXISTS (SELECT 1 FROM fileHolds WHERE fileId = ?1 AND part = '${laid}')`
const isBringer = `EXISTS (SELECT 1 FROM fileHolds WHERE fileId = ?1 AND part = '${waiting}' AND released_by IS ?2)`
/**
 * What has waited belongs to what names it now. One that lies in a place and waits as well leaves that place with whoever
 * brought it, into what it is attached to there: a text only leads to it.
 */
function takeUp({ database, caller }: WriteContext, fileId: number, naming: Naming): void {
  const { isAttached, listId = null, workspaceId = null } = naming
  if (isAttached)
    database
      .prepare(
        `DELETE FROM fileHolds WHERE fileId = ?1 AND part = '${laid}' AND (listId = ?3 OR workspaceId = ?4) AND ${isBringer}`,
      )
      .run(fileId, caller.user?.id ?? null, listId, workspaceId)
  database.prepare(`DELETE FROM fileHolds WHERE fileId = ?1 AND part = '${waiting}' AND NOT ${lies}`).run(fileId)
}

interface Naming extends HolderPart, ShownIn {
  names: readonly AllId[]
  /** What it is a copy of: it holds what that one holds, and no more. */
  source?: HolderPart | undefined
  /** By itself, not by an address in a text. */
  isAttached?: boolean
  /** Its words may have come from another part of the record, with what somebody has written there. */
  sharesWords?: boolean
}
type HoldingRecord = Pick<HolderPart, 'holder' | 'holderId'>

declare module '../runtime' {
  interface Caller {
    /** Whose words somebody passes on without having read them, as automations do. */
    wordsOf?: HoldingRecord
  }
}

/**
 * Names that are new count at once; those that are gone once all are noted: a file may have gone from one to the other.
 * `isUndo`: what stood there before comes back with its files, whoever took it out.
 */
export function openHolding(writing: WriteContext, { isUndo = false }: { isUndo?: boolean } = {}) {
  const { database, caller, now } = writing
  const gone: HoldRow[] = []
  const userId = caller.user?.id ?? null

  const isRefusedIn = ({ holder, holderId }: HoldingRecord, fileId: number) =>
    database
      .prepare('SELECT min(isRefused) AS isRefused FROM fileHolds WHERE fileId = ? AND holder = ? AND holderId = ?')
      .get(fileId, holder, holderId)?.isRefused === 1

  function mayHold(found: FoundFile, naming: Naming, known: HoldRow | undefined): boolean {
    const { source, sharesWords } = naming
    const fileId = found.file.id
    if (known && (isUndo || (known.released_by !== null && known.released_by === userId))) return true
    const ofSource = source && readPart(database, source).find(row => row.fileId === fileId)
    if (ofSource) return !ofSource.isRefused
    if ((sharesWords && isRefusedIn(naming, fileId)) || (caller.wordsOf && isRefusedIn(caller.wordsOf, fileId)))
      return false
    return mayOpen(writing, found) || isLeftByGuest(writing, fileId)
  }

  function write(fileId: number, naming: Naming, isHeld: boolean): void {
    const { holder, holderId, part, listId, workspaceId } = naming
    database
      .prepare(
        `INSERT INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId, isRefused) VALUES (?, ?, ?, ?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET isRefused = excluded.isRefused, released_at = iif(excluded.isRefused, released_at, NULL),
          released_by = iif(excluded.isRefused, released_by, NULL)`,
      )
      .run(fileId, holder, holderId, part, listId ?? null, workspaceId ?? null, Number(!isHeld))
    if (isHeld) takeUp(writing, fileId, naming)
  }

  return {
    /** All that this part of the record names now. */
    note(naming: Naming): void {
      const rows = readPart(database, naming)
      if (!rows.length && !naming.names.length) return
      const named = new Map(
        naming.names.flatMap(name => {
          const found = findFile(database, name)
          return found ? [[found.file.id, found] as const] : []
        }),
      )
      for (const [fileId, found] of named) {
        const known = rows.find(row => row.fileId === fileId)
        // Others may have written its name there in vain since somebody took it out: an undo brings it back all the same.
        const isOut = known?.released_at && (!known.isRefused || (isUndo && known.released_by !== null))
        if (!known || isOut) write(fileId, naming, mayHold(found, naming, known))
      }
      gone.push(
        ...rows.filter(({ fileId, released_at, isRefused }) => !released_at && !isRefused && !named.has(fileId)),
      )
    },
    settle(): void {
      const release = database.prepare(
        'UPDATE fileHolds SET released_at = ?, released_by = ? WHERE fileId = ? AND holder = ? AND holderId = ? AND part = ?',
      )
      for (const { fileId, holder, holderId, part } of gone.splice(0))
        release.run(now, userId, fileId, holder, holderId, part)
    },
  }
}

/**
 * For what takes the place of a record as it is, such as the copy of a view. What is shown among the files of a place goes
 * along only to another place: whoever copies a list may not see all that lies there.
 */
export function copyHolds(
  database: Database,
  { holder, holderId }: Pick<HolderPart, 'holder' | 'holderId'>,
  copyId: number,
  { listId = null, workspaceId = null }: ShownIn = {},
): void {
  database
    .prepare(
      `INSERT OR IGNORE INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId, isRefused)
      SELECT fileId, holder, ?, part, iif(listId IS NULL, NULL, ?), iif(workspaceId IS NULL, NULL, ?), isRefused FROM fileHolds
      WHERE holder = ? AND holderId = ? AND (released_at IS NULL OR isRefused)
        AND (coalesce(listId, workspaceId) IS NULL OR coalesce(?, ?) IS NOT NULL)`,
    )
    .run(copyId, listId, workspaceId, holder, holderId, listId, workspaceId)
}

/** What it named goes at once: nothing can put it back. */
export const endHolds = (database: Database, { holder, holderId }: Pick<HolderPart, 'holder' | 'holderId'>): void =>
  void database.prepare('DELETE FROM fileHolds WHERE holder = ? AND holderId = ?').run(holder, holderId)

/** Texts and comments there may go on naming it: that gives nothing any more, also when somebody goes on writing. */
export function takeFromPlace(
  { database, now }: WriteContext,
  fileId: number,
  place: keyof ShownIn,
  placeId: number,
): void {
  database
    .prepare(
      `UPDATE fileHolds SET isRefused = 1, released_at = ?
      WHERE fileId = ? AND ${place} = ? AND released_at IS NULL AND NOT isRefused`,
    )
    .run(now, fileId, placeId)
}

export const hasGivenUp = (database: Database, part: HolderPart, fileId: number): boolean =>
  readPart(database, part).some(row => row.fileId === fileId && row.released_at !== null)

/** Nobody has use for it any more. */
export const forgetUpload = (database: Database, fileId: number): void =>
  void database.prepare('DELETE FROM fileHolds WHERE fileId = ? AND part = ?').run(fileId, holderParts.waiting)

/** The words of one record have become those of the other: what they named in vain gives nothing there, either. */
export function passRefusals(database: Database, from: HoldingRecord, to: HoldingRecord): void {
  const isRefused =
    'fileId IN (SELECT fileId FROM fileHolds WHERE holder = ?1 AND holderId = ?2 GROUP BY fileId HAVING min(isRefused))'
  database
    .prepare(`UPDATE fileHolds SET isRefused = 1 WHERE holder = ?3 AND holderId = ?4 AND ${isRefused}`)
    .run(from.holder, from.holderId, to.holder, to.holderId)
}

/** For words that were taken from another record, before they are noted themselves: they hold what they held there. */
export function copyHoldsOfWords(database: Database, from: HoldingRecord, to: HolderPart, words: unknown): void {
  const copy = database.prepare(
    `INSERT OR IGNORE INTO fileHolds (fileId, holder, holderId, part, isRefused)
    SELECT fileId, ?, ?, ?, min(isRefused) FROM fileHolds
    WHERE holder = ? AND holderId = ? AND fileId = ? AND (released_at IS NULL OR isRefused) GROUP BY fileId`,
  )
  for (const name of findAddressed(words)) {
    const found = findFile(database, name)
    if (found) copy.run(to.holder, to.holderId, to.part, from.holder, from.holderId, found.file.id)
  }
}
