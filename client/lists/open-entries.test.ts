import { expect, test, vi } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { compileOrder } from '#shared/sorting/entry-order'
import { type EntryQuestion, openEntries } from './open-entries'
import { anEntry, fakeStore, listId } from './testing'

const question = (
  isWanted: EntryQuestion['isWanted'] = () => true,
  direction: 'asc' | 'desc' = 'asc',
): EntryQuestion => {
  const orderBy = [{ column: 'sortOrder', direction }]
  return { orderBy, order: compileOrder(orderBy, { listElements: [] }), isWanted }
}

type Fake = ReturnType<typeof fakeStore>
const many = (length: number) => Array.from({ length }, (_, index) => anEntry(`e${index}`, index))

async function open(given: readonly ListEntry[], prepare = (_fake: Fake) => {}) {
  const fake = fakeStore(given)
  prepare(fake)
  const question$ = ObservableValue(question())
  const opened = openEntries(new Scope('test'), fake.store, listId, question$)
  await vi.waitFor(() =>
    expect([peek(opened.loading.state$).at, peek(opened.isLoadingMore$)]).toEqual(['loaded', false]),
  )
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
  const { change, entry, uuids, hold, question$, entries, askForReload } = await open([
    anEntry('a', 1),
    anEntry('b', 2),
    anEntry('c', 3),
  ])
  const letGo = hold('b')
  change(entry({ uuid: 'b' }).deprecate())
  question$.setValue(question(({ uuid }) => uuid !== 'b'))
  expect(uuids()).toEqual(['a', 'b', 'c'])
  entries.set('d', anEntry('d', 4))
  askForReload()
  await vi.waitFor(() => expect(uuids()).toEqual(['a', 'b', 'c', 'd']))
  letGo()
  expect(uuids()).toEqual(['a', 'c', 'd'])
  change(entry({ uuid: 'b' }).update({ deprecated_at: null }))
  expect(uuids()).toEqual(['a', 'c', 'd'])
})

test('a long list comes in parts, also while it changes, and is sorted and filtered here', async () => {
  const { change, entry, uuids, question$, total$ } = await open(many(12_345))
  expect([uuids().length, uuids()[12_344]]).toEqual([12_345, 'e12344'])
  question$.setValue(question(({ sortOrder }) => Number(sortOrder) < 3, 'desc'))
  expect(uuids()).toEqual(['e2', 'e1', 'e0'])
  change(entry({ uuid: 'e12344' }).update({ sortOrder: 1.5 }))
  expect([uuids(), peek(total$)]).toEqual([['e2', 'e12344', 'e1', 'e0'], 12_345])
})

const happenings: Record<string, (fake: Fake) => void> = {
  'entries come, move and go'({ change, entry }) {
    change(entry({ uuid: 'new' }).create({}))
    change(entry({ uuid: 'e1' }).update({ sortOrder: 7000.5 }))
    change(entry({ uuid: 'e2' }).deprecate())
  },
  'so many go that later ones move up into this page'({ change, entry }) {
    for (const { uuid } of many(80)) change(entry({ uuid }).deprecate())
  },
  'too much changes to name it'({ entries, askForReload }) {
    entries.delete('e3')
    askForReload()
  },
}
test.each(Object.keys(happenings).flatMap(what => [1, 2, 4].map(number => [what, number] as const)))(
  '%s while answer %i is on its way',
  async (what, number) => {
    let answers = 0
    // Two pages follow the first one, and the fourth answer begins a reload.
    const { uuids, entries, askForReload } = await open(many(6000), fake => {
      fake.faults.meanwhile = () => ++answers === number && happenings[what]?.(fake)
    })
    if (number === 4) askForReload()
    await vi.waitFor(() => expect(answers).toBeGreaterThanOrEqual(number))
    const live = [...entries.values()]
      .filter(entry => !entry.deprecated_at)
      .sort((one, other) => Number(one.sortOrder) - Number(other.sortOrder))
    await expect.poll(() => uuids().join() === live.map(({ uuid }) => uuid).join()).toBe(true)
  },
)

test('a list whose later pages do not come says so', async () => {
  const { store, faults } = fakeStore(many(200))
  faults.meanwhile = () => Object.assign(faults, { load: new Error('No answer') })
  const { loading } = openEntries(new Scope('test'), store, listId, ObservableValue(question()))
  await expect.poll(() => peek(loading.state$).at).toBe('failed')
})
