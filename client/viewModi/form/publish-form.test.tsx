import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { Access } from '#contract/accesses'
import { aField, aList } from '#shared/entries/testing'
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

test('whoever publishes a form hears of the fields that it asks for and strangers don’t see', async () => {
  const access = { uuid: 'public', provider: 'public' as const, roleId: 'writeOnlyListUser' }
  const contact = { ...aField('Textfield', 'contact', { name: 'Contact' }), id: 2 }
  const settings = { pages: [{ key: 'one', controls: [{ key: 'who', type: 'textInput', elementId: 2 }] }] }
  const { application } = await openTestPage({
    lists: [aList({ isPublic: true, publicAccess: access })],
    elements: [{ ...aField('Textfield', 'title', { isPrimary: true }), id: 1 }, contact],
    views: [{ ...form, isPublic: true, settings }],
    more(step) {
      const elementRestrictions = { mode: 'denyList', elementIds: [contact.id] }
      step.set('ACCESSES_PER_LIST', { listId: 1 }, [{ ...access, listId: 1, elementRestrictions }] as Access[])
    },
  })
  const view = new (application.get('ViewModel'))({ ...form, isPublic: true, settings })
  application.get('TavrikUiDialogService').show(PublishFormDialog, { list: aList({ publicAccess: access }), view })
  await expect.element(page.getByText('Strangers don’t see Contact')).toBeVisible()
})

test('views that strangers may have links to don’t turn empty without a question', async () => {
  const publicAccess = { uuid: 'public', provider: 'public' as const, roleId: 'listContributor' }
  const list = aList({ isPublic: true, publicAccess })
  const { application } = await openTestPage({
    lists: [list],
    views: [{ ...form, isPublic: true }],
    more: step => step.set('ACCESSES_PER_LIST', { listId: 1 }, [{ ...publicAccess, listId: 1 }] as Access[]),
  })
  const view = new (application.get('ViewModel'))({ ...form, isPublic: true })
  application.get('TavrikUiDialogService').show(PublishFormDialog, { list, view })
  await page.getByText('What strangers may do').click()
  await page.getByRole('option', { name: 'Adds entries' }).first().click()
  await expect.element(page.getByText('sees no entries there any more')).toBeVisible()
})
