import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('what was moved says so in the archive, stays there when all comes back, and will stand twice where it is chosen', async () => {
  const deprecated_at = '2031-03-03T12:00:00.000Z'
  const lists = [aList(), aList({ id: 2, uuid: 'party', shortId: 'party', name: 'Summer party' })]
  const entries = [
    anEntry('Music', { displayString: 'Music', deprecated_at, movedTo: { listId: 2, uuid: 'there' } }),
    anEntry('Rake', { displayString: 'Rake', deprecated_at }),
  ]
  const { application, server } = await openTestPage({ lists, entries })
  const counts = { total: 2, filteredTotal: 2 }
  server.answer('POST lists/:listAllId/entries/filter/table-aggregations', () => counts as never)
  server.answer('POST lists/:listAllId/entries/filter', () => entries as never)
  void application
    .get('TavrikUiDialogService')
    .show('ListArchiveDialog', { list: aList() })
    .catch(() => {})
  await expect.element(page.getByText('Moved to “Summer party”')).toBeVisible()
  const restore = page.getByRole('button', { name: /^Restore \d/ })
  const warning = page.getByText('live on in another list')
  await expect.element(restore).toHaveTextContent('Restore 1 ')
  await restore.click()
  await expect.element(page.getByText('stay in the archive')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).last().click()
  await page.getByRole('checkbox', { name: /Rake/ }).click()
  await restore.click()
  await expect.element(page.getByText('It returns to all views')).toBeVisible()
  await expect.element(warning).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Cancel' }).last().click()
  await page.getByRole('checkbox', { name: /Music/ }).click()
  await restore.click()
  await expect.element(warning).toBeVisible()
})
