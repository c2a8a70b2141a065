import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { makeUserAccessService } from './user-access'

const workspaces = {
  1: { visibility: 1 },
  2: { visibility: 1, parentWorkspaceId: 1 },
  3: { visibility: 0, parentWorkspaceId: 1 },
  4: { visibility: 1, parentWorkspaceId: 4 },
}
const inWorkspace = (workspaceId: number, visibility = 1) => ({ workspaceId, visibility })
const lists = { 10: inWorkspace(2), 11: inWorkspace(2), 12: inWorkspace(2, 0), 13: inWorkspace(3), 14: inWorkspace(4) }
const accesses = [
  { resourceType: 'Workspace', resourceId: 1, roleId: 'workspaceOwner' },
  { resourceType: 'List', resourceId: 11, roleId: 'readOnlyListUser' },
  { resourceType: 'Organization', resourceId: 3, roleId: 'organizationOwner' },
]

async function open() {
  const isAuthenticated$ = ObservableValue(true)
  const service = makeUserAccessService({
    TavrikStore: { accesses: () => ({ load: async () => accesses, subscribe: () => {} }) },
    AuthenticationService: { isAuthenticated$, isAuthenticated: () => isAuthenticated$.getValue() },
    WorkspacesAndListsLiveCache: {
      allWorkspacesById$: ObservableValue(workspaces),
      allListsById$: ObservableValue(lists),
    },
  } as never)
  await expect.poll(() => service.getRoleInWorkspace({ workspaceId: 1 })).not.toBeNull()
  return { service, isAuthenticated$ }
}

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
  const { service, isAuthenticated$ } = await open()
  const mayRead = () => service.hasPermissionsInResource({ listId: 11, permissions: ['getList'] })
  expect(mayRead()).toBe(true)
  isAuthenticated$.setValue(false)
  expect(mayRead()).toBe(false)
})
