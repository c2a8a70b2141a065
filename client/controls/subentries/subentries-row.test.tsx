import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { ListEntry } from '#contract/entries'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('whoever does not see a subtask learns that there is one', async () => {
  const hidden = { sub_references: ['Proofread'], sub_references_sort: [{ uuid: 'Proofread', ACCESS_DENIED: true }] }
  const order = anEntry('Order', { title_text: 'Order', ...hidden } as never)
  const { application } = await openTestPage({ entries: [order] })
  void application
    .get('EntryService')
    .openEntryModal({ list: aList(), listEntry: order })
    .catch(() => {})
  await expect.element(page.getByText('You can’t see this entry')).toBeVisible()
})

test.each([
  ['listUser', ['One level up', 'One level deeper', 'Take out', 'Archive']],
  ['listContributor', ['One level up', 'One level deeper', 'Take out']],
])('%s is offered what they may do with a subtask', async (roleId, offered) => {
  const entries = [
    anEntry('Order', { sub_references: ['Proofread'] } as never),
    anEntry('Proofread', { title_text: 'Proofread', sub_parents: ['Order'] } as never),
  ]
  const { application } = await openTestPage({ entries, roleId })
  void application
    .get('EntryService')
    .openEntryModal({ list: aList(), listEntry: entries[0] as ListEntry })
    .catch(() => {})
  const found = () =>
    [...document.querySelectorAll('.tavrik-entry-line__tools button')].map(button => button.getAttribute('aria-label'))
  await expect.poll(found).toEqual(offered)
})

test('where the list has a form for new entries, that is asked for a subtask, too, and what it makes comes below', async () => {
  const entries = [anEntry('Order'), anEntry('Proofread', { title_text: 'Proofread' } as never)]
  const list = aList({ settings: { createEntriesUsingFormViewUUID: 'form' } })
  const { application, store } = await openTestPage({ entries, lists: [list] })
  const service = application.get('EntryService')
  const open = vi.spyOn(service, 'openCreateEntryDialogForList').mockResolvedValue(entries[1])
  void service.openEntryModal({ list, listEntry: entries[0] as ListEntry }).catch(() => {})
  await userEvent.click(page.getByRole('button', { name: 'New task…' }))
  expect(open).toHaveBeenCalledOnce()
  expect(page.getByRole('textbox', { name: 'New task…' }).query()).toBeNull()
  await expect
    .poll(async () => (await store.entry({ listId: 1, uuid: 'Order' }).load()) as object)
    .toMatchObject({ sub_references: ['Proofread'] })
})
