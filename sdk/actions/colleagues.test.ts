/**
 * Several people change many entries at once, each without a connection now and then. Whatever the order: nothing that
 * somebody wrote, and nobody who was assigned, vanishes unless that person, or somebody who saw it, took it away. And in
 * the end each sees what the server has.
 */
import { countBy, isEqual } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { QueuedAction } from '#contract/store'
import { toValue } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { createUUID, makeRandom, type Random } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import type { AnyAction, Ask, Collaborators } from '../interfaces'
import { openStore } from '../sync/testing'
import { openPerson, type Person } from '../testing/people'
import { makeTavrikFetch } from '../transport/tavrik-fetch'

function findDifferences(one: ListEntry | undefined, other: ListEntry | undefined): string[] {
  const names = new Set([...Object.keys(one ?? {}), ...Object.keys(other ?? {})]) as Set<keyof ListEntry>
  return [...names].filter(name => !isEqual(one?.[name] ?? null, other?.[name] ?? null))
}

async function run(seed: number): Promise<string[]> {
  const random: Random = makeRandom(seed)
  const opened = await openList()
  const { ask, list, listId, field, stages, share } = opened
  const [title, stage, notes, people] = ['title', 'stage', 'notes', 'assignments'].map(field) as ReturnType<
    typeof field
  >[]
  const keys = {
    title: `${title?.uuid}_text`,
    stage: `${stage?.uuid}_categories`,
    notes: `${notes?.uuid}_text`,
    people: `${people?.uuid}_persons`,
  } as const
  const tree = field('subtasks')
  await ask(
    'POST lists/:listAllId/entries-bulk',
    Array.from({ length: 6 }, (_, index) => ({ uuid: random.uuid(), ...toValue(keys.title, `Task ${index}`) })),
    list,
  )
  const tokens = [
    opened.signInSample(),
    ...(await Promise.all((['jonas', 'amira'] as const).map(name => share(name, 'listAdmin')))).map(
      ({ token }) => token,
    ),
  ]
  const team: Person[] = []
  for (const token of tokens) team.push(await openPerson(opened, token))
  const stacks = new Map(team.map(person => [person, { done: [] as string[] }]))
  const log: string[] = []

  /** By entry and thing: a word in its notes, or a person who is assigned. */
  const added: { uuid: string; thing: string; by: Person; action: string }[] = []
  const taken = new Set<string>()
  const dropped = new Set<string>()
  const archived = new Set<string>()
  const deleted = new Set<string>()
  let count = 0

  const thingsOf = (entry: ListEntry | undefined) => [
    ...(entry?.[keys.notes]?.split(/\s+|<[^>]+>/).filter(word => word && !['says', '/'].includes(word)) ?? []),
    ...(entry?.[keys.people] ?? []).map(id => `#${id}`),
  ]
  async function dispatch(person: Person, action: AnyAction, how: object = {}): Promise<string> {
    const uuid = random.uuid()
    const getBefore = person.watch()
    await person.optimisticState.dispatch({ ...action, waitForServerResponse: false, ...how, uuid } as never)
    stacks.get(person)?.done.push(uuid)
    note(person, getBefore(), uuid)
    return uuid
  }
  /** What the change has added and taken, as its person sees it. */
  function note(person: Person, before: ReadonlyMap<string, ListEntry>, action: string): void {
    for (const entry of person.entries()) {
      const had = thingsOf(before.get(entry.uuid))
      const has = thingsOf(entry)
      for (const thing of has) if (!had.includes(thing)) added.push({ uuid: entry.uuid, thing, by: person, action })
      for (const thing of had) if (!has.includes(thing)) taken.add(`${entry.uuid} ${thing}`)
      if (entry.deprecated_at && !before.get(entry.uuid)?.deprecated_at) archived.add(entry.uuid)
    }
    for (const uuid of before.keys()) if (!person.find(uuid)) deleted.add(uuid)
  }

  /** A text of one word would be one value, of which the later stays. */
  const word = (person: Person) => `says ${'MJA'[team.indexOf(person)]}${++count}`
  const live = (person: Person) => person.entries().filter(({ deprecated_at }) => !deprecated_at)
  const some = (entries: readonly ListEntry[], most: number) => {
    const left = [...entries]
    return Array.from(
      { length: Math.min(most, left.length) },
      () => left.splice(random.below(left.length), 1)[0] as ListEntry,
    )
  }
  const update = ({ uuid, ...entry }: ListEntry, values: EntryValues): AnyAction => ({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: {
      ...values,
      seen: Object.fromEntries(Object.keys(values).map(key => [key, entry[key as never] ?? null])),
    },
  })
  const notesWith = (entry: ListEntry, words: string) =>
    toValue(keys.notes, [entry[keys.notes], words].filter(Boolean).join(' '))
  const bulk = (
    fieldId: number | undefined,
    bulkAction: string,
    value: unknown,
    entries: readonly ListEntry[] | null,
  ): AnyAction => ({
    action: 'BULK_ACTION_LIST_ENTRIES',
    identifiers: { listId },
    payload: {
      listElementId: fieldId as number,
      bulkAction,
      value,
      selectAll: !entries,
      listEntryUuids: entries?.map(({ uuid }) => uuid) ?? [],
      filter: null,
      returnLimit: 100,
    },
  })
  const inStage = (id: number) => ({
    AND: { TERMS: [{ elementId: stage?.id, filterCategories: [id], modus: 'contains' }] },
  })
  const anybody = () => random.pick(team).userId

  const deeds: Record<string, (person: Person) => Promise<unknown> | unknown> = {
    async write(person) {
      const [entry] = some(live(person), 1)
      if (entry) await dispatch(person, update(entry, notesWith(entry, word(person))))
    },
    async assign(person) {
      const [entry] = some(live(person), 1)
      if (entry)
        await dispatch(
          person,
          update(entry, toValue(keys.people, [...new Set([...(entry[keys.people] ?? []), anybody()])])),
        )
    },
    async create(person) {
      const uuid = random.uuid()
      await dispatch(person, {
        action: 'CREATE_LIST_ENTRY',
        identifiers: { listId, uuid },
        payload: { ...toValue(keys.title, `New ${count}`), ...toValue(keys.notes, word(person)) },
      })
    },
    async paste(person) {
      const transaction = person.optimisticState.beginTransaction({ isDivisible: true })
      const before = [...some(live(person), 3)]
      for (const entry of before) await dispatch(person, update(entry, toValue(keys.notes, word(person))), transaction)
      await person.optimisticState.commitTransaction(transaction)
    },
    changeSome: person =>
      dispatch(
        person,
        random.pick([
          () => bulk(notes?.id, 'set', word(person), some(live(person), 3)),
          () => bulk(notes?.id, 'add', word(person), some(live(person), 3)),
          () => bulk(people?.id, 'set', [anybody()], some(live(person), 3)),
          () => bulk(people?.id, 'add', [anybody()], some(live(person), 3)),
          () => bulk(people?.id, 'remove', [anybody()], some(live(person), 3)),
        ])(),
      ),
    changeAll: person =>
      dispatch(
        person,
        random.pick([
          () => bulk(notes?.id, 'set', word(person), null),
          () => bulk(people?.id, 'set', [anybody()], null),
          () => bulk(stage?.id, 'set', [random.pick(stages)], null),
        ])(),
      ),
    archiveSome: person =>
      dispatch(person, {
        action: 'DEPRECATE_LIST_ENTRIES',
        identifiers: { listId },
        payload: {
          listEntryUuids: some(live(person), 2).map(({ uuid }) => uuid),
          shouldDeleteAll: false,
          removeEntriesFromReferences: false,
        },
      }),
    archiveAllDone: person =>
      dispatch(person, {
        action: 'DEPRECATE_LIST_ENTRIES',
        identifiers: { listId },
        payload: {
          listEntryUuids: [],
          filter: inStage(random.pick(stages)),
          shouldDeleteAll: true,
          removeEntriesFromReferences: false,
        },
      }),
    restoreAll: person =>
      dispatch(person, {
        action: 'RESTORE_LIST_ENTRIES',
        identifiers: { listId },
        payload: { listEntryUuids: [], filter: null, shouldRestoreAll: true },
      }),
    emptyArchive: person =>
      dispatch(person, {
        action: 'DELETE_LIST_ENTRIES',
        identifiers: { listId },
        payload: { listEntryUuids: [], filter: null, shouldDeleteAll: true },
      }),
    async move(person) {
      const [entry, above] = some(live(person), 2)
      if (!entry || !above || above[`${tree.uuid}_parents`]?.includes(entry.uuid)) return
      await dispatch(person, {
        action: 'UPDATE_PATH_OF_LIST_ENTRY',
        identifiers: { listId, uuid: entry.uuid },
        payload: {
          elementAllId: tree.uuid,
          beforeAnchorAllId: above.uuid,
          targetDepth: random.below(3),
          connected: null,
        },
      })
    },
    async undo(person) {
      const stack = stacks.get(person)?.done ?? []
      const uuid = stack.at(-1)
      if (!uuid) return
      const getBefore = person.watch()
      let isOver = false
      const reverting = person.optimisticState
        .revertAction({ uuid })
        .catch(error => {
          log.push(`  ${error.message}`)
          return { removeFromSourceStack: [uuid] }
        })
        .finally(() => {
          isOver = true
        })
      // What only the server can take back waits for an answer to that.
      while (!isOver) {
        await decide(person)
        await new Promise(resolve => setTimeout(resolve, 1))
      }
      const { removeFromSourceStack } = await reverting
      for (const gone of removeFromSourceStack) if (stack.includes(gone)) stack.splice(stack.lastIndexOf(gone), 1)
      // What others have written is no part of one's own change.
      const mine = new Set(added.filter(({ by }) => by === person).map(({ uuid, thing }) => `${uuid} ${thing}`))
      const own = new Set([...taken])
      note(person, getBefore(), uuid)
      for (const each of taken) if (!own.has(each) && !mine.has(each)) taken.delete(each)
    },
  }

  vi.spyOn(console, 'info').mockImplementation(() => {})
  const failures: string[] = []
  /** Nobody is to be held up by what colleagues did, unless the entry itself is gone. */
  async function decide(person: Person): Promise<boolean> {
    const failed: QueuedAction | undefined = person.optimisticState.getQueue().find(({ error }) => error)
    if (!failed) return false
    const { uuid } = failed.identifiers as { uuid?: string }
    const isExpected = (['DEPENDENCIES_CYCLE', 'NOT_AVAILABLE_OFFLINE'] as const).some(
      name => failed.error?.code === new TavrikError(name).toRecord().code,
    )
    if (!isExpected && !deleted.has(uuid as string))
      failures.push(`${failed.action} was refused: ${failed.error?.message}`)
    const queue = person.optimisticState.getQueue()
    await person.optimisticState.dropAction(failed)
    const left = new Set(person.optimisticState.getQueue().map(({ uuid }) => uuid))
    for (const { uuid } of queue) if (!left.has(uuid)) dropped.add(uuid)
    return true
  }

  const names = [...Object.keys(deeds), 'write', 'write', 'assign', 'write']
  for (let step = 0; step < 50; step++) {
    const person = random.pick(team)
    const name = random.pick(names)
    if (random.next() < 0.2) {
      person.setOnline(!person.isOnline())
      log.push(`${'MJA'[team.indexOf(person)]} is ${person.isOnline() ? 'online' : 'offline'}`)
    }
    if (person.isOnline() && random.next() < 0.5) await person.catchUp()
    log.push(`${'MJA'[team.indexOf(person)]} ${name}`)
    await deeds[name]?.(person)
    await decide(person)
  }
  for (const person of team) {
    person.setOnline(true)
    do await person.catchUp()
    while (await decide(person))
  }
  const stored = new Map(
    (await ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true, limit: 1000 } as never, list)).map(
      entry => [entry.uuid, entry],
    ),
  )
  for (const { uuid, thing, action } of added) {
    const entry = stored.get(uuid)
    if (!entry && !deleted.has(uuid) && !dropped.has(action)) failures.push(`${uuid} is gone, and nobody deleted it`)
    if (entry && !taken.has(`${uuid} ${thing}`) && !dropped.has(action) && !thingsOf(entry).includes(thing))
      failures.push(`${uuid} has lost ${thing}`)
  }
  /** With an entry goes what others have put below it meanwhile, and it comes back with it. */
  const isBelowArchived = (uuid: string) =>
    (stored.get(uuid)?.[`${tree.uuid}_parents`] ?? []).some(parent => archived.has(parent))
  for (const { uuid, deprecated_at } of stored.values())
    if (deprecated_at && !archived.has(uuid) && !isBelowArchived(uuid))
      failures.push(`${uuid} is archived, and nobody who saw it did that`)
  for (const person of team) {
    await person.catchUp()
    for (const uuid of new Set([...stored.keys(), ...person.entries().map(({ uuid }) => uuid)])) {
      const seen = person.find(uuid)
      const entry = stored.get(uuid)
      // What was archived before their copy was made is no part of it.
      const names = entry?.deprecated_at && !seen ? [] : findDifferences(seen, entry)
      if (names.length) failures.push(`${'MJA'[team.indexOf(person)]} sees ${uuid} with another ${names.join(', ')}`)
    }
  }
  for (const person of team) person.end()
  return failures.length ? [...new Set(failures), ...log] : []
}

/** The later ones have failed. */
test.each([...Array.from({ length: 20 }, (_, index) => index + 1), 25, 51, 111, 2161])(
  'nothing vanishes that nobody took away, seed %i',
  async seed => expect(await run(seed)).toEqual([]),
)

test('a paste of 1,500 rows arrives in parts, without the one that a colleague has deleted, and is one undo', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field } = opened
  const key = `${field('title').uuid}_text` as const
  const uuids = Array.from({ length: 1500 }, () => createUUID())
  await ask(
    'POST lists/:listAllId/entries-bulk',
    uuids.map((uuid, index) => ({ uuid, ...toValue(key, `Row ${index}`) })),
    list,
  )
  const mara = await openPerson(opened, opened.signInSample())
  const store = mara.optimisticState
  mara.setOnline(false)
  const transaction = store.beginTransaction({ isDivisible: true })
  for (const uuid of uuids) {
    const update = { action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload: toValue(key, 'Pasted') }
    await store.dispatch({ ...update, ...transaction, uuid: createUUID() } as never)
  }
  await store.commitTransaction(transaction)
  const last = store.getQueue().at(-1)?.uuid as string
  const gone = uuids[700] as string
  await ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [gone] }, list)
  await ask('PUT lists/:listAllId/entries-bulk/delete', { listEntryUuids: [gone] }, list)

  const readTitles = async () =>
    countBy(await ask('POST lists/:listAllId/entries/filter', { limit: 2000 }, list), ({ displayString = '' }) =>
      String(displayString).replace(/\d+/, ''),
    )
  mara.setOnline(true)
  await mara.catchUp()
  expect(await readTitles()).toEqual({ Pasted: 1499 })
  const told = mara.events.filter(({ name }) => name === 'workerError')
  expect(told).toMatchObject([{ workerErrorType: 'ENTRIES_GONE', data: { count: 1, value: 'Pasted' } }])

  await store.revertAction({ uuid: last })
  await mara.catchUp()
  expect(await readTitles()).toEqual({ 'Row ': 1499 })
  mara.end()
})

test('what somebody writes without a connection leaves a colleague’s words in place, whichever editor saves it', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, share } = opened
  const jonas = await share('jonas', 'listAdmin')
  const [title, notes] = [`${field('title').uuid}_text`, `${field('notes').uuid}_text`] as const
  const people = `${field('assignments').uuid}_persons` as const
  const uuid = createUUID()
  const address = { ...list, entryAllId: uuid }
  await ask('POST lists/:listAllId/entries', { uuid, ...toValue(title, 'Call the printer') }, list)
  const mara = await openPerson(opened, opened.signInSample())
  const byJonas = (values: EntryValues) => jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, address)
  const update = async (payload: EntryValues) => {
    const change: AnyAction = { action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload }
    const known = { ...change, uuid: createUUID() }
    await mara.optimisticState.dispatch(known as never)
    return known
  }
  const read = () => ask('GET lists/:listAllId/entries/:entryAllId', address)
  const told = () => mara.events.filter(({ name }) => name === 'workerError')

  mara.setOnline(false)
  await update({ ...toValue(title, 'Call the printer on Monday'), ...toValue(people, [mara.userId]) })
  // Made from one's own words, which no colleague has seen yet.
  await update(toValue(title, 'Call the printer on Tuesday'))
  // In a cell of the table, where the other one wrote in the details.
  await update({ ...toValue(notes, 'Ask for < 5 days'), ...toValue(`${field('notes').uuid}_textType`, 'plain') })
  await byJonas({ ...toValue(title, 'Call Inkwell, the printer'), ...toValue(people, [jonas.userId]) })
  await byJonas({ ...toValue(notes, '<p>Green</p>'), ...toValue(`${field('notes').uuid}_textType`, 'html') })
  mara.setOnline(true)
  await mara.catchUp()
  expect(await read()).toMatchObject({
    [title]: 'Call Inkwell, the printer on Tuesday',
    [people]: [jonas.userId, mara.userId],
    [notes]: '<p>Green</p><p>Ask for &lt; 5 days</p>',
    [`${field('notes').uuid}_textType`]: 'html',
  })
  expect(told()).toEqual([])

  // Of one word the later stays, and its writer hears of the other.
  await update(toValue(title, 'Printer'))
  await mara.catchUp()
  mara.setOnline(false)
  await update(toValue(title, 'Inkwell'))
  await byJonas(toValue(title, 'Fold'))
  mara.setOnline(true)
  await mara.catchUp()
  expect(await read()).toMatchObject({ [title]: 'Inkwell' })
  expect(told()).toMatchObject([{ workerErrorType: 'TEXT_REPLACED', data: { entry: 'Inkwell', value: 'Fold' } }])

  // Whoever takes back their own words reads of nobody else, also where a colleague wrote beside them.
  for (const [theirs, left] of [
    [undefined, 'Write the letter'],
    ['Write the long letter to Ana', 'Write the long letter'],
  ] as const) {
    await update(toValue(title, 'Write the letter'))
    const addition = await update(toValue(title, 'Write the letter to Ana'))
    await mara.catchUp()
    if (theirs) await byJonas(toValue(title, theirs))
    await mara.optimisticState.revertAction(addition)
    await mara.catchUp()
    expect(await read()).toMatchObject({ [title]: left })
  }
  expect(told().slice(1)).toEqual([])

  // An undo leaves what a colleague has corrected, and says so.
  const change = await update(toValue(title, '0171 5550101'))
  await mara.catchUp()
  await byJonas(toValue(title, '0171 5550102'))
  await mara.optimisticState.revertAction(change)
  await mara.catchUp()
  expect(await read()).toMatchObject({ [title]: '0171 5550102' })
  expect(told().slice(1)).toMatchObject([{ workerErrorType: 'CHANGED_SINCE' }])
  mara.end()
})

test('what a page shows and its store does not have is changed like the rest, beside what a colleague writes', async () => {
  const logged = vi.spyOn(console, 'error')
  const { ask, url, list, listId, field, share } = await openList()
  const jonas = await share('jonas', 'listUser')
  const notes = `${field('notes').uuid}_text` as const
  const task = { listId, uuid: createUUID() }
  const path = { ...list, entryAllId: task.uuid }
  await ask('POST lists/:listAllId/entries', { uuid: task.uuid, ...toValue(notes, 'Order the ropes') }, list)
  const { optimisticState, synchronization, inMemoryDb, end } = await openStore({ url, token: jonas.token })
  await vi.waitFor(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true), 60_000)
  await synchronization.deactivateListSynchronization({ listId })
  await inMemoryDb.update(step => step.set('LIST_ENTRY', task, null))
  expect(optimisticState.getData().get('LIST_ENTRY', task)).toBeUndefined()

  const { fetch } = globalThis
  let isFirst = true
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    if (isFirst && asked[1]?.method === 'PUT' && String(asked[0]).includes(task.uuid)) {
      isFirst = false
      await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(notes, 'Please order the ropes'), path)
    }
    return fetch(...asked)
  })
  const uuid = createUUID()
  const change: AnyAction = {
    action: 'UPDATE_LIST_ENTRY',
    identifiers: task,
    payload: toValue(notes, 'Order the ropes today'),
  }
  await optimisticState.dispatch({ ...change, uuid } as never)
  const read = async () => (await ask('GET lists/:listAllId/entries/:entryAllId', path))[notes]
  await expect.poll(read).toBe('Please order the ropes today')
  await optimisticState.revertAction({ uuid })
  await expect.poll(read).toBe('Please order the ropes')
  vi.unstubAllGlobals()
  expect(logged).not.toHaveBeenCalled()
  end()
})

test('whoever replaces a number, a date or a choice of a colleague that they have not seen is told of it', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, stages, addField, share } = opened
  const jonas = await share('jonas', 'listAdmin')
  const [guests, stay, done] = [await addField('Number'), await addField('Date'), stages.at(-1)]
  const [title, stage] = [`${field('title').uuid}_text`, `${field('stage').uuid}_categories`]
  const [number, date, endDate] = [`${guests.uuid}_number`, `${stay.uuid}_date`, `${stay.uuid}_endDate`]
  const uuid = createUUID()
  const began: object = { [title]: 'Alpine club', [number]: 12, [date]: '2031-03-03', [stage]: [stages[0]] }
  await ask('POST lists/:listAllId/entries', { uuid, ...(began as EntryValues) }, list)
  const mara = await openPerson(opened, opened.signInSample())

  const told = () => mara.events.flatMap(each => (each.name === 'workerError' ? each.data : []))
  const cases: [what: string, ours: object[], theirs: object, told: object[]][] = [
    ['a number', [{ [number]: 14 }], { [number]: 15 }, [{ entry: 'Alpine club', field: 'Number', value: '15' }]],
    ['one that both chose', [{ [number]: 16 }], { [number]: 16 }, []],
    ['with other work before it', [{ [title]: 'Club' }, { [number]: 17 }, { [number]: 18 }], { [number]: 19 }, [{}]],
    ['a day', [{ [date]: '2031-03-04' }], { [date]: '2031-03-08', [endDate]: '2031-03-09' }, [{ field: 'Date' }]],
    ['a task that was begun, and is finished', [{ [stage]: [done] }], { [stage]: [stages[1]] }, []],
    ['another field', [{ [number]: 20 }], { [date]: '2031-03-10', [endDate]: null }, []],
  ]
  for (const [what, ours, theirs, expected] of cases) {
    const before = told().length
    mara.setOnline(false)
    for (const payload of ours)
      await mara.optimisticState.dispatch({
        ...{ action: 'UPDATE_LIST_ENTRY', identifiers: { listId, uuid }, payload },
        uuid: createUUID(),
      } as never)
    await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', theirs as EntryValues, { ...list, entryAllId: uuid })
    mara.setOnline(true)
    await mara.catchUp()
    expect(told().slice(before), what).toMatchObject(expected)
    expect(await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid })).toMatchObject(
      ours.at(-1) as object,
    )
  }
  mara.end()
})

test('whoever sets a value for many entries is told once whose choices it replaced', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, stages, addField, share } = opened
  const jonas = await share('jonas', 'listAdmin')
  const [stage, guests] = [field('stage'), await addField('Number')]
  const title = `${field('title').uuid}_text` as const
  // More than the server answers with.
  const entries = Array.from({ length: 110 }, (_, index) => ({ uuid: createUUID(), ...toValue(title, `Job ${index}`) }))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  const mara = await openPerson(opened, opened.signInSample())
  const told = () => mara.events.flatMap(each => (each.name === 'workerError' ? each.data : []))

  const cases: [element: ListElement, key: string, ours: unknown, theirs: Record<number, unknown>, told: object[]][] = [
    [guests, 'number', 1, {}, []],
    [guests, 'number', 2, { 50: 7, 108: 8 }, [{ field: 'Number', entry: 'Job 50, Job 108', value: '7, 8' }]],
    [stage, 'categories', [stages[1]], { 109: [stages[2]] }, [{ entry: 'Job 109', value: 'Done', place: { listId } }]],
  ]
  for (const [element, key, value, theirs, expected] of cases) {
    const before = told().length
    mara.setOnline(false)
    const payload = { listElementId: element.id, bulkAction: 'set', value, filter: null }
    await mara.optimisticState.dispatch({
      ...{ action: 'BULK_ACTION_LIST_ENTRIES', identifiers: { listId }, uuid: createUUID() },
      payload: { ...payload, listEntryUuids: entries.map(({ uuid }) => uuid) },
    } as never)
    for (const [index, given] of Object.entries(theirs)) {
      const address = { ...list, entryAllId: entries[Number(index)]?.uuid as string }
      const values = toValue(`${element.uuid}_${key}` as 'x_number', given as number)
      await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, address)
    }
    mara.setOnline(true)
    await mara.catchUp()
    expect(told().slice(before)).toMatchObject(expected)
    const stored = await ask('POST lists/:listAllId/entries/filter', { limit: 200 }, list)
    expect(countBy(stored, entry => JSON.stringify(entry[`${element.uuid}_${key}` as never]))).toEqual({
      [JSON.stringify(value)]: entries.length,
    })
  }
  // What the answer says of others is no part of the entries.
  expect(mara.find(entries[109]?.uuid as string)).not.toHaveProperty('replacedValues')
  mara.end()
})

test('whoever changes many, or drags a card, without a connection hears where they are by now', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, stages, workspaceId } = opened
  const { id: targetListId } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Autumn', resourceType: 'database' },
    { workspaceAllId: workspaceId },
  )
  const title = `${field('title').uuid}_text` as const
  const [moved, movedToo, archived, dragged] = Array.from({ length: 4 }, () => createUUID()) as [string, ...string[]]
  const titles = {
    [moved]: 'Tent',
    [movedToo as string]: 'Stage',
    [archived as string]: 'Sign',
    [dragged as string]: 'Van',
  }
  const entries = Object.entries(titles).map(([uuid, text]) => ({ uuid, ...toValue(title, text) }))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  const mara = await openPerson(opened, opened.signInSample())
  mara.setOnline(false)
  const dispatch = (action: AnyAction) => mara.optimisticState.dispatch({ ...action, uuid: createUUID() } as never)
  const payload = { listElementId: field('notes').id, bulkAction: 'set', value: 'Ask Ana', filter: null }
  await dispatch({
    action: 'BULK_ACTION_LIST_ENTRIES',
    identifiers: { listId },
    payload: { ...payload, listEntryUuids: [moved, movedToo, archived] } as never,
  })
  await dispatch({
    action: 'REORDER_LIST_ENTRY',
    identifiers: { listId, uuid: dragged as string },
    payload: { beforeAnchorUuid: null, elementIdX: field('stage').id, valuesX: [stages[2]] },
  })
  const leaving = [moved, movedToo, dragged] as string[]
  const listEntryUuidMap = Object.fromEntries(leaving.map(uuid => [uuid, createUUID()]))
  const move = {
    listEntryUuids: leaving,
    listEntryUuidMap,
    targetListId: targetListId as number,
    deprecateSourceEntries: true,
  }
  await ask('PUT lists/:listAllId/entries-bulk/move', move, list)
  await ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [archived] }, list)
  mara.setOnline(true)
  await mara.catchUp()
  const told = mara.events.flatMap(event => (event.name === 'workerError' ? event.data : []))
  expect(told).toMatchObject([
    { entry: 'Tent, Stage', value: 'Ask Ana', movedTo: { listId: targetListId } },
    { entry: 'Sign', value: 'Ask Ana' },
    { entry: 'Van', value: 'Done', movedTo: { listId: targetListId } },
  ])
  mara.end()
})

test('whoever moves or copies many without a connection hears which of them a colleague has taken away before', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, workspaceId } = opened
  const makeList = (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name, resourceType: 'taskList' }, { workspaceAllId: workspaceId })
  const { id: autumn } = await makeList('Autumn')
  const { id: winter } = await makeList('Winter')
  const [tent, sign, van] = Array.from({ length: 3 }, () => createUUID()) as [string, string, string]
  const titles = { [tent]: 'Tent', [sign]: 'Sign', [van]: 'Van' }
  const title = `${field('title').uuid}_text` as const
  const entries = Object.entries(titles).map(([uuid, text]) => ({ uuid, ...toValue(title, text) }))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  const listEntryUuids = [tent, sign, van]
  const nameAnew = () => Object.fromEntries(listEntryUuids.map(uuid => [uuid, createUUID()]))
  const move = (targetListId: number | undefined, deprecateSourceEntries: boolean) => ({
    listEntryUuids,
    listEntryUuidMap: nameAnew(),
    targetListId: targetListId as number,
    deprecateSourceEntries,
  })
  const mara = await openPerson(opened, opened.signInSample())
  mara.setOnline(false)
  const changes: AnyAction[] = [
    { action: 'COPY_LIST_ENTRIES', identifiers: { listId }, payload: { listEntryUuids } },
    { action: 'MOVE_LIST_ENTRIES_TO_LIST', identifiers: { listId }, payload: move(autumn, false) },
    { action: 'MOVE_LIST_ENTRIES_TO_LIST', identifiers: { listId }, payload: move(autumn, true) },
  ]
  for (const change of changes)
    await mara.optimisticState.dispatch({ ...change, waitForServerResponse: false, uuid: createUUID() } as never)
  const left = { ...move(winter, true), listEntryUuids: [sign] }
  await ask('PUT lists/:listAllId/entries-bulk/move', left, list)
  await ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [van] }, list)
  mara.setOnline(true)
  await mara.catchUp()
  const told = mara.events.flatMap(event => (event.name === 'workerError' ? event : []))
  const data = { count: 2, entries: 'Sign, Van', listId }
  expect(told).toEqual(changes.map(() => ({ name: 'workerError', workerErrorType: 'ENTRIES_LEFT_BEHIND', data })))
  mara.end()
})

test('what was written for many into a field that is archived by now can still be read and copied', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, addField } = opened
  const uuids = [createUUID(), createUUID()]
  await ask(
    'POST lists/:listAllId/entries-bulk',
    uuids.map(uuid => ({ uuid })),
    list,
  )
  const remarks = await addField('Textfield')
  const mara = await openPerson(opened, opened.signInSample())
  mara.setOnline(false)
  const uuid = createUUID()
  const payload = {
    listElementId: remarks.id,
    bulkAction: 'set',
    value: 'Ask Ana',
    filter: null,
    listEntryUuids: uuids,
  }
  const change = { action: 'BULK_ACTION_LIST_ENTRIES', identifiers: { listId }, payload, uuid }
  await mara.optimisticState.dispatch(change as never)
  await ask('DELETE lists/:listAllId/elements/:elementAllId', { ...list, elementAllId: remarks.uuid })
  mara.setOnline(true)
  await mara.catchUp()
  expect(await mara.optimisticState.getActionErrorDetails({ uuid })).toMatchObject({ typed: 'Ask Ana' })
  mara.end()
})

test('one undo of a value of many leaves alone what a colleague has decided since, whatever the field holds', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, field, stages, addField, share } = opened
  const jonas = await share('jonas', 'listAdmin')
  const amira = await share('amira', 'listAdmin')
  const me = (await ask('GET auth/currentuser')).id
  const uuids = Array.from({ length: 4 }, () => createUUID()) as [string, string, string, string]
  const [mine, theirs] = uuids
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  type Case = [element: ListElement, key: string, before: unknown, set: unknown, byColleague: unknown]
  const cases: Case[] = [
    [field('stage'), 'categories', [stages[0]], [stages[1]], [stages[2]]],
    [await addField('Persons', { multiple: false }), 'persons', [me], [jonas.userId], [amira.userId]],
    [await addField('References', { childListUUID, multiple: false }), 'references', [mine], [theirs], [uuids[2]]],
    [await addField('Number'), 'number', 1, 2, 3],
    [await addField('Link'), 'link', 'https://a.example', 'https://b.example', 'https://c.example'],
    [await addField('Date'), 'date', '2031-03-03', '2031-03-04', '2031-03-05'],
  ]
  const valuesOf = (index: 2 | 4) =>
    Object.fromEntries(cases.map(each => [`${each[0].uuid}_${each[1]}`, each[index]])) as EntryValues
  await ask(
    'POST lists/:listAllId/entries-bulk',
    uuids.map(uuid => ({ uuid, ...valuesOf(2) })),
    list,
  )
  const mara = await openPerson(opened, opened.signInSample())
  const store = mara.optimisticState
  const told = () => mara.events.filter(({ name }) => name === 'workerError')
  const read = async (index: number) => {
    const [element, key] = cases[index] as Case
    const stored = await ask('POST lists/:listAllId/entries/filter', { limit: 10 }, list)
    return [mine, theirs].map(uuid => stored.find(entry => entry.uuid === uuid)?.[`${element.uuid}_${key}` as never])
  }

  for (const [index, [element, key, before, value, byColleague]] of cases.entries()) {
    const uuid = createUUID()
    const payload = { listElementId: element.id, bulkAction: 'set', value, listEntryUuids: uuids }
    const change = {
      action: 'BULK_ACTION_LIST_ENTRIES',
      identifiers: { listId },
      payload: { ...payload, filter: null },
    }
    await store.dispatch({ ...change, uuid } as never)
    await mara.catchUp()
    expect(await read(index)).toEqual([value, value])

    // What was undone without a connection meets the other change only later.
    const hears = index % 2 === 0
    mara.setOnline(hears)
    const valueKey = `${element.uuid}_${key}` as keyof EntryValues
    const decide = { [valueKey]: byColleague } as EntryValues
    await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', decide, { ...list, entryAllId: theirs })
    if (hears) await vi.waitFor(() => expect(mara.find(theirs)?.[valueKey]).toEqual(byColleague), 60_000)
    const { addToTargetStack } = await store.revertAction({ uuid })
    mara.setOnline(true)
    await mara.catchUp()
    expect(await read(index)).toEqual([before, byColleague])

    await store.revertAction({ uuid: addToTargetStack[0] as string })
    await mara.catchUp()
    expect(await read(index)).toEqual([value, byColleague])
  }
  // Where the undo knew of the other decision, what brings it back has nothing to do with that entry.
  expect(told()).toHaveLength(cases.length + Math.floor(cases.length / 2))
  expect(told()[0]).toMatchObject({ workerErrorType: 'CHANGED_SINCE', data: { count: 1 } })
  mara.end()
})

test('another list does not stay as a device has guessed it, although nothing comes for it any more', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const opened = await openList()
  const { ask, list, listId, workspaceId, addField } = opened
  const garden = { workspaceAllId: workspaceId }
  const { uuid: childListUUID, id } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Garden', resourceType: 'database' },
    garden,
  )
  const ofGarden = { listId: id as number }
  const grows = await addField('References', { childListUUID, multiple: true })
  const [fern, planting, watering] = [createUUID(), createUUID(), createUUID()] as const
  const planted = toValue(`${grows.uuid}_references`, [fern])
  await ask('POST lists/:listAllId/entries-bulk', [{ uuid: fern }], { listAllId: id })
  await ask('POST lists/:listAllId/entries-bulk', [{ uuid: planting, ...planted }, { uuid: watering }], list)
  const mara = await openPerson(opened, opened.signInSample())
  const { inMemoryDb, optimisticState } = mara
  await vi.waitFor(() => expect(inMemoryDb.isListAvailableOffline(ofGarden)).toBe(true), 60_000)
  await inMemoryDb.ensureListStateIsLoaded(ofGarden)

  mara.setOnline(false)
  await ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [planting] }, list)
  const stored = await ask('GET lists/:listAllId/entries/:entryAllId', { listAllId: id, entryAllId: fern })
  // The garden was brought up to date, and the tasks were not yet.
  await inMemoryDb.update(step => {
    const { id = 0, updated_at = '' } = stored
    const copy = step.get('LIST_SYNCHRONIZATION', ofGarden) ?? ofGarden
    step.set('LIST_ENTRY', { ...ofGarden, uuid: fern }, stored)
    step.set('LIST_SYNCHRONIZATION', ofGarden, { ...copy, nextWatermark: { id, updated_at } })
  })
  const payload = { listEntryUuids: [planting, watering], shouldDeleteAll: false, removeEntriesFromReferences: false }
  const archive: AnyAction = { action: 'DEPRECATE_LIST_ENTRIES', identifiers: { listId }, payload }
  await optimisticState.dispatch({ ...archive, uuid: createUUID() } as never)
  mara.setOnline(true)
  await mara.catchUp()
  const find = () => optimisticState.getData().get('LIST_ENTRY', { ...ofGarden, uuid: fern })
  await vi.waitFor(() => expect(findDifferences(find(), stored)).toEqual([]), 60_000)
  mara.end()
})

test('an answer that was overtaken does not bring back a task that is somebody else’s by now', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const { ask, url, list, listId, field, share } = await openList()
  const people = `${field('assignments').uuid}_persons` as const
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const task = { listId, uuid: createUUID() }
  const path = { ...list, entryAllId: task.uuid }
  await ask('POST lists/:listAllId/entries', { uuid: task.uuid, ...toValue(people, [jonas.userId]) }, list)
  let arrive = () => {}
  const whenArrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  const tavrikFetch = (collaborators: Collaborators) => {
    const made = makeTavrikFetch(collaborators)
    const { forAction } = made
    made.forAction = (...action) => {
      const send = forAction(...action)
      return (async (...asked: Parameters<Ask>) => {
        const answer = await send(...asked)
        await whenArrived
        return answer
      }) as Ask
    }
    return made
  }
  const device = await openStore({ url, token: jonas.token, parts: { tavrikFetch } })
  const { inMemoryDb, optimisticState } = device
  const find = () => inMemoryDb.getData().get('LIST_ENTRY', task)
  await vi.waitFor(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true), 60_000)
  await inMemoryDb.ensureListStateIsLoaded({ listId })
  const payload = toValue(`${field('title').uuid}_text`, 'Mine')
  const rename: AnyAction = { action: 'UPDATE_LIST_ENTRY', identifiers: task, payload }
  await optimisticState.dispatch({ ...rename, uuid: createUUID() } as never)
  const readTitle = async () => (await ask('GET lists/:listAllId/entries/:entryAllId', path)).displayString
  await expect.poll(readTitle).toBe('Mine')
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(people, []), path)
  await vi.waitFor(() => expect(find()).toBeUndefined(), 60_000)
  arrive()
  await vi.waitFor(() => expect(optimisticState.isQueueEmpty()).toBe(true), 60_000)
  expect(find()).toBeUndefined()
  device.end()
})

test('a task that its user gives away does not come back with the answer, when the device has let go of it before', async () => {
  const { ask, url, list, listId, field, share } = await openList()
  const people = `${field('assignments').uuid}_persons` as const
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const task = { listId, uuid: createUUID() }
  await ask('POST lists/:listAllId/entries', { uuid: task.uuid, ...toValue(people, [jonas.userId]) }, list)
  const device = await openStore({ url, token: jonas.token })
  const { inMemoryDb, optimisticState, synchronization } = device
  const find = () => inMemoryDb.getData().get('LIST_ENTRY', task)
  await vi.waitFor(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true), 60_000)
  await inMemoryDb.ensureListStateIsLoaded({ listId })
  await synchronization.whenIdle()

  // The server saves the change after the device has asked what is new, and before it asks what is gone.
  const [haveAsked, isSaved, mayArrive] = [openGate(), openGate(), openGate()]
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const address = String(asked[0])
    const isChange = asked[1]?.method === 'PUT' && address.includes(task.uuid)
    if (isChange) await haveAsked.opened
    if (address.includes('deleted-entries/sync')) await isSaved.opened
    const answer = await fetch(...asked)
    if (address.includes('/entries/sync')) haveAsked.open()
    if (!isChange) return answer
    isSaved.open()
    await mayArrive.opened
    return answer
  })
  const giveAway: AnyAction = { action: 'UPDATE_LIST_ENTRY', identifiers: task, payload: toValue(people, []) }
  await optimisticState.dispatch({ ...giveAway, uuid: createUUID() } as never)
  // As long as the whole list waits to be looked at, its entries alone are not asked for.
  const asking = setInterval(() => synchronization.eventuallySynchronizeListEntries({ listId }), 10)
  await haveAsked.opened
  clearInterval(asking)
  await vi.waitFor(() => expect(find()).toBeUndefined(), 60_000)
  mayArrive.open()
  await vi.waitFor(() => expect(optimisticState.isQueueEmpty()).toBe(true), 60_000)
  vi.unstubAllGlobals()
  expect(find()).toBeUndefined()
  device.end()
})

test('a task repeats by the rule of the server, also when the device has heard of it before the answer', async () => {
  const opened = await openList()
  const { ask, list, listId, field, signInSample } = opened
  const due = toValue(`${field('dueDate').uuid}_date`, '2131-03-05')
  const { id: entryId, uuid } = await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...due }, list)
  const device = await openPerson(opened, signInSample())
  const { inMemoryDb, optimisticState, synchronization } = device
  await synchronization.whenIdle()

  const [isSaved, mayArrive] = [openGate(), openGate()]
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const answer = await fetch(...asked)
    if (!String(asked[0]).endsWith('recurrence/rules') || asked[1]?.method !== 'POST') return answer
    isSaved.open()
    await mayArrive.opened
    return answer
  })
  const rule = { type: 'task', frequency: 'daily', interval: 1, timezone: 'Europe/Berlin' }
  const payload = { elementId: field('dueDate').id, entryId, rule }
  const repeat = { action: 'CREATE_RECURRENCE_RULE', identifiers: { listId }, payload, uuid: createUUID() }
  await optimisticState.dispatch(repeat as never)
  await isSaved.opened
  synchronization.triggerListSynchronization({ listId })
  const findRuleId = () => inMemoryDb.getData().get('LIST_ENTRY', { listId, uuid })?.occurrence?.ruleId
  await vi.waitFor(() => expect(findRuleId()).toBeGreaterThan(0), 60_000)
  mayArrive.open()
  await device.catchUp()
  vi.unstubAllGlobals()
  expect(findRuleId()).toBeGreaterThan(0)
  expect(Object.keys(inMemoryDb.getData().get('RECURRENCE_RULES', { listId }) ?? {})).toEqual([String(findRuleId())])
  device.end()
})

test('a list keeps the name that a colleague gave it later, although the answer to the own one comes last', async () => {
  const opened = await openList()
  const { ask, list, listId, signInSample } = opened
  const device = await openPerson(opened, signInSample())
  const [isSaved, mayArrive] = [openGate(), openGate()]
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...asked: Parameters<typeof fetch>) => {
    const answer = await fetch(...asked)
    if (!String(asked[1]?.body).includes('Own')) return answer
    isSaved.open()
    await mayArrive.opened
    return answer
  })
  const rename = { action: 'UPDATE_LIST', identifiers: { id: listId }, payload: { name: 'Own' }, uuid: createUUID() }
  await device.optimisticState.dispatch(rename as never)
  await isSaved.opened
  await ask('PUT lists/:listAllId', { name: 'Later' }, list)
  const findName = () => device.inMemoryDb.getData().get('LIST', { id: listId })?.name
  await vi.waitFor(() => expect(findName()).toBe('Later'), 60_000)
  mayArrive.open()
  await device.catchUp()
  vi.unstubAllGlobals()
  expect(findName()).toBe('Later')
  device.end()
})

function openGate() {
  let open = () => {}
  const opened = new Promise<void>(resolve => {
    open = resolve
  })
  return { open, opened }
}
