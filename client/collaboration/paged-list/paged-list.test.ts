import { expect, test } from 'vitest'
import { peek, Scope } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { type PageQuestion, pagedList } from './paged-list'

interface Message {
  uuid: string
  id?: number
}

const byAge = (records: readonly Message[]) =>
  [...records].sort((one, other) => (other.id ?? Number.POSITIVE_INFINITY) - (one.id ?? Number.POSITIVE_INFINITY))

/** A server whose answers wait until they are let go, and a list that follows it. */
function open(count: number, options: { mostHeld?: number; canTarget?: boolean; load?: () => Promise<never> } = {}) {
  let all: Message[] = Array.from({ length: count }, (_, index) => ({ uuid: `m${index}`, id: index }))
  const waiting: (() => void)[] = []
  const scope = new Scope('test')
  const list = pagedList<Message>(scope, {
    load: ({ skip, limit, targetUuid }: PageQuestion) =>
      new Promise(resolve => {
        const newestFirst = byAge(all)
        const place = newestFirst.findIndex(({ uuid }) => uuid === targetUuid)
        const skipped = targetUuid ? Math.max(place - Math.round(limit / 2), 0) : skip
        const records = newestFirst.slice(skipped, skipped + limit)
        waiting.push(() => resolve({ records, skipped, thereAreMoreResults: skipped + limit < newestFirst.length }))
      }),
    sort: byAge,
    firstPage: 10,
    pageSize: 20,
    ...options,
  })
  const answer = async () => {
    waiting.shift()?.()
    await new Promise(resolve => setImmediate(resolve))
  }
  return {
    list,
    answer,
    async answerAll() {
      while (waiting.length) await answer()
    },
    write() {
      const message = { uuid: `m${all.length}`, id: all.length }
      all = [...all, message]
      list.add([message])
    },
    held: () => peek(list.records$).map(({ id }) => id as number),
    newest: () => all.length - 1,
  }
}

const isWhole = (ids: readonly number[]) => ids.every((id, index) => id === (ids[0] as number) - index)

/** A small random generator, so that a run can be had again by its number. */
function randomFrom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648
    return Math.floor((state / 2_147_483_648) * below)
  }
}

test.each<[string, { mostHeld?: number; canTarget?: boolean }]>([
  ['with all that was seen', {}],
  ['with a bound', { mostHeld: 45 }],
  ['where no record can be looked up', { canTarget: false }],
])('no message is missing or double, in whatever order answers and news arrive: %s', async (_case, options) => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = randomFrom(seed)
    const { list, answer, answerAll, write, held, newest } = open(200, options)
    await answerAll()
    if (options.canTarget !== false) {
      void list.reload(`m${random(200)}`)
      await answerAll()
    }
    for (let step = 0; step < 60; step++) {
      const reload = () => void list.reload(options.canTarget === false ? undefined : `m${random(200)}`)
      const more = [list.loadOlder, list.loadNewer]
      const steps = [write, write, answer, answer, answer, ...more, ...more, () => void list.refresh(), reload]
      void steps[random(steps.length)]?.()
      await new Promise(resolve => setImmediate(resolve))
      expect(isWhole(held()), `seed ${seed}, step ${step}: ${held()}`).toBe(true)
    }
    await answerAll()
    for (let pages = 0; peek(list.hasNewer$) && pages < 50; pages++) {
      void list.loadNewer()
      await answerAll()
    }
    expect([held()[0], isWhole(held())], `seed ${seed}`).toEqual([newest(), true])
  }
})

test('what is written before the first page has come stands above it, and alone it is not taken for all there is', async () => {
  const { list, answerAll, held } = open(30)
  list.add([{ uuid: 'mine' }])
  expect(peek(list.state$).at).toBe('loading')
  await answerAll()
  expect(held().slice(0, 3)).toEqual([undefined, 29, 28])
})

test('what is written where nothing could be loaded is seen, and is not taken for all there is either', async () => {
  const { list } = open(30, { load: () => Promise.reject(new Error('offline')) })
  await new Promise(resolve => setImmediate(resolve))
  list.add([{ uuid: 'theirs', id: 30 }])
  expect(peek(list.state$).at).toBe('failed')
  list.add([{ uuid: 'mine' }])
  expect([peek(list.state$).at, peek(list.hasOlder$)]).toEqual(['loaded', true])
})

test('what the device holds stands in for a first page that got lost, until that comes', async () => {
  let isCut = true
  const list = pagedList<Message>(new Scope('test'), {
    async load() {
      if (isCut) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
      return { records: [3, 2, 1].map(id => ({ uuid: `m${id}`, id })), thereAreMoreResults: false }
    },
    loadPart: async () => [{ uuid: 'mine' }, { uuid: 'm2', id: 2 }],
    sort: byAge,
  })
  const read = () => [peek(list.records$).map(({ uuid }) => uuid), peek(list.hasOlder$), peek(list.more$).at]
  await new Promise(resolve => setImmediate(resolve))
  expect(read()).toEqual([['mine', 'm2'], true, 'idle'])
  await list.loadOlder()
  expect(read()).toEqual([['mine', 'm2'], true, 'failed'])
  isCut = false
  await list.loadOlder()
  expect(read()).toEqual([['mine', 'm3', 'm2', 'm1'], false, 'idle'])
})

test('bringing it up to date makes the list no longer than what came', async () => {
  const { list, answerAll, write, held } = open(100)
  await answerAll()
  for (let count = 0; count < 5; count++) {
    write()
    void list.refresh()
    await answerAll()
  }
  expect(held()).toEqual(Array.from({ length: 15 }, (_, index) => 104 - index))
})

test('a message that waits to be sent stays at the newest end, and a deleted one does not come back with a slow answer', async () => {
  const { list, answerAll, held } = open(30)
  await answerAll()
  list.add([{ uuid: 'mine' }])
  void list.loadOlder()
  list.remove(['m25'])
  await answerAll()
  expect(held().slice(0, 6)).toEqual([undefined, 29, 28, 27, 26, 24])
  list.change([{ uuid: 'mine', id: 30 }])
  expect(held()[0]).toBe(30)
})
