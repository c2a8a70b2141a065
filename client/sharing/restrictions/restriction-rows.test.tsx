import { expect, test } from 'vitest'
import { ObservableValue, text } from '#client/core'
import type { Access } from '#contract/accesses'
import type { Category, ListElement } from '#contract/lists'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { aField, aList, taskFields } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { RestrictionRows } from './restriction-rows'

const draw = (
  entries$: ObservableValue<Access['entryRestrictions']>,
  fields$ = ObservableValue<Access['elementRestrictions']>(null),
  roleId = 'readOnlyListUser',
) => <RestrictionRows list={aList()} roleId={roleId} entryRestrictions$={entries$} elementRestrictions$={fields$} />

test('whoever shows somebody only some entries reads whose labels they see all the same', async () => {
  const predefinedCategories = [{ uuid: 'a', id: 1, name: 'Old Mill' }] as Category[]
  const [customer, phone, unused] = [
    aField('Categories', 'customer', { name: 'Customer', elementData: { predefinedCategories } }),
    aField('Categories', 'phone', { name: 'Phone', elementData: { predefinedCategories } }),
    aField('Categories', 'unused', { name: 'Unused', elementData: { predefinedCategories: [] } }),
  ]
  const { server, show } = await openTestPage({ elements: [...taskFields, customer, phone, unused] })
  server.answer('GET lists/:listAllId/deprecated-elements', () => [])
  const entries$ = ObservableValue<Access['entryRestrictions']>(null)
  const fields$ = ObservableValue<Access['elementRestrictions']>(null)
  const rows = show(draw(entries$, fields$))
  const named = () => /also those of other entries: (.*?)\./.exec(rows.textContent ?? '')?.[1]
  expect(named()).toBeUndefined()
  entries$.setValue({ filter: { AND: { TERMS: [{ elementId: customer.id, filterCategories: [1] }] } } })
  await expect.poll(named).toBe('Customer, Phone')
  fields$.setValue({ mode: elementRestrictionModes.DENY_LIST, elementIds: [phone.id] })
  await expect.poll(named).toBe('Customer')
})

test('whoever shows somebody only some entries reads on which views they have written what is seen all the same', async () => {
  const client = aField('Textfield', 'client')
  const note = { type: 'stickyNote', settings: { text: 'Pays late' } }
  const aView = (name: string, settings: object, isPublic = true) => ({
    ...{ id: name.length, uuid: name, shortId: name, listId: 1, type: viewTypes.WIDGETS, sortOrder: 0 },
    ...{ name, settings, isPublic },
  })
  const views = [
    aView('Handbook', { mainTextData: { text: 'Keys are in the office', textType: 'markdown' } }),
    aView('Board', { widgets: [{ type: 'chart', settings: {} }, note] }),
    aView('Empty one', { mainTextData: { text: ' ' }, widgets: [] }),
    aView('My own notes', { widgets: [note] }, false),
  ]
  const { server, show } = await openTestPage({ elements: [...taskFields, client], views: views as never })
  server.answer('GET lists/:listAllId/deprecated-elements', () => [])
  const entries$ = ObservableValue<Access['entryRestrictions']>(null)
  const rows = show(draw(entries$))
  entries$.setValue({ filter: { AND: { TERMS: [{ elementId: client.id, text: 'Fair', modus: 'contains' }] } } })
  await expect
    .poll(() => /read whole: (.*?)\./.exec(rows.textContent ?? '')?.[1])
    .toMatch(/^(Handbook, Board|Board, Handbook)$/)
})

test('a condition on an archived field can be lifted, and the others stay', async () => {
  const [waiter, town] = [aField('Textfield', 'waiter', { name: 'Waiter' }), aField('Textfield', 'town')]
  const { server, show } = await openTestPage({ elements: [...taskFields, town] })
  server.answer('GET lists/:listAllId/deprecated-elements', () => [{ ...waiter, deprecated_at: '2031-01-01' }])
  const asks = ({ id: elementId }: ListElement, text: string) => ({ elementId, text, modus: 'contains' as const })
  const entries$ = ObservableValue<Access['entryRestrictions']>({
    filter: { AND: { TERMS: [asks(waiter, 'Tom'), asks(town, 'Bonn')] } },
  })
  const rows = show(draw(entries$))
  const findRow = () => [...rows.querySelectorAll('button')].find(row => row.textContent?.includes('“Waiter”'))
  await expect.poll(findRow).toBeDefined()
  findRow()?.click()
  await expect.poll(findRow).toBeUndefined()
  expect(JSON.stringify(entries$.getValue())).toContain('Bonn')
  expect(JSON.stringify(entries$.getValue())).not.toContain('Tom')
})

test('whoever hides a field that a form asks for reads that nobody can fill it in', async () => {
  const phone = aField('Textfield', 'phone', { name: 'Phone' })
  const controls = [{ key: 'phone', type: 'textInput', elementId: phone.id }]
  const form = { id: 1, uuid: 'form', shortId: 'form', listId: 1, type: viewTypes.FORM, sortOrder: 0, name: 'Form' }
  const views = [{ ...form, isPublic: true, settings: { pages: [{ key: 'page', controls }] } }]
  const { server, show } = await openTestPage({ elements: [...taskFields, phone], views: views as never })
  server.answer('GET lists/:listAllId/deprecated-elements', () => [])
  const fields$ = ObservableValue<Access['elementRestrictions']>(null)
  const rows = show(draw(ObservableValue<Access['entryRestrictions']>(null), fields$, 'writeOnlyListUser'))
  const warning = text('SHARING.FORM_ASKS_HIDDEN', { fields: 'Phone' })
  expect(rows.textContent).not.toContain(warning)
  fields$.setValue({ mode: elementRestrictionModes.DENY_LIST, elementIds: [phone.id] })
  await expect.poll(() => rows.textContent).toContain(warning)
})
