/**
 * Many files at once: those of several lists and workspaces to look through, and those of one list's entries to take
 * along.
 */
import { uniq } from 'es-toolkit'
import type { BodyOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { FileOrder, FoundFiles, StoredFile } from '#contract/files'
import type { ExportedFiles } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { compileFilter } from '#shared/filters/filter-entries'
import { readSearchedText } from '#shared/search/searched-text'
import { localeAwareOrderBy } from '#shared/utils/collections'
import { findVisibleList, getVisibleList, type VisibleList } from '../entries/visible-list'
import { findRecord } from '../lists/records'
import { findRight, listTarget, permits, requireRight, workspaceTarget } from '../rights/rights'
import { readTagAssignments } from '../tags/tags'
import type { FileReadContext } from './owner'
import { readFilesOf, toNameInFolder } from './records'

const filesFields = ({ elements }: VisibleList) => elements.filter(element => typeNameOf(element) === 'Files')

const hasMoved = ({ deprecated_at, movedTo }: ListEntry) => Boolean(deprecated_at && movedTo)

/**
 * Whoever is kept from entries or fields finds only the files that lie in what they see. Those of an entry that was moved
 * to another list are found there.
 */
function readSeenFiles(from: FileReadContext, listId: number): StoredFile[] {
  const right = findRight(from, listTarget(listId))
  if (!permits(right, 'getListFiles')) return []
  const files = readFilesOf(from.database, 'listId', listId)
  const sight = files.length ? findVisibleList(from, listId) : undefined
  if (!sight) return files
  const keys = filesFields(sight).map(({ uuid }) => `${uuid}_filesData` as const)
  // By their records: a number everybody can write into an entry.
  const findFilesIn = (isWanted: (entry: ListEntry) => boolean) => {
    const held = [...sight.list.values()]
      .filter(isWanted)
      .flatMap(entry => keys.flatMap(key => (entry[key] ?? []) as StoredFile[]))
    return new Set(held.map(({ id }) => id))
  }
  if (right?.entryRestrictions || right?.elementRestrictions) {
    const seen = findFilesIn(entry => sight.sees(entry) && !hasMoved(entry))
    return files.filter(({ id }) => seen.has(id))
  }
  const left = findFilesIn(hasMoved)
  return files.filter(({ id }) => !left.has(id))
}

const kindOf = ({ mimetype }: StoredFile) => /^(image|audio|video)\//.exec(mimetype ?? '')?.[1] ?? 'other'
const newestFirst: FileOrder[] = [{ column: 'created_at', direction: 'desc' }]

export function findFiles(from: FileReadContext, query: BodyOf<'POST users/me/files'>): FoundFiles {
  const { database } = from
  const { skip = 0, limit = 1000, searchQuery = '' } = query
  const [workspaceIds, listIds] = [query.workspaceIds, query.listIds].map(ids => uniq((ids ?? []) as number[])) as [
    number[],
    number[],
  ]
  const wanted = searchQuery.trim().toLowerCase()
  const files = [
    ...workspaceIds
      .filter(id => permits(findRight(from, workspaceTarget(id)), 'getWorkspace'))
      .flatMap(id => readFilesOf(database, 'workspaceId', id)),
    ...listIds.flatMap(id => readSeenFiles(from, id)),
  ].filter(({ fileName }) => readSearchedText(fileName)(wanted).includes(wanted))

  const workspaceOfList = new Map(listIds.map(id => [id, findRecord(database, 'lists', id)?.workspaceId]))
  const readColumn = (column: FileOrder['column']) => (file: StoredFile) => {
    if (column === 'type') return kindOf(file)
    return column === 'workspaceId' && file.listId ? workspaceOfList.get(file.listId) : file[column]
  }
  const orders = query.orderBy?.length ? (query.orderBy as FileOrder[]) : newestFirst
  // The id decides the rest, so that pages neither overlap nor leave gaps.
  const sorted = localeAwareOrderBy(
    files.sort((a, b) => b.id - a.id),
    orders.map(({ column }) => readColumn(column)),
    orders.map(({ direction }) => direction),
  )
  return { files: sorted.slice(skip, skip + limit), total: files.length }
}

/** Names become paths in an archive: none leads elsewhere, and none is there twice. */
function byFreeName(files: readonly StoredFile[]): Record<string, StoredFile> {
  const named = new Map<string, StoredFile>()
  for (const file of files) {
    const plain = toNameInFolder(file.fileName)
    let name = plain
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
  const matches = compileFilter(filter, {
    listElementsByUuid: sight.elementsByUuid,
    currentUser: from.caller.user,
    userTagAssignments: readTagAssignments(from.database, from.caller.user?.id, listId),
  })
  const fields = filesFields(sight)
  const filesIn = (entry: ListEntry) =>
    fields.flatMap(({ id, uuid }) => {
      // Of a link there is nothing to take along.
      const files = ((entry[`${uuid}_filesData`] ?? []) as StoredFile[]).filter(({ provider }) => !provider)
      return files.length ? [[id, byFreeName(files)]] : []
    })
  const entries = [...sight.list.values()].filter(
    entry => (includeDeprecatedEntries || !entry.deprecated_at) && sight.sees(entry) && matches(entry),
  )
  return Object.fromEntries(
    entries.flatMap(entry => (filesIn(entry).length ? [[entry.id, Object.fromEntries(filesIn(entry))]] : [])),
  )
}
