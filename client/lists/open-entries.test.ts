import { expect, test, vi } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { compileOrder } from '#shared/sorting/entry-order'
import type { DataStep } from '../../sdk/interfaces'
import { openTestStore } from '../store/testing'
import { type ListQuestion, openEntries } from './open-entries'

// Node.js paints nothing.
vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw))
vi.stubGlobal('cancelAnimationFrame', clearTimeout)

const listId = 1
const question = (isWanted: ListQuestion['isWanted'] = () => true, direction: 'asc' | 'desc' = 'asc'): ListQuestion => {
  const orderBy = [{ column: 'sortOrder', direction }]
  return { orderBy, order: compileOrder(orderBy, { listElements: [] }), isWanted }
}

type TestStore = Awaited<ReturnType<typeof openTestStore>>
const at = (uuid: string) => ({ listId, uuid })
const many = (length: number) => Array.from({ length }, (_, index) => anEntry(`e${index}`, { sortOrder: index }))

const put = (uuid: string, values: Partial<ListEntry>) => (step: DataStep) =>
  step.set('LIST_ENTRY', at(uuid), { ...(step.get('LIST_ENTRY', at(uuid)) as ListEntry), ...values })
/** Too many changes to name them. */
const replaceAll = (uuids: readonly string[]) => (step: DataStep) =>
  step.set(
    'LIST_ENTRIES',
    { listId },
    new Map(uuids.map(uuid => [uuid, step.get('LIST_ENTRY', at(uuid)) ?? anEntry(uuid)])),
  )

async function open(entries: readonly ListEntry[], prepare = (_opened: TestStore) => {}) {
  const opened = await openTestStore({ entries })
  prepare(opened)
  const question$ = ObservableValue(question())
  const shown = openEntries(new Scope('test'), opened.store, listId, question$)
  await expect.poll(() => [peek(shown.loading.state$).at, peek(shown.isLoadingMore$)]).toEqual(['loaded', false])
  const uuids = () => peek(shown.entries$).map(({ uuid }) => uuid)
  return {
    ...opened,
    ...shown,
    question$,
    uuids,
    shows: (...expected: string[]) => expect.poll(uuids).toEqual(expected),
  }
}

test('entries of others come, change, move and go', async () => {
  const { store, server, shows } = await open([anEntry('a', { sortOrder: 1 }), anEntry('b', { sortOrder: 2 })])
  await server.doElsewhere(store.entry(at('c')).create({ sortOrder: 3 }))
  await server.doElsewhere(store.entry(at('a')).reorder({ shouldBeLastInGroup: true }))
  await shows('b', 'c', 'a')
  await server.doElsewhere(store.entry(at('c')).deprecate())
  await shows('b', 'a')
})

test('what is changed together is shown at once, also where a part of it fails', async () => {
  const { store, entries$, showTogether, uuids } = await open(many(20))
  const drawn: string[] = []
  entries$.onChange(() => drawn.push(uuids().join()))
  const archive = (uuid: string) => store.dispatch(store.entry(at(uuid)).deprecate())
  const changing = showTogether(async () => {
    for (const { uuid } of many(18)) await archive(uuid)
    throw new Error('Out of room')
  })
  await expect(changing).rejects.toThrow('Out of room')
  expect(drawn).toEqual(['e18,e19'])
  await archive('e18')
  await expect.poll(uuids).toEqual(['e19'])
})

test('whoever edits an entry keeps it until they are done, whatever others do to it', async () => {
  const { store, server, shows, uuids, hold, question$ } = await open(['a', 'b', 'c'].map(uuid => anEntry(uuid)))
  const release = hold('b')
  await server.doElsewhere(store.entry(at('b')).deprecate())
  question$.setValue(question(({ uuid }) => uuid !== 'b'))
  expect(uuids()).toEqual(['a', 'b', 'c'])
  await server.change(replaceAll(['a', 'c', 'd']))
  await shows('a', 'b', 'c', 'd')
  release()
  expect(uuids()).toEqual(['a', 'c', 'd'])
  await server.doElsewhere(store.entry(at('a')).deprecate())
  await shows('c', 'd')
})

/** Ends when this store has heard of it, too. */
async function archiveElsewhere({ store, server }: Pick<TestStore, 'store' | 'server'>, uuid: string): Promise<void> {
  const told = new Promise(resolve => store.entries({ listId }).subscribe(resolve))
  await server.change(put(uuid, { deprecated_at: '2030-01-01T00:00:00.000Z' }))
  await told
}

test('an entry that was archived while it was edited does not come back with the next filter', async () => {
  const opened = await open(['a', 'b', 'c'].map(uuid => anEntry(uuid)))
  const { question$, hold, uuids } = opened
  const filter = (isWanted: ListQuestion['isWanted']) => question$.setValue({ ...peek(question$), isWanted })
  filter(({ uuid }) => uuid !== 'c')
  const release = hold('b')
  await archiveElsewhere(opened, 'b')
  expect(uuids()).toEqual(['a', 'b'])
  release()
  expect(uuids()).toEqual(['a'])
  filter(() => true)
  expect(uuids()).toEqual(['a', 'c'])
})

test('an entry that was archived while it was edited leaves also while others are on their way', async () => {
  const opened = await openTestStore({ entries: many(6000) })
  let answers = 0
  let goOn = () => {}
  const pause = new Promise<void>(resolve => {
    goOn = resolve
  })
  opened.onAnswer(({ type }) => (type === 'loadRequest' && ++answers === 3 ? pause : undefined))
  const shown = openEntries(new Scope('test'), opened.store, listId, ObservableValue(question()))
  await expect.poll(() => peek(shown.total$)).toBe(5000)
  const release = shown.hold('e200')
  await archiveElsewhere(opened, 'e200')
  release()
  expect(peek(shown.entries$).length).toBe(4999)
  goOn()
  await expect.poll(() => [peek(shown.entries$).length, peek(shown.isLoadingMore$)]).toEqual([5999, false])
})

test('a new entry stays in sight although the filter hides it, also after it was edited, until it is archived', async () => {
  const { store, server, shows, uuids, hold, showDespiteFilter, question$ } = await open([anEntry('a'), anEntry('b')])
  question$.setValue(question(({ uuid }) => uuid === 'a'))
  showDespiteFilter('new')
  await server.doElsewhere(store.entry(at('new')).create({}))
  await expect.poll(() => uuids().toSorted()).toEqual(['a', 'new'])
  const release = hold('new')
  release()
  expect(uuids().toSorted()).toEqual(['a', 'new'])
  await server.doElsewhere(store.entry(at('new')).deprecate())
  await shows('a')
})

test('the next part of a long list is on its way while one is worked on', async () => {
  const { store } = await openTestStore({ entries: many(12_345) })
  const events: string[] = []
  const accessor = store.entries({ listId })
  const load: typeof accessor.load = params => {
    events.push(`ask from ${params?.skip}`)
    return accessor.load(params)
  }
  const noting = { entries: () => ({ ...accessor, load }) }
  const { total$, isLoadingMore$ } = openEntries(new Scope('test'), noting, listId, ObservableValue(question()))
  total$.onChange(total => events.push(`show ${total}`))
  await expect.poll(() => [peek(total$), peek(isLoadingMore$)]).toEqual([12_345, false])
  const first = ['ask from 0', 'show 100', 'ask from 0']
  expect(events).toEqual([...first, 'ask from 4950', 'show 5000', 'ask from 9900', 'show 9950', 'show 12345'])
})

test('a long list comes in parts, also while it changes, and is sorted and filtered here', async () => {
  const { server, shows, uuids, question$, total$ } = await open(many(12_345))
  expect([uuids().length, uuids()[12_344]]).toEqual([12_345, 'e12344'])
  question$.setValue(question(({ sortOrder }) => Number(sortOrder) < 3, 'desc'))
  expect(uuids()).toEqual(['e2', 'e1', 'e0'])
  await server.change(put('e12344', { sortOrder: 1.5 }))
  await shows('e2', 'e12344', 'e1', 'e0')
  expect(peek(total$)).toBe(12_345)
})

test('what happens while a long list is being filtered holds over that filter', async () => {
  const { question$, entries$, uuids, hold, store, server } = await open(many(600))
  const drawn: string[] = []
  entries$.onChange(() => drawn.push(uuids().join()))
  /** So slow that the rest of the list has to wait for the next turn. */
  const filterSlowly = (wanted: string) => {
    const isWanted = ({ uuid }: ListEntry) => {
      const end = performance.now() + (uuid === 'e0' ? 10 : 0)
      while (performance.now() < end);
      return uuid === wanted
    }
    question$.setValue({ ...peek(question$), isWanted })
  }
  filterSlowly('e1')
  filterSlowly('e2')
  expect(drawn).toEqual([])
  await expect.poll(() => drawn).toEqual(['e2'])
  filterSlowly('e3')
  const release = hold('e4')
  expect(drawn.at(-1)).toBe('e3,e4')
  filterSlowly('e5')
  release()
  expect(drawn.at(-1)).toBe('e5')
  filterSlowly('e6')
  await server.doElsewhere(store.entry(at('e6')).deprecate())
  await expect.poll(() => drawn.at(-1)).toBe('')
})

const happenings: Record<string, (opened: TestStore) => Promise<unknown>> = {
  'entries come, move and go': ({ store, server }) =>
    Promise.all([
      server.doElsewhere(store.entry(at('new')).create({})),
      server.change(put('e1', { sortOrder: 7000.5 })),
      server.doElsewhere(store.entry(at('e2')).deprecate()),
    ]),
  'so many go that later ones move up into this page': ({ store, server }) =>
    server.doElsewhere(store.entries({ listId }).deprecate({ listEntryUuids: many(80).map(({ uuid }) => uuid) })),
  'too much changes to name it': ({ server }) =>
    server.change(replaceAll(many(6000).flatMap(({ uuid }) => (uuid === 'e3' ? [] : uuid)))),
}
test.each(Object.keys(happenings).flatMap(what => [1, 2, 4].map(number => [what, number] as const)))(
  '%s while answer %i is on its way',
  async (what, number) => {
    let answers = 0
    // Two pages follow the first one, and the fourth answer begins a reload.
    const { store, server, uuids } = await open(many(6000), opened =>
      opened.onAnswer(async request => {
        if (request.type === 'loadRequest' && ++answers === number) await happenings[what]?.(opened)
      }),
    )
    if (number === 4) await server.change(replaceAll(many(6000).map(({ uuid }) => uuid)))
    await expect.poll(() => answers).toBeGreaterThanOrEqual(number)
    const orderBy = [{ column: 'sortOrder', direction: 'asc' as const }]
    const live = await store.entries({ listId }).load({ orderBy, limit: 10_000 })
    await expect.poll(() => uuids().join()).toBe(live.map(({ uuid }) => uuid).join())
  },
)

test('a list whose later pages do not come says so', async () => {
  const { store, onAnswer } = await openTestStore({ entries: many(200) })
  let answers = 0
  onAnswer(() => {
    if (++answers > 1) throw new TavrikError('UNKNOWN_ERROR')
  })
  const { loading } = openEntries(new Scope('test'), store, listId, ObservableValue(question()))
  await expect.poll(() => peek(loading.state$).at).toBe('failed')
})
