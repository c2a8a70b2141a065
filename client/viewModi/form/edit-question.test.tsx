import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { hasteMs, text } from '#client/core'
import type { List } from '#contract/lists'
import { aField, taskFields } from '#shared/entries/testing'
import { makeControl, makePage } from '#shared/forms/pages'
import { openTestPage } from '../../testing'
import { withLabels } from './designer/field-of-control'
import { EditFormControlDialog } from './edit-form-control.dialog'

async function edit(
  settings: Parameters<typeof makeControl>[1],
  elements = taskFields,
  { type = 'multipleChoiceTextInput', isNewControl = false } = {},
) {
  const { application, store } = await openTestPage({ elements })
  const list = (await store.list({ id: 1 }).load()) as List
  const control = makeControl(type, settings)
  const questions = makePage(() => '', { controls: [control] })
  const dialogs = application.get('TavrikUiDialogService')
  const saved = dialogs.show(EditFormControlDialog, {
    control,
    page: questions,
    pages: [questions],
    list,
    isNewControl,
  })
  return { saved: saved as Promise<typeof control> }
}

async function changeType(type: string, ...edited: Parameters<typeof edit>) {
  const { saved } = await edit(...edited)
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), type)
  await page.getByRole('button', { name: 'Save' }).click()
  return saved
}

test('the answers of a question stay when it becomes one of labels, whose answers charts can count', async () => {
  const options = ['Comedy', 'Tragedy'].map(title => ({ key: title, title, value: title }))
  const { multiple, element } = await changeType('Labels', { title: 'Genre', options, multiple: true })
  expect(element?.elementData?.predefinedCategories?.map(({ name }) => name)).toEqual(['Comedy', 'Tragedy'])
  expect(multiple).toBe(true)
})

test('the question of a converted field fills the new one, with the answers that nobody has given yet', async () => {
  const options = ['Comedy', 'Farce'].map(title => ({ key: title, title, value: title }))
  const comedy = { id: 1, uuid: 'comedy', name: 'Comedy', colorHex: '' }
  const converted = aField('Categories', 'converted', {
    name: 'Genre',
    elementData: { predefinedCategories: [comedy] },
  })
  const question = { title: 'Genre', element: null, options: options.slice(0, 1) }
  expect((await changeType('Labels', question, [...taskFields, converted])).elementId).toBe(converted.id)
  const { elementData } = withLabels(converted, options)
  expect(elementData?.predefinedCategories?.map(({ name }) => name)).toEqual(['Comedy', 'Farce'])
})

test('labels that nobody has written yet are asked for: no guest could answer the question', async () => {
  changeType('Labels', { title: 'Level' }).catch(() => {})
  await expect.element(page.getByText(text('FORM.SETTINGS.OPTIONS_MISSING'))).toBeVisible()
})

test('no day that somebody answers, such as a birthday, is overdue', async () => {
  const { element } = await changeType('Date', { title: 'Born' })
  expect(element?.elementData).toMatchObject({ highlightOverdue: false })
})

test('Escape on the question whether to save leads back to what was written', async () => {
  const { saved } = await edit({ title: 'Genre' })
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), 'Date')
  await page.getByRole('textbox', { name: 'Question' }).fill('Which film?')
  await userEvent.keyboard('{Escape}')
  const question = page.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  const askedAt = performance.now()
  await expect.poll(() => performance.now()).toBeGreaterThan(askedAt + hasteMs)
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Save' }).click()
  expect((await saved).title).toBe('Which film?')
})

test('a new question fills the column that is called so, unless another one is wanted', async () => {
  const child = aField('Textfield', 'child', { name: 'Child' })
  const { saved } = await edit({}, [...taskFields, child], { type: 'textInput', isNewControl: true })
  const field = page.getByRole('combobox', { name: 'Fills the field' })
  const shown = () => (field.element() as HTMLSelectElement).selectedOptions[0]?.textContent
  await page.getByRole('textbox', { name: 'Question' }).fill('child')
  await expect.poll(shown).toBe('Child')
  await userEvent.selectOptions(field, 'New field')
  await expect.poll(shown).toBe('New field')
  await userEvent.selectOptions(field, 'Child')
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  expect((await saved).elementId).toBe(child.id)
})

test('the column that a new question fills at first stays when the question is written', async () => {
  const day = aField('Date', 'day', { name: 'Date' })
  const { saved } = await edit({}, [...taskFields, day], { type: 'dateInput', isNewControl: true })
  const field = page.getByRole('combobox', { name: 'Fills the field' })
  const shown = () => (field.element() as HTMLSelectElement).selectedOptions[0]?.textContent
  await expect.poll(shown).toBe('Date')
  await page.getByRole('textbox', { name: 'Question' }).fill('Which day suits you?')
  expect(shown()).toBe('Date')
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('button', { name: 'Keep the name' }).click()
  expect((await saved).elementId).toBe(day.id)
})
