/**
 * Many files at once: those of several lists and workspaces to look through, and those of one list's entries to take
 * along.
 */
import { chunk, uniq } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { FileOrder, FoundFiles, StoredFile } from '#contract/files'
import type { ExportedFiles } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { compileFilter } from '#shared/filters/filter-entries'
import { readSearchedText } from '#shared/search/searched-text'
import { localeAwareOrderBy } from '#shared/utils/collections'
import { readerOf } from '../accounts/people'
import { inPieces, type Work } from '../core/pieces'
import { heldLists } from '../entries/held-lists'
import { getVisibleList, type VisibleList } from '../entries/visible-list'
import { findRecord } from '../lists/records'
import { findRight, listTarget, permits, requireRight, workspaceTarget } from '../rights/rights'
import { readTagAssignments } from '../tags/tags'
import type { FileReadContext, Hold, ShownIn } from './holder'
import { findFile, findFileIdsAt, type HeldFile, readHeldFiles, toNameInFolder } from './records'
import { openHoldReader } from './rights'

const filesFields = ({ elements }: VisibleList) => elements.filter(element => typeNameOf(element) === 'Files')

/**
 * The right a caller needs on a place before its files are looked through.
 */
const places = { listId: 'getList', workspaceId: 'getWorkspace' } as const

/** Where the file is shown: the entry that names it in a field goes before one that speaks of it. */
function findPlaceOf({ database }: FileReadContext, holds: readonly Hold[]): Partial<StoredFile> {
  const places = holds.map(({ holder, holderId, part }) => {
    // The left join keeps the entry where part is no element's uuid, as with checklists; elementId
    // and isField are null then.
    if (holder === 'entries')
      return database
        .prepare(
          `SELECT entries.uuid AS listEntryUUID, elements.id AS elementId, elementcategory = ${elementcategoriesByName.Files.id} AS isField
          FROM entries LEFT JOIN elements ON elements.uuid = ? WHERE entries.id = ?`,
        )
        .get(part, holderId)
    return holder === 'activities'
      ? database
          .prepare("SELECT content ->> 'listEntryUUID' AS listEntryUUID FROM activities WHERE id = ?")
          .get(holderId)
      : undefined
  }) as ({ isField?: number; listEntryUUID: string | null; elementId?: number } | undefined)[]
  // A file field wins, then the first hold that gave a row. Without one, both values are null.
  const { listEntryUUID = null, elementId = null } = places.find(place => place?.isField) ?? places.find(Boolean) ?? {}
  return { listEntryUUID, elementId }
}

/** An entry that was moved to another list holds on to its files, and they are found there. */
function hasMoved({ database }: FileReadContext, { holder, holderId, listId }: Hold): boolean {
  const archived =
    holder === 'entries' &&
    database.prepare('SELECT uuid FROM entries WHERE id = ? AND deprecated_at IS NOT NULL').get(holderId)
  // Being archived is not enough to leave a file out: the entry must also be known to have moved
  // on.
  return Boolean(archived && heldLists(database).rows.find(listId as number, archived.uuid as string)?.movedTo)
}

/**
 * One file, however many records name it. The place is the first in which it was seen, and the
 * holds are those of that place.
 */
interface SeenFile {
  held: HeldFile
  place: Required<ShownIn>
  /** What names it there, as far as the caller may read that. */
  holds: Hold[]
}
const filesAtOnce = 500
/**
 * Those that something in these places names which the caller may read. There can be many thousands: others have their turn in
 * between.
 */
function* findSeenFiles(from: FileReadContext, shownIn: readonly Required<ShownIn>[]): Generator<void, SeenFile[]> {
  const seen = new Map<number, SeenFile>()
  for (const place of shownIn) {
    const { listId, workspaceId } = place
    // One of the two ids is set and the other is null, as findFiles builds them.
    const [column, id] = listId ? (['listId', listId] as const) : (['workspaceId', workspaceId as number] as const)
    const target = column === 'listId' ? listTarget(id) : workspaceTarget(id)
    // A place the caller has no right to is passed over without an error, so the others still give
    // their files.
    if (!permits(findRight(from, target), places[column])) continue
    const reads = openHoldReader(from)
    for (const fileIds of chunk(findFileIdsAt(from.database, column, id), filesAtOnce)) {
      for (const held of readHeldFiles(from.database, column, id, fileIds)) {
        if (!reads(held, held.userId) || hasMoved(from, held)) continue
        // A file seen in list 4 and again in list 7 is kept once, with list 4 and its holds. The
        // places are compared as objects, which works because each comes from shownIn.
        const known = seen.get(held.fileId)
        if (!known) seen.set(held.fileId, { held, place, holds: [held] })
        else if (known.place === place) known.holds.push(held)
      }
      yield
    }
  }
  return [...seen.values()]
}

/** Names can be long, too. */
function* findNamed(files: readonly SeenFile[], wanted: string): Generator<void, SeenFile[]> {
  const named: SeenFile[] = []
  for (const file of files) {
    // The caller has to pass the wanted text trimmed and in lower case, as findFiles does.
    if (readSearchedText(file.held.fileName)(wanted).includes(wanted)) named.push(file)
    yield
  }
  return named
}

/**
 * So image/png gives image, while application/pdf and a missing type both give other.
 */
const kindOf = ({ mimetype }: Pick<StoredFile, 'mimetype'>) =>
  /^(image|audio|video)\//.exec(mimetype ?? '')?.[1] ?? 'other'
const newestFirst: FileOrder[] = [{ column: 'created_at', direction: 'desc' }]

export async function findFiles(
  from: FileReadContext & { work: Work },
  query: BodyOf<'POST users/me/files'>,
): Promise<FoundFiles> {
  const { database } = from
  const { skip = 0, limit = 1000, searchQuery = '' } = query
  const [workspaceIds, listIds] = [query.workspaceIds, query.listIds].map(ids => uniq((ids ?? []) as number[])) as [
    number[],
    number[],
  ]
  const wanted = searchQuery.trim().toLowerCase()
  // Workspaces stand before lists, so a file shown in both is reported in the workspace.
  const shownIn = [
    ...workspaceIds.map(workspaceId => ({ workspaceId, listId: null })),
    ...listIds.map(listId => ({ workspaceId: null, listId })),
  ]
  const seen = await inPieces(from.work, findSeenFiles(from, shownIn))
  const files = wanted ? await inPieces(from.work, findNamed(seen, wanted)) : seen

  // Read once per list instead of at each comparison. A file seen in a list has no workspaceId in
  // its place, so sorting by workspace takes that of the list.
  const workspaceOfList = new Map(listIds.map(id => [id, findRecord(database, 'lists', id)?.workspaceId]))
  const readColumn =
    (column: FileOrder['column']) =>
    ({ held, place }: SeenFile) => {
      if (column === 'type') return kindOf(held)
      if (column === 'workspaceId' && place.listId) return workspaceOfList.get(place.listId)
      return column === 'workspaceId' || column === 'listId' ? place[column] : held[column]
    }
  const orders = query.orderBy?.length ? (query.orderBy as FileOrder[]) : newestFirst
  // The id decides the rest, so that pages neither overlap nor leave gaps.
  const sorted = localeAwareOrderBy(
    files.sort((a, b) => b.held.fileId - a.held.fileId),
    orders.map(({ column }) => readColumn(column)),
    orders.map(({ direction }) => direction),
  )
  // Only the files of this page are read in full. One that is gone by now makes the page shorter,
  // though the total still counts it.
  const page = sorted.slice(skip, skip + limit).flatMap(({ held, place, holds }) => {
    // It may have been deleted meanwhile.
    const found = findFile(database, held.fileId)
    // The place is spread after the record, so listId and workspaceId tell where the file was
    // seen.
    return found ? { ...found.file, ...place, ...findPlaceOf(from, holds) } : []
  })
  return { files: page, total: files.length }
}

/** Names become paths in an archive: none leads elsewhere, and none is there twice. */
function byFreeName(files: readonly StoredFile[]): Record<string, StoredFile> {
  const named = new Map<string, StoredFile>()
  for (const file of files) {
    const plain = toNameInFolder(file.fileName)
    let name = plain
    // A second plan.pdf becomes plan (2).pdf and a third plan (3).pdf; a name without a dot gets
    // the number at its end. Each attempt starts from the plain name, so numbers do not pile up.
    for (let number = 2; named.has(name); number++) name = plain.replace(/(\.[^.]*)?$/, ` (${number})$1`)
    named.set(name, file)
  }
  return Object.fromEntries(named)
}

export function findExportedFiles(
  from: FileReadContext,
  listId: number,
  { filter, includeDeprecatedEntries }: BodyOf<'POST lists/:listAllId/export-files'>,
): ExportedFiles {
  requireRight(from, listTarget(listId), 'getListFiles')
  const sight = getVisibleList(from, listId)
  // The filter is given the caller and their tags, so the same filter can choose other entries for
  // somebody else.
  const matches = compileFilter(filter, {
    listElementsByUuid: sight.elementsByUuid,
    currentUser: readerOf(from.caller),
    userTagAssignments: readTagAssignments(from.database, from.caller.user?.id, listId),
  })
  const fields = filesFields(sight)
  // Gives pairs of an element's id and its files by name. Fields that are empty or hold only links
  // give no pair.
  const filesIn = (entry: ListEntry) =>
    fields.flatMap(({ id, uuid }) => {
      // Of a link there is nothing to take along.
      const files = ((entry[`${uuid}_filesData`] ?? []) as StoredFile[]).filter(({ provider }) => !provider)
      return files.length ? [[id, byFreeName(files)]] : []
    })
  // What the caller may see is checked apart from the filter, so a hidden entry stays out even
  // where the filter matches it.
  const entries = [...sight.list.values()].filter(
    entry => (includeDeprecatedEntries || !entry.deprecated_at) && sight.sees(entry) && matches(entry),
  )
  // The result leads from the entry's id to the element's id to the file's name in the folder.
  // Entries without a file to take along are left out.
  return Object.fromEntries(
    entries.flatMap(entry => (filesIn(entry).length ? [[entry.id, Object.fromEntries(filesIn(entry))]] : [])),
  )
}
