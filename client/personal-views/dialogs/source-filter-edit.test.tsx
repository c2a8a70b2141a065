import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { PublicUser } from '#contract/accounts'
import type { Workspace } from '#contract/lists'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('an organization stands for all of its lists, and is offered where there are several', async () => {
  const folder = { resourceType: 'folder', parentWorkspaceId: null, visibility: 0 } as const
  const workspaces = [1, 2].map(
    (id): Workspace => ({ ...folder, id, uuid: `workspace-${id}`, name: `Folder ${id}`, organizationId: id }),
  )
  const lists = [aList(), aList({ id: 2, workspaceId: 2 }), aList({ id: 3, workspaceId: 2 })]
  const { application } = await openTestPage({
    workspaces,
    lists,
    more(step) {
      const own = step.get('ORGANIZATIONS_CONTAINER', {})?.organizations[0]
      const organizations = [own, { ...own, id: 2, uuid: 'organization-2', name: 'Weber' }]
      step.set('ORGANIZATIONS_CONTAINER', {}, { primaryOrganizationId: 1, organizations } as never)
    },
  })
  const press = async (name: string) => {
    const find = () =>
      [...document.querySelectorAll('button, [role=option]')].findLast(({ textContent }) => textContent === name)
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  const chosen = application
    .get('TavrikUiDialogService')
    .createDialog('SourceFilterEditDialog', { selectableLists: lists }, { mode: 'modal' })
    .open()
  await press('Only these')
  await press('Organizations')
  await press('Weber')
  await press('Choose')
  await expect.poll(() => document.body.textContent).toContain('2 of 3 lists shown')
  await press('Save')
  expect(await chosen).toEqual({ mode: 'allowList', listIds: [], workspaceIds: [], organizationIds: [2] })
})

test('a folder stands for those in it, also once it was saved', async () => {
  const folder = { resourceType: 'folder', visibility: 0, organizationId: 1 } as const
  const workspaces = [1, 2, 3].map(
    (id): Workspace => ({
      ...folder,
      id,
      uuid: `workspace-${id}`,
      name: `Folder ${id}`,
      parentWorkspaceId: id === 1 ? null : id - 1,
    }),
  )
  const lists = [aList(), aList({ id: 2, workspaceId: 3 })]
  const { application } = await openTestPage({ workspaces, lists })
  const sourceFilter = { mode: 'allowList', listIds: [], workspaceIds: [1, 2, 3], organizationIds: [] } as const
  const dialog = application
    .get('TavrikUiDialogService')
    .createDialog('SourceFilterEditDialog', { sourceFilter, selectableLists: lists }, { mode: 'modal' })
  const chosen = dialog.open()
  await expect.poll(() => document.body.textContent).toContain('Folder 1')
  expect(document.body.textContent).not.toContain('Folder 2')
  await dialog.submit()
  expect(await chosen).toEqual(sourceFilter)
})

test('workspaces without lists can be chosen where they are offered, also chats between two people', async () => {
  const [chat, document, withJonas] = (['groupChat', 'document', 'privateChat'] as const).map(
    (resourceType, index): Workspace => ({
      id: index + 1,
      uuid: resourceType,
      name: `The ${resourceType}`,
      resourceType,
      parentWorkspaceId: null,
      visibility: 0,
      organizationId: 1,
      privateChatUsers: [{ id: 7, fullname: 'Jonas Weber' } as PublicUser],
    }),
  ) as [Workspace, Workspace, Workspace]
  const { application } = await openTestPage({ workspaces: [chat, document, withJonas], lists: [] })
  const sourceFilter = { mode: 'allowList', listIds: [], workspaceIds: [2], organizationIds: [] } as const
  const dialog = application
    .get('TavrikUiDialogService')
    .createDialog(
      'SourceFilterEditDialog',
      { sourceFilter, selectableWorkspaces: [chat, document, withJonas], showListsCount: false },
      { mode: 'modal' },
    )
  const chosen = dialog.open()
  const press = async (name: string) => {
    const find = () =>
      [...window.document.querySelectorAll('button, [role=option]')].findLast(
        ({ textContent }) => textContent?.trim() === name,
      )
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  await expect.poll(() => window.document.body.textContent).toContain('The document')
  await press('Choose lists and folders')
  await press('The groupChat')
  await press('Jonas Weber')
  await press('Choose')
  await expect.poll(() => window.document.querySelector('.tavrik-ui-dialog')?.textContent).toContain('Jonas Weber')
  await dialog.submit()
  expect(await chosen).toEqual({ ...sourceFilter, workspaceIds: [2, 1, 3] })
})
