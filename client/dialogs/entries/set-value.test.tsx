import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { EntryValues } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('what is typed for many entries and is no number empties none of them', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'budget')]
  const entries = [anEntry('Logo', { title_text: 'Logo', budget_number: 5 } as EntryValues)]
  const { application, store } = await openTestPage({ elements, entries })
  const changed = application.get('BulkOperationService').openModalAndSetValues({
    ...{ list: aList(), filter: null, listEntriesFilteredTotal: 1 },
    ...{ availableListElementsInDialog: elements, selectedListElementInDialog: elements[1] },
  })
  const findInput = () => document.querySelector<HTMLElement>('.tavrik-ui-dialog input[inputmode=decimal]')
  const submit = () => userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.poll(findInput).not.toBeNull()
  await userEvent.fill(findInput() as HTMLElement, '12 or so')
  await submit()
  await expect.poll(() => findInput()?.getAttribute('aria-invalid')).toBe('true')

  await userEvent.fill(findInput() as HTMLElement, '12')
  await submit()
  const findAnswer = () => [...document.querySelectorAll<HTMLElement>('[role=alertdialog] button')].at(-1)
  await expect.poll(findAnswer).toBeTruthy()
  findAnswer()?.click()
  await changed
  expect(await store.entry({ listId: 1, uuid: 'Logo' }).load()).toMatchObject({ budget_number: 12 })
})
