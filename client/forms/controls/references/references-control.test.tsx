import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, text } from '#client/core'
import type { List } from '#contract/lists'
import { aField, aList } from '#shared/entries/testing'
import { type FormPage, makeControl } from '#shared/forms/pages'
import { openTestPage } from '../../../testing'
import { FormFilling } from '../../run/form-filling'
import { ReferencesControl } from './references-control'

const readable = {
  isPublic: true,
  publicAccess: { uuid: 'public', provider: 'public', roleId: 'readOnlyListUser' },
} as const

test.each<[string, Partial<List>, Partial<List>, boolean]>([
  ['published, and the other list is not', { isPublic: true }, {}, true],
  ['published, and the other list can be read', { isPublic: true }, readable, false],
  ['for members only', {}, {}, false],
])('whoever designs a form hears whether guests can pick: %s', async (_, form, other, isWarned) => {
  const element = aField('References', 'reading', { listId: 1, elementData: { childList: { id: 2 } } })
  const lists = [aList(form), aList({ ...other, id: 2, uuid: 'readings', name: 'Readings', itemName: 'Reading' })]
  const { show } = await openTestPage({ lists, elements: [element] })
  const control = { ...makeControl('referencesInput', { title: 'Which?', allowSearch: true }), element }
  const question = show(<ReferencesControl control$={ObservableValue(control)} entry$={ObservableValue({})} />)
  // The name of its entries comes with the other list.
  await expect.poll(() => question.textContent).toMatch(/choose reading/i)
  expect(question.textContent?.includes('Guests can’t pick')).toBe(isWarned)
})

test('whoever fills in a form is not held up by a list that was archived, and its maker reads of it', async () => {
  const element = aField('References', 'reading', { listId: 1, elementData: { childList: { id: 2 } } })
  const control = { ...makeControl('referencesInput', { title: 'Which?', allowSearch: true, required: true }), element }
  const pages = [{ key: 'page', controls: [control] }] as unknown as FormPage[]
  const { show } = await openTestPage({ lists: [aList()], elements: [element] })
  const question = show(<ReferencesControl control$={ObservableValue(control)} entry$={ObservableValue({})} />)
  let isSent = false
  const options = { list: aList(), pages, showProgress: true }
  const form = show(<FormFilling options={options} onSent={() => (isSent = true)} />)
  await expect.poll(() => question.textContent).toContain(text('FORM.SETTINGS.LIST_CLOSED'))
  await expect.poll(() => form.textContent).toContain(text('FORM.REFERENCES_CLOSED'))
  expect(form.textContent).not.toMatch(/\*|1 required/)
  await userEvent.click([...form.querySelectorAll('button')].at(-1) as HTMLElement)
  await expect.poll(() => isSent).toBe(true)
})
