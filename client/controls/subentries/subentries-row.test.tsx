import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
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
