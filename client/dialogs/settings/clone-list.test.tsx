import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { peek, type Services } from '#client/core'
import type { Workspace } from '#contract/lists'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

const folder: Workspace = {
  id: 7,
  uuid: 'workspace-7',
  name: 'Projects',
  resourceType: 'folder',
  parentWorkspaceId: null,
  visibility: 0,
  organizationId: 2,
}

/** That of the dialog before, which is still fading, holds the name that was typed. */
async function typeName(): Promise<void> {
  await expect.poll(() => (document.activeElement as HTMLInputElement).value).toBe('Copy of Tasks')
  await userEvent.keyboard('Next year{Enter}')
}

type Dispatch = (action: { action: string }) => Promise<unknown>

/**
 * Without an answer the store asks about the copy after a while, and that question takes the focus from the next test. What
 * the page saves by itself goes on.
 */
function answerCopying(store: Pick<Services['TavrikStore'], 'dispatch'>, copy: object): void {
  const dispatch = store.dispatch as Dispatch
  vi.spyOn(store, 'dispatch').mockImplementation((async (action: { action: string }) =>
    action.action === 'CLONE_LIST' ? copy : dispatch(action)) as never)
}

/** As long as one fades, it hears the keys that are meant for the next. */
const dialogsHaveLeft = () =>
  expect.poll(() => document.querySelector('.tavrik-ui-dialog')?.textContent ?? 'none').toBe('none')

test('the copy of a list stays in its organization where a folder has to be made for it', async () => {
  sessionStorage.setItem('tavrik-selected-organization', JSON.stringify({ value: { organizationId: 1 } }))
  onTestFinished(() => sessionStorage.removeItem('tavrik-selected-organization'))
  const list = aList({ workspaceId: folder.id })
  const { application } = await openTestPage({
    workspaces: [folder],
    lists: [list],
    more(step) {
      const { organizations: [own] = [] } = step.get('ORGANIZATIONS_CONTAINER', {}) ?? {}
      if (!own) return
      const club = { ...own, id: 2, uuid: 'organization-2', name: 'Club', roleId: 'organizationUser' }
      step.set('ORGANIZATIONS_CONTAINER', {}, { primaryOrganizationId: own.id, organizations: [own, club] })
      step.set('ACCESSES', {}, [
        { userId: 1, resourceType: 'Organization', resourceId: own.id, roleId: 'organizationOwner' },
        { userId: 1, resourceType: 'Organization', resourceId: club.id, roleId: 'organizationUser' },
        { userId: 1, resourceType: 'List', resourceId: list.id, roleId: 'listOwner' },
      ])
    },
  })
  answerCopying(application.get('TavrikStore'), { ...list, id: 3 })
  void application.get('TavrikUiDialogService').show('CloneListDialog', { list })
  await typeName()
  const { allWorkspaces$ } = application.get('WorkspacesAndListsLiveCache')
  const findMade = () => peek(allWorkspaces$).find(({ name }) => name === 'New folder')
  await expect.poll(() => findMade()?.organizationId).toBe(2)
  await dialogsHaveLeft()
})

test.each([
  ['closed to its folder, since the original hides something from a colleague', 0, { message: expect.any(String) }],
  ['open to its folder, as the original is', 1, {}],
])('whoever made a copy is told who sees it where it is %s', async (_case, visibility, said) => {
  const list = aList({ workspaceId: folder.id, visibility: 1 })
  const { application, store } = await openTestPage({ workspaces: [folder], lists: [list] })
  answerCopying(store, { ...list, id: 2, visibility })
  const notice = vi.spyOn(application.get('ToastService'), 'success')
  void application.get('TavrikUiDialogService').show('CloneListDialog', { list })
  await typeName()
  const action = { title: 'Open', onPress: expect.any(Function) }
  await expect.poll(() => notice.mock.calls).toEqual([['“Next year” is in “Projects” now', { ...said, action }]])
  await dialogsHaveLeft()
})

test('whoever copies a list reads which others will know only the original, and which totals stay empty', async () => {
  const lists = [aList(), aList({ id: 2, uuid: 'customers', name: 'Customers' })]
  const elementData = { childListUUID: 'customers', childList: { id: 2 }, mirrorElementUUID: 'orders' }
  const { application, server } = await openTestPage({
    lists,
    elements: [aField('References', 'customer', { elementData })],
  })
  server.answer('POST multiple-lists/dependents', () => ({ totals: [], unreadable: ['Tasks / Cost'], automations: [] }))
  void application
    .get('TavrikUiDialogService')
    .show('CloneListDialog', { list: aList() })
    .catch(() => {})
  await expect.poll(() => document.body.textContent).toContain('Customers will go on showing and adding up')
  await expect.poll(() => document.body.textContent).toContain('are empty in the copy: Tasks / Cost')
})
