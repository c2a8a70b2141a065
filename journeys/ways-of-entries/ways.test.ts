/**
 * Whatever becomes of an entry, everything else follows: views, sums and search, with a copy of the list and without
 * one, reminders, formulas, references, history, notifications, other devices, one that was switched off meanwhile, and
 * somebody who sees only what is assigned to them. What breaks is named by its follower and its way.
 */
import { isEqual, mapKeys, pickBy } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { Reminder } from '#contract/reminders'
import { openReadingStore } from '../../sdk/queries/testing'
import { openStore } from '../../sdk/sync/testing'
import { openComputer, openGarden, type Task } from './garden'
import { archived, prepareWay, type WayContext, ways } from './ways'

/**
 * String() turns a missing title into a word, which then shows up as a difference.
 */
const titlesOf = (entries: readonly ListEntry[]) => entries.map(({ displayString }) => String(displayString))
const byUuid = (entries: readonly ListEntry[]) => new Map(entries.map(entry => [entry.uuid, entry]))
const isLive = ({ deprecated_at }: { deprecated_at?: string | null }) => !deprecated_at
/**
 * Picks by the name of the key. References are not among these, so a change to them alone does not
 * count as one that the history must tell.
 */
const isOwnValue = (_: unknown, name: string) => /deprecated_at|_(text|number|persons|date|categories)$/.test(name)
/** Each as often as it is there once more on one side. */
function findDifferences(got: readonly string[], wanted: readonly string[]): string[] {
  // A copy, because matches are struck out of it. Got a, a, b and wanted a, b, c: the first a and
  // the b are struck out, which leaves "lacks c" and "has a". The order plays no part.
  const left = [...wanted]
  const further = got.filter(each => {
    const place = left.indexOf(each)
    if (place >= 0) left.splice(place, 1)
    return place < 0
  })
  return [...left.map(each => `lacks ${each}`), ...further.map(each => `has ${each}`)]
}

test('everything follows each way to change an entry', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const garden = await openGarden()
  const { ask, url, signInSample, listId, list, jonas, fern, hours, field } = garden
  const listIds = [listId, garden.garden.id, garden.autumn.id]
  // Brings archived entries too, and a limit high enough that nothing is cut off.
  const all = { limit: 1000, allowDeprecated: true }
  const computer = await openComputer(garden)
  const contexts = new Map<string, WayContext>()
  // Both tasks of each way are there before the first way runs and before the other devices open,
  // so these start from the same state. Each context is kept under the name of its way.
  for (const way of Object.keys(ways)) contexts.set(way, await prepareWay(garden, computer, way))
  const open = (token: string, ids: number[], isKeeping = true) =>
    openReadingStore({ url, token, listIds: ids, isKeeping })
  const phone = await open(signInSample(), listIds)
  // Reads without a copy of the lists, unlike the phone, so both kinds of reading are compared
  // with the same expectations.
  const browser = await open(signInSample(), listIds, false)
  const laptop = await open(signInSample(), listIds)
  // Ends before the ways run, so its disk stays at the state from before them until it is opened
  // again below.
  laptop.end()
  // Jonas has been given this one list alone.
  const device = await open(jonas.token, [listId])
  // The tasks were not made through the computer's own dispatch, so it has to learn of them before
  // it changes them.
  await computer.catchUp()
  // compareCopy takes the entries from memory without loading them first.
  for (const { inMemoryDb } of [computer, phone]) await inMemoryDb.ensureStatesAreLoaded({ listIds, workspaceIds: [] })
  // The tasks as they were made, by which findUntold tells what has changed since.
  const formerly = byUuid([...contexts.values()].flatMap(({ first, second }) => [first, second]))
  // Taken after the tasks were made, so that their making does not pass for news of a later
  // change.
  const begun = new Date().toISOString()
  // One after another, since they share one computer, and whenSent waits for its whole queue.
  for (const [way, [go]] of Object.entries(ways)) await go(contexts.get(way) as WayContext)
  // Opened on the disk that the laptop left, so it has to catch up with everything that happened
  // meanwhile.
  const wokenLaptop = await openStore({ url, token: signInSample(), disk: laptop.disk })
  await wokenLaptop.inMemoryDb.ensureStatesAreLoaded({ listIds, workspaceIds: [] })
  await wokenLaptop.command('syncAllUserResources', undefined)

  // The names get the same prefix that prepareWay gives them, as in "changed: Roses", so a
  // difference tells which way it comes from.
  const left = Object.entries(ways).flatMap(([way, [, tasks]]) =>
    tasks.map(task => ({ ...task, name: `${way}: ${task.name}` })),
  )
  const namesOf = (isMeant: (task: Task) => unknown = () => true) => left.filter(isMeant).map(({ name }) => name)
  const isOfJonas = ({ isForJonas }: Task) => isForJonas
  const sumOf = (tasks: readonly Task[]) => tasks.reduce((sum, task) => sum + (task.hours ?? 0), 0)

  /** Somebody's views, sums and search. */
  async function readScreen({ load }: typeof phone, isMeant: (task: Task) => unknown = () => true) {
    const of = { listId }
    // Holds the due date, 3 March 2131, and also the one a week later that the way "next date"
    // brings about.
    const range = { start: new Date('2131-03-01'), end: new Date('2131-03-30') }
    const elementIdX = field('stage').id
    const limit = 1000
    const sources = [{ listId, dateElementId: field('dueDate').id }]
    const board = await load('LIST_ENTRIES', 'loadForKanbanView', of, { elementIdX, limitPerCategory: limit })
    const table = await load('LIST_ENTRIES', 'loadAggregationsForTableView', of, { aggregate: { [hours.uuid]: 'sum' } })
    const chart = await load('GLOBAL_ENTRIES', 'loadGroups', {}, { sources: [{ listId, sumOf: hours.id }] })
    // No way has Honey in its own name, so the hits are the tasks whose names end with it.
    const found = await load('GLOBAL_ENTRIES', 'search', {}, { query: 'Honey', listIds: [listId], limit })
    const wanted = namesOf(isMeant)
    const sum = sumOf(left.filter(isMeant))
    // Each follower gets a pair: what was read and what is wanted. The sums are read twice, from
    // the table and from the chart, and both have to equal the same number. They are compared as
    // text, so a missing one reads "undefined" and is reported.
    return {
      list: [titlesOf((await load('LIST_ENTRIES', 'loadForListView', of, { limit })).listEntries), wanted],
      board: [titlesOf(board.kanbanData), wanted],
      calendar: [
        titlesOf((await load('GLOBAL_ENTRIES', 'loadForCalendarView', {}, { range, sources })).listEntries),
        namesOf(task => isMeant(task) && task.isDue),
      ],
      search: [titlesOf(found.listEntries), wanted.filter(name => name.endsWith('Honey'))],
      sums: [
        [`${table.aggregateAfter[`${hours.uuid}_number_agg`]}`, `${chart[listId]?.[0]?.sum}`],
        [`${sum}`, `${sum}`],
      ],
    } satisfies Record<string, string[][]>
  }
  // A list that the device does not hold counts as empty, so its entries are reported as
  // differences.
  const entriesOn = ({ optimisticState }: Pick<typeof phone, 'optimisticState'>, id: number) => [
    ...(optimisticState.getData().get('LIST_ENTRIES', { listId: id })?.values() ?? []),
  ]
  // Asks in the name of whoever is given: with jonas.ask the answer holds what Jonas may see.
  const readAll = (as: typeof ask, listAllId: number) =>
    as('POST lists/:listAllId/entries/filter', { limit: 1000 }, { listAllId })
  /** As whole records: all that a device has and the server has not, or the other way round. */
  async function compareCopy(store: Pick<typeof phone, 'optimisticState'>, as: typeof ask, ids: readonly number[]) {
    const problems: string[] = []
    for (const id of ids) {
      // Archived entries are left out because readAll does not ask the server for them.
      const here = byUuid(entriesOn(store, id).filter(isLive))
      const there = byUuid(await readAll(as, id))
      // Goes through the uuids of both sides. An entry that one side lacks counts as an empty
      // record there, so its filled fields are reported.
      for (const uuid of new Set([...here.keys(), ...there.keys()])) {
        const one = (here.get(uuid) ?? {}) as ListEntry
        const other = (there.get(uuid) ?? {}) as ListEntry
        const keys = [...new Set([...Object.keys(one), ...Object.keys(other)])] as (keyof ListEntry)[]
        // A missing field and one that is null count as the same.
        const different = keys.filter(key => !isEqual(one[key] ?? null, other[key] ?? null))
        // Five names of fields are enough to find the cause, and they keep the message short.
        if (different.length) problems.push(`${one.displayString ?? other.displayString}: ${different.slice(0, 5)}`)
      }
    }
    return problems
  }
  async function readReminders(as: typeof ask) {
    const reminders = (await as('GET users/me/reminders')) as Reminder[]
    // One without an alarm date is not going to ring, so it is left out.
    return reminders.flatMap(({ alarmDate, title }) => (alarmDate ? title : []))
  }
  /** New and changed ones whose history says nothing of it. */
  async function findUntold() {
    // Includes archived ones, because archiving has to be told as well.
    const entries = await ask('POST lists/:listAllId/entries/filter', all, list)
    const untold = entries.map(async entry => {
      const former = formerly.get(entry.uuid)
      // Unchanged since it was made, so the history owes nothing. A new entry has no former state
      // and goes on to the check.
      if (former && isEqual(pickBy(former, isOwnValue), pickBy(entry, isOwnValue))) return []
      const of = { ...list, entryAllId: entry.uuid }
      const { activities } = await ask('GET lists/:listAllId/entries/:entryAllId/activities', of)
      // Times in ISO form sort as text in the order of time, and an empty one sorts before them.
      // The title is answered when nothing has been told since the ways began.
      return activities.some(({ created_at = '' }) => String(created_at) >= begun) ? [] : String(entry.displayString)
    })
    return (await Promise.all(untold)).flat()
  }

  /** What others have told Jonas, and what he reads, of tasks that are not theirs. */
  async function readToldToJonas() {
    // Asked with archived ones included, so news of a task that was his and is now archived does
    // not count as foreign.
    const visible = new Set(
      (await jonas.ask('POST lists/:listAllId/entries/filter', all, list)).map(({ uuid }) => uuid),
    )
    const { notifications } = await jonas.ask('GET users/me/notifications', { limit: 1000 })
    const { activities } = await jonas.ask('GET lists/:listAllId/activities', { ...list, limit: 1000 })
    // What belongs to no entry cannot give one away, so it is passed over.
    const foreign = [...notifications, ...activities].filter(
      each => each.listEntryUUID && !visible.has(each.listEntryUUID),
    )
    // Kept by uuid and not by title, so that findBroken can look up each task Jonas sees.
    const assigned = notifications.filter(({ notificationType }) => notificationType === 'personAdded')
    return {
      foreign: foreign.map(({ listEntryDisplayString }) => String(listEntryDisplayString)),
      assigned: new Set(assigned.map(({ listEntryUUID }) => listEntryUUID)),
    }
  }

  // Reads everything anew at each call, because the poll repeats it until the followers have
  // caught up.
  async function findBroken(): Promise<string[]> {
    const tasks = await readAll(ask, listId)
    const ferns = await readAll(ask, garden.garden.id)
    const ofFern = ferns.find(({ uuid }) => uuid === fern.uuid) as ListEntry
    const told = await readToldToJonas()
    // Names are keys here, so those of the browser and of Jonas get an ending; otherwise their
    // "list" would replace that of the phone. In the total of Fern the archived tasks still count,
    // 3 hours for each of the three.
    const cells: Record<string, string[][]> = {
      ...(await readScreen(phone)),
      ...mapKeys(await readScreen(browser), (_, name) => `${name} without a copy`),
      ...mapKeys(await readScreen(device, isOfJonas), (_, name) => `${name} of Jonas`),
      formulas: [
        [...tasks.map(entry => `${entry.displayString} ${entry[garden.twice]}`), `Fern ${ofFern[garden.total]}`],
        [
          ...left.map(task => `${task.name} ${2 * (task.hours ?? 0)}`),
          `Fern ${sumOf([...left, ...archived].filter(({ isForFern }) => isForFern))}`,
        ],
      ],
      references: [
        (ofFern[garden.named] ?? []).filter(isLive).map(({ displayString }) => String(displayString)),
        namesOf(({ isForFern }) => isForFern),
      ],
      // One went to the other list with its task.
      reminders: [await readReminders(ask), [...namesOf(({ isDue }) => isDue), 'moved: Plants']],
      'reminders of Jonas': [await readReminders(jonas.ask), namesOf(task => isOfJonas(task) && task.isDue)],
      history: [await findUntold(), []],
      'the computer itself': [await compareCopy(computer, ask, listIds), []],
      phone: [await compareCopy(phone, ask, listIds), []],
      'a laptop that was off': [await compareCopy(wokenLaptop, ask, listIds), []],
      'device of Jonas': [await compareCopy(device, jonas.ask, [listId]), []],
      'what Jonas hears': [told.foreign, []],
      'what Jonas does not hear': [
        titlesOf((await readAll(jonas.ask, listId)).filter(({ uuid }) => !told.assigned.has(uuid))),
        [],
      ],
    }
    // A line reads like "board lacks new: Honey": the follower first, then the way and the task.
    return Object.entries(cells).flatMap(([follower, [got = [], wanted = []]]) =>
      findDifferences(got, wanted).map(difference => `${follower} ${difference}`),
    )
  }
  // An empty list means that no follower lacks anything or has too much. A failure prints whatever
  // is still different.
  await expect.poll(findBroken).toEqual([])
})
