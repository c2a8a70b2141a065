import { expect, test, vi } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { compileOrder } from '#shared/sorting/entry-order'
import { type EntryQuestion, openEntries } from './open-entries'
import { anEntry, fakeStore, listId } from './testing'

const question = (isWanted: EntryQuestion['isWanted'] = () => true, direction: 'asc' | 'desc' = 'asc'): EntryQuestion => {
  const orderBy = [{ column: 'sortOrder', direction }]
  return { orderBy, order: compileOrder(orderBy, { listElements: [] }), isWanted }
}

async function open(given: readonly ListEntry[]) {
  const fake = fakeStore(given)
  const question$ = ObservableValue(question())
  const opened = openEntries(new Scope('test'), fake.store, listId, question$)
  await vi.waitFor(() => expect([peek(opened.loading.state$).at, peek(opened.isLoadingMore$)]).toEqual(['loaded', false]))
  const uuids = () => peek(opened.entries$).map(({ uuid }) => uuid)
  return { ...fake, ...opened, question$, uuids }
}

test('entries of others come, change, move and go', async () => {
  const { change, entry, uuids } = await open([anEntry('a', 1), anEntry('b', 2)])
  change(entry({ uuid: 'c' }).create({}))
  change(entry({ uuid: 'a' }).update({ sortOrder: 9 }))
  expect(uuids()).toEqual(['b', 'c', 'a'])
  change(entry({ uuid: 'c' }).deprecate())
  expect(uuids()).toEqual(['b', 'a'])
})

test('whoever edits an entry keeps it until he is done, whatever others do to it', async () => {
  const { change, entry, uuids, hold, question$ } = await open([anEntry('a', 1), anEntry('b', 2), anEntry('c', 3)])
  const letGo = hold('b')
  change(entry({ uuid: 'b' }).deprecate())
  question$.setValue(question(({ uuid }) => uuid !== 'b'))
  expect(uuids()).toEqual(['a', 'b', 'c'])
  letGo()
  expect(uuids()).toEqual(['a', 'c'])
  change(entry({ uuid: 'b' }).update({ deprecated_at: null }))
  expect(uuids()).toEqual(['a', 'c'])
})

test('a long list comes in parts, also while it changes, and is sorted and filtered here', async () => {
  const { change, entry, uuids, question$, total$ } = await open(Array.from({ length: 12_345 }, (_, index) => anEntry(`e${index}`, index)))
  expect([uuids().length, uuids()[12_344]]).toEqual([12_345, 'e12344'])
  question$.setValue(question(({ sortOrder }) => Number(sortOrder) < 3, 'desc'))
  expect(uuids()).toEqual(['e2', 'e1', 'e0'])
  change(entry({ uuid: 'e12344' }).update({ sortOrder: 1.5 }))
  expect([uuids(), peek(total$)]).toEqual([['e2', 'e12344', 'e1', 'e0'], 12_345])
})
