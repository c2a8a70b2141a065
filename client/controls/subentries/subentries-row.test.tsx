import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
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
