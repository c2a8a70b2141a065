/**
 * What the server sends enters the confirmed data here. Where a record is equal to the held one, that one is set again,
 * so that nobody hears of it; people hear of the rest through the view, with their own unsent changes on top.
 */
import { differenceBy, isEqual, keyBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { Category, CategorySortOrder, List, ListElement, Workspace } from '#contract/lists'
import type { Collaborators, DataStep, MergeHandlers } from '../interfaces'
import { EditedBuckets, EntryBuckets } from './entry-buckets'

/** Answers overtake each other: what is held may be newer than what arrives. */
export const isOutdated = (arrived: { updated_at?: string }, held: { updated_at?: string } | undefined): boolean =>
  Boolean(held?.updated_at && arrived.updated_at && Date.parse(arrived.updated_at) < Date.parse(held.updated_at))

/**
 * Entries that came from the server hold copies of their categories. They get the ones that the fields hold: those may
 * have been renamed since, for which the server calls no entry changed. And so all entries share them, in memory and on
 * the device.
 */
function shareCategories(step: DataStep, listId: number): (entry: ListEntry) => ListEntry {
  const fields = Object.values(step.get('LIST_ELEMENTS', { listId }) ?? {}).flatMap(({ uuid, elementData }) =>
    elementData?.predefinedCategories
      ? {
          key: `${uuid}_categories_sort` as const,
          byId: keyBy(elementData.predefinedCategories, ({ id }) => id as number),
        }
      : [],
  )
  return entry => {
    // In place: nobody has seen it yet.
    for (const { key, byId } of fields)
      if (entry[key]?.length)
        entry[key] = (entry[key] as Category[]).map(category => byId[category.id as number] ?? category)
    return entry
  }
}

export function takeEntries(step: DataStep, listId: number, entries: Iterable<ListEntry>): void {
  const share = shareCategories(step, listId)
  for (const entry of entries) {
    const identifiers = { listId: entry.listId, uuid: entry.uuid }
    const held = step.get('LIST_ENTRY', identifiers)
    if (!isOutdated(entry, held))
      step.set('LIST_ENTRY', identifiers, isEqual(share(entry), held) ? (held as ListEntry) : entry)
  }
}

/**
 * For an answer that a copy may have overtaken. A live entry that the copy has passed and does not have is gone since,
 * and would never be taken out again; one that is newer than a complete copy comes with its next update.
 */
export function takeReadEntries(step: DataStep, listId: number, entries: readonly ListEntry[]): void {
  const { nextWatermark, wasSynchronizedAtLeastOnce } = step.get('LIST_SYNCHRONIZATION', { listId }) ?? {}
  const isPassed = (entry: ListEntry) =>
    wasSynchronizedAtLeastOnce || (nextWatermark && !isOutdated(nextWatermark, entry))
  const isTaken = (entry: ListEntry) =>
    entry.deprecated_at || !isPassed(entry) || step.get('LIST_ENTRY', { listId, uuid: entry.uuid })
  takeEntries(step, listId, entries.filter(isTaken))
}

/**
 * The same for thousands of them: the list changes as a whole. With `since` these are all that there are, and of the
 * held ones only those stay that changed after that moment.
 */
export function takeManyEntries(step: DataStep, listId: number, entries: Iterable<ListEntry>, since?: string): void {
  const held = (step.get('LIST_ENTRIES', { listId }) ?? new EntryBuckets()) as EntryBuckets
  const staying =
    since === undefined
      ? held
      : EntryBuckets.from([...held.values()].filter(entry => !isOutdated(entry, { updated_at: since })))
  const taken = new EditedBuckets(staying)
  const share = shareCategories(step, listId)
  for (const entry of entries) if (!isOutdated(entry, taken.get(entry.uuid))) taken.put(share(entry))
  step.set('LIST_ENTRIES', { listId }, taken)
}

/** The whole set of one kind. Equal ones stay the very records that they are. */
export function keepEqual<T extends object>(
  arrived: readonly T[],
  held: Iterable<T>,
  keyOf: (record: T) => unknown,
): T[] {
  const heldByKey = new Map([...held].map(record => [keyOf(record), record]))
  return arrived.map(record => {
    const same = heldByKey.get(keyOf(record))
    return same && isEqual(same, record) ? same : record
  })
}

/** All fields of a list: those that are missing go. */
export function takeElements(step: DataStep, listId: number, elements: readonly ListElement[]): void {
  const held = step.get('LIST_ELEMENTS', { listId }) ?? {}
  const arrived = new Set(elements.map(({ uuid }) => uuid))
  for (const uuid of Object.keys(held)) if (!arrived.has(uuid)) step.set('LIST_ELEMENT', { listId, uuid }, null)
  for (const element of keepEqual(elements, Object.values(held), ({ uuid }) => uuid))
    step.set('LIST_ELEMENT', { listId, uuid: element.uuid }, element)
  for (const element of elements) renameCategories(step, listId, held[element.uuid], element)
}

function renameCategories(
  step: DataStep,
  listId: number,
  before: ListElement | undefined,
  { uuid, elementData }: ListElement,
): void {
  const former = keyBy(before?.elementData?.predefinedCategories ?? [], ({ id }) => id as number)
  const categories = keyBy(elementData?.predefinedCategories ?? [], ({ id }) => id as number)
  const changed = new Set(
    Object.values(categories).flatMap(category =>
      isEqual(former[category.id as number], category) ? [] : (category.id as number),
    ),
  )
  if (!changed.size) return
  for (const entry of step.get('LIST_ENTRIES', { listId })?.values() ?? []) {
    const ids = entry[`${uuid}_categories`] ?? []
    if (ids.some(id => changed.has(id)))
      step.set(
        'LIST_ENTRY',
        { listId, uuid: entry.uuid },
        { ...entry, [`${uuid}_categories_sort`]: ids.flatMap(id => categories[id] ?? []) },
      )
  }
}

export function takeCategorySortOrders(
  step: DataStep,
  listId: number,
  categorySortOrders: readonly CategorySortOrder[],
): void {
  const orders = categorySortOrders.map(({ elementId, sortedCategoryIds }) => ({
    listId,
    elementId,
    sortedCategoryIds,
  }))
  const held = step.get('CATEGORY_SORT_ORDERS_PER_LIST', { listId }) ?? []
  for (const order of keepEqual(orders, held, ({ elementId }) => elementId))
    step.set('CATEGORY_SORT_ORDER', { listId, elementId: order.elementId }, order)
  if (held.length > orders.length) step.set('CATEGORY_SORT_ORDERS_PER_LIST', { listId }, orders)
}

const takeLists = (step: DataStep, lists: readonly List[]) => {
  for (const list of lists)
    if (list.id !== undefined && !isEqual(list, step.get('LIST', { id: list.id })))
      step.set('LIST', { id: list.id }, list)
}

/**
 * All workspaces of the person with their lists: those that are missing go. People hear of each one that is other than
 * before.
 */
export function takeWorkspaces(step: DataStep, workspaces: readonly Workspace[]): void {
  const held = step.get('WORKSPACES_WITH_LISTS', {})
  if (isEqual(held, workspaces)) return
  if (held) {
    const heldById = new Map(held.map(workspace => [workspace.id, workspace]))
    const lists = workspaces.flatMap(workspace => workspace.lists ?? [])
    const missing = <T extends { id?: number }>(before: readonly T[], now: readonly T[]) =>
      differenceBy(before, now, ({ id }) => id) as { id: number }[]
    // A list can only lie in a workspace that is there.
    for (const workspace of workspaces)
      if (!heldById.has(workspace.id)) step.set('WORKSPACE', { id: workspace.id }, { ...workspace, lists: [] })
    takeLists(step, lists)
    const formerLists = held.flatMap(workspace => workspace.lists ?? [])
    for (const { id } of missing(formerLists, lists)) step.set('LIST', { id }, null)
    for (const workspace of workspaces)
      if (!isEqual(workspace, heldById.get(workspace.id))) step.set('WORKSPACE', { id: workspace.id }, workspace)
    for (const { id } of missing(held, workspaces)) step.set('WORKSPACE', { id }, null)
  }
  // In their order.
  if (!isEqual(step.get('WORKSPACES_WITH_LISTS', {}), workspaces)) {
    const records = keepEqual(workspaces, held ?? [], ({ id }) => id)
    step.set('WORKSPACES_WITH_LISTS', {}, records)
  }
}

export function makeMergeHandlers({
  inMemoryDb,
  emitEvent,
}: Pick<Collaborators, 'inMemoryDb' | 'emitEvent'>): MergeHandlers {
  /** Into a list that memory has: what is seen and changed here comes through these. */
  async function updateList(
    listId: number,
    write: (step: DataStep) => void,
    options: Parameters<typeof inMemoryDb.update>[1],
  ): Promise<void> {
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    await inMemoryDb.update(write, options)
  }

  return {
    async onListEntriesArrived({ listId, listEntries, ...options }) {
      if (listEntries.length) await updateList(listId, step => takeEntries(step, listId, listEntries), options)
    },
    onListElementsArrived: ({ listId, listElements, ...options }) =>
      updateList(listId, step => takeElements(step, listId, listElements), options),
    onListsArrived: ({ lists, user }) =>
      inMemoryDb.update(
        step => {
          for (const list of lists) {
            const identifiers = { id: list.id }
            const held = step.get('LIST', identifiers)
            if (isOutdated(list, held)) continue
            if (held || step.get('WORKSPACE', { id: list.workspaceId })) takeLists(step, [list])
            // One that is shared by a link lies in no workspace here: only pages have it.
            else
              emitEvent({
                name: 'resourceChanged',
                resource: 'LIST',
                identifiers,
                changes: { [list.deprecated_at ? 'removed' : 'added']: list, user },
              })
          }
        },
        { user },
      ),
    onWorkspacesWithListsArrived: ({ workspacesWithLists }) =>
      inMemoryDb.update(step => takeWorkspaces(step, workspacesWithLists)),
    onCategorySortOrdersArrived: ({ listId, categorySortOrders, ...options }) =>
      updateList(listId, step => takeCategorySortOrders(step, listId, categorySortOrders), options),
  }
}
