import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'

test.each([
  ['which of their views the link leaves out', false, 1],
  ['nothing where everybody sees all', true, 0],
])('whoever makes a link with a password reads %s', async (_case, isPublic, times) => {
  const view = { listId: 1, userId: 1, type: viewTypes.TABLE, settings: {} }
  const { application } = await openTestPage({
    views: [
      { ...view, id: 1, uuid: 'table', name: 'Table', isPublic: true },
      { ...view, id: 2, uuid: 'gallery', name: 'Gallery', isPublic },
    ],
  })
  const dialogs = application.get('TavrikUiDialogService')
  dialogs.show('CreatePasswordProtectedAccessDialog', { list: aList() }).catch(() => {})
  await expect.element(page.getByRole('button', { name: 'Create', exact: true })).toBeVisible()
  await expect.poll(() => page.getByText('not whoever has the link: Gallery.').elements().length).toBe(times)
})
