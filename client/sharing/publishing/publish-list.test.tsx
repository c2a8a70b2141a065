import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { type ListViewType, viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'

test.each([
  ['only add entries, its form', 'writeOnlyListUser', 'form'],
  ['read it, its first view', 'readOnlyListUser', 'board'],
] as const)('the link of a list opens, where strangers may %s', async (_what, roleId, shown) => {
  const list = aList({ isPublic: true, publicAccess: { uuid: 'public', provider: 'public', roleId } })
  const aView = (shortId: string, type: ListViewType, id: number) => ({
    id,
    uuid: shortId,
    shortId,
    listId: list.id,
    name: shortId,
    type,
    isPublic: true,
    settings: {},
  })
  const { application } = await openTestPage({
    lists: [list],
    views: [aView('board', viewTypes.KANBAN, 1), aView('form', viewTypes.FORM, 2)],
  })
  application.get('TavrikUiDialogService').show('PublishListDialog', { list })
  const link = page.getByRole('textbox', { name: 'Link' })
  await expect.element(link).toHaveValue(expect.stringMatching(new RegExp(`v=${shown}$`)))
})

test.each([
  ['with a form reads that its answers are meant, too', viewTypes.FORM, 1],
  ['without one reads nothing of answers', viewTypes.KANBAN, 0],
] as const)('whoever publishes a list %s', async (_what, type, times) => {
  const list = aList()
  const view = { id: 1, uuid: 'v', shortId: 'v', listId: list.id, name: 'Wishes', type, isPublic: true, settings: {} }
  const { application } = await openTestPage({ lists: [list], views: [view] })
  application.get('TavrikUiDialogService').show('PublishListDialog', { list })
  await expect.element(page.getByRole('switch', { name: 'Wishes' })).toBeVisible()
  await page.getByRole('switch', { name: 'Published' }).click()
  await expect.element(page.getByText('Everybody who has the link can read it')).toBeVisible()
  expect(page.getByText('what people have sent with its form').elements()).toHaveLength(times)
})
