import { expect, test } from 'vitest'
import { ObservableValue, text } from '#client/core'
import { aField, taskFields } from '#shared/entries/testing'
import { makeControl, makePage } from '#shared/forms/pages'
import { openTestPage } from '../../../testing'
import { ControlCard } from './control-card'

test.each([
  ['who may change fields', 'listAdmin', 'FORM_VIEW.FIELD_MISSING', 1],
  ['from whom fields can be hidden', 'listContributor', 'FORM_VIEW.FIELD_HIDDEN', 0],
] as const)('a question without a field in sight is led to another one only by those %s', async (...row) => {
  const [, roleId, notice, pencils] = row
  const { store, show } = await openTestPage({ elements: taskFields, roleId })
  const list = await store.list({ id: 1 }).load()
  const control = makeControl('textInput', { title: 'E-mail', elementId: aField('Textfield', 'email').id })
  const form = { list$: ObservableValue(list), isReadOnly$: ObservableValue(false) }
  const card = show(<ControlCard form={form as never} page={makePage(() => '')} control={control} />)
  await expect.poll(() => card.textContent).toContain(text(notice))
  expect(card.querySelectorAll('.tavrik-form-card__open')).toHaveLength(pencils)
})
