import { expect, test } from 'vitest'
import { ObservableValue, peek } from '#client/core'
import type { ListElement } from '#contract/lists'
import { aField, taskFields } from '#shared/entries/testing'
import { findProblem } from '#shared/forms/controls'
import { changePage } from '#shared/forms/editing'
import { controlsOf, makeControl } from '#shared/forms/pages'
import { viewTypes } from '#shared/views/view-types'
import { makeTestContext } from '../../../lists/testing'
import { openTestPage } from '../../../testing'
import { designForm } from './designed-form'

test('a question keeps the field that was just made for it until the list has it, and loses it when that goes', async () => {
  const views = [{ id: 1, uuid: 'form', listId: 1, name: 'Form', isPublic: true, type: viewTypes.FORM, settings: {} }]
  const { application, store, scope } = await openTestPage({ elements: taskFields, views })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const listElements$ = ObservableValue<readonly ListElement[]>(taskFields)
  const form = designForm(scope, makeTestContext({ view, listElements$ }, store))
  const element = aField('Textfield', 'shoes')
  const control = makeControl('textInput', { title: 'Shoes', elementId: element.id, element })
  const problem = () => findProblem(controlsOf(peek(form.pages$)).find(({ key }) => key === control.key) ?? control)

  await form.change(([page, ...others]) =>
    page ? changePage([page, ...others], page, ({ controls }) => ({ controls: [...controls, control] })) : others,
  )
  expect(controlsOf(peek(form.pages$))).toHaveLength(2)
  expect(problem()).toBeUndefined()
  listElements$.setValue([...taskFields, element])
  expect(problem()).toBeUndefined()
  listElements$.setValue(taskFields)
  expect(problem()).toBe('field-gone')
})
