import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { AutomationAction, AutomationTrigger } from '#contract/automations'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { getTranslationParamsForNotification } from '#shared/activities/activity-texts'
import { runFailures } from '#shared/automations/failures'
import { archive, constant, createIn, whenCreatedIn } from '#shared/automations/testing'
import { activityTypes } from '#shared/constants/data-model/activities'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { findFormulaGap } from '#shared/expressions/gaps'
import { dateFormats, timeFormats } from '#shared/formats/dates'
import { decimalFormats } from '#shared/formats/numbers'
import { createUUID } from '#shared/utils/random'
import { add, aggregate, held, numberOf } from '../elements/testing'
import { openList } from '../lists/testing'
import { startServer } from '../testing'

async function openRules(settings?: Parameters<typeof openList>[0]) {
  const opened = await openList(settings)
  const { ask, field, list } = opened
  const organizationId = (await ask('GET auth/currentuser')).organizationId as number
  const title = `${field('title').uuid}_text` as const
  return {
    ...opened,
    organizationId,
    titled: (text: unknown[]) => ({
      elementUUID: constant(field('title').uuid),
      value: { type: 'textfield-element-value', text: { type: 'template', values: text }, textType: constant('plain') },
    }),
    async addRule(name: string, trigger: AutomationTrigger, actions: AutomationAction[]) {
      const path = { organizationId, automationUUID: createUUID() }
      const added = await ask(
        'POST organizations/:organizationId/automations/:automationUUID',
        { name, trigger, actions },
        path,
      )
      expect(added.error).toBeUndefined()
      return path
    },
    async addEntry(text: string) {
      const uuid = createUUID()
      await ask('POST lists/:listAllId/entries', { uuid, ...toValue(title, text) }, list)
      return uuid
    },
    readTitles: async () =>
      (await ask('POST lists/:listAllId/entries/filter', {}, list)).map(entry => entry[title]).sort(),
    readRuns: async () =>
      (await ask('GET organizations/:organizationId/automations/activities', { organizationId })).activities
        .filter(({ type }) => type === activityTypes.TYPE.AUTOMATION_RUN)
        .map(({ changedData }) => changedData as { failedAction?: { uuid: string }; context: { actions: object } }),
  }
}
const setTitle = (value: unknown): AutomationAction => ({
  uuid: createUUID(),
  type: 'update-entry-action',
  inputs: {
    entryIdentifiers: { type: 'automation-trigger-entry' },
    entryPrototype: { type: 'entry-prototype', elementValues: [value] },
  },
})
const whenChangedIn = (listId: number): AutomationTrigger => ({
  type: 'updated-entry-trigger',
  inputs: { listId: constant(listId) },
})

test('rules that set each other off come to rest, and what they write names what set them off', async () => {
  const { listId, addRule, addEntry, readTitles, readRuns, titled, field } = await openRules()
  const text = {
    type: 'format-textfield-element-value',
    value: {
      type: 'entry-element-value',
      entryIdentifiers: { type: 'automation-trigger-entry' },
      elementUUID: constant(field('title').uuid),
    },
  }
  await addRule('A', whenCreatedIn(listId), [setTitle(titled([text, constant(' a')]))])
  await addRule('B', whenChangedIn(listId), [setTitle(titled([text, constant(' b')]))])
  await addRule('C', whenChangedIn(listId), [setTitle(titled([text, constant(' c')]))])
  await addEntry('Tea')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(5), 60_000)
  expect(await readTitles()).toEqual(['Tea a b c c b'])
})

test('the next date of a task and what moves in are not created: their due dates stay', async () => {
  const { ask, runtime, listId, list, workspaceId, field, stages, addRule, readTitles, readRuns, titled } =
    await openRules()
  const user = (await ask('GET auth/currentuser')) as User
  const act = runtime.actAs({ user })
  const place = { listId, uuid: createUUID() }
  const due = toValue(`${field('dueDate').uuid}_date`, '2031-01-31')
  const { id } = await act('CREATE_LIST_ENTRY', place, { ...toValue(`${field('title').uuid}_text`, 'Rent'), ...due })
  const rule = { type: 'task', frequency: 'monthly', interval: 1, timezone: 'Europe/Berlin' }
  await act('CREATE_RECURRENCE_RULE', { listId }, { elementId: field('dueDate').id, entryId: id as number, rule })
  const other = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Later' }, { workspaceAllId: workspaceId })
  const moving = createUUID()
  const [title] = await ask('GET lists/:listAllId/elements', { listAllId: other.id })
  await act('CREATE_LIST_ENTRY', { listId: other.id, uuid: moving }, toValue(`${title?.uuid as string}_text`, 'Loan'))

  await addRule('Welcome', whenCreatedIn(listId), [setTitle(titled([constant('Welcome')]))])
  await act('UPDATE_LIST_ENTRY', place, toValue(`${field('stage').uuid}_categories`, stages.slice(-1)))
  const suggestionsMap = { [title?.uuid as string]: field('title').uuid }
  await ask(
    'PUT lists/:listAllId/entries-bulk/move',
    { listEntryUuids: [moving], targetListId: listId, suggestionsMap, deprecateSourceEntries: true },
    { listAllId: other.id },
  )
  await ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list)
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  expect(await readTitles()).toEqual(['Loan', 'Rent', 'Rent', 'Welcome'])
})

test('a rule for one certain entry follows it to its new list, and writes nothing into the archive', async () => {
  const { ask, runtime, listId, workspaceId, addRule, addEntry, readTitles, readRuns, titled } = await openRules()
  const act = runtime.actAs({ user: (await ask('GET auth/currentuser')) as User })
  const newest = await addEntry('Newest')
  const entryIdentifiers = { type: 'entry-identifiers', listId: constant(listId), uuid: constant(newest) } as const
  const rename = setTitle(titled([constant('Newest order')]))
  await addRule('Newest', whenCreatedIn(listId), [{ ...rename, inputs: { ...rename.inputs, entryIdentifiers } }])
  const other = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Later', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const moving = { listEntryUuids: [newest], targetListId: other.id, deprecateSourceEntries: true }
  // An entry of another list may bear the same uuid: anybody can name theirs so.
  const [from, to] = [
    await act('CREATE_LIST', {}, { name: 'Own', workspaceId }),
    await act('CREATE_LIST', {}, { name: 'Own', workspaceId }),
  ]
  await act('CREATE_LIST_ENTRY', { listId: from.id, uuid: newest }, {})
  await act('MOVE_LIST_ENTRIES_TO_LIST', { listId: from.id }, { ...moving, targetListId: to.id })
  const [moved] = await act('MOVE_LIST_ENTRIES_TO_LIST', { listId }, moving)
  const addOrder = async (count: number) => {
    await addEntry(`Order ${count}`)
    await vi.waitFor(async () => expect(await readRuns()).toHaveLength(count), 60_000)
    return (await readRuns()).filter(({ failedAction }) => failedAction).length
  }
  expect(await addOrder(1)).toBe(0)
  const there = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: other.id })
  expect([await readTitles(), there.map(({ displayString }) => displayString)]).toEqual([['Order 1'], ['Newest order']])
  await act('DEPRECATE_LIST_ENTRY', { listId: other.id, uuid: moved?.uuid as string }, {})
  expect(await addOrder(2)).toBe(1)
})

test('a label that was removed is given to nobody any more, and the run says so', async () => {
  const { ask, list, listId, addField, addRule, addEntry, readRuns } = await openRules()
  const label = { name: 'Bug', colorHex: '#ff0000' }
  const kind = await addField('Categories', { predefinedCategories: [label] })
  const id = kind.elementData?.predefinedCategories?.[0]?.id as number
  const value = { type: 'categories-element-value', categories: constant([id]) }
  await addRule('Bugs', whenCreatedIn(listId), [setTitle({ elementUUID: constant(kind.uuid), value })])
  const predefinedCategories = [{ ...label, id, deprecated_at: new Date().toISOString() }]
  const path = { ...list, elementAllId: kind.uuid }
  await ask('PUT lists/:listAllId/elements/:elementAllId', { elementData: { predefinedCategories } }, path)
  await addEntry('Crash')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  expect((await readRuns())[0]).toMatchObject({ failedAction: { error: { message: runFailures.LABELS_GONE } } })
  const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(entry?.[`${kind.uuid}_categories`] ?? []).toEqual([])
})

test('an amount in euros is written into no field for dollars, and the run says so', async () => {
  const { ask, list, listId, addField, addRule, readRuns } = await openRules()
  const [euros, dollars, others] = await Promise.all(
    ['EUR', 'USD', 'EUR'].map(code => addField('Number', { format: { name: 'currency' }, currencyFormat: { code } })),
  )
  const amount = held(euros as ListElement, { type: 'automation-trigger-entry' })
  const copyTo = (field: ListElement | undefined, value: object) =>
    setTitle({ elementUUID: constant(field?.uuid), value })
  await addRule('Copy', whenCreatedIn(listId), [copyTo(others, amount), copyTo(dollars, numberOf(amount))])
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(`${euros?.uuid}_number`, 1000) }, list)
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  expect((await readRuns())[0]).toMatchObject({ failedAction: { error: { message: runFailures.OTHER_CURRENCY } } })
  const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect([others, dollars].map(field => entry?.[`${field?.uuid as string}_number`] ?? null)).toEqual([1000, null])
})

test('nobody is thanked because the bills or their amounts were archived, or deleted: nobody has paid', async () => {
  const { ask, list, listId, workspaceId, addField, addEntry, addRule, titled, field, readTitles, readRuns } =
    await openRules()
  const bills = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Bills' }, { workspaceAllId: workspaceId })
  const amount = createUUID()
  const number = { elementcategory: elementcategoriesByName.Number.id }
  await ask('POST lists/:listAllId/elements', [{ uuid: amount, name: 'Amount', ...number }], { listAllId: bills.id })
  const references = await addField('References', { childListUUID: bills.uuid })
  const addFormula = async (name: string, expression: object) => {
    const fields = await ask(
      'POST lists/:listAllId/elements',
      [{ uuid: createUUID(), name, ...number, formulaData: { expression } }],
      list,
    )
    return fields.find(each => each.name === name) as ListElement
  }
  const owes = await addFormula('Owes', numberOf(aggregate('number', 'sum', references, { uuid: amount })))
  const twice = await addFormula('Twice', numberOf(add(held(owes), held(owes))))
  const isPaid = { AND: { TERMS: [{ elementId: twice.id, modus: 'lessOrEqual', numberTo: 0 }] } }
  const inputs = { listId: constant(listId), toFilter: constant(isPaid) }
  const bill = createUUID()
  await ask(
    'POST lists/:listAllId/entries',
    { uuid: bill, ...toValue(`${amount}_number`, 500) },
    { listAllId: bills.id },
  )
  const customer = await addEntry('Tea House')
  const change = (values: EntryValues, entryAllId = customer) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId })
  await change(toValue(`${references.uuid}_references`, [bill]))
  await addRule('Thanks', { type: 'matched-entry-trigger', inputs }, [setTitle(titled([constant('Thank you')]))])
  await addEntry('Owes nothing')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  const readOwed = async () => {
    const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
    const fields = await ask('GET lists/:listAllId/elements', list)
    return [owes, twice].map(({ uuid }) => [
      entry?.[`${uuid}_number`] ?? null,
      findFormulaGap(fields.find(each => each.uuid === uuid) as ListElement),
    ])
  }
  const dependents = await ask('POST multiple-lists/dependents', { listIds: [bills.id] })
  expect(dependents).toEqual({ totals: ['Tasks / Owes', 'Tasks / Twice'], unreadable: [], automations: [] })
  expect((await ask('POST multiple-lists/dependents', { listIds: [listId] })).automations).toEqual(['Thanks'])
  for (const field of [
    { listAllId: bills.id, elementAllId: amount },
    { ...list, elementAllId: references.uuid },
  ]) {
    await ask('DELETE lists/:listAllId/elements/:elementAllId', field)
    expect(await readOwed(), 'without the field').toEqual([
      [null, 'lacksField'],
      [null, 'lacksField'],
    ])
    await ask('PUT lists/:listAllId/elements/:elementAllId/restore', field)
  }
  await ask('DELETE lists/:listAllId', { listAllId: bills.id })
  expect(await readOwed(), 'archived').toEqual([
    [500, undefined],
    [1000, undefined],
  ])
  await ask('DELETE deprecated-lists/:listAllId', { listAllId: bills.id })
  expect(await readOwed(), 'deleted').toEqual([
    [null, 'deleted'],
    [null, 'deleted'],
  ])
  await change(toValue(`${field('title').uuid}_text`, 'Tea House & Co.'))
  // One after the other: what was set off before has run by then.
  await addRule('Welcome', whenCreatedIn(listId), [setTitle(titled([constant('Welcome')]))])
  await addEntry('Without a bill')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(2), 60_000)
  expect(await readTitles()).toEqual(['Tea House & Co.', 'Thank you', 'Welcome'])
})

test('who begins to meet a filter sets a rule off once, and its actions write values of every kind', async () => {
  const { ask, listId, list, field, stages, addRule, addEntry, readRuns } = await openRules()
  const me = (await ask('GET auth/currentuser')).id
  const toDone = {
    AND: { TERMS: [{ elementId: field('stage').id, modus: 'equals', filterCategories: [stages[2]] }] },
  }
  const own = { type: 'automation-trigger-entry' } as const
  const inFiveDays = {
    type: 'add-duration-to-date-element-value',
    value: { type: 'date-element-value', date: { type: 'automation-trigger-timestamp' }, hasTime: constant(false) },
    duration: constant({ amount: 5, unit: 'day' }),
  }
  const values = [
    {
      elementUUID: constant(field('assignments').uuid),
      value: { type: 'persons-element-value', persons: constant([me]) },
    },
    { elementUUID: constant(field('dueDate').uuid), value: inFiveDays },
  ]
  const title = { type: 'entry-element-value', entryIdentifiers: own, elementUUID: constant(field('title').uuid) }
  const message = {
    type: 'template',
    values: [{ type: 'format-textfield-element-value', value: title }, constant(' is done')],
  } as const
  await addRule(
    'Done',
    { type: 'matched-entry-trigger', inputs: { listId: constant(listId), toFilter: constant(toDone) } },
    [
      {
        uuid: createUUID(),
        type: 'update-entry-action',
        inputs: { entryIdentifiers: own, entryPrototype: { type: 'entry-prototype', elementValues: values } },
      },
      { uuid: createUUID(), type: 'create-entry-comment-action', inputs: { entryIdentifiers: own, message } },
    ],
  )
  const uuid = await addEntry('Tea')
  const change = (given: EntryValues) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', given, { ...list, entryAllId: uuid })
  await change(toValue(`${field('stage').uuid}_categories`, [stages[2]]))
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  await change(toValue(`${field('title').uuid}_text`, 'Green tea'))

  const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(entry).toMatchObject({
    [`${field('assignments').uuid}_persons`]: [me],
    [`${field('dueDate').uuid}_date`]: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
  })
  const { activities } = await ask('GET lists/:listAllId/activities', list)
  expect(activities.flatMap(({ message: said }) => said ?? [])).toEqual(['Tea is done'])
  expect(await readRuns()).toMatchObject([{ context: { actions: {} } }])
})

test.each([
  ['as it is', '2031-03-04', undefined],
  ['a year later', '2032-03-04', { amount: 1, unit: 'year' }],
])('a day is taken over %s, also where its entry is older than the field', async (_case, expected, offset) => {
  const { ask, listId, list, field, addField, addRule, addEntry, readRuns } = await openRules()
  const entryAllId = await addEntry('Rabies')
  const last = await addField('Date')
  const own = {
    type: 'entry-element-value',
    entryIdentifiers: { type: 'automation-trigger-entry' },
    elementUUID: constant(last.uuid),
  }
  const value = offset ? { type: 'add-duration-to-date-element-value', value: own, duration: constant(offset) } : own
  const next = { elementUUID: constant(field('dueDate').uuid), value }
  await addRule('Next time', whenChangedIn(listId), [createIn(listId, [next])])
  const day = toValue(`${last.uuid}_date`, '2031-03-04')
  await ask('PUT lists/:listAllId/entries/:entryAllId', day, { ...list, entryAllId })
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
  const made = entries.find(({ uuid }) => uuid !== entryAllId)
  expect(made?.[`${field('dueDate').uuid}_date`]).toBe(expected)
})

test('with two filters it also counts to leave the first while the second holds all along', async () => {
  const { ask, listId, list, field, addRule, addEntry, readTitles, readRuns, titled } = await openRules()
  const saying = (text: string) =>
    constant({ AND: { TERMS: [{ elementId: field('title').id, text, modus: 'contains' }] } })
  const inputs = { listId: constant(listId), fromFilter: saying('Draft'), toFilter: saying('Tea') }
  await addRule('Ready', { type: 'matched-entry-trigger', inputs }, [setTitle(titled([constant('Tea is ready')]))])
  const entryAllId = await addEntry('Draft: Tea')
  for (const text of ['Draft: green Tea', 'Green Tea'])
    await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${field('title').uuid}_text`, text), {
      ...list,
      entryAllId,
    })
  await vi.waitFor(async () => expect(await readTitles()).toEqual(['Tea is ready']), 60_000)
  expect(await readRuns()).toHaveLength(1)
})

test('a run ends with the action that fails, and its rule after five of them', async () => {
  const { listId, addRule, addEntry, readRuns, ask } = await openRules()
  const gone = archive({ type: 'entry-identifiers', listId: constant(listId), uuid: constant(createUUID()) })
  const actions = [archive(), gone, archive()]
  const path = await addRule('Fails', whenCreatedIn(listId), actions)
  for (const count of range(7)) await addEntry(`Tea ${count}`)
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(5), 60_000)
  const [run] = await readRuns()
  expect(run?.failedAction?.uuid).toBe(gone.uuid)
  expect(Object.keys(run?.context.actions ?? {})).toEqual([actions[0]?.uuid])
  const { automation } = await ask('GET organizations/:organizationId/automations/:automationUUID', path)
  expect(automation.consecutiveErrorCount).toBe(5)
  const { notifications } = await ask('GET users/me/notifications')
  const userSettings = {
    dateFormat: dateFormats.ISO,
    timeFormat: timeFormats.CLOCK_24,
    decimalFormat: decimalFormats.DECIMAL_POINT,
    language: 'en',
  }
  expect(
    notifications.map(notification => getTranslationParamsForNotification({ notification, userSettings })),
  ).toEqual([
    {
      translateId: 'NOTIFICATIONS.TEXTS.SUBSCRIPTION.DEACTIVATED_AUTOMATION',
      translateValues: expect.objectContaining({ automation: 'Fails' }),
    },
  ])
})

test('a rule assigns nobody who has left the list, and fails where it names nobody else', async () => {
  const { ask, list, listId, field, share, addRule, addEntry, readRuns } = await openRules()
  const me = (await ask('GET auth/currentuser')).id
  const jonas = await share('jonas', 'listUser')
  const people = field('assignments').uuid
  const assign = (...ids: number[]) =>
    setTitle({ elementUUID: constant(people), value: { type: 'persons-element-value', persons: constant(ids) } })
  const toJonas = assign(jonas.userId)
  await addRule('Both', whenCreatedIn(listId), [assign(me, jonas.userId), toJonas])
  const findAssigned = async (entryAllId: string, runs: number) => {
    await vi.waitFor(async () => expect(await readRuns()).toHaveLength(runs), 60_000)
    return (await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId }))[`${people}_persons`]
  }
  expect(await findAssigned(await addEntry('Tea'), 1)).toEqual([jonas.userId])
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  expect(await findAssigned(await addEntry('Coffee'), 2)).toEqual([me])
  expect((await readRuns()).map(({ failedAction }) => failedAction?.uuid).toSorted()).toEqual([toJonas.uuid, undefined])
})

test('who has left a list learns nothing more from its rules', async () => {
  const { listId, list, workspaceId, ask, share, organizationId, addEntry, readRuns } = await openRules()
  const jonas = await share('jonas', 'listAdmin')
  const copies = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Copies' }, { workspaceAllId: workspaceId })
  const listAllId = copies.id
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listAdmin' }
  await ask('POST lists/:listAllId/accesses', access, { listAllId })
  const added = await jonas.ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Copies', trigger: whenCreatedIn(listId), actions: [createIn(listAllId)] },
    { organizationId, automationUUID: createUUID() },
  )
  expect(added.error).toBeUndefined()
  await addEntry('Tea')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  await addEntry('Coffee')
  await vi.waitFor(async () => expect(await readRuns()).toHaveLength(2), 60_000)
  expect(await ask('POST lists/:listAllId/entries/filter', {}, { listAllId })).toHaveLength(1)
})

test.each(['a list', 'a group', 'the organization', 'their account'])(
  'the rules of somebody who lost %s stop until somebody goes on with them, or go on where nobody is left to ask',
  async from => {
    const { list, listId, ask, share, organizationId, addEntry, readRuns, readTitles, titled } = await openRules()
    const { ask: askAsJonas, userId, accessUuid: accessAllId } = await share('jonas', 'listAdmin')
    const leaveList = () => ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId })
    const path = { organizationId, userId }
    const groupUUID = createUUID()
    const { group } = await ask('POST organizations/:organizationId/groups', { uuid: groupUUID, name: 'Crew' }, path)
    const inGroup = { ...path, id: group.id }
    if (from === 'a group') {
      const membership = { uuid: createUUID(), userId, roleId: 'organizationUser' }
      await ask('POST organizations/:organizationId/accesses', membership, path)
      await ask('PUT organizations/:organizationId/groups/:id/users/:userId', inGroup)
      await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), roleId: 'listAdmin', groupUUID }, list)
      await leaveList()
    }
    const rule = { name: 'Check', trigger: whenCreatedIn(listId), actions: [setTitle(titled([constant('Checked')]))] }
    const address = { organizationId, automationUUID: createUUID() }
    const added = await askAsJonas('POST organizations/:organizationId/automations/:automationUUID', rule, address)
    expect(added.error).toBeUndefined()
    if (from === 'their account') await askAsJonas('DELETE users/me', { password: '' })
    else if (from === 'a list') await leaveList()
    else if (from === 'a group') await ask('DELETE organizations/:organizationId/groups/:id/users/:userId', inGroup)
    else await ask('DELETE organizations/:organizationId/members/:userId/accesses', path)
    await addEntry('Tea')
    await vi.waitFor(async () => expect(await readRuns()).toHaveLength(1), 60_000)
    const goesOn = from === 'their account'
    expect(await readTitles()).toEqual([goesOn ? 'Checked' : 'Tea'])
    expect(JSON.stringify(await readRuns()).includes(runFailures.LIST_OUT_OF_SIGHT)).toBe(!goesOn)
    if (goesOn) return

    const isLeft = async () => (await ask('GET users/me/automations')).automations.map(each => each.lacksRights)
    expect(await isLeft()).toEqual([true])
    const { trigger, actions } = rule
    await ask('PUT organizations/:organizationId/automations/:automationUUID', { trigger, actions }, address)
    expect(await isLeft()).toEqual([undefined])
    await addEntry('Coffee')
    await vi.waitFor(async () => expect(await readRuns()).toHaveLength(2), 60_000)
    expect(await readTitles()).toContain('Checked')
  },
)

test('a rule finds nothing by titles of another list that its author does not see', async () => {
  const { workspaceId, listId, list, ask, share, organizationId, addField, readRuns, runtime } = await openRules()
  const jonas = await share('jonas', 'listAdmin')
  const makeList = async (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId: workspaceId })
  const [clients, copies] = [await makeList('Clients'), await makeList('Copies')]
  const letIn = (listAllId: number) =>
    ask(
      'POST lists/:listAllId/accesses',
      { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listAdmin' },
      { listAllId },
    )
  await letIn(copies.id)
  const client = createUUID()
  const [name] = await ask('GET lists/:listAllId/elements', { listAllId: clients.id })
  await ask(
    'POST lists/:listAllId/entries',
    { uuid: client, ...toValue(`${name?.uuid as string}_text`, 'Secret Ltd') },
    { listAllId: clients.id },
  )
  const references = await addField('References', { childListUUID: clients.uuid })
  const toFilter = constant({ AND: { TERMS: [{ elementId: allElementsFilterId, text: 'Secret', modus: 'contains' }] } })
  const trigger = { type: 'matched-entry-trigger', inputs: { listId: constant(listId), toFilter } } as const
  const added = await jonas.ask(
    'POST organizations/:organizationId/automations/:automationUUID',
    { name: 'Secret', trigger, actions: [createIn(copies.id)] },
    { organizationId, automationUUID: createUUID() },
  )
  expect(added.error).toBeUndefined()
  const refer = () =>
    ask(
      'POST lists/:listAllId/entries',
      { uuid: createUUID(), ...toValue(`${references.uuid}_references`, [client]) },
      list,
    )
  await refer()
  await letIn(clients.id)
  await refer()
  const isDone = () => expect(runtime.database.prepare('SELECT 1 FROM automationRuns').all()).toEqual([])
  await vi.waitFor(isDone, 60_000)
  expect(await readRuns()).toHaveLength(1)
})

test('an entry whose title is typed after it was made is created with that title, and one that is dropped never was', async () => {
  const { listId, list, ask, addRule, readTitles, readRuns, titled, field, runtime } = await openRules()
  const title = field('title').uuid
  const text = {
    type: 'format-textfield-element-value',
    value: {
      type: 'entry-element-value',
      entryIdentifiers: { type: 'automation-trigger-entry' },
      elementUUID: constant(title),
    },
  }
  await addRule('Bills', whenCreatedIn(listId), [setTitle(titled([constant('Bill for '), text]))])
  const [parent, child, dropped] = [createUUID(), createUUID(), createUUID()]
  const entryOf = (entryAllId: string) => ({ ...list, entryAllId })
  await ask('POST lists/:listAllId/entries', { uuid: parent, awaitsTitle: true } as object, list)
  await ask(
    'POST lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/subentries',
    { uuid: child, awaitsTitle: true } as object,
    { ...list, parentEntryAllId: parent, elementAllId: field('subtasks').uuid },
  )
  await ask('POST lists/:listAllId/entries', { uuid: dropped, awaitsTitle: true } as object, list)
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, entryOf(dropped))
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${title}_text`, 'Soup'), entryOf(child))
  await vi.waitFor(async () => expect(await readTitles()).toContain('Bill for Soup'))
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${title}_text`, 'Bread'), entryOf(child))
  expect(runtime.database.prepare('SELECT 1 FROM automationRuns').all()).toEqual([])
  expect(await readRuns()).toHaveLength(2)
  expect(await readTitles()).toEqual(['Bill for ', 'Bread'])
})

test('one run of a person does not wait for the hundreds of another', async () => {
  const { listId, workspaceId, ask, addEntry, share, runtime } = await openRules()
  const { database } = runtime
  async function copyFrom(askAs: typeof ask, sourceId: number, workspaceAllId: number): Promise<number> {
    const { id } = await askAs('POST workspaces/:workspaceAllId/lists', { name: 'Copies' }, { workspaceAllId })
    const organizationId = (await askAs('GET auth/currentuser')).organizationId as number
    await askAs(
      'POST organizations/:organizationId/automations/:automationUUID',
      { name: 'Copies', trigger: whenCreatedIn(sourceId), actions: [createIn(id)] },
      { organizationId, automationUUID: createUUID() },
    )
    return id
  }
  const copiesId = await copyFrom(ask, listId, workspaceId)
  const { ask: askAsJonas } = await share('jonas')
  const workspaceAllId = (await askAsJonas('POST workspaces', { name: 'Mine' })).id
  const own = await askAsJonas('POST workspaces/:workspaceAllId/lists', { name: 'Many' }, { workspaceAllId })
  const manyId = await copyFrom(askAsJonas, own.id, workspaceAllId)

  const entries = range(500).map(() => ({ uuid: createUUID() }))
  await askAsJonas('POST lists/:listAllId/entries-bulk', entries, { listAllId: own.id })
  await addEntry('Tea')
  await vi.waitFor(
    () => expect(database.prepare('SELECT count(*) AS count FROM automationRuns').get()).toEqual({ count: 0 }),
    60_000,
  )
  // Numbers are given in the order in which entries were made.
  const findLast = (id: number) =>
    (database.prepare('SELECT max(id) AS last FROM entries WHERE listId = ?').get(id) as { last: number }).last
  expect(findLast(copiesId)).toBeLessThan(findLast(manyId))
})

test('each run that is due is carried out once, also when the server stops in between', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-runs-'))
  const { listId, addRule, ask, list, stop, workspaceId } = await openRules({ data })
  const other = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Other' }, { workspaceAllId: workspaceId })
  const otherId = other.id
  await addRule('Copies', whenCreatedIn(listId), [createIn(otherId)])
  const entries = range(100).map(() => ({ uuid: createUUID() }))
  await ask('POST lists/:listAllId/entries-bulk', entries, list)
  await stop()
  const again = await startServer({ data })
  const count = () =>
    again.runtime.database.prepare('SELECT count(*) AS count FROM entries WHERE listId = ?').get(otherId)
  const due = () => again.runtime.database.prepare('SELECT count(*) AS count FROM automationRuns').get()
  expect(count()).not.toEqual({ count: 100 })
  await vi.waitFor(() => expect(due()).toEqual({ count: 0 }), 60_000)
  expect(count()).toEqual({ count: 100 })
})
