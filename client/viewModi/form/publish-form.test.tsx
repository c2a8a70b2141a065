import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { PublishFormDialog } from './publish-form.dialog'

test('a second form has its link as soon as it is published, though nothing of its list has changed', async () => {
  const list = aList({
    isPublic: true,
    publicAccess: { uuid: 'public', provider: 'public', roleId: 'writeOnlyListUser' },
  })
  const form = {
    id: 1,
    uuid: 'form',
    listId: list.id,
    name: 'Summer',
    type: viewTypes.FORM,
    isPublic: false,
    settings: {},
  }
  const { application } = await openTestPage({ lists: [list], views: [form] })
  const view = new (application.get('ViewModel'))(form)
  application.get('TavrikUiDialogService').show(PublishFormDialog, { list, view })
  await page.getByRole('switch').click()
  await expect.element(page.getByLabelText('Link', { exact: true })).toBeVisible()
})
