import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { peek } from '#client/core'
import type { EntryValues } from '#contract/entries'
import type { ElementData, ListElement } from '#contract/lists'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('what is typed for many entries and is no number empties none of them, and a press takes the change back', async () => {
  const elementData = { format: { name: 'integer' } } as ElementData
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'budget', { elementData })]
  const entries = [anEntry('Logo', { title_text: 'Logo', budget_number: 5 } as EntryValues)]
  const { application, store } = await openTestPage({ elements, entries })
  const changed = application.get('BulkOperationService').openModalAndSetValues({
    list: aList(),
    filter: null,
    listEntriesFilteredTotal: 1,
    availableListElementsInDialog: elements,
    selectedListElementInDialog: elements[1],
  })
  const findInput = () => document.querySelector<HTMLElement>('.tavrik-ui-dialog input[inputmode=decimal]')
  const findButton = () =>
    [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent === 'Change') as Element
  // Who came from a column types at once.
  await expect.poll(() => document.activeElement?.matches('input[inputmode=decimal]')).toBe(true)
  await userEvent.keyboard('12 or so')
  await userEvent.click(findButton())
  // Led back to the field instead of being asked.
  await expect.poll(() => document.activeElement).toBe(findInput())

  await userEvent.fill(findInput() as HTMLElement, '12.5')
  await userEvent.click(findButton())
  await expect.poll(() => document.querySelector('[role=alertdialog]')?.textContent).toContain('decimals are left out')
  await userEvent.click(findButton())
  await changed
  const load = () => store.entry({ listId: 1, uuid: 'Logo' }).load()
  expect(await load()).toMatchObject({ budget_number: 12 })

  const findUndo = () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Undo')
  await expect.poll(findUndo).toBeDefined()
  await userEvent.click(findUndo() as Element)
  await expect.poll(load).toMatchObject({ budget_number: 5 })
})

test('whoever has chosen a checkbox and ticked nothing reads that it will be unticked', async () => {
  const elements = [aField('Checkbox', 'Paid')]
  const { application } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  application
    .get('BulkOperationService')
    .openModalAndSetValues({
      list: aList(),
      filter: null,
      listEntriesFilteredTotal: 1,
      availableListElementsInDialog: elements,
      selectedListElementInDialog: elements[0],
    })
    .catch(() => {})
  await page.getByRole('button', { name: 'Change', exact: true }).click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('“Paid” will be unticked in all of them.')
})

test('the notice counts what was replaced, not what was looked at nor what followed', async () => {
  const [todo, doing, done] = [[1], [2], [3]]
  const entries = [
    anEntry('Fair', { sub_references: ['Booth'], stage_categories: doing } as EntryValues),
    anEntry('Booth', { sub_parents: ['Fair'], stage_categories: todo } as EntryValues),
    anEntry('Logo', { stage_categories: todo } as EntryValues),
  ]
  const { application, store } = await openTestPage({ entries })
  const listElement = taskFields.find(({ uuid }) => uuid === 'stage') as ListElement
  application.get('CollectionServiceSelectedEntries').replaceSelection({ listId: 1, selectedUuids: ['Fair', 'Logo'] })
  const answer = { mode: 'replace', listElement, value: doing, replaceWith: done }
  vi.spyOn(application.get('TavrikUiDialogService'), 'createDialog').mockReturnValue({
    open: async () => answer,
  } as never)
  const replace = () =>
    application.get('BulkOperationService').openModalAndSetValues({
      list: aList(),
      filter: null,
      listEntriesFilteredTotal: 3,
      availableListElementsInDialog: [listElement],
      selectedListElementInDialog: listElement,
      useSelection: true,
    })
  await replace()
  expect(await store.entry({ listId: 1, uuid: 'Booth' }).load()).toMatchObject({ stage_categories: done })
  await replace()
  const notices = peek(application.get('ToastService').toasts$)
  expect(notices.map(({ title }) => title)).toEqual(['1 task changed', '0 tasks changed'])
})

test('whoever chooses another field goes on with its value, and learns that nothing was typed', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'stock')]
  const entries = [anEntry('Glue', { title_text: 'Glue', stock_number: 5 } as EntryValues)]
  const { application } = await openTestPage({ elements, entries })
  void application.get('BulkOperationService').openModalAndSetValues({
    list: aList(),
    filter: null,
    listEntriesFilteredTotal: 1,
    availableListElementsInDialog: elements,
  })
  const press = (name: string) =>
    expect.poll(async () => {
      const control = [...document.querySelectorAll<HTMLElement>('.tavrik-ui-dialog button, [role=option]')].findLast(
        ({ textContent }) => textContent?.includes(name),
      )
      if (control) await userEvent.click(control)
      return Boolean(control)
    })
  await press('Field').toBe(true)
  await press('stock').toBe(true)
  await expect.poll(() => document.activeElement?.matches('input[inputmode=decimal]')).toBe(true)

  await press('Change').toBe(true)
  await expect.poll(() => document.querySelector('[role=alertdialog]')?.textContent).toContain('this empties “stock”')
})

test('many entries get a label that is new', async () => {
  const { application, store, server } = await openTestPage({ entries: [anEntry('Logo')] })
  const stage = (await store.elements({ listId: 1 }).load()).find(({ uuid }) => uuid === 'stage') as ListElement
  server.answer('PUT lists/:listAllId/elements/:elementAllId', ({ elementData }) => {
    const labels = (elementData as ElementData).predefinedCategories?.map((label, index) => ({
      id: 70 + index,
      ...label,
    }))
    const changed = { ...stage, elementData: { ...stage.elementData, predefinedCategories: labels } }
    return taskFields.map(each => (each.uuid === 'stage' ? changed : each)) as never
  })
  void application.get('BulkOperationService').openModalAndSetValues({
    list: aList(),
    filter: null,
    listEntriesFilteredTotal: 1,
    availableListElementsInDialog: [stage],
    selectedListElementInDialog: stage,
  })
  await userEvent.click(page.getByRole('button', { name: 'Label' }))
  await expect.poll(() => document.activeElement?.role).toBe('combobox')
  await userEvent.keyboard('Sent{Enter}')
  await expect.element(page.getByRole('option', { name: 'Sent' })).toBeVisible()
  document.querySelector<HTMLElement>('.tavrik-select-categories__save')?.click()
  await expect.poll(() => document.querySelector('.tavrik-field-input')?.textContent).toContain('Sent')
})

test('a label that was just chosen counts, though its field has not been loaded anew', async () => {
  const { application, store } = await openTestPage({ entries: [anEntry('Logo')] })
  const stage = (await store.elements({ listId: 1 }).load()).find(({ uuid }) => uuid === 'stage') as ListElement
  application
    .get('BulkOperationService')
    .openModalAndSetValues({
      list: aList(),
      filter: null,
      listEntriesFilteredTotal: 1,
      availableListElementsInDialog: [stage],
      selectedListElementInDialog: stage,
    })
    .catch(() => {})
  await userEvent.click(page.getByRole('button', { name: 'Label' }))
  const option = page.getByRole('option').first()
  await expect.element(option).toBeVisible()
  vi.spyOn(application.get('TavrikStore'), 'element').mockReturnValue({ load: () => new Promise(() => {}) } as never)
  await userEvent.click(option)
  await userEvent.click(page.getByRole('button', { name: 'Change', exact: true }))
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('the value changes in 1')
})
