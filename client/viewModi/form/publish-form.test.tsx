import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { PublishFormDialog } from './publish-form.dialog'

const form = {
  id: 1,
  uuid: 'form',
  listId: 1,
  name: 'Summer',
  type: viewTypes.FORM,
  isPublic: false,
  settings: {},
}

test('a second form has its link as soon as it is published, though nothing of its list has changed', async () => {
  const list = aList({
    isPublic: true,
    publicAccess: { uuid: 'public', provider: 'public', roleId: 'writeOnlyListUser' },
  })
  const { application } = await openTestPage({ lists: [list], views: [form] })
  const view = new (application.get('ViewModel'))(form)
  application.get('TavrikUiDialogService').show(PublishFormDialog, { list, view })
  await page.getByRole('switch').click()
  await expect.element(page.getByLabelText('Link', { exact: true })).toBeVisible()
})

test('where strangers may only read the list, its form can’t be opened until they get another role', async () => {
  const list = aList({
    isPublic: true,
    publicAccess: { uuid: 'public', provider: 'public', roleId: 'readOnlyListUser' },
  })
  const { application } = await openTestPage({ lists: [list], views: [form] })
  const view = new (application.get('ViewModel'))(form)
  application.get('TavrikUiDialogService').show(PublishFormDialog, { list, view })
  await expect.element(page.getByText('Strangers can also read the entries')).toBeVisible()
  await expect.element(page.getByText('see nothing else of the list')).not.toBeInTheDocument()
  await page.getByRole('switch').click()
  await expect.element(page.getByText('What strangers may do')).toBeVisible()
  await expect.element(page.getByRole('switch')).not.toBeChecked()
})
