/** By what the pages of a notebook are sorted, and what the table says of each. Reads no store and no clock. */
import type { TextKey } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { NotebookKeys } from '#shared/notebook/fields'
import { localeAwareOrderBy } from '#shared/utils/collections'

export interface PageRow {
  key: string
  listEntry: ListEntry
  /** All blocks, as they are read. */
  children: readonly ListEntry[]
  values: Readonly<Record<string, string | number>>
}
export interface PageOrder {
  key: string
  direction: 'asc' | 'desc'
}
interface Input {
  listEntry: ListEntry
  children: readonly ListEntry[]
  keys: NotebookKeys
  numberOfTasks: number
}
export interface PageColumn {
  key: string
  title: TextKey
  defaultOrderByDirection: PageOrder['direction']
  /** Without it people only sort by it. */
  shownAs?: 'number' | 'date'
  getValue(given: Input): string | number
}

const latest = (entries: readonly ListEntry[]) =>
  entries.reduce((found, { updated_at = '' }) => (updated_at > found ? updated_at : found), '')

const columns: readonly PageColumn[] = [
  {
    key: 'path',
    title: 'NOTEBOOK.COLUMNS.OWN_ORDER',
    defaultOrderByDirection: 'asc',
    getValue: ({ listEntry, keys }) => listEntry[keys.path] ?? '',
  },
  {
    key: 'title',
    title: 'NOTEBOOK.COLUMNS.TITLE',
    defaultOrderByDirection: 'asc',
    getValue: ({ listEntry }) => listEntry.displayString ?? '',
  },
  {
    key: 'references',
    title: 'NOTEBOOK.COLUMNS.REFERENCES',
    defaultOrderByDirection: 'desc',
    shownAs: 'number',
    getValue: ({ listEntry, keys }) => listEntry[keys.mentionedBy]?.length ?? 0,
  },
  {
    key: 'tasks',
    title: 'NOTEBOOK.COLUMNS.TASKS',
    defaultOrderByDirection: 'desc',
    shownAs: 'number',
    getValue: ({ numberOfTasks }) => numberOfTasks,
  },
  {
    key: 'updated',
    title: 'NOTEBOOK.COLUMNS.UPDATED',
    defaultOrderByDirection: 'desc',
    shownAs: 'date',
    getValue: ({ listEntry, children }) => latest([listEntry, ...children]),
  },
  {
    key: 'verified',
    title: 'NOTEBOOK.COLUMNS.VERIFIED',
    defaultOrderByDirection: 'desc',
    shownAs: 'date',
    getValue: ({ listEntry, keys }) => listEntry[keys.contentVerifiedAt] ?? '',
  },
]

/** Whoever only reads sees nothing of tasks. */
export const getSortingColumnsForPages = ({
  hasReferences,
  restrictColumnsForReadOnlyMode,
}: {
  hasReferences: boolean
  restrictColumnsForReadOnlyMode: boolean
}): readonly PageColumn[] =>
  columns.filter(
    ({ key }) => (key !== 'references' || hasReferences) && (key !== 'tasks' || !restrictColumnsForReadOnlyMode),
  )

/** Choosing the same one again turns it around. */
export const chooseOrder = (
  present: PageOrder,
  { key, defaultOrderByDirection }: Pick<PageColumn, 'key' | 'defaultOrderByDirection'>,
): PageOrder => ({
  key,
  direction: present.key === key ? (present.direction === 'asc' ? 'desc' : 'asc') : defaultOrderByDirection,
})

export const sortRows = (rows: readonly PageRow[], { key, direction }: PageOrder, locale: string): PageRow[] =>
  localeAwareOrderBy(rows, ({ values }) => values[key], direction, locale)

const cardWidth = 170
const edges = 30
export const countCardsPerRow = (width: number): number => Math.max(1, Math.floor((width - edges) / cardWidth))

/** Only as much as a row has room for, however long the page is. */
export function previewOf(
  children: readonly ListEntry[],
  textOf: (entry: ListEntry) => string,
  enoughCharacters = 100,
): string {
  let preview = ''
  for (const child of children) {
    if (preview.length >= enoughCharacters) break
    preview += ` ${textOf(child)}`
  }
  return preview.trim()
}
