/**
 * A list as one person may read it. Store and server each hand over such a thing, and every answer of this folder is
 * worked out from it alone: so both give the same, down to the order of equal entries.
 */
import type { FilterTree, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '../dates/days'
import type { EntryReader, UserTagAssignment } from '../filters/context'
import { compileFilter } from '../filters/filter-entries'
import { asksForTags, isFilterEmpty } from '../filters/filter-tree'
import { compileOrder, type EntryOrder } from '../sorting/entry-order'
import type { KeptEntries } from '../sorting/kept-entries'
import type { OrderBy } from '../sorting/sorting-handler'

export interface Choice {
  order: EntryOrder
  isWanted(entry: ListEntry): boolean
}

export interface ReadableList {
  readonly listId: number
  /** The live fields, in their order. */
  readonly elements: readonly ListElement[]
  readonly currentUser: EntryReader | null
  getUserTagAssignments(): readonly UserTagAssignment[]
  /** Archived ones too, in no order. */
  values(): Iterable<ListEntry>
  /** Bounds what is asked of each entry, where many share one computer. */
  bind?<Answer>(ask: (entry: ListEntry) => Answer): typeof ask
  /** Kept up while it is in use. The key stands for all that the choice depends on besides entries and fields. */
  keep(key: string, choose: () => Choice): KeptEntries
}

const tagsFor = (list: ReadableList, filter: FilterTree | null | undefined) =>
  asksForTags(filter) ? list.getUserTagAssignments().filter(({ listId }) => listId === list.listId) : []

/** Whatever is asked of each entry of a list, and takes longer the more a question says. */
export const askedOf = <Answer>(list: ReadableList, ask: (entry: ListEntry) => Answer): typeof ask =>
  list.bind?.(ask) ?? ask

export const compileListFilter = (
  list: ReadableList,
  filter: FilterTree | null | undefined,
): ((entry: ListEntry) => boolean) =>
  askedOf(
    list,
    compileFilter(filter, {
      listElementsByUuid: Object.fromEntries(list.elements.map(element => [element.uuid, element])),
      currentUser: list.currentUser,
      userTagAssignments: tagsFor(list, filter),
    }),
  )

/**
 * A filter and an order mean something else for another reader, on another day, and once they have tagged other
 * entries.
 */
export function keepFor(
  list: ReadableList,
  filter: FilterTree | null | undefined,
  question: unknown,
  choose: () => Choice,
): KeptEntries {
  const { id, timezone, settings } = list.currentUser ?? {}
  const today = toISODateString({ date: Date.now(), timezone })
  const tags = tagsFor(list, filter).map(({ listEntryId, tagIds }) => [listEntryId, tagIds])
  const reader = [id, timezone, settings?.language, settings?.startOfTheWeek, today, tags]
  return list.keep(JSON.stringify([reader, isFilterEmpty(filter) ? null : filter, question]), choose)
}

export interface EntryQuery {
  filter?: FilterTree | null
  /** Without criteria the entries stand as the server numbered them. */
  orderBy?: object | null
  allowDeprecated?: boolean
  /** Counts only where archived entries are allowed. */
  onlyDeprecated?: boolean
}
export const byHand = { column: 'sortOrder', direction: 'asc' } as const

export function findEntries(
  list: ReadableList,
  { filter, orderBy, allowDeprecated = false, onlyDeprecated = false }: EntryQuery = {},
): KeptEntries {
  const criteria = [orderBy ?? []].flat() as OrderBy
  const takesLive = !(allowDeprecated && onlyDeprecated)
  return keepFor(list, filter, [criteria, allowDeprecated, takesLive], () => {
    const matches = compileListFilter(list, filter)
    return {
      order: compileOrder(criteria, { listElements: list.elements, currentUser: list.currentUser }),
      isWanted: entry => (entry.deprecated_at ? allowDeprecated : takesLive) && matches(entry),
    }
  })
}
