/**
 * Whatever is asked of random lists, a device that keeps them answers as one that has to ask the server, also after
 * they have changed.
 */
import { omit, range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { Grouping } from '#contract/entry-groups'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import type { FilterTerm } from '#shared/filters/filter-tree'
import { makeRandom } from '#shared/utils/random'
import { readElements } from '../../server/elements/elements'
import { openList } from '../../server/lists/testing'
import { openReadingStore } from './testing'

/**
 * Upper and lower case, an umlaut and leading digits are mixed, so both sources have to agree on
 * sorting and matching: 'red' beside 'Red car', 'Äpfel' beside 'apples', '10 things' beside '9
 * things'.
 */
const words = ['red', 'Red car', 'car', 'Äpfel', 'apples', 'zebra', 'fair', '10 things', '9 things']
/**
 * The day is that of UTC, not of the reader, whose timezone is set further down. A negative count
 * goes back: -9 gives the UTC day nine times 24 hours ago.
 */
const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10)
/**
 * The order has to match that of `tokens` in openWorld, which finds the reader's token by the
 * index in here.
 */
const readers = ['the owner', 'somebody who sees a part'] as const

interface List {
  listId: number
  elements: ListElement[]
  /** By its role or name. */
  field(name: string): ListElement & { id: number }
  categoriesOf(name: string): number[]
  /** Those that nothing has happened to yet. */
  entries: ListEntry[]
}

async function openWorld(seed: number, reader: (typeof readers)[number]) {
  // Everything random below is drawn from this one seeded source in the order of the calls. A draw
  // that is added, removed or moved changes all that are drawn after it.
  const { below, pick, next, uuid } = makeRandom(seed)
  // Keeps each item with the given chance and leaves the order as it was. The result can be empty.
  const some = <T>(items: readonly T[], chance = 0.3) => items.filter(() => next() < chance)
  const server = await openList()
  const { runtime, people, workspaceId, signInSample } = server
  const tokens = [signInSample('mara'), signInSample('jonas')] as const
  const [mara, jonas] = tokens.map(token => people.findCaller(token)?.user) as [User, User]
  const token = tokens[readers.indexOf(reader)] as string
  const ask = server.ask
  const askAsReader = server.signIn(token)
  const act = runtime.actAs({ user: mara })
  // Auckland is ahead of UTC and Los Angeles behind it, so the reader's day often differs from the
  // UTC day that `dayFromNow` gives. It is set before either store opens, so both work with the
  // same zone.
  await askAsReader('PUT users/me/timezone', { timezone: pick(['Pacific/Auckland', 'America/Los_Angeles']) })
  const tagId = (await askAsReader('POST users/me/tags', { name: 'Later', colorHex: '#336699' })).id as number

  // A member of the workspace whom `makeValues` assigns to nothing. With the visibility of 1 set
  // below, a board of people has to know such members as well, which a copy of the list alone does
  // not tell.
  const third = people.findCaller(signInSample('amira'))?.user as User
  await act('CREATE_WORKSPACE_ACCESS', { workspaceId }, { uuid: uuid(), userUUID: third.uuid, roleId: 'workspaceUser' })
  await act('UPDATE_LIST_VISIBILITY', { id: server.listId }, { visibility: 1 })
  const other = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Other', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const lists: List[] = []
  // The order matters: the list that is referred to comes first, so it lands in `lists[0]` and has
  // its entries before the second list draws references to them. Only the second has a
  // `childListUUID`, and with it a References field.
  for (const { id: listId, childListUUID } of [
    { id: other.id as number },
    { id: server.listId, childListUUID: other.uuid },
  ]) {
    const types: FieldTypeName[] = [
      'Number',
      'Checkbox',
      'Categories',
      ...(childListUUID ? (['References'] as const) : []),
    ]
    // These are 'Red car', 'car', 'Äpfel' and 'apples', created in an order that is not
    // alphabetical.
    const predefinedCategories = words.slice(1, 5).map(name => ({ uuid: uuid(), name, colorHex: '#112233' }))
    const settings: Record<string, object> = {
      Categories: { predefinedCategories, multiple: true },
      References: { childListUUID, multiple: true },
    }
    const added = types.map(name => ({
      uuid: uuid(),
      name,
      elementcategory: elementcategoriesByName[name].id,
      elementData: settings[name],
    }))
    for (const element of added) await ask('POST lists/:listAllId/elements', [element], { listAllId: listId })
    const elements = readElements(runtime.database, listId)
    // The cast hides that a field can be absent: the first list has no References. `makeValues`
    // checks for that before it uses the result.
    const field = (name: string) =>
      elements.find(each => each.resourceRole === name || each.name === name) as ListElement & { id: number }
    const categoriesOf = (name: string) =>
      field(name).elementData?.predefinedCategories?.flatMap(({ id }) => id ?? []) as number[]
    lists.push({ listId, elements, field, categoriesOf, entries: [] })
    // The one list hides entries that the other refers to; that one hides a field.
    const restrictions = childListUUID
      ? { elementRestrictions: { mode: 'denyList', elementIds: [field('Number').id] } }
      : {
          entryRestrictions: { filter: { AND: { TERMS: [{ elementId: field('Checkbox').id, checked: 'selected' }] } } },
        }
    await act(
      'CREATE_LIST_ACCESS',
      { listId },
      { uuid: uuid(), userUUID: jonas.uuid, roleId: 'listUser', ...restrictions },
    )
  }
  const [referenced] = lists as [List, List]

  // Draws the values by the name of the field and then turns them into the keys that an entry has.
  // Fields that the list lacks are drawn too and dropped at the end.
  function makeValues({ field, categoriesOf }: List): NewEntry {
    // Starts lie from 15 days back to 14 days ahead. An end, where there is one, is 1 to 5 days
    // after its start.
    const day = below(30) - 15
    const hasTime = next() < 0.3
    // The hours are in UTC and fall on other days for the reader: 23:00 is already the next day in
    // Auckland, 00:00 still the day before in Los Angeles. Start and end each draw their own hour.
    const date = (days: number) =>
      hasTime ? `${dayFromNow(days)}T${pick(['00', '11', '23'])}:00:00.000Z` : dayFromNow(days)
    // Empty values are drawn on purpose beside 0, which must not be taken for empty. Of 0.1 and
    // 0.2 the sum is 0.30000000000000004, so sums also show whether both sources calculate alike.
    // Categories are given against the order of their columns, and a stage has one at most.
    const values = {
      title: { text: some(words, 0.2).join(' ') },
      stage: { categories: some(categoriesOf('stage')).slice(0, 1) },
      dueDate:
        next() < 0.2
          ? { date: null }
          : { date: date(day), hasTime, endDate: next() < 0.3 ? date(day + 1 + below(5)) : null },
      assignments: { persons: some([jonas.id, mara.id], 0.5) },
      Number: { number: pick([null, 0, 0.1, 0.2, 7, -3.3]) },
      Checkbox: { checked: next() < 0.6 },
      Categories: { categories: some(categoriesOf('Categories').toReversed()) },
      References: { references: some(referenced.entries, 0.03).map(entry => entry.uuid) },
    }
    // A field gives one key for each of its values: `{ number: 7 }` of Number becomes `<uuid of
    // Number>_number: 7`, while dueDate gives up to three keys.
    const ofField = ([name, given]: [string, object]) =>
      field(name) ? Object.entries(given).map(([key, value]) => [`${field(name).uuid}_${key}`, value]) : []
    return Object.fromEntries(Object.entries(values).flatMap(ofField))
  }
  async function addEntries(list: List, count: number) {
    // Sixty entries share ten values of `sortOrder`, so there are ties, and both sources have to
    // break them in the same way.
    const entries = range(count).map(() => ({ uuid: uuid(), sortOrder: below(10), ...makeValues(list) }))
    // What the action returns is kept rather than what was sent, since the changes below need the
    // `id` of an entry.
    list.entries.push(...(await act('CREATE_LIST_ENTRIES_BULK', { listId: list.listId }, { entries })))
  }
  for (const list of lists) await addEntries(list, 60)

  async function changeSomething(list: List) {
    const { listId, field } = list
    // The entry is taken out, so no later change picks it again and its values are still those it
    // was created with. The lists can't run empty: 4 rounds of 12 changes take at most 48 of the
    // 60 entries in one list.
    const [entry] = list.entries.splice(below(list.entries.length), 1) as [ListEntry]
    const identifiers = { listId, uuid: entry.uuid }
    const repeat = {
      elementId: field('dueDate').id,
      entryId: entry.id as number,
      rule: { frequency: 'daily', interval: 1 + below(5), type: 'auto' },
    }
    const column = { toSortId: [pick(list.categoriesOf('Categories'))], beforeAnchorId: -1 }
    // The choices are functions, so only the picked one runs. Tags are assigned by the reader, all
    // else is done by the owner. An entry without a due date can't repeat; when that is picked for
    // one, nothing changes.
    await pick<() => unknown>([
      () => act('UPDATE_LIST_ENTRY', identifiers, makeValues(list)),
      () => act('REORDER_LIST_ENTRY', identifiers, { beforeAnchorUuid: null }),
      () => act('DEPRECATE_LIST_ENTRY', identifiers, {}),
      () => askAsReader('POST users/me/tag-assignments', { listId, listEntryId: entry.id as number, tagId }),
      () => entry[`${field('dueDate').uuid}_date`] && act('CREATE_RECURRENCE_RULE', { listId }, repeat),
      () => addEntries(list, 2),
      () => act('SORT_CATEGORIES', { listId, elementId: field('Categories').id }, column),
    ])()
  }

  function makeFilter({ field, categoriesOf }: List) {
    // Each of the seven terms is kept with a chance of 0.15, so about a third of the groups are
    // empty (0.85 to the power of 7 is 0.32), and an empty group is a question too. Of the numbers
    // drawn, `numberFrom: 0.2` is met by 0.2 itself and 7.
    const terms = (): FilterTerm[] =>
      some<FilterTerm>(
        [
          { elementId: field('title').id, modus: 'contains', text: pick(words) },
          { elementId: 'ALL_ELEMENTS', modus: 'contains', text: pick([...words, '7']) },
          { elementId: field('Number').id, modus: 'greaterOrEqual', numberFrom: 0.2 },
          {
            elementId: field('Categories').id,
            modus: 'contains',
            filterCategories: some(categoriesOf('Categories'), 0.5),
          },
          { elementId: field('assignments').id, modus: 'containsCurrentUser' },
          { elementId: field('dueDate').id, dateType: pick([2, 3, 5, 14, 16, 17]) },
          { type: 'userTags', modus: 'isEmpty' },
        ],
        0.15,
      ).map(term => ({ ...term, negated: next() < 0.3 }))
    // All three shapes are built before one is picked, so each call draws its terms three times
    // over.
    return pick([null, { AND: { TERMS: terms() } }, { OR: { TERMS: terms(), AND: { TERMS: terms() } } }])
  }
  function makeOrder({ elements, field }: List) {
    const criteria = [
      ...elements.map(({ id }) => ({ elementId: id })),
      ...['sortOrder', 'taskIsDone', `${field('Number').uuid}_number`].map(column => ({ column })),
    ]
    // One or two criteria, and the same one may come twice, even with opposite directions.
    return next() < 0.2
      ? null
      : range(1 + below(2)).map(() => ({ ...pick(criteria), direction: pick(['asc', 'desc']) }))
  }

  /** One question to each loader that has two sources. */
  function makeQuestions(): [resource: string, name: string, identifiers: object, params: object][] {
    const list = pick(lists)
    const { listId, field, categoriesOf } = list
    const filter = makeFilter(list)
    const orderBy = makeOrder(list)
    const page = { skip: below(4), limit: 5 + below(40) }
    // About 6 of 60 entries. They also serve `loadViaUUID`, which gets one uuid in front that
    // belongs to no entry.
    const excludeListEntryUUIDs = some(list.entries, 0.1).map(entry => entry.uuid)
    const elementIdX = field(pick(['stage', 'Categories', 'assignments'])).id
    const board = { filter, orderBy, elementIdX, aggregateParams: { elementId: field('Number').id, aggregateModus: 0 } }
    const aggregate = {
      [field('Number').uuid]: pick(['sum', 'min', 'max', 'avg']),
      [field('Checkbox').uuid]: pick(['empty', null]),
    }
    const taskData = pick([
      null,
      { listElementKey: `${field('stage').uuid}_categories`, done: { id: categoriesOf('stage').at(-1) } },
    ])
    // The lists come in either order, so an answer that depends on the order of its sources is
    // compared as well.
    const sources = pick([lists, lists.toReversed()]).map(each => ({
      listId: each.listId,
      filter: makeFilter(each),
      orderBy: makeOrder(each),
    }))
    const calendars = lists.map(each => ({
      listId: each.listId,
      dateElementId: each.field('dueDate').id,
      filter: makeFilter(each),
    }))
    const ofList = {
      load: { filter, orderBy, ...page, allowDeprecated: next() < 0.5, excludeListEntryUUIDs },
      loadAll: { filter, orderBy },
      count: { filter, allowDeprecated: next() < 0.5 },
      loadViaUUID: { uuids: [uuid(), ...excludeListEntryUUIDs] },
      search: { query: pick(['', ...words]), elementId: field('title').id },
      loadForListView: { filter, ...page, taskData, sort: orderBy?.[0] },
      loadForKanbanView: { ...board, skipPerCategory: below(2), limitPerCategory: 1 + below(8) },
      loadAggregationsForKanbanView: board,
      loadAggregationsForTableView: { filter, aggregate, excludeListEntryUUIDs, allowDeprecated: next() < 0.5 },
    }
    // The calendar starts at 06:00 UTC, which is in the middle of a day in both timezones, and
    // ends at midnight UTC, 1 to 20 days ahead.
    const ofAll = {
      load: { sources, query: pick([null, 'red car', 'THING']), ...page },
      loadAll: { sources },
      loadGroups: {
        sources: lists.map(each => ({
          listId: each.listId,
          filter: makeFilter(each),
          groupBy: some<Grouping>(
            [
              { by: 'field', elementId: each.field(pick(['stage', 'Categories', 'assignments'])).id },
              { by: 'taskStatus', stageElementId: each.field('stage').id, dateElementId: each.field('dueDate').id },
              { by: 'day', elementId: each.field('dueDate').id, from: dayFromNow(-9), to: dayFromNow(below(9)) },
            ],
            0.6,
          ),
          sumOf: each.elements.find(({ name }) => name === 'Number')?.id,
        })),
      },
      search: {
        query: pick(words),
        loadFromCache: true,
        listIds: lists.map(each => each.listId),
        preferredListIds: [listId],
        searchInArchive: next() < 0.2,
        ...page,
      },
      loadForCalendarView: {
        sources: calendars,
        range: { start: new Date(`${dayFromNow(-below(9))}T06:00Z`), end: new Date(dayFromNow(1 + below(20))) },
      },
    }
    // The keys above are the names of the loader functions, so a new key is a new question. There
    // are 9 for one list and 5 for all lists, 14 in one call.
    return [
      ...Object.entries(ofList).map(([name, params]) => ['LIST_ENTRIES', name, { listId }, params] as never),
      ...Object.entries(ofAll).map(([name, params]) => ['GLOBAL_ENTRIES', name, {}, params] as never),
    ]
  }

  // Both stores read from the same server with the same token. Whether they keep the lists is the
  // only difference, so a different answer comes from that.
  const open = (isKeeping: boolean) =>
    openReadingStore({ url: server.url, token, listIds: lists.map(({ listId }) => listId), isKeeping })
  return {
    keeping: await open(true),
    asking: await open(false),
    makeQuestions,
    change: () => changeSomething(pick(lists)),
  }
}

/** As it is sent. Only the server counts the days of a calendar. */
function comparable(answer: unknown): unknown {
  // Sending turns dates into strings and drops keys that are undefined, so such differences
  // between the two answers don't count.
  const sent = JSON.parse(JSON.stringify(answer))
  return Array.isArray(sent) ? sent : omit(sent, ['listEntriesTotalPerDay', 'listEntriesFilteredTotalPerDay'])
}

test.each([1, 2].flatMap(seed => readers.map(reader => [seed, reader] as const)))(
  'seed %i, for %s',
  async (seed, reader) => {
    // Orders and sums over a hidden field are asked for on purpose.
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { keeping, asking, makeQuestions, change } = await openWorld(seed, reader)
    // Tells reads of entries from other requests: 'POST users/me/entries' matches by its end,
    // 'POST lists/:listAllId/entries/filter/kanban' by '/filter', and 'POST
    // users/me/tag-assignments' does not match.
    const isRead = (request: string) => /entries(\/filter|\/search|\/calendar|\/groups|Via|$)/.test(request)
    // These 42 questions are asked again in every round, so whatever the keeping store has worked
    // out for them earlier must follow the changes. Another 42 are new each time.
    const standing = range(3).flatMap(makeQuestions)
    for (let round = 0; round < 4; round++) {
      for (const [resource, name, identifiers, params] of [...standing, ...range(3).flatMap(makeQuestions)]) {
        const load = async (store: typeof keeping) =>
          comparable(await store.load(resource as never, name as never, identifiers as never, params as never))
        // Emptied before each question, so the checks below speak of this question alone.
        asking.asked.length = 0
        keeping.asked.length = 0
        expect(await load(keeping), `round ${round}, ${resource}.${name} ${JSON.stringify(params)}`).toEqual(
          await load(asking),
        )
        // Without this the test could compare one copy with another and still pass.
        expect(asking.asked.some(isRead), name).toBe(true)
        // Of archived entries a copy may lack some.
        const { allowDeprecated, searchInArchive } = params as { allowDeprecated?: boolean; searchInArchive?: boolean }
        if (!allowDeprecated && !searchInArchive) expect(keeping.asked.filter(isRead), name).toEqual([])
      }
      // The changes are made at the server, and the keeping store has to catch up with them before
      // the next round compares answers.
      for (let count = 0; count < 12; count++) await change()
      await keeping.catchUp()
    }
  },
)
