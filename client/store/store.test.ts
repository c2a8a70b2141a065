import { expect, onTestFinished, test, vi } from 'vitest'
import type { StoreRequest } from '#contract/store'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { makeBlocks, makeLoads } from './building-blocks'
import makeElementAccessors from './elements.accessors'
import makeEntryAccessors from './entries.accessors'
import { makeStoreEvents } from './events'
import makeListAccessors from './lists.accessors'
import { makeHistory } from './undo'

/** The page's side, over a store that answers each question with its own number, or with one record of that uuid. */
function open() {
  const asked: StoreRequest[] = []
  const ask = vi.fn(async (request: StoreRequest): Promise<unknown> => {
    const number = asked.push(request)
    return 'resource' in request && request.resource === 'LIST_ELEMENTS' ? [{ uuid: number }] : number
  })
  const loads = makeLoads(ask, 'page')
  const events = makeStoreEvents(loads.drop)
  const blocks = makeBlocks({ ask }, events, loads)
  const change = (
    resource: 'ACCESS_TOKEN' | 'LIST' | 'LIST_ENTRIES' | 'LIST_ELEMENTS',
    identifiers: object,
    changes: object,
  ) => events.handleEvent({ name: 'resourceChanged', resource, identifiers, changes })
  return {
    asked,
    ask,
    events,
    change,
    ...makeListAccessors(blocks),
    ...makeElementAccessors(blocks),
    ...makeEntryAccessors(blocks),
  }
}
const settled = () => new Promise(resolve => setTimeout(resolve))

test('equal questions share an answer, until what they are about changes or they fail', async () => {
  const { ask, change, list, entry, entries } = open()
  const load = (id: number) => list({ id }).load()
  expect(await Promise.all([load(1), load(1), load(2)])).toEqual([1, 1, 2])
  change('LIST', { id: 1 }, { changed: {} })
  expect([await load(1), await load(1), await load(2)]).toEqual([3, 3, 2])

  const { load: loadEntry } = entry({ listId: 1, uuid: 'e' })
  expect(await Promise.all([loadEntry(), loadEntry({ loadFromCache: true }), loadEntry()])).toEqual([4, 5, 4])
  expect(await loadEntry()).toBe(6)
  expect(await Promise.all([entries({ listId: 1 }).load(), entries({ listId: 1 }).load()])).toEqual([7, 8])

  change('LIST', {}, {})
  ask.mockRejectedValueOnce(new Error('no connection'))
  await expect(load(1)).rejects.toThrow('no connection')
  expect(await load(1)).toBe(9)
})

test('nothing that was answered to one person is handed to the next', async () => {
  const { change, elements } = open()
  const first = await elements({ listId: 1 }).load()
  change('ACCESS_TOKEN', {}, { changed: 'another' })
  expect(await elements({ listId: 1 }).load()).not.toEqual(first)
})

test('where the store names no record, whoever follows one gets it loaded anew', async () => {
  const { change, list } = open()
  const heard = vi.fn()
  list({ id: 1 }).subscribe(heard)
  change('LIST', { id: 1 }, { reloadNeeded: true })
  await settled()
  expect(heard.mock.calls).toEqual([[1]])
})

test('each hears of its own records, also where they are not named, with what is new already there, and a failing one stops nobody', async () => {
  const { change, entry, entries, elements, events } = open()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: unknown[] = []
  const hear = (name: string) => (value: unknown) => void heard.push([name, value])
  const one = { listId: 1, uuid: 'a' }
  entry(one).subscribe(() => {
    throw new Error('on this screen')
  })
  entry(one).subscribe(hear('entry'))
  entries({ listId: 1 }).subscribe(hear('entries'))
  entries({ listId: 1 }).onReloadNeeded(hear('reload'))
  events.onApplicationEvent(([name]) => heard.push(name))

  change('LIST_ENTRIES', { listId: 1 }, { changed: [{ listId: 1, uuid: 'b' }] })
  change('LIST_ENTRIES', { listId: 2 }, { changed: [one] })
  change('LIST_ENTRIES', { listId: 1 }, { removed: [one] })
  change('LIST_ENTRIES', { listId: 1 }, { reloadNeeded: true, user: 'Mara' })
  await settled()
  expect(heard).toEqual([
    'tavrik-collection-listentries-changed',
    'tavrik-collection-listentries-changed',
    'tavrik-collection-listentries-removed',
    ['entries', { changed: [{ listId: 1, uuid: 'b' }] }],
    ['entry', one],
    ['entries', { removed: [one] }],
    ['entry', 1],
    ['reload', 'Mara'],
  ])

  heard.length = 0
  const { load, subscribe } = elements({ listId: 1 })
  expect(await load()).toEqual([{ uuid: 2 }])
  const stop = subscribe(hear('fields'))
  change('LIST_ELEMENTS', { listId: 1 }, { added: [{ uuid: 3 }] })
  stop()
  change('LIST_ELEMENTS', { listId: 1 }, { removed: [{ uuid: 3 }] })
  await settled()
  expect(heard.slice(2)).toEqual([
    ['fields', { added: [{ uuid: 3 }], elements: [{ uuid: 3 }], elementsMap: { 3: { uuid: 3 } } }],
  ])
})

test('what is undone can be redone, until something else is done', async () => {
  const revert = vi.fn(async ({ uuid }: { uuid: string }) => ({
    removeFromSourceStack: [uuid],
    addToTargetStack: [`${uuid}'`],
  }))
  const { note, undo, redo, followChangeContext } = makeHistory(revert)
  let openList = 'Rebrand'
  const restored: unknown[] = []
  followChangeContext({
    getCurrent: () => openList,
    restore: context => restored.push(context),
    mayTakeBack: () => true,
  })
  await expect(undo()).rejects.toThrow('Nothing to undo.')
  note({ uuid: 'a', action: 'UPDATE_LIST' })
  openList = 'Suppliers'
  note({ uuid: 'b', action: 'UPDATE_LIST' })
  const undoing = undo()
  await expect(undo()).rejects.toThrow('Undo or redo in progress.')
  await undoing
  await redo()
  await undo()
  revert.mockRejectedValueOnce(new Error('This action cannot be undone.'))
  await expect(undo()).rejects.toThrow('cannot be undone')
  await undo()
  note({ uuid: 'c', action: 'UPDATE_LIST' })
  await expect(redo()).rejects.toThrow('Nothing to redo.')
  expect(revert.mock.calls.map(([{ uuid }]) => uuid)).toEqual(['b', "b'", "b''", 'a', 'a'])
  expect(restored, 'where each change was made').toEqual(['Suppliers', 'Suppliers', 'Suppliers', 'Rebrand'])
})

test('what its user may not take back is left alone, unless it has not been sent, and leaves the way free', async () => {
  const undone: string[] = []
  const unsent = new Set(['made offline'])
  const { note, undo, followChangeContext } = makeHistory(
    async ({ uuid }) => {
      undone.push(uuid)
      return { removeFromSourceStack: [uuid], addToTargetStack: [] }
    },
    uuid => unsent.has(uuid),
  )
  const mayTakeBack = ({ action }: { action: string }) => action !== 'CREATE_LIST_ENTRY'
  followChangeContext({ getCurrent: () => null, restore: () => {}, mayTakeBack })
  note({ uuid: 'typed', action: 'UPDATE_LIST_ENTRY' })
  note({ uuid: 'made', action: 'CREATE_LIST_ENTRY' })
  note({ uuid: 'made offline', action: 'CREATE_LIST_ENTRY' })
  await undo()
  await expect(undo()).rejects.toMatchObject({ key: 'FORBIDDEN' })
  await undo()
  expect(undone).toEqual(['made offline', 'typed'])
})

test('a new entry goes with its first title, which it keeps where it stays, unless that is still to be sent', async () => {
  const undone: string[] = []
  const unsent = new Set<string>()
  const revert = async ({ uuid }: { uuid: string }) => {
    undone.push(uuid)
    return { removeFromSourceStack: [uuid], addToTargetStack: [`${uuid}'`] }
  }
  const { note, undo, redo } = makeHistory(revert, uuid => unsent.has(uuid))
  note({ uuid: 'before', action: 'UPDATE_LIST' })
  for (const uuid of ['made', 'titled'])
    note({ uuid, action: 'CREATE_LIST_ENTRY', identifiers: { listId: 1, uuid: 'idea' }, step: 'idea' })
  await undo()
  await redo()
  await undo()
  await undo()
  expect(undone.splice(0)).toEqual(['made', "made'", "made''", 'before'])

  for (const uuid of ['made', 'titled'])
    note({ uuid, action: 'CREATE_LIST_ENTRY', identifiers: { listId: 1, uuid: 'plan' }, step: 'plan' })
  unsent.add('titled')
  await undo()
  expect(undone).toEqual(['titled', 'made'])
})

test('a paste of many rows is one step, before which the former ones are still there', async () => {
  const undone: string[] = []
  const { note, undo } = makeHistory(async ({ uuid }) => {
    undone.push(uuid)
    return { removeFromSourceStack: [uuid], addToTargetStack: [] }
  })
  for (let step = 1; step <= 1001; step++) note({ uuid: `typed ${step}`, action: 'UPDATE_LIST' })
  for (let row = 1; row <= 1200; row++) note({ uuid: `row ${row}`, action: 'UPDATE_LIST_ENTRY', step: 'paste' })
  await undo()
  expect(undone).toHaveLength(1200)
  for (let step = 0; step < 999; step++) await undo()
  expect(undone.at(-1)).toBe('typed 3')
  await expect(undo()).rejects.toThrow('Nothing to undo.')
})

test('what has no way back is said once and leaves the way free; what only failed stays on top', async () => {
  const failures = [new TavrikError('BAD_REQUEST'), new TavrikError('UNKNOWN_ERROR')]
  const revert = vi.fn(async ({ uuid }: { uuid: string }) => {
    const failure = uuid === 'a' ? undefined : failures.shift()
    if (failure) throw failure
    return { removeFromSourceStack: [uuid], addToTargetStack: [] }
  })
  const { note, undo } = makeHistory(revert)
  for (const uuid of ['a', 'ticked', 'copied']) note({ uuid, action: 'UPDATE_LIST' })
  await expect(undo()).rejects.toMatchObject({ key: 'BAD_REQUEST' })
  await expect(undo()).rejects.toMatchObject({ key: 'UNKNOWN_ERROR' })
  await undo()
  await undo()
  expect(revert.mock.calls.map(([{ uuid }]) => uuid)).toEqual(['copied', 'ticked', 'ticked', 'a'])
})

test.each<[ErrorKey, number]>([
  ['NOT_FOUND', 0],
  ['UNAUTHENTICATED', 0],
  ['UNKNOWN_ERROR', 1],
])('of a followed record that ends with %s, %i errors are logged', async (key, count) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const subscribe = vi.fn()
  const { makeSubscribe } = makeBlocks({} as never, { subscribe } as never, {} as never)
  const transform = () => Promise.reject(new TavrikError(key))
  makeSubscribe({ resource: 'LIST_ELEMENTS', identifiers: { listId: 1 }, transform } as never)(() => {})
  log.mockClear()
  await subscribe.mock.calls[0]?.[2]({})
  expect(log).toHaveBeenCalledTimes(count)
})

test('what went wrong before anybody listened is told once, to the first who does', () => {
  const { events } = open()
  const fail = (data: string) => events.handleEvent({ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data })
  const heard: unknown[][] = [[], []]
  fail('early')
  for (const told of heard) events.readers.onWorkerError(({ data }) => void told.push(data))
  fail('late')
  expect(heard).toEqual([['early', 'late'], ['late']])
})
