import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { openGroupedEntries } from './grouped-entries'

test('a panel loads what is in sight, counts only groups that are complete, and keeps its place when it loads anew', async () => {
  const lists = [1, 2].map(id => aList({ id, name: `List ${id}` }))
  const { scope, store } = await openTestPage({
    lists,
    elements: [1, 2].map(listId => aField('Textfield', `title${listId}`, { listId, isPrimary: true })),
    entries: [1, 2].flatMap(listId => ['a', 'b', 'c'].map(name => anEntry(`${name}${listId}`, { listId }))),
  })
  const { groups$, hasMore$, hold, loading, loadMore } = openGroupedEntries(scope, {
    lists$: ObservableValue(lists),
    pageLength: 4,
    isOrderedByGroup: () => true,
    getFilterTree: () => ({}),
    getOrderBy: () => [
      { column: 'sourceIndex', direction: 'asc' },
      { column: 'uuid', direction: 'asc' },
    ],
    getGroup: ({ list }) => ({ id: list.id, title: list.name, sortOrder: list.id }),
  })
  const shown = () => groups$.getValue().map(({ entries, isIncomplete = false }) => [entries.length, isIncomplete])
  await expect.poll(shown).toEqual([
    [3, false],
    [1, true],
  ])
  // The store may say at any time that there is news.
  loading.reload()
  await loadMore()
  const all = [
    [3, false],
    [3, false],
  ]
  expect(shown()).toEqual(all)
  await store.dispatch(store.entry({ listId: 2, uuid: 'c2' }).deprecate())
  await expect.poll(shown).toEqual([all[0], [2, false]])
  loading.reload()
  await expect.poll(() => loading.state$.getValue().at).toBe('loaded')
  expect([hasMore$.getValue(), shown()]).toEqual([false, [all[0], [2, false]]])
  // Whoever edits an entry keeps it until they are done, also when it is archived meanwhile.
  const release = hold('a1')
  await store.dispatch(store.entry({ listId: 1, uuid: 'a1' }).deprecate())
  await store.dispatch(store.entry({ listId: 2, uuid: 'a2' }).deprecate())
  await expect.poll(shown).toEqual([all[0], [1, false]])
  release()
  expect(shown()).toEqual([
    [2, false],
    [1, false],
  ])
})
