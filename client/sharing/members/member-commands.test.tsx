/*
 * Checks in a real browser page what people are told when a member is removed or gets another
 * role, and that saving an inherited role unchanged leaves it alone. Each test opens a page with
 * its own lists and folders and gives the server's answers before the command that needs them. The
 * commands are called directly, while the confirmation is read and answered through the page.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { ignoreCancel } from '#client/core'
import type { Access } from '#contract/accesses'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { memberCommands } from './member-commands'
import { openSharedPlace } from './shared-place'

test('whoever takes somebody out of a folder, or changes their role there, reads where they keep one of their own', async () => {
  const lists = [aList({ id: 1, name: 'Repairs', workspaceId: 5 }), aList({ id: 2, name: 'Flats', workspaceId: 6 })]
  // Houses lies inside Projects, so the search through folder 5 has to go down to list 2 as well.
  // Others stands beside them and is no part of it.
  const workspaces = [
    { id: 5, uuid: 'projects', name: 'Projects' },
    { id: 6, uuid: 'houses', name: 'Houses', parentWorkspaceId: 5 },
    { id: 7, uuid: 'others', name: 'Others' },
  ]
  const { scope, server, application } = await openTestPage({ workspaces: workspaces as never, lists })
  const svenja = { id: 9, uuid: 'svenja', fullname: 'Svenja', username: 'svenja' }
  // The role id serves as the uuid too, which is enough because no two accesses here share a role.
  const give = (place: Partial<Access>, roleId: string) => ({ uuid: roleId, userId: svenja.id, roleId, ...place })
  const answer = (...accesses: object[]) => ({ accesses, users: [svenja], groups: [] }) as never
  // Only list 1 has an access of its own for Svenja. Flats answers with none, so Repairs must be
  // the one name in the question and in the toast.
  server.answer('GET lists/:listAllId/accesses', ({ listAllId }) =>
    answer(...(Number(listAllId) === 1 ? [give({ listId: 1 }, 'listAdmin')] : [])),
  )
  server.answer('GET workspaces/:workspaceAllId/accesses', () => answer())
  const place = openSharedPlace(scope, { workspace: workspaces[0] as never })
  const commands = memberCommands(scope, place, undefined)
  const member = { access: give({ workspaceId: 5 }, 'workspaceUser') as Access, name: 'Svenja', user: svenja as never }

  // Not awaited, as the command stays pending until the question is answered and the click below
  // would never be reached. Cancelling rejects it, which ignoreCancel takes up.
  commands.remove(member).catch(ignoreCancel)
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('shared with them by itself: Repairs.')
  await page.getByRole('button', { name: 'Cancel' }).click()

  server.answer('PUT workspaces/:workspaceAllId/accesses/:accessAllId', () => answer())
  // The new role only reads, while the one in Repairs is listAdmin. Compared as list roles the two
  // differ, so a toast has to name the list and the role kept there.
  await commands.changeRole(member, 'readOnlyWorkspaceUser')
  const titles = application
    .get('ToastService')
    .toasts$.getValue()
    .map(({ title }) => title)
  expect(titles).toEqual(['Svenja has a role of their own in Repairs (Administrator)'])
})

test('whoever takes somebody out of a list reads where sums over it still stand, and that its link still opens', async () => {
  const isOpen = {
    isPublic: true,
    publicAccess: { uuid: 'open', provider: 'public', roleId: 'readOnlyListUser' },
  } as const
  const lists = [
    aList({ id: 1, name: 'Hours', workspaceId: 5, ...isOpen }),
    aList({ id: 2, name: 'Houses', workspaceId: 5 }),
  ]
  const workspaces = [{ id: 5, uuid: 'projects', name: 'Projects' }]
  // Makes one side of a link between two lists. The two calls below mirror each other: "house" in
  // list 1 points to list 2, and "hours" in list 2 points back to list 1.
  const link = (uuid: string, childList: number, mirrorElementUUID: string, listId: number) =>
    aField('References', uuid, { listId, elementData: { childList: { id: childList }, mirrorElementUUID } })
  const worked = aField('Number', 'worked')
  const constant = (value: string) => ({ type: 'constant', value })
  const held = (uuid: string, type: string) => ({
    type: 'entry-element-value',
    entryIdentifiers: { type },
    elementUUID: constant(uuid),
  })
  const number = {
    type: 'aggregate-entry-references-to-number',
    operator: constant('sum'),
    references: held('hours', 'formula-iteration-entry'),
    iteratee: held('worked', 'references-iteration-entry'),
  }
  // The sum goes over the entries linked through "hours" and adds up their "worked". It stands in
  // list 2 but tells of list 1, so it remains readable there after the access to Hours is gone.
  const formulaData = { expression: { type: 'number-element-value', number } }
  const sum = aField('Number', 'december', { name: 'December', listId: 2, formulaData })
  const elements = [worked, link('house', 2, 'hours', 1), link('hours', 1, 'house', 2), sum]
  const { scope, server } = await openTestPage({ workspaces: workspaces as never, lists, elements })
  server.answer('GET lists/:listAllId/accesses', () => ({ accesses: [], users: [], groups: [] }) as never)
  const place = openSharedPlace(scope, { list: lists[0] as never })
  const access = { uuid: 'own', userId: 9, listId: 1, roleId: 'listUser' } as Access
  const member = { access, name: 'Heike', user: { id: 9, fullname: 'Heike' } as never }
  memberCommands(scope, place, undefined).remove(member).catch(ignoreCancel)
  await expect
    .element(page.getByRole('alertdialog'))
    .toHaveTextContent(/public link still opens for everybody\. .*worked out from it: Houses \/ December\./)
})

test('a role that comes from the folder is no change of the one in the list', async () => {
  const list = aList({ id: 1, name: 'Customers', workspaceId: 5 })
  const { application } = await openTestPage({ lists: [list] })
  // The access belongs to the folder and carries a workspace role, though the dialog is opened for
  // a list. Pressing Save without choosing anything must give back this same access, not one
  // rewritten with a list role.
  const access = { uuid: 'giulia', userId: 9, workspaceId: 5, roleId: 'workspaceAdmin' } as Access
  const given = { list, access, user: { id: 9, fullname: 'Giulia' } as never }
  const saved = application.get('TavrikUiDialogService').show('ListAccessDetailsDialog', given)
  await page.getByRole('button', { name: 'Save' }).click()
  expect(await saved).toEqual(access)
})
