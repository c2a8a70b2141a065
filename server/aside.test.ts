/** What one person has stored runs when another one does something: that one must not notice. */
import { expect, test, vi } from 'vitest'
import type { ListElement } from '#contract/lists'
import { constant, createIn } from '#shared/automations/testing'
import { activityTypes } from '#shared/constants/data-model/activities'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openTalk } from './activities/testing'
import { held, numberOf, textOf } from './elements/testing'
import { heldLists } from './entries/held-lists'

/** Mara's list, and one of Jonas whose entries refer to hers. */
async function openTwo(roleId = 'listAdmin', restrictions = {}) {
  const talk = await openTalk()
  const { list, listId, share, runtime, ask, addField } = talk
  const price = await addField('Number')
  // Jonas enters Mara's list with the role asked for; a test that names none gets him as listAdmin
  // with no restrictions.
  const jonas = await share('jonas', roleId, restrictions)
  const { id: workspaceId } = await jonas.ask('POST workspaces', { name: 'Mine' })
  const own = await jonas.ask('POST workspaces/:workspaceAllId/lists', { name: 'Own' }, { workspaceAllId: workspaceId })
  const ownList = { listAllId: own.id }
  async function addOwnField(type: 'References' | 'Number' | 'Textfield', more: object) {
    // The uuid serves as the name too, so that fields added one after another don't share a name,
    // and the new one can be picked out of the answer by it.
    const uuid = createUUID()
    const given = { uuid, name: uuid, elementcategory: elementcategoriesByName[type].id, ...more }
    const fields = await jonas.ask('POST lists/:listAllId/elements', [given], ownList)
    return fields.find(element => element.uuid === uuid) as ListElement
  }
  // A References field names its target by uuid, while the talk holds the list's id, so the uuid
  // is read from the list first.
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const link = await addOwnField('References', { elementData: { childListUUID } })
  return {
    ...talk,
    price,
    jonas,
    ownList,
    link,
    addOwnField,
    // Makes one entry in Jonas' list whose single link field holds all the uuids given, so his
    // formulas run over them together.
    referTo: (...uuids: string[]) =>
      jonas.ask(
        'POST lists/:listAllId/entries',
        { uuid: createUUID(), ...toValue(`${link.uuid}_references`, uuids) },
        ownList,
      ),
    // Takes the first entry alone, which is enough as long as the test has called referTo once.
    readOwn: async () => (await jonas.ask('POST lists/:listAllId/entries/filter', {}, ownList))[0],
    rename: (uuid: string, title: string) =>
      ask('PUT lists/:listAllId/entries/:entryAllId', talk.titled(title), { ...list, entryAllId: uuid }),
    changePrice: (uuid: string, number: number) =>
      ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${price.uuid}_number`, number), {
        ...list,
        entryAllId: uuid,
      }),
    actAsJonas: runtime.actAs(talk.people.findCaller(jonas.token) ?? {}),
    /** Jonas sees all but these fields. */
    hide: (...elementIds: number[]) =>
      ask(
        'PUT lists/:listAllId/accesses/:accessAllId',
        { roleId: 'listUser', elementRestrictions: { mode: 'denyList', elementIds } },
        { ...list, accessAllId: jonas.accessUuid },
      ),
    /** As an older version may have left it there. */
    store: (sql: string, ...values: (string | number)[]) => runtime.database.prepare(sql).run(...values),
    // The bound is `unknown` so that the same filter can be built with a number or with a value
    // that no number can be made of.
    atLeast: (numberFrom: unknown): object => ({
      AND: { TERMS: [{ elementId: price.id, modus: 'greaterOrEqual', numberFrom }] },
    }),
    listId,
  }
}
type World = Awaited<ReturnType<typeof openTwo>>

/**
 * Its own toString and valueOf hide the inherited ones and are no functions, so turning it into a
 * number or a string throws a TypeError. As plain data it passes through JSON unchanged.
 */
const strange = { toString: 1, valueOf: 1 }

// Each case is a name and a step that leaves something of Jonas' in the database. The body below
// is the same for all: Mara renames an entry that his things depend on.
test.each<[string, (world: World) => Promise<unknown>]>([
  [
    'a filter that follows the list',
    async ({ jonas, actAsJonas, list, listId, atLeast, store }) => {
      // The filter is created and followed with a sound bound of 5. The unreadable bound is
      // written into its row afterwards, past the checks of the requests.
      const named = { listId, uuid: createUUID() }
      const { id = 0 } = await actAsJonas('CREATE_LIST_FILTER', named, { name: 'Dear', filterTree: atLeast(5) })
      await jonas.ask(
        'POST users/me/subscriptions/lists/:listAllId/filter/:filterAllId',
        {},
        { ...list, filterAllId: id },
      )
      store('UPDATE listFilters SET filterTree = ? WHERE id = ?', JSON.stringify(atLeast(strange)), id)
    },
  ],
  [
    'a formula that counts its entries',
    async ({ addOwnField, link, atLeast, store }) => {
      // Built twice, with the bound 5 for the request and with the strange one for the row, so
      // that the two formulas differ in nothing but the filter.
      const count = (filter: object) =>
        numberOf({ type: 'count-entry-references', references: held(link), filter: constant(filter) })
      const { id } = await addOwnField('Number', { formulaData: { expression: count(atLeast(5)) } })
      store(
        "UPDATE elements SET formulaData = json_set(formulaData, '$.expression', json(?)) WHERE id = ?",
        JSON.stringify(count(atLeast(strange))),
        id,
      )
    },
  ],
  [
    'a formula in a language that nobody knows',
    async ({ addOwnField, field, link }) => {
      // The due date is taken from the entry that the iteration has reached, not from Jonas' own.
      // This formula is sent by the ordinary request, without a change in the database.
      const date = {
        type: 'format-date-element-value',
        value: held(field('dueDate'), { type: 'references-iteration-entry' }),
        locale: constant('no such language'),
      }
      const iteratee = { type: 'template', values: [date] }
      const expression = textOf([{ type: 'format-entry-references', references: held(link), iteratee }])
      await addOwnField('Textfield', { formulaData: { expression } })
    },
  ],
  [
    'a formula that never ends its letters',
    async ({ addOwnField, field, link, store }) => {
      // Gives the same formula for any date format: first the four letters YYYY, which the request
      // takes, then two million of them, put straight into the stored row.
      const text = (dateFormat: string) => {
        const value = held(field('dueDate'), { type: 'references-iteration-entry' })
        const date = { type: 'format-date-element-value', value, dateFormat: constant(dateFormat) }
        const iteratee = { type: 'template', values: [date] }
        return textOf([{ type: 'format-entry-references', references: held(link), iteratee }])
      }
      const { id } = await addOwnField('Textfield', { formulaData: { expression: text('YYYY') } })
      store(
        "UPDATE elements SET formulaData = json_set(formulaData, '$.expression', json(?)) WHERE id = ?",
        JSON.stringify(text('Y'.repeat(2_000_000))),
        id,
      )
    },
  ],
])('%s fails and slows nobody who changes one', async (_case, prepare) => {
  const world = await openTwo()
  const { field, addEntry, referTo, rename, ask, list } = world
  // Two of the cases format the due date of the entries referred to, so both entries need one;
  // otherwise those formulas would have no date to work on.
  const date = {
    ...toValue(`${field('dueDate').uuid}_date`, '2031-03-02'),
    ...toValue(`${field('dueDate').uuid}_duration`, '2 day'),
  }
  const entries = [await addEntry('Tea', date), await addEntry('Milk', date)]
  // The reference exists before the case is prepared, so what is stored there has both entries to
  // work on from the start.
  await referTo(...entries.map(({ uuid }) => uuid))
  await prepare(world)
  // Measures processor time of this process instead of time on the clock, so waiting doesn't
  // count. The second call gives the difference in microseconds: 300,000 of user and 50,000 of
  // system time make 350 ms, well below the limit of 1000.
  const before = process.cpuUsage()
  const uuid = entries[0]?.uuid as string
  expect(await rename(uuid, 'Coffee')).not.toHaveProperty('error')
  const { user, system } = process.cpuUsage(before)
  expect((user + system) / 1000).toBeLessThan(1000)
  // Read back to show that the new title was really kept and the other entry left alone. Sorted,
  // since the order of the answer doesn't matter here.
  const titles = (await ask('POST lists/:listAllId/entries/filter', {}, list)).map(({ displayString }) => displayString)
  expect(titles.sort()).toEqual(['Coffee', 'Milk'])
})

test('an access whose filter can’t be read shows nothing, and stops neither searches nor the reminders of others', async () => {
  const world = await openTwo()
  const { jonas, list, listId, addEntry, atLeast, store, act, ask, actAsJonas } = world
  const entry = await addEntry('Tea')
  // Close enough to come due during the test, and far enough ahead that both reminders can be
  // created and the access spoiled before.
  const alarmDate = new Date(Date.now() + 300).toISOString()
  const payload = { listId, entryId: entry.id as number, alarmDate }
  // Jonas' reminder is set for the same entry and moment as Mara's, and before hers, so a failure
  // on his would have the chance to hold hers up.
  await actAsJonas('CREATE_REMINDER', { uuid: createUUID() }, payload)
  await act('CREATE_REMINDER', { uuid: createUUID() }, payload)
  // Done after his reminder is made: from here on his access has a filter that can't be evaluated.
  store(
    'UPDATE accesses SET entryRestrictions = ? WHERE uuid = ?',
    JSON.stringify({ filter: atLeast(strange) }),
    jonas.accessUuid,
  )

  expect(await jonas.ask('POST lists/:listAllId/entries/filter', {}, list)).toEqual([])
  expect(await jonas.ask('GET entries/search', { query: 'Tea' })).toMatchObject({ listEntries: [] })
  expect(await jonas.ask('GET users/me/activities')).not.toHaveProperty('error')
  // Waiting for Mara's reminder first gives the check on Jonas below its meaning: the moment has
  // passed by then. The array must match in length, so she has exactly one notification.
  await vi.waitFor(
    async () =>
      expect((await ask('GET users/me/notifications')).notifications).toMatchObject([{ notificationType: 'reminder' }]),
    10_000,
  )
  expect((await jonas.ask('GET users/me/notifications')).notifications).toEqual(
    expect.not.arrayContaining([expect.objectContaining({ notificationType: 'reminder' })]),
  )
})

test('a formula over another list tells nothing of a field that was hidden from its author since', async () => {
  const { addEntry, addOwnField, link, price, referTo, readOwn, changePrice, hide, atLeast } = await openTwo()
  const { uuid } = await addEntry('Tea')
  await changePrice(uuid, 3000)
  await referTo(uuid)
  const references = { references: held(link) }
  // Adds up the price of each entry referred to. With the one entry at 3000 the sum is 3000.
  const sum = await addOwnField('Number', {
    formulaData: {
      expression: numberOf({
        type: 'aggregate-entry-references-to-number',
        ...references,
        operator: constant('sum'),
        iteratee: held(price, { type: 'references-iteration-entry' }),
      }),
    },
  })
  // Counts the entries referred to that cost at least 4000: none at 3000, but one at 4711, so a
  // count that still ran would give the hidden price away.
  const dear = await addOwnField('Number', {
    formulaData: {
      expression: numberOf({ type: 'count-entry-references', ...references, filter: constant(atLeast(4000)) }),
    },
  })
  const read = async () => {
    const entry = await readOwn()
    return [entry?.[`${sum.uuid}_number`], entry?.[`${dear.uuid}_number`]]
  }
  expect(await read()).toEqual([3000, 0])
  // The field is hidden first and changed afterwards, so that the formulas have a reason to be
  // worked out again under the new restrictions. With the old view they would give 4711 and 1.
  await hide(price.id)
  await changePrice(uuid, 4711)
  // What can't be read is not 0.
  expect(await read()).toEqual([null, null])
})

test('titles follow in the commit of their change where few show them, and afterwards in a stranger’s thousands', async () => {
  const { addEntry, ask, jonas, ownList, link, rename, workspaceId, list, runtime } = await openTwo('readOnlyListUser')
  const { database } = runtime
  const { uuid } = await addEntry('Tea')
  const references = toValue(`${link.uuid}_references`, [uuid])
  // Each entry has a uuid of its own, but all 1200 refer to the same one of Mara's, so a single
  // rename concerns every one of them.
  const entries = Array.from({ length: 1200 }, () => ({ uuid: createUUID(), ...references }))
  await jonas.ask('POST lists/:listAllId/entries-bulk', entries, ownList)
  // The counterpart with few entries: a second list of Mara's own, with one entry that refers to
  // the same tea.
  const orders = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Orders' }, { workspaceAllId: workspaceId })
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const ownLink = { uuid: createUUID(), name: 'Drink', elementcategory: elementcategoriesByName.References.id }
  const ordersList = { listAllId: orders.id }
  await ask('POST lists/:listAllId/elements', [{ ...ownLink, elementData: { childListUUID } }], ordersList)
  const order = { uuid: createUUID(), ...toValue(`${ownLink.uuid}_references`, [uuid]) }
  await ask('POST lists/:listAllId/entries', order, ordersList)

  await rename(uuid, 'Coffee')
  // Looks into the held entries themselves for the title in quotes, so it finds what has been
  // stored, not what a request might work out while reading.
  const countStored = (listId: number, title: string) =>
    [...heldLists(database).open(listId).values()].filter(entry => JSON.stringify(entry).includes(`"${title}"`)).length
  // No waiting here: the one entry must hold the new title as soon as the rename has been
  // answered. The 1200 below get up to 20 seconds.
  expect(countStored(orders.id, 'Coffee')).toBe(1)
  await vi.waitFor(() => expect(countStored(ownList.listAllId, 'Coffee')).toBe(1200), 20_000)
  // Counts the different times of change among the 1200 entries. More than two shows that they
  // weren't all written under one stamp.
  const commits = database.prepare('SELECT count(DISTINCT updated_at) AS count FROM entries WHERE listId = ?')
  const { count } = commits.get(ownList.listAllId) as { count: number }
  expect(count).toBeGreaterThan(2)
})

test('an automation is set off only by what its author sees today, and says when its trigger can’t be read', async () => {
  const world = await openTwo()
  const { ask, jonas, listId, atLeast, addEntry, changePrice, workspaceId, price, store, hide } = world
  const organizationId = (await ask('GET auth/currentuser')).organizationId as number
  const copies = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Copies' }, { workspaceAllId: workspaceId })
  // His automation creates entries in Mara's second list, so Jonas needs an access there besides
  // the one to the list that is watched.
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listAdmin' }
  await ask('POST lists/:listAllId/accesses', access, { listAllId: copies.id })
  const automationUUID = createUUID()
  const trigger = {
    type: 'matched-entry-trigger' as const,
    inputs: { listId: constant(listId), toFilter: constant(atLeast(3000)) },
  }
  await jonas.ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Dear', trigger, actions: [createIn(copies.id)] },
    { organizationId, automationUUID },
  )
  const countCopies = async () =>
    (await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: copies.id })).length
  const one = await addEntry('Tea')
  const other = await addEntry('Milk')
  // The first entry rises to 3000 while Jonas sees the price, which meets the bound exactly and
  // makes the first copy.
  await changePrice(one.uuid, 3000)
  await vi.waitFor(async () => expect(await countCopies()).toBe(1), 10_000)

  await hide(price.id)
  // The other entry reaches the bound while the price is hidden from him, and must make no copy,
  // not even once he sees the field again.
  await changePrice(other.uuid, 3000)
  // Without ids the list of denied fields is empty, so he sees the price again.
  await hide()
  // Down to 1 and up again, so that the entry comes to match anew. The count of 2 is the first
  // copy and this one; a copy for the other entry would make it 3.
  await changePrice(one.uuid, 1)
  await changePrice(one.uuid, 3000)
  await vi.waitFor(async () => expect(await countCopies()).toBe(2), 10_000)

  // The trigger keeps its list and type, and just its filter becomes unreadable. The change that
  // follows must still succeed for Mara.
  store(
    `UPDATE automations SET "trigger" = ? WHERE uuid = ?`,
    JSON.stringify({ ...trigger, inputs: { ...trigger.inputs, toFilter: constant(atLeast(strange)) } }),
    automationUUID,
  )
  expect(await changePrice(one.uuid, 1)).not.toHaveProperty('error')
  // Finds a run that names a failed action, and gives undefined until there is one. changedData is
  // tested first, because `in` throws on null or undefined.
  const readFailure = async () =>
    (await ask('GET organizations/:organizationId/automations/activities', { organizationId })).activities.find(
      ({ type, changedData }) =>
        type === activityTypes.TYPE.AUTOMATION_RUN && changedData && 'failedAction' in changedData,
    )
  await vi.waitFor(async () => expect(await readFailure()).toBeDefined(), 10_000)
  // Still two: the trigger that can't be read has left a record of its failure, but no copy.
  expect(await countCopies()).toBe(2)
})
