import { expect, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { buildCountEntryReferencesExpression, buildNumberElementValueExpression } from '#shared/expressions/build'
import { buildEntryReferencesExpressionForElement } from '#shared/expressions/formulas'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'

test('a field that refers to another list has its mirror there, where its creator may add one', async () => {
  const { ask, workspaceId, listId, list, addField, share } = await openList()
  const clients = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Clients', resourceType: 'database' },
    { workspaceAllId: workspaceId },
  )
  const mirrorsIn = async (listAllId: number) =>
    (await ask('GET lists/:listAllId/elements', { listAllId })).filter(({ elementData }) => elementData?.childList)

  const field = await addField('References', { childListUUID: clients.uuid })
  const [mirror] = await mirrorsIn(clients.id)
  expect(mirror).toMatchObject({
    name: 'Tasks',
    elementData: { childList: { id: listId }, mirrorElementUUID: field.uuid },
  })
  expect(field.elementData?.mirrorElementUUID).toBe(mirror?.uuid)
  const ofField = { ...list, elementAllId: field.uuid }
  await ask('DELETE lists/:listAllId/elements/:elementAllId', ofField)
  expect(await mirrorsIn(clients.id)).toEqual([])
  await ask('PUT lists/:listAllId/elements/:elementAllId/restore', ofField)
  expect(await mirrorsIn(clients.id)).toHaveLength(1)

  // What refers to a client is named by that client.
  const client = createUUID()
  const task = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid: client }, { listAllId: clients.id })
  const values: NewEntry = { uuid: task, ...{ [`${field.uuid}_references`]: [client] } }
  await ask('POST lists/:listAllId/entries', values, list)
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: clients.id })
  expect(entries.find(({ uuid }) => uuid === client)).toMatchObject({ [`${mirror?.uuid}_references`]: [task] })

  // In use it stays, whatever becomes of the other field.
  await ask('DELETE lists/:listAllId/elements/:elementAllId', ofField)
  expect(await mirrorsIn(clients.id)).toHaveLength(1)

  // Jonas administers the tasks, and only reads the clients.
  const jonas = await share('jonas', 'listAdmin')
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'readOnlyListUser' },
    { listAllId: clients.id },
  )
  const uuid = createUUID()
  const elements = await jonas.ask(
    'POST lists/:listAllId/elements',
    [{ uuid, name: 'Client', elementcategory: field.elementcategory, elementData: { childListUUID: clients.uuid } }],
    list,
  )
  expect(elements.find(element => element.uuid === uuid)?.elementData).toMatchObject({ mirrorElementUUID: null })
  expect(await mirrorsIn(clients.id)).toHaveLength(1)
})

test('a copy, the next one of a series and what is put beside them are referred to like the original, also where somebody does not know that list', async () => {
  const { ask, list, listId, workspaceId, addField, field, stages, share } = await openList()
  const stock = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Stock' }, { workspaceAllId: workspaceId })
  const goods = await addField('References', { childListUUID: stock.uuid })
  const [carrots, leeks, order] = [createUUID(), createUUID(), createUUID()]
  const [copy, beside, guess] = [createUUID(), createUUID(), createUUID()]
  for (const uuid of [carrots, leeks]) await ask('POST lists/:listAllId/entries', { uuid }, { listAllId: stock.id })
  const held = toValue(`${goods.uuid}_references`, [carrots])
  const due = toValue(`${field('dueDate').uuid}_date`, '2031-03-03')
  const { id } = await ask('POST lists/:listAllId/entries', { uuid: order, ...held, ...due }, list)
  const rule = { interval: 1, timezone: 'Europe/Berlin', type: 'task', frequency: 'weekly' }
  const repeating = { elementId: field('dueDate').id, entryId: id as number, rule }
  await ask('POST lists/:listId/recurrence/rules', repeating, { listId })

  const jonas = await share('jonas', 'listUser')
  const duplicate = (from: string, to: string) =>
    jonas.ask(
      'PUT lists/:listAllId/entries-bulk/copy',
      { listEntryUuids: [from], listEntryUuidMap: { [from]: to } },
      list,
    )
  await duplicate(order, copy)
  const done = toValue(`${field('stage').uuid}_categories`, [stages[2]])
  await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', done, { ...list, entryAllId: order })
  await jonas.ask('POST lists/:listAllId/entries', { uuid: beside, ...held }, list)
  // What they only know by its uuid stays as it is.
  const guessed = toValue(`${goods.uuid}_references`, [leeks])
  await jonas.ask('POST lists/:listAllId/entries', { uuid: guess, ...guessed }, list)
  await duplicate(guess, createUUID())
  // The only one with leeks is put elsewhere by mistake, and back.
  const soup = createUUID()
  await ask('POST lists/:listAllId/entries', { uuid: soup, ...guessed }, list)
  for (const values of [held, guessed])
    await jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId: soup })

  const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
  const next = entries.find(({ occurrence }) => occurrence?.sequence === 2)?.uuid
  const stocked = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: stock.id })
  const referring = (uuid?: string) =>
    stocked.find(entry => entry.uuid === uuid)?.[`${goods.elementData?.mirrorElementUUID}_references`]
  expect(referring(carrots)).toEqual([order, copy, next, beside])
  expect(referring(leeks)).toEqual([soup])
})

test('hours worked on an order count for neither its copy nor the next one of a series: both have its client', async () => {
  const { ask, list, listId, workspaceId, addField, field, stages } = await openList()
  const addList = (name: string) =>
    ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId: workspaceId })
  const [clients, hours] = [await addList('Clients'), await addList('Hours')]
  const client = await addField('References', { childListUUID: clients.uuid })
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const elementcategory = elementcategoriesByName.References.id
  const made = { uuid: createUUID(), name: 'Order', elementcategory, elementData: { childListUUID } }
  const onOrder = (await ask('POST lists/:listAllId/elements', [made], { listAllId: hours.id })).find(
    ({ uuid }) => uuid === made.uuid,
  )
  const worked = { uuid: onOrder?.elementData?.mirrorElementUUID as string }
  const count = (element: { uuid: string }) => ({
    uuid: createUUID(),
    name: 'Count',
    elementcategory: elementcategoriesByName.Number.id,
    formulaData: {
      expression: buildNumberElementValueExpression({
        number: buildCountEntryReferencesExpression({
          references: buildEntryReferencesExpressionForElement({ element }),
        }),
      }),
    },
  })
  for (const element of [client, worked]) await ask('POST lists/:listAllId/elements', [count(element)], list)

  const [smith, monday, order] = [createUUID(), createUUID(), createUUID()]
  await ask('POST lists/:listAllId/entries', { uuid: smith }, { listAllId: clients.id })
  const given = {
    ...toValue(`${client.uuid}_references`, [smith]),
    ...toValue(`${field('dueDate').uuid}_date`, '2031-03-03'),
  }
  const { id } = await ask('POST lists/:listAllId/entries', { uuid: order, ...given }, list)
  const rule = { interval: 1, timezone: 'Europe/Berlin', type: 'task', frequency: 'weekly' }
  const repeating = { elementId: field('dueDate').id, entryId: id as number, rule }
  await ask('POST lists/:listId/recurrence/rules', repeating, { listId })
  const referring = toValue(`${made.uuid}_references`, [order])
  await ask('POST lists/:listAllId/entries', { uuid: monday, ...referring }, { listAllId: hours.id })

  await ask('PUT lists/:listAllId/entries-bulk/copy', { listEntryUuids: [order] }, list)
  const done = toValue(`${field('stage').uuid}_categories`, [stages[2]])
  await ask('PUT lists/:listAllId/entries/:entryAllId', done, { ...list, entryAllId: order })

  const orders = await ask('POST lists/:listAllId/entries/filter', {}, list)
  const held = orders.map(entry => [client, worked].map(({ uuid }) => entry[`${uuid}_references`] ?? []))
  expect(held.sort((one, other) => other.flat().length - one.flat().length)).toEqual([
    [[smith], [monday]],
    [[smith], []],
    [[smith], []],
  ])
  const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: hours.id })
  expect(entry?.[`${made.uuid}_references`]).toEqual([order])
})

test('the next visit of a series has its customer, and is not on the invoice that the last one was put on', async () => {
  const { ask, list, listId, workspaceId, field, stages } = await openList()
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  /** A list whose entries choose visits, and count them. */
  const addCounting = async (name: string) => {
    const { id } = await ask('POST workspaces/:workspaceAllId/lists', { name }, { workspaceAllId: workspaceId })
    const visits = {
      uuid: createUUID(),
      name: 'Visits',
      elementcategory: elementcategoriesByName.References.id,
      elementData: { childListUUID },
    }
    const references = buildEntryReferencesExpressionForElement({ element: visits })
    const number = buildCountEntryReferencesExpression({ references })
    const count = {
      uuid: createUUID(),
      name: 'Count',
      elementcategory: elementcategoriesByName.Number.id,
      formulaData: { expression: buildNumberElementValueExpression({ number }) },
    }
    const added = await ask('POST lists/:listAllId/elements', [visits], { listAllId: id })
    await ask('POST lists/:listAllId/elements', [count], { listAllId: id })
    const onVisit = added.find(({ uuid }) => uuid === visits.uuid)?.elementData?.mirrorElementUUID as string
    const choose = (uuid: string, visit: string) =>
      ask(
        'POST lists/:listAllId/entries',
        { uuid, ...toValue(`${visits.uuid}_references`, [visit]) },
        { listAllId: id },
      )
    return { onVisit, choose }
  }
  const [customers, invoices] = [await addCounting('Customers'), await addCounting('Invoices')]
  const [visit, smith, january] = [createUUID(), createUUID(), createUUID()]
  const due = toValue(`${field('dueDate').uuid}_date`, '2031-03-03')
  const { id } = await ask('POST lists/:listAllId/entries', { uuid: visit, ...due }, list)
  await customers.choose(smith, visit)
  const rule = { interval: 1, timezone: 'Europe/Berlin', type: 'task', frequency: 'yearly' }
  const repeating = { elementId: field('dueDate').id, entryId: id as number, rule }
  await ask('POST lists/:listId/recurrence/rules', repeating, { listId })
  await invoices.choose(january, visit)
  const done = toValue(`${field('stage').uuid}_categories`, [stages[2]])
  await ask('PUT lists/:listAllId/entries/:entryAllId', done, { ...list, entryAllId: visit })

  const visits = await ask('POST lists/:listAllId/entries/filter', {}, list)
  const next = visits.find(({ uuid }) => uuid !== visit)
  expect([customers, invoices].map(({ onVisit }) => next?.[`${onVisit}_references`] ?? [])).toEqual([[smith], []])
})

test('what refers to an entry from a list that somebody does not know stays when they archive it, and take that back', async () => {
  const { ask, list, listId, workspaceId, addField, share } = await openList()
  const stock = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Stock' }, { workspaceAllId: workspaceId })
  const field = await addField('References', { childListUUID: stock.uuid })
  const [carrots, cafe] = [createUUID(), createUUID()]
  await ask('POST lists/:listAllId/entries', { uuid: carrots }, { listAllId: stock.id })
  const held = toValue(`${field.uuid}_references`, [carrots])
  await ask('POST lists/:listAllId/entries', { uuid: cafe, ...held }, list)
  const jonas = await share('jonas', 'listUser')
  const back = `${field.elementData?.mirrorElementUUID}_references` as const
  const referring = async () => {
    const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: stock.id })
    return entry?.[back]
  }

  const archiving = { listEntryUuids: [cafe], removeEntriesFromReferences: true }
  await jonas.ask('PUT lists/:listAllId/entries-bulk/deprecate', archiving, list)
  expect(await referring()).toEqual([cafe])
  const restoring = { listEntryUuids: [cafe], references: { [cafe]: held } }
  await jonas.ask('PUT lists/:listAllId/entries-bulk/restore', restoring, list)
  expect(await referring()).toEqual([cafe])
  expect((await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: listId }))[0]).toMatchObject(held)

  await ask('PUT lists/:listAllId/entries-bulk/deprecate', archiving, list)
  expect(await referring()).toEqual([])
})

test.each([
  ['was taken out of the other list', false],
  ['deleted their account', true],
] as const)('whoever %s led a field there: what others put beside is referred to, %s', async (_way, goesOn) => {
  // Mara owns both lists, and has agreed to nothing by that.
  const { ask, list, workspaceId, addField, share } = await openList()
  const stock = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Stock' }, { workspaceAllId: workspaceId })
  const jonas = await share('jonas', 'listAdmin')
  const amira = await share('amira', 'listUser')
  const accessAllId = createUUID()
  const access = { uuid: accessAllId, userUUID: jonas.uuid, roleId: 'listAdmin' }
  await ask('POST lists/:listAllId/accesses', access, { listAllId: stock.id })
  const field = await addField('References', { childListUUID: stock.uuid }, jonas.ask)
  const [carrots, soup, salad] = [createUUID(), createUUID(), createUUID()]
  await ask('POST lists/:listAllId/entries', { uuid: carrots }, { listAllId: stock.id })
  const held = toValue(`${field.uuid}_references`, [carrots])
  await ask('POST lists/:listAllId/entries', { uuid: soup, ...held }, list)

  if (goesOn) expect(await jonas.ask('DELETE users/me', { password: '' })).toBeUndefined()
  else await ask('DELETE lists/:listAllId/accesses/:accessAllId', { listAllId: stock.id, accessAllId })
  await amira.ask('POST lists/:listAllId/entries', { uuid: salad, ...held }, list)
  const readReferring = async () => {
    const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: stock.id })
    return entry?.[`${field.elementData?.mirrorElementUUID}_references`]
  }
  expect(await readReferring()).toEqual(goesOn ? [soup, salad] : [soup])

  // Whoever may read that list can take the field over, and nobody else.
  const atField = { ...list, elementAllId: field.uuid }
  const isLost = async () => (await ask('GET lists/:listAllId/elements/:elementAllId/reach', atField)).isLost
  expect(await isLost()).toBe(!goesOn)
  const adopting = { elementData: { adopts: true }, changedSettings: ['adopts'] }
  const kenji = await share('kenji', 'listAdmin')
  expect(await kenji.ask('PUT lists/:listAllId/elements/:elementAllId', adopting, atField)).toHaveProperty('error')
  expect(await isLost()).toBe(!goesOn)
  await ask('PUT lists/:listAllId/elements/:elementAllId', adopting, atField)
  expect(await isLost()).toBe(false)
  await amira.ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...held }, list)
  expect(await readReferring()).toHaveLength(goesOn ? 3 : 2)
})
