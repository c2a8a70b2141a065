import { expect, onTestFinished, test, vi } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { allElementsFilterId, dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { toValue } from '#shared/entries/rules'
import { findFormulaGap } from '#shared/expressions/gaps'
import { decimalFormats } from '#shared/formats/numbers'
import { createUUID, makeRandom } from '#shared/utils/random'
import { accounts } from '../accounts'
import { renewFormulas } from '../entries/daily-formulas.service'
import waitingFormulas from '../entries/waiting-formulas.service'
import { getRecord } from '../lists/records'
import { openList } from '../lists/testing'
import type { Caller } from '../runtime'
import { startServer } from '../testing'
import { findBoundLists, readFormulasOf } from './formulas'
import { add, aggregate, constant, each, held, numberOf, openLinkedLists, textOf } from './testing'

async function openFormulas() {
  const opened = await openList()
  const { ask, list, field, stages } = opened
  const elements = await ask('GET lists/:listAllId/elements', list)
  const ofType = (name: FieldTypeName) =>
    elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName[name].id)
  const isOpen = {
    AND: { TERMS: [{ elementId: field('stage').id, modus: 'contains', filterCategories: [stages[2]], negated: true }] },
  }
  return {
    ...opened,
    isOpen,
    subentries: ofType('Subentries') ?? (await opened.addField('Subentries')),
    async addFormula(
      type: FieldTypeName,
      expression: object,
      uuid = createUUID(),
      listAllId = list.listAllId,
      askAs = ask,
    ) {
      const given = {
        uuid,
        name: `Formula ${uuid}`,
        elementcategory: elementcategoriesByName[type].id,
        formulaData: { expression },
      }
      const fields = await askAs('POST lists/:listAllId/elements', [given], { listAllId })
      return fields.find(element => element.uuid === uuid) as ListElement
    },
    async create(values: EntryValues = {}, listAllId = list.listAllId) {
      const uuid = createUUID()
      await ask('POST lists/:listAllId/entries', { uuid, ...values }, { listAllId })
      return uuid
    },
    async read(uuid: string, listAllId = list.listAllId) {
      const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId })
      return entries.find(entry => entry.uuid === uuid) as ListEntry
    },
  }
}

test('the hours of subentries that are not done follow up the tree, in the answer to the change itself', async () => {
  const { list, addField, addFormula, create, read, field, stages, share, subentries, isOpen } = await openFormulas()
  const hours = await addField('Number')
  const uuid = createUUID()
  const total = await addFormula(
    'Number',
    numberOf(add(held(hours), aggregate('number', 'sum', subentries, { uuid }, isOpen))),
    uuid,
  )
  const work = (number: number) => toValue(`${hours.uuid}_number`, number)
  const leaf = await create(work(3))
  const other = await create(work(4))
  const middle = await create(toValue(`${subentries.uuid}_references`, [leaf, other]))
  const top = await create({ ...work(1), ...toValue(`${subentries.uuid}_references`, [middle]) })
  expect((await read(top))[`${total.uuid}_number`]).toBe(8)

  const jonas = await share('jonas', 'listAdmin')
  const answer = await jonas.ask(
    'PUT lists/:listAllId/entries/:entryAllId',
    { ...toValue(`${field('stage').uuid}_categories`, [stages[2]]), ...toValue(`${total.uuid}_number`, 1000) },
    { ...list, entryAllId: leaf },
  )
  expect(JSON.stringify(answer)).toContain(`"${total.uuid}_number":5`)
  expect(await read(top)).toMatchObject({ [`${total.uuid}_number`]: 5, updated_by_displayname: 'Mara Lindqvist' })
  expect((await read(leaf))[`${total.uuid}_number`]).toBe(3)
})

test('formulas give what people expect of them', async () => {
  const { addField, addFormula, create, read, subentries, field, list, ask } = await openFormulas()
  const price = await addField('Number')
  const labels = await addField('Categories', { predefinedCategories: [] })
  const note = field('title')
  const colours = ['Red', 'Blue'].map(name => ({ name, colorHex: '#ff0000' }))
  const fields = await ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { elementData: { predefinedCategories: colours } },
    { ...list, elementAllId: labels.uuid },
  )
  const ids = fields.flatMap(({ uuid, elementData }) =>
    uuid === labels.uuid ? (elementData?.predefinedCategories ?? []).map(({ id }) => id) : [],
  )
  const [red, blue] = ids as [number, number]
  const child = (title: string, number: number | null, categories: number[]) =>
    create({
      ...toValue(`${note.uuid}_text`, title),
      ...toValue(`${price.uuid}_number`, number),
      ...toValue(`${labels.uuid}_categories`, categories),
    })
  const children = [await child('<b>', 2, [red]), await child('Two', null, [red, blue]), await child('Three', 5, [red])]
  const parent = await create({
    ...toValue(`${price.uuid}_number`, -2),
    ...toValue(`${subentries.uuid}_references`, children),
  })

  const titles = {
    type: 'format-entry-references',
    references: held(subentries),
    iteratee: { type: 'template', values: [{ type: 'format-textfield-element-value', value: held(note, each) }] },
    separator: constant(', '),
  }
  const power = (base: object, exponent: object) => ({ type: 'exponentiate-number', base, exponent })
  const quotient = (divisor: object) => ({ type: 'divide-numbers', dividend: held(price), divisor })
  const none = createUUID()
  const cases: [FieldTypeName, object, expected: unknown][] = [
    ['Number', numberOf(power(held(price), constant(2))), 4],
    ['Number', numberOf(quotient(constant(0))), null],
    ['Number', numberOf(add(held({ uuid: none }), constant(3))), null],
    ['Number', numberOf(add(held({ uuid: '__proto__' }), constant(3))), null],
    ['Number', numberOf(add(constant(0.1), constant(0.2))), 0.3],
    ['Number', numberOf(add(constant(0.3), add(constant(-0.1), constant(-0.2)))), 0],
    ['Number', numberOf(aggregate('number', 'sum', subentries, price)), 7],
    ['Number', numberOf(aggregate('number', 'min', subentries, price)), 2],
    ['Number', numberOf(aggregate('number', 'avg', subentries, price)), 3.5],
    ['Number', numberOf({ type: 'count-entry-references', references: held(subentries) }), 3],
    ['Number', { type: 'number-element-value' }, null],
    ['Textfield', textOf([constant('Parts: '), titles]), 'Parts: <b>, Two, Three'],
    ['Textfield', textOf([constant('<i>'), titles], 'html'), '<i>&lt;b&gt;, Two, Three'],
    ['Textfield', textOf([{ type: 'format-number-element-value', value: held(price) }]), '-2'],
    [
      'Textfield',
      textOf([constant('Rate: '), { type: 'format-number-element-value', value: quotient(constant(0)) }]),
      'Rate: ',
    ],
    [
      'Categories',
      { type: 'categories-element-value', categories: aggregate('categories', 'union', subentries, labels) },
      [red, blue],
    ],
    [
      'Categories',
      { type: 'categories-element-value', categories: aggregate('categories', 'intersection', subentries, labels) },
      [red],
    ],
  ]
  const found: unknown[] = []
  for (const [type, expression] of cases) {
    const { uuid } = await addFormula(type, expression)
    const entry = await read(parent)
    found.push(entry[`${uuid}_number`] ?? entry[`${uuid}_text`] ?? entry[`${uuid}_categories`] ?? null)
  }
  expect(found).toEqual(cases.map(([, , expected]) => expected))

  // Whoever renames a category renames it wherever it is shown.
  await ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { elementData: { predefinedCategories: [{ id: red, name: 'Crimson', colorHex: '#ff0000' }] } },
    { ...list, elementAllId: labels.uuid },
  )
  expect(JSON.stringify(await read(parent))).toContain('Crimson')
})

test('what can’t be worked out is refused, and so is what its author may not see', async () => {
  const { ask, addField, addFormula, list, share, subentries, workspaceId, create, read } = await openFormulas()
  const price = await addField('Number')
  const first = await addFormula('Number', numberOf(held(price)))
  const second = await addFormula('Number', numberOf(held(first)))
  const secret = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Salaries', resourceType: 'database' },
    { workspaceAllId: workspaceId },
  )
  const link = await addField('References', { childListUUID: secret.uuid })
  const count = numberOf({ type: 'count-entry-references', references: held(link) })
  const jonas = await share('jonas', 'listAdmin')
  const wrong: [object, status: number, as?: typeof ask][] = [
    [{ type: 'number' }, 400],
    [numberOf({ type: 'constructor' }), 400],
    [numberOf(constant('5')), 400],
    [numberOf(held(subentries)), 400],
    [numberOf({ type: 'add-numbers', addends: 5 }), 400],
    [numberOf(held(first)), 400],
    [numberOf(held(second)), 400],
    [count, 404, jonas.ask],
  ]
  for (const [expression, status, as = ask] of wrong) {
    const change = as(
      'PUT lists/:listAllId/elements/:elementAllId',
      { formulaData: { expression } },
      { ...list, elementAllId: first.uuid },
    )
    expect(await change, JSON.stringify(expression)).toMatchObject({ error: { statusCode: status } })
  }

  // Once whoever made it may not read the other list, nobody else lends it their rights without saying so.
  const accessAllId = createUUID()
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: accessAllId, userUUID: jonas.uuid, roleId: 'readOnlyListUser' },
    { listAllId: secret.id },
  )
  const salary = await create({}, secret.id)
  const entry = await create(toValue(`${link.uuid}_references`, [salary]))
  const counted = await jonas.ask(
    'PUT lists/:listAllId/elements/:elementAllId',
    { formulaData: { expression: count } },
    { ...list, elementAllId: first.uuid },
  )
  expect(counted).not.toHaveProperty('error')
  const send = (body: object) =>
    ask('PUT lists/:listAllId/elements/:elementAllId', body, { ...list, elementAllId: first.uuid })
  const steps = [
    ['it is there', () => {}, 1],
    ['archived', () => ask('DELETE lists/:listAllId', { listAllId: secret.id }), 1],
    ['restored', () => ask('PUT deprecated-lists/:listAllId/restore', { listAllId: secret.id }), 1],
    ['hidden', () => ask('DELETE lists/:listAllId/accesses/:accessAllId', { listAllId: secret.id, accessAllId }), null],
    ['sent back with another name', () => send({ name: 'Count', formulaData: { expression: count } }), null],
    ['taken over', () => send({ formulaData: { expression: count, adopts: true } }), 1],
  ] as const
  for (const [name, step, number] of steps) {
    await step()
    expect((await read(entry))[`${first.uuid}_number`] ?? null, name).toBe(number)
  }
})

test.each([
  ['was taken out of the list', false],
  ['was taken out of the other list', false],
  ['read the other list as long as everybody could', false],
  ['deleted their account', true],
] as const)('whoever %s left a formula that reads another list: it goes on, %s', async (way, goesOn) => {
  const { ask, addField, addFormula, list, share, workspaceId, create, read } = await openFormulas()
  const shifts = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Shifts' }, { workspaceAllId: workspaceId })
  const link = await addField('References', { childListUUID: shifts.uuid })
  const jonas = await share('jonas', 'listAdmin')
  const accessAllId = createUUID()
  const access = { uuid: accessAllId, userUUID: jonas.uuid, roleId: 'listUser' }
  const isPublic = way.includes('everybody')
  if (isPublic) await ask('PUT lists/:listAllId/publish', {}, { listAllId: shifts.id })
  else await ask('POST lists/:listAllId/accesses', access, { listAllId: shifts.id })
  const count = numberOf({ type: 'count-entry-references', references: held(link) })
  const { uuid } = await addFormula('Number', count, createUUID(), list.listAllId, jonas.ask)
  const addShift = async () => create(toValue(`${link.uuid}_references`, [await create({}, shifts.id)]))
  const entry = await addShift()
  const number = async (id = entry) => (await read(id))[`${uuid}_number`] ?? null
  expect(await number()).toBe(1)
  if (goesOn) expect(await jonas.ask('DELETE users/me', { password: '' })).toBeUndefined()
  else if (way === 'was taken out of the list')
    await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  else if (isPublic) await ask('PUT lists/:listAllId/unpublish', { listAllId: shifts.id })
  else await ask('DELETE lists/:listAllId/accesses/:accessAllId', { listAllId: shifts.id, accessAllId })
  expect([await number(), await number(await addShift())]).toEqual(goesOn ? [1, 1] : [null, null])
})

test('what is archived counts as long as a field holds it: a finished job stays on its invoice', async () => {
  const { ask, list, addField, addFormula, create, read, subentries, workspaceId } = await openFormulas()
  const invoices = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Invoices', resourceType: 'database' },
    { workspaceAllId: workspaceId },
  )
  const hours = await addField('Number')
  const links = { elementData: { childListUUID: (await ask('GET lists/:listAllId', list)).uuid } }
  const elementcategory = elementcategoriesByName.References.id
  const uuid = createUUID()
  const fields = await ask('POST lists/:listAllId/elements', [{ uuid, name: 'Jobs', elementcategory, ...links }], {
    listAllId: invoices.id,
  })
  const jobs = fields.find(element => element.uuid === uuid) as ListElement
  const below = await addFormula('Number', numberOf(aggregate('number', 'sum', subentries, hours)))
  const billed = await addFormula(
    'Number',
    numberOf(aggregate('number', 'sum', jobs, below)),
    createUUID(),
    invoices.id,
  )
  const work = (number: number) => create(toValue(`${hours.uuid}_number`, number))
  const steps = [await work(2), await work(5)]
  const job = await create(toValue(`${subentries.uuid}_references`, steps))
  const invoice = await create(toValue(`${jobs.uuid}_references`, [job]), invoices.id)

  const archive = (entryAllId = '') =>
    ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId })
  const changes = [
    ['nothing yet', () => {}, 7],
    ['a step that was thrown away', () => archive(steps[0]), 5],
    ['the whole job', () => archive(job), 5],
  ] as const
  for (const [name, change, number] of changes) {
    await change()
    expect((await read(invoice, invoices.id))[`${billed.uuid}_number`], name).toBe(number)
  }

  const field = { ...list, elementAllId: hours.uuid }
  const uuids = [invoice, await create({}, invoices.id)]
  const readBilled = () =>
    Promise.all(uuids.map(async each => (await read(each, invoices.id))[`${billed.uuid}_number`] ?? null))
  await ask('DELETE lists/:listAllId/elements/:elementAllId', field)
  uuids.push(await create({}, invoices.id))
  expect(await readBilled(), 'without the field that they add up').toEqual([null, null, null])
  await ask('PUT lists/:listAllId/elements/:elementAllId/restore', field)
  expect(await readBilled(), 'with it again, also those without a job').toEqual([5, 0, 0])
})

test('a formula finds nothing by titles of a third list that its author does not see', async () => {
  const { ask, addField, addFormula, list, share, subentries, workspaceId, create, read } = await openFormulas()
  const jonas = await share('jonas', 'listAdmin')
  const makeList = (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId: workspaceId })
  const [clients, reports] = [await makeList('Clients'), await makeList('Reports')]
  const letIn = (listAllId: number) =>
    ask(
      'POST lists/:listAllId/accesses',
      { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listAdmin' },
      { listAllId },
    )
  await letIn(reports.id)
  const [name] = await ask('GET lists/:listAllId/elements', { listAllId: clients.id })
  const client = await create(toValue(`${name?.uuid as string}_text`, 'Secret Ltd'), clients.id)
  const ofClient = await addField('References', { childListUUID: clients.uuid })
  const task = await create(toValue(`${ofClient.uuid}_references`, [client]))
  const parent = await create(toValue(`${subentries.uuid}_references`, [task]))

  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const ofTask = {
    uuid: createUUID(),
    name: 'Task',
    elementcategory: elementcategoriesByName.References.id,
    elementData: { childListUUID },
  }
  const fields = await ask('POST lists/:listAllId/elements', [ofTask], { listAllId: reports.id })
  const tasks = fields.find(({ uuid }) => uuid === ofTask.uuid) as ListElement
  const report = await create(toValue(`${ofTask.uuid}_references`, [task]), reports.id)
  const filter = constant({ AND: { TERMS: [{ elementId: allElementsFilterId, text: 'Secret', modus: 'contains' }] } })
  const count = (references: ListElement) =>
    numberOf({ type: 'count-entry-references', references: held(references), filter })
  const ofParents = await addFormula('Number', count(subentries), createUUID(), list.listAllId, jonas.ask)
  const ofReports = await addFormula('Number', count(tasks), createUUID(), reports.id, jonas.ask)
  const readCounts = async () => [
    (await read(parent))[`${ofParents.uuid}_number`],
    (await read(report, reports.id))[`${ofReports.uuid}_number`],
  ]
  expect(await readCounts()).toEqual([0, 0])

  await letIn(clients.id)
  const address = { listAllId: clients.id, entryAllId: client }
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${name?.uuid as string}_text`, 'Secret Inc'), address)
  expect(await readCounts()).toEqual([1, 1])
})

test('a formula counts what is due today where its author lives', async () => {
  const { ask, addFormula, create, field, read, runtime, subentries } = await openFormulas()
  // There it is mostly another day than here: 14 hours ahead.
  const { timezone } = await ask('PUT users/me/timezone', { timezone: 'Pacific/Kiritimati' })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime(new Date(2027, 0, 31, 22))
  const due = field('dueDate')
  const isToday = constant({ AND: { TERMS: [{ elementId: due.id, dateType: dateTimeFilterModi.TODAY }] } })
  const count = await addFormula(
    'Number',
    numberOf({ type: 'count-entry-references', references: held(subentries), filter: isToday }),
  )
  const day = new Date().toLocaleDateString('sv', { timeZone: timezone as string })
  const tasks = [day, day, '2027-01-31'].map(date => create(toValue(`${due.uuid}_date`, date)))
  const parent = await create(toValue(`${subentries.uuid}_references`, await Promise.all(tasks)))
  expect([day, (await read(parent))[`${count.uuid}_number`]]).toEqual(['2027-02-01', 2])

  vi.setSystemTime(new Date(2027, 1, 1, 22))
  await renewFormulas(runtime, zone => zone === timezone)
  expect((await read(parent))[`${count.uuid}_number`]).toBe(0)
})

test('who duplicates a list without seeing what its totals rest on has none there, and reads why', async () => {
  const { ask, addField, addFormula, create, list, share, workspaceId } = await openFormulas()
  const lines = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Lines' }, { workspaceAllId: workspaceId })
  const link = await addField('References', { childListUUID: lines.uuid })
  await addFormula('Number', numberOf({ type: 'count-entry-references', references: held(link) }))
  await create(toValue(`${link.uuid}_references`, [await create({}, lines.id)]))
  const jonas = await share('jonas', 'listAdmin')
  const own = await jonas.ask('POST workspaces', { name: 'His' })
  const copy = await jonas.ask(
    'POST clone/list/:listAllId/workspace/:workspaceAllId',
    { name: 'Copy' },
    { ...list, workspaceAllId: own.id },
  )
  const fields = await jonas.ask('GET lists/:listAllId/elements', { listAllId: copy.id })
  const total = fields.find(hasFormula) as ListElement
  const [entry] = await jonas.ask('POST lists/:listAllId/entries/filter', {}, { listAllId: copy.id })
  expect([entry?.[`${total.uuid}_number`] ?? null, findFormulaGap(total)]).toEqual([null, 'noRight'])
})

test('in a formula "me" is whoever gave it to the field', async () => {
  const { ask, addFormula, create, read, subentries, field, share } = await openFormulas()
  const me = (await ask('GET auth/currentuser')).id
  const { userId } = await share('jonas', 'listAdmin')
  const people = field('assignments')
  const tasks = [me, me, userId].map(id => create(toValue(`${people.uuid}_persons`, [id])))
  const parent = await create(toValue(`${subentries.uuid}_references`, await Promise.all(tasks)))
  const isMine = constant({ AND: { TERMS: [{ elementId: people.id, modus: 'containsCurrentUser' }] } })
  const count = { type: 'count-entry-references', references: held(subentries), filter: isMine }
  const { uuid } = await addFormula('Number', numberOf(count))
  expect((await read(parent))[`${uuid}_number`]).toBe(2)
})

test('a text writes the numbers of all entries as its author does today', async () => {
  const { ask, addField, addFormula, create, read } = await openFormulas()
  const price = await addField('Number')
  const entries = [
    await create(toValue(`${price.uuid}_number`, 2.5)),
    await create(toValue(`${price.uuid}_number`, 7.25)),
  ]
  const { uuid } = await addFormula('Textfield', textOf([{ type: 'format-number-element-value', value: held(price) }]))
  await ask('PUT users/me/settings', { decimalFormat: decimalFormats.DECIMAL_COMMA })
  const texts = await Promise.all(entries.map(async entry => (await read(entry))[`${uuid}_text`]))
  expect(texts).toEqual(['2,50', '7,25'])
})

test('a long text waits until it is worked out behind the request, and no sum waits because of it', async () => {
  const { runtime, addField, addFormula, create, read, subentries, field, ask, listId } = await openFormulas()
  const hours = await addField('Number')
  const due = { type: 'format-date-element-value', value: held(field('dueDate'), each) }
  const parts = (await Promise.all(
    Array.from({ length: 95 }, () => create(toValue(`${hours.uuid}_number`, 1))),
  )) as string[]
  const text = await addFormula(
    'Textfield',
    textOf([
      constant('Due: '),
      {
        type: 'format-entry-references',
        references: held(subentries),
        iteratee: { type: 'template', values: Array.from({ length: 490 }, () => due) },
      },
    ]),
  )
  const sum = await addFormula('Number', numberOf(aggregate('number', 'sum', subentries, hours)))
  const parent = await create(toValue(`${subentries.uuid}_references`, parts))
  const user = (await ask('GET auth/currentuser')) as User
  const waiting = await runtime.writeAs({ user })(({ act }) => {
    const values = { ...toValue(`${hours.uuid}_number`, 10), ...toValue(`${field('dueDate').uuid}_date`, '2031-03-03') }
    act('UPDATE_LIST_ENTRY', { listId, uuid: parts[0] as string }, values)
    return { result: runtime.database.prepare('SELECT elementId FROM waitingFormulas').all() }
  })
  expect(waiting).toEqual([{ elementId: text.id }])
  expect((await read(parent))[`${sum.uuid}_number`]).toBe(104)
  await waitingFormulas(runtime).rest()
  expect((await read(parent))[`${text.uuid}_text`]).toContain('Due: 2031-03-03')
})

test('after random changes in three lists each value is what its formula gives', async () => {
  const { runtime, signInSample } = await startServer()
  const caller = accounts(runtime).findCaller(signInSample()) as Caller
  const lists = await openLinkedLists(runtime, caller, makeRandom(7))
  for (let count = 0; count < 150; count++) await lists.change()
  expect(lists.findMismatches()).toEqual([])
})

test('formulas are read anew after changes of the fields that they may read, and after no others', async () => {
  const { runtime, signInSample } = await startServer()
  const caller = accounts(runtime).findCaller(signInSample()) as Caller
  const { listIds } = await openLinkedLists(runtime, caller, makeRandom(7))
  const [orders, products] = listIds
  const { workspaceId } = getRecord(runtime.database, 'lists', orders)
  const { id: stranger = 0 } = await runtime.actAs(caller)('CREATE_LIST', {}, { name: 'Other', workspaceId })
  const isReadAnewAfterChangeIn = async (listId: number) => {
    const before = readFormulasOf(runtime.database, orders)
    const field = { name: 'Notes', elementcategory: elementcategoriesByName.Textfield.id }
    await runtime.actAs(caller)('CREATE_LIST_ELEMENT', { listId, uuid: createUUID() }, field)
    return readFormulasOf(runtime.database, orders) !== before
  }
  expect(await isReadAnewAfterChangeIn(stranger)).toBe(false)
  expect(await isReadAnewAfterChangeIn(products)).toBe(true)
  expect(findBoundLists(runtime.database, products)).toEqual(listIds.toSorted((one, other) => one - other))
})
