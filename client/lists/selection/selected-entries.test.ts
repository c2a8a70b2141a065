/** Random steps beside a naive model: the set of those that are selected, among those that people see. */
import { expect, test, vi } from 'vitest'
import { ObservableValue } from '#client/core'
import { ListFilter } from '#client/filters'
import type { ListEntry } from '#contract/entries'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import type { FilterTree } from '#shared/filters/filter-tree'
import { makeRandom } from '#shared/utils/random'
import { makeApplicationEventBus } from '../../core/events/application-events'
import { openTestStore, testUser } from '../../store/testing'
import { makeCollectionService } from '../open-list/collection-service'
import { makeSelectedEntries } from './selected-entries'

const list = { listId: 1 }
const [title] = taskFields
const filterTree: FilterTree = { AND: { TERMS: [{ elementId: title?.id, modus: 'contains', text: 'x' }] } }
const entries = Array.from({ length: 12 }, (_, index) =>
  anEntry(`e${index}`, { title_text: index % 3 ? 'x' : 'y', displayString: String(index) }),
)

async function openSelection() {
  const { store } = await openTestStore({ entries, elements: taskFields })
  const collection = makeCollectionService()
  const bus = makeApplicationEventBus()
  collection.setList(aList())
  collection.setElements(taskFields)
  collection.setFilter(ListFilter.deserializeFromJSON({ ...list, filterTree }, taskFields))
  const selection = makeSelectedEntries({
    CollectionService: collection,
    TavrikStore: store,
    AuthenticationService: { currentUser$: ObservableValue(testUser) } as never,
    ApplicationEventBus: bus,
  })
  return { collection, bus, selection }
}

test('whatever happens, the selection is what people see selected', async () => {
  const { collection, bus, selection } = await openSelection()
  const random = makeRandom(17)
  const archived = new Set<string>()
  const seen = () => entries.filter(({ uuid, title_text }) => title_text === 'x' && !archived.has(uuid))
  let selected = new Set<string>()

  const steps = {
    toggle({ uuid }: { uuid: string }) {
      selection.toggleListEntrySelected({ ...list, listEntryUuid: uuid })
      if (!selected.delete(uuid)) selected.add(uuid)
    },
    selectAll() {
      selection.setSelectAllFlag({ ...list, selectAll: true })
      selected = new Set(seen().map(({ uuid }) => uuid))
    },
    reverse() {
      selection.reverseSelection(list)
      selected = new Set(seen().flatMap(({ uuid }) => (selected.has(uuid) ? [] : uuid)))
    },
    select({ uuid }: { uuid: string }) {
      selection.replaceSelection({ ...list, selectedUuids: [uuid] })
      selected = new Set([uuid])
    },
    /** By anybody, also of those that the filter hides. */
    archiveOrRestore() {
      const entry = random.pick(entries)
      const isBack = archived.delete(entry.uuid)
      if (!isBack) archived.add(entry.uuid)
      bus.emit(`tavrik-collection-listentries-${isBack ? 'added' : 'removed'}`, [entry], testUser)
      selected.delete(entry.uuid)
    },
  }
  for (let step = 0; step < 2000; step++) {
    const name = random.pick(Object.keys(steps) as (keyof typeof steps)[])
    const entry = seen().at(random.below(seen().length))
    if (entry) steps[name](entry)
    collection.setFilteredEntriesCount(seen().length)
    const shown = seen().filter(({ uuid }) => selection.isListEntrySelected({ ...list, listEntryUuid: uuid }))
    expect([step, name, shown.map(({ uuid }) => uuid).sort(), selection.countSelectedListEntries(list)]).toEqual([
      ...[step, name],
      [...selected].sort(),
      selected.size,
    ])
  }
})

test('what ceases to pass the filter, is left out by another view or is gone, is archived with nothing', async () => {
  const { collection, bus, selection } = await openSelection()
  const selected = () => selection.getSelectedListEntryUuids(list)
  const [, first, second, , third] = entries as [ListEntry, ListEntry, ListEntry, ListEntry, ListEntry]
  selection.replaceSelection({ ...list, selectedUuids: [first.uuid, second.uuid, third.uuid, 'seen by others'] })

  const renamed = { ...first, title_text: 'y' }
  collection.setVisibleEntries([renamed, second, third])
  bus.emit('tavrik-collection-listentries-changed', [renamed, second], testUser)
  // The view still shows it.
  expect(selected()).toHaveLength(4)
  collection.setVisibleEntries([second, third])
  expect(selected()).toEqual([second.uuid, third.uuid, 'seen by others'])

  collection.setVisibleEntries([])
  const leaveOut = (text: string) =>
    collection.setLeftOutEntries({ terms: [{ elementId: title?.id, modus: 'contains', text }], count: 2 })
  leaveOut('x')
  await expect.poll(selected).toEqual([second.uuid, third.uuid])
  leaveOut('nothing')
  await expect.poll(selected).toEqual([])
})

test('with others the open entry is selected only where the filter shows it', async () => {
  const { collection, selection } = await openSelection()
  const [hidden, shown, other] = entries as [ListEntry, ListEntry, ListEntry]
  const selectBeside = (open: ListEntry) => {
    collection.setOpenEntry(open)
    selection.replaceSelection({ ...list, selectedUuids: [open.uuid] })
    selection.toggleListEntriesSelected({ ...list, listEntryUuids: [other.uuid] })
    return selection.getSelectedListEntryUuids(list)
  }
  expect([selectBeside(hidden), selectBeside(shown)]).toEqual([[other.uuid], [shown.uuid, other.uuid]])
})

test('the box of an open entry is empty: whoever ticks others means only those', async () => {
  const { selection } = await openSelection()
  const [open, other] = entries.map(({ uuid }) => uuid) as [string, string]
  const tick = (...ticked: readonly string[]) => {
    selection.replaceSelection({ ...list, selectedUuids: [open], isOpened: true })
    expect(selection.isListEntryTicked({ ...list, listEntryUuid: open })).toBe(false)
    for (const uuid of ticked) selection.tickListEntries({ ...list, listEntryUuids: [uuid] })
    return selection.getSelectedListEntryUuids(list)
  }
  expect([tick(other), tick(open), tick(open, other), tick(open, open)]).toEqual([[other], [open], [open, other], []])
  // Whoever draws the selection hears of it when the one that is ticked is opened, too.
  tick(open)
  const heard = vi.fn()
  selection.onChange(heard)
  selection.replaceSelection({ ...list, selectedUuids: [open], isOpened: true })
  expect(heard).toHaveBeenCalledOnce()
})

test('among all but one, that one is not counted twice while the filter hides it', async () => {
  const { collection, bus, selection } = await openSelection()
  const left = entries[1] as ListEntry
  selection.setSelectAllFlag({ ...list, selectAll: true })
  selection.toggleListEntrySelected({ ...list, listEntryUuid: left.uuid })
  const count = (title_text: string, filteredCount: number) => {
    bus.emit('tavrik-collection-listentries-changed', [{ ...left, title_text }], testUser)
    collection.setFilteredEntriesCount(filteredCount)
    return selection.countSelectedListEntries(list)
  }
  expect([count('x', 8), count('y', 7), count('x', 8)]).toEqual([7, 7, 7])
})
