import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { List } from '#contract/lists'
import { taskFields } from '#shared/entries/testing'
import { makeControl, makePage } from '#shared/forms/pages'
import { openTestPage } from '../../testing'
import { EditFormControlDialog } from './edit-form-control.dialog'

async function changeType(type: string, settings: Parameters<typeof makeControl>[1]) {
  const { application, store } = await openTestPage({ elements: taskFields })
  const list = (await store.list({ id: 1 }).load()) as List
  const control = makeControl('multipleChoiceTextInput', settings)
  const questions = makePage(() => '', { controls: [control] })
  const dialogs = application.get('TavrikUiDialogService')
  const saved = dialogs.show(EditFormControlDialog, { control, page: questions, pages: [questions], list })
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), type)
  await page.getByRole('button', { name: 'Save' }).click()
  return ((await saved) as typeof control).element?.elementData
}

test('the answers of a question stay when it becomes one of labels, whose answers charts can count', async () => {
  const options = ['Comedy', 'Tragedy'].map(title => ({ key: title, title, value: title }))
  const elementData = await changeType('Labels', { title: 'Genre', options })
  expect(elementData?.predefinedCategories?.map(({ name }) => name)).toEqual(['Comedy', 'Tragedy'])
})

test('no day that somebody answers, such as a birthday, is overdue', async () => {
  expect(await changeType('Date', { title: 'Born' })).toMatchObject({ highlightOverdue: false })
})
