/**
 * What the server sends enters the confirmed data here. Records that are equal to the held ones leave those in place, so
 * that nobody hears of them; people hear of the rest through the view, with their own unsent changes on top.
 */
import { isEqual } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { Collaborators, MergeHandlers, Step } from '../interfaces'

/** Answers overtake each other: what is held may be newer than what arrives. */
export const isOutdated = (arrived: { updated_at?: string }, held: { updated_at?: string } | undefined): boolean =>
  Boolean(held?.updated_at && arrived.updated_at && Date.parse(arrived.updated_at) < Date.parse(held.updated_at))

export function takeEntries(step: Step, entries: Iterable<ListEntry>): void {
  for (const entry of entries) {
    const identifiers = { listId: entry.listId, uuid: entry.uuid }
    const held = step.get('LIST_ENTRY', identifiers)
    if (!isOutdated(entry, held) && !isEqual(entry, held)) step.set('LIST_ENTRY', identifiers, entry)
  }
}

export function makeMergeHandlers({ inMemoryDb }: Pick<Collaborators, 'inMemoryDb'>): MergeHandlers {
  /** The whole set of one kind: those that are missing from it go. Equal ones stay the very records that they are. */
  function keepEqual<T extends object>(arrived: readonly T[], held: Iterable<T>, keyOf: (record: T) => unknown): T[] {
    const heldByKey = new Map([...held].map(record => [keyOf(record), record]))
    return arrived.map(record => {
      const same = heldByKey.get(keyOf(record))
      return same && isEqual(same, record) ? same : record
    })
  }

  return {
    async onListEntriesArrived({ listId, listEntries, ...options }) {
      if (!listEntries.length) return
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      await inMemoryDb.update(step => takeEntries(step, listEntries), options)
    },
    async onListElementsArrived({ listId, listElements, ...options }) {
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      await inMemoryDb.update(step => {
        const held = step.get('LIST_ELEMENTS', { listId }) ?? {}
        for (const uuid of Object.keys(held)) if (!listElements.some(element => element.uuid === uuid)) step.set('LIST_ELEMENT', { listId, uuid }, null)
        for (const element of keepEqual(listElements, Object.values(held), ({ uuid }) => uuid))
          step.set('LIST_ELEMENT', { listId, uuid: element.uuid }, element)
      }, options)
    },
    async onListsArrived({ lists, user }) {
      await inMemoryDb.update(
        step => {
          for (const list of lists) if (list.id !== undefined && !isEqual(list, step.get('LIST', { id: list.id }))) step.set('LIST', { id: list.id }, list)
        },
        { user },
      )
    },
    async onWorkspacesWithListsArrived({ workspacesWithLists }) {
      await inMemoryDb.update(step => {
        const held = step.get('WORKSPACES_WITH_LISTS', {})
        if (!isEqual(held, workspacesWithLists))
          step.set(
            'WORKSPACES_WITH_LISTS',
            {},
            keepEqual(workspacesWithLists, held ?? [], ({ id }) => id),
          )
      })
    },
    async onCategorySortOrdersArrived({ listId, categorySortOrders, ...options }) {
      await inMemoryDb.ensureListStateIsLoaded({ listId })
      const orders = categorySortOrders.map(({ elementId, sortedCategoryIds }) => ({ listId, elementId, sortedCategoryIds }))
      await inMemoryDb.update(step => {
        const held = step.get('CATEGORY_SORT_ORDERS_PER_LIST', { listId }) ?? []
        if (!isEqual(held, orders))
          step.set(
            'CATEGORY_SORT_ORDERS_PER_LIST',
            { listId },
            keepEqual(orders, held, ({ elementId }) => elementId),
          )
      }, options)
    },
  }
}
