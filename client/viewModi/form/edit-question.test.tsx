import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { List } from '#contract/lists'
import { taskFields } from '#shared/entries/testing'
import { makeControl, makePage } from '#shared/forms/pages'
import { openTestPage } from '../../testing'
import { EditFormControlDialog } from './edit-form-control.dialog'

test('the answers of a question stay when it becomes one of labels, whose answers charts can count', async () => {
  const { application, store } = await openTestPage({ elements: taskFields })
  const list = (await store.list({ id: 1 }).load()) as List
  const options = ['Comedy', 'Tragedy'].map(title => ({ key: title, title, value: title }))
  const control = makeControl('multipleChoiceTextInput', { title: 'Genre', options })
  const questions = makePage(() => '', { controls: [control] })
  const dialogs = application.get('TavrikUiDialogService')
  const saved = dialogs.show(EditFormControlDialog, { control, page: questions, pages: [questions], list })
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Type' }), 'Labels')
  await page.getByRole('button', { name: 'Save' }).click()
  const { element } = (await saved) as typeof control
  expect(element?.elementData?.predefinedCategories?.map(({ name }) => name)).toEqual(['Comedy', 'Tragedy'])
})
