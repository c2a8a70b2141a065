/*
 * Opens a page with a few folders and lists, and checks which role is found at each place and that
 * permissions end with the token. Visibility 1 lets a place inherit from the folder around it, 0
 * closes it.
 */
import { expect, test } from 'vitest'
import type { OwnAccess } from '#contract/accesses'
import type { Workspace } from '#contract/lists'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

const aFolder = (id: number, visibility: number, parentWorkspaceId: number | null = null): Workspace => ({
  id,
  uuid: `w${id}`,
  name: `Folder ${id}`,
  resourceType: 'folder',
  visibility,
  parentWorkspaceId,
})
/** The last one lies in itself, as after two moves that cross. */
const workspaces = [aFolder(1, 1), aFolder(2, 1, 1), aFolder(3, 0, 1), aFolder(4, 1, 4)]
const inFolder = (id: number, workspaceId: number, visibility = 1) => aList({ id, workspaceId, visibility })
const lists = [inFolder(10, 2), inFolder(11, 2), inFolder(12, 2, 0), inFolder(13, 3), inFolder(14, 4)]
const own = { userId: 1, updated_at: '2031-01-01' }
/**
 * Organization 3 has the number of folder 3, so a lookup that ignored the type of resource would
 * find the wrong role.
 */
const accesses: OwnAccess[] = [
  { ...own, resourceType: 'Workspace', resourceId: 1, roleId: 'workspaceOwner' },
  { ...own, resourceType: 'List', resourceId: 11, roleId: 'readOnlyListUser' },
  { ...own, resourceType: 'Organization', resourceId: 3, roleId: 'organizationOwner' },
]

async function open() {
  const { application, server } = await openTestPage({
    workspaces,
    lists,
    more: step => step.set('ACCESSES', {}, accesses),
  })
  const service = application.get('UserAccessService')
  // The accesses arrive after the page has opened. Without this wait the cases that expect no role
  // would pass on an empty map.
  await expect.poll(() => service.getRoleInWorkspace({ workspaceId: 1 })).not.toBeNull()
  return { service, server }
}

// List 10 has no role of its own and asks folder 2, which has none either and asks folder 1:
// `workspaceOwner`. List 14 asks folder 4, which is its own parent, and the walk ends there.
test.each([
  ['comes down through all that inherit', { listId: 10 }, 'workspaceOwner'],
  ['of its own goes first, also a lower one', { listId: 11, workspaceId: 1 }, 'readOnlyListUser'],
  ['does not enter a closed list', { listId: 12 }, undefined],
  ['does not pass a closed folder', { listId: 13 }, undefined],
  ['is not found in a circle', { listId: 14 }, undefined],
  ['is none in an unknown list', { listId: 99 }, undefined],
  ['in an organization is none in a workspace', { workspaceId: 3, organizationId: 3 }, undefined],
])('a role %s', async (_case, place, roleId) =>
  expect((await open()).service.getRoleInResource(place)?.id).toBe(roleId),
)

test('nothing is allowed once the token is gone', async () => {
  const { service, server } = await open()
  const mayRead = () => service.hasPermissionsInResource({ listId: 11, permissions: ['getList'] })
  expect(mayRead()).toBe(true)
  await server.change(step => step.set('ACCESS_TOKEN', {}, null))
  await expect.poll(mayRead).toBe(false)
})
