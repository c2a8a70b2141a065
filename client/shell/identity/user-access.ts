/**
 * `UserAccessService`: which role the person has where, answered at once from the accesses that were loaded last. A
 * drawing follows it.
 */
import { keepTrying, type Needs, ObservableValue } from '#client/core'
import type { OwnAccess } from '#contract/accesses'
import { type GuardedAction, type PlaceOfAction, permitsAction } from '#contract/rights'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { findRole, hasPermissions, type Permission, type Role } from '#shared/people/roles'

interface AccessPlace {
  listId?: number | null
  workspaceId?: number | null
  organizationId?: number | null
}
export type UserAccessService = ReturnType<typeof makeUserAccessService>

declare module '#client/core' {
  interface Services {
    UserAccessService: UserAccessService
  }
}

export const userAccessNeeds = ['TavrikStore', 'AuthenticationService', 'WorkspacesAndListsLiveCache'] as const

/**
 * Roles are worked out at each call from the accesses and the two caches. None is stored for a
 * place, so a moved folder or a changed access counts from the next call on.
 */
export function makeUserAccessService({
  TavrikStore,
  AuthenticationService,
  WorkspacesAndListsLiveCache: cache,
}: Needs<(typeof userAccessNeeds)[number]>) {
  const accesses$ = ObservableValue<ReadonlyMap<string, OwnAccess>>(new Map())
  let latest = 0

  // Runs when the accesses change and when the sign-in does. Without a sign-in it empties the map
  // and does not ask the store.
  const reload = keepTrying(TavrikStore, async () => {
    const turn = ++latest
    const accesses = AuthenticationService.isAuthenticated() ? await TavrikStore.accesses().load() : []
    // Only the load started last may write. If somebody signs out while load 1 is under way,
    // `latest` is 2 when it returns, and the old accesses are dropped instead of coming back.
    if (turn === latest)
      accesses$.setValue(new Map(accesses.map(access => [`${access.resourceType} ${access.resourceId}`, access])))
  })
  TavrikStore.accesses().subscribe(reload)
  AuthenticationService.isAuthenticated$.stream(reload)

  // The type is part of the key because ids repeat between types. It must be put together just as
  // in `reload`.
  const ownAccess = (resourceType: string, id: AccessPlace['listId']) =>
    accesses$.getValue().get(`${resourceType} ${id}`)
  const ownRole = (resourceType: string, id: AccessPlace['listId']): Role | null =>
    findRole(ownAccess(resourceType, id)?.roleId) ?? null
  /** Only accesses to lists are restricted. */
  const seesSomeOnly = ({ listId }: PlaceOfAction) => Boolean(ownAccess('List', listId)?.entryRestrictions)
  // A place that the cache does not know inherits nothing.
  const inherits = (place: { visibility?: number } | undefined) =>
    place?.visibility === resourceVisibilityTypes.INCLUDE_PARENT_ACCESSES

  const getRoleInOrganization = ({ organizationId }: AccessPlace): Role | null =>
    ownRole('Organization', organizationId)

  function getRoleInWorkspace({ workspaceId }: AccessPlace): Role | null {
    // Two moves that cross can make a circle, until the server has answered.
    const passed = new Set<number>()
    // Goes up from folder to parent until a role is found, a folder is closed or the top is
    // reached. A folder that is its own parent is looked at once: the second time its id is in
    // `passed`.
    for (let id = workspaceId; id != null && !passed.has(id); ) {
      const role = ownRole('Workspace', id)
      const workspace = cache.allWorkspacesById$.getValue()[id]
      if (role || !inherits(workspace)) return role
      passed.add(id)
      id = workspace?.parentWorkspaceId
    }
    return null
  }

  function getRoleInList({ listId }: AccessPlace): Role | null {
    // Without an id the key is `NaN`, which no list has.
    const list = cache.allListsById$.getValue()[listId ?? Number.NaN]
    return ownRole('List', listId) ?? (inherits(list) ? getRoleInWorkspace({ workspaceId: list?.workspaceId }) : null)
  }

  // The narrowest id decides alone. With `{ listId: 11, workspaceId: 1 }` only the list is asked,
  // and where it gives no role the workspace passed along is not tried.
  function getRoleInResource(place: AccessPlace): Role | null {
    if (place.listId != null) return getRoleInList(place)
    if (place.workspaceId != null) return getRoleInWorkspace(place)
    if (Number.isFinite(place.organizationId)) return getRoleInOrganization(place)
    console.warn('getRoleInResource: Either organizationId, workspaceId or listId should be set.')
    return null
  }

  return {
    /** Whether to offer something: the server asks for the same right when the action is sent. */
    can: (action: GuardedAction, place: PlaceOfAction): boolean =>
      permitsAction(getRoleInResource(place)?.id, action, place, seesSomeOnly(place)),
    getRoleInOrganization,
    getRoleInWorkspace,
    getRoleInList,
    getRoleInResource,
    hasPermissionsInResource: ({
      permissions,
      operator,
      ...place
    }: AccessPlace & { permissions: readonly Permission[]; operator?: 'and' | 'or' }): boolean =>
      hasPermissions(getRoleInResource(place)?.id, permissions, operator),
  }
}
