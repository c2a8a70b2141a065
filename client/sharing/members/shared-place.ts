/** A list or a workspace as the screens of its members see it. Whatever they may not do is refused by the server, too. */
import { type Observable, peek, type Scope } from '#client/core'
import type { Access } from '#contract/accesses'
import type { PayloadOf } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { isWorkspaceDocument } from '#shared/lists/resource-types'
import { getRolesOf, type Permission, type Role, type RoleId, roles } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import type { Invitation } from '../adding/invite-member.dialog'

export type ListOrWorkspace = { list: List; workspace?: never } | { workspace: Workspace; list?: never }

const permissions = {
  list: {
    share: 'createListAccesses',
    assignRoles: 'assignRolesInList',
    remove: 'deprecateListAccesses',
    include: 'updateListVisibility',
    transfer: 'transferOwnershipOfList',
  },
  workspace: {
    share: 'createWorkspaceAccesses',
    assignRoles: 'assignRolesInWorkspace',
    remove: 'deprecateWorkspaceAccesses',
    include: 'updateWorkspaceVisibility',
    transfer: 'transferOwnershipOfWorkspace',
  },
} satisfies Record<string, Record<string, Permission>>
export type SharingRight = keyof (typeof permissions)['list']

type Changes = Omit<PayloadOf<'UPDATE_LIST_ACCESS'>, 'uuid'>

export interface SharedPlace {
  readonly type: 'list' | 'workspace'
  readonly id: number
  readonly record$: Observable<List | Workspace>
  /** Whose members can be included. */
  readonly outer$: Observable<Workspace | undefined>
  readonly ownerRoleId: RoleId
  /** Without that of the owner: it is handed over, not given. */
  readonly roles: readonly Role[]
  getOrganizationId(): number | undefined
  /** A drawing follows it. */
  may(what: SharingRight): boolean
  /** Given here, not in a place around it. */
  isDirect(access: Access): boolean
  isIncluding(): boolean
  setIncluding(isIncluding: boolean): Promise<unknown>
  loadAccesses(): Promise<readonly Access[]>
  onAccessesChanged(callback: () => void): () => void
  addUser(user: User, more?: Changes): Promise<unknown>
  addGroup(group: { uuid: string }, more?: Changes): Promise<unknown>
  /** Answers once the mail is on its way. */
  invite(invitation: Invitation): Promise<User>
  update(access: Access, changes: Changes): Promise<unknown>
  remove(access: Access): Promise<unknown>
  transferTo(user: User): Promise<unknown>
}

export function openSharedPlace(scope: Scope, given: ListOrWorkspace): SharedPlace {
  const store = scope.service('TavrikStore')
  const http = scope.service('HttpService')
  const { allListsById$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const type = given.list ? 'list' : 'workspace'
  const id = (given.list ?? given.workspace).id
  const place = given.list ? { listId: id } : { workspaceId: id }

  const record$ = scope.ComputedObservableValue(
    () => (given.list ? allListsById$ : allWorkspacesById$).getValue()[id] ?? given.list ?? given.workspace,
  )
  const outer$ = scope.ComputedObservableValue(() => {
    const record = record$.getValue()
    const outerId = 'parentWorkspaceId' in record ? record.parentWorkspaceId : (record as List).workspaceId
    return allWorkspacesById$.getValue()[outerId ?? Number.NaN]
  })
  /** Whoever has a role there may have it here, too. */
  function findAround(): number[] {
    const ids = new Set<number>()
    for (
      let next = peek(outer$);
      next && !ids.has(next.id);
      next = peek(allWorkspacesById$)[next.parentWorkspaceId ?? Number.NaN]
    )
      ids.add(next.id)
    return [...ids]
  }
  const ownerRoleId = given.list ? 'listOwner' : 'workspaceOwner'
  const offered: readonly Role[] = given.list
    ? getRolesOf('list').filter(({ id }) => id !== ownerRoleId && id !== 'writeOnlyListUser')
    : isWorkspaceDocument(given.workspace)
      ? [roles.workspaceAdmin, roles.readOnlyWorkspaceUser]
      : getRolesOf('workspace').filter(({ id }) => id !== ownerRoleId)

  const getOrganizationId = () =>
    (given.list ? peek(outer$) : (peek(record$) as Workspace))?.organizationId ?? undefined
  const isDirect = (access: Access) => (given.list ? access.listId === id : access.workspaceId === id)
  const accesses = given.list ? store.listAccesses({ listId: id }) : store.workspaceAccesses({ workspaceId: id })

  function add(recipient: { userUUID: string } | { groupUUID: string }, more: Changes = {}): Promise<unknown> {
    const payload = { uuid: createUUID(), ...recipient, ...more }
    return given.list
      ? store.dispatch(store.listAccesses({ listId: id }).create(payload))
      : store.dispatch(store.workspaceAccesses({ workspaceId: id }).create(payload))
  }

  return {
    type,
    id,
    record$,
    outer$,
    ownerRoleId,
    roles: offered,
    getOrganizationId,
    may: what => hasPermissionsInResource({ ...place, permissions: [permissions[type][what]] }),
    isDirect,
    isIncluding: () => record$.getValue().visibility === resourceVisibilityTypes.INCLUDE_PARENT_ACCESSES,
    setIncluding(isIncluding) {
      const visibility = Number(isIncluding)
      return given.list
        ? store.dispatch(store.list({ id }).updateVisibility({ visibility }))
        : store.dispatch(store.workspace({ id }).updateVisibility({ visibility }))
    },
    // Asked for those of a closed list it would warn.
    loadAccesses: () => accesses.load({ includeParentAccesses: Boolean(peek(record$).visibility) }),
    onAccessesChanged(callback) {
      const around = findAround().map(workspaceId => store.workspaceAccesses({ workspaceId }))
      const stops = [accesses, ...around].map(each => each.subscribe(callback))
      return () => {
        for (const stop of stops) stop()
      }
    },
    addUser: ({ uuid }, more) => add({ userUUID: uuid }, more),
    addGroup: ({ uuid }, more) => add({ groupUUID: uuid }, more),
    async invite({ name, email, inviteToOrganization }) {
      const organizationId = getOrganizationId()
      if (organizationId !== undefined && inviteToOrganization) {
        const invited = { name, email }
        const address = { organizationId }
        const { user } = await http.ask('POST organizations/:organizationId/members/invites', invited, address)
        await add({ userUUID: user.uuid })
        return user
      }
      return given.list
        ? http.ask('POST lists/:listAllId/invites', { name, email }, { listAllId: id })
        : http.ask('POST workspaces/:workspaceAllId/invites', { name, email }, { workspaceAllId: id })
    },
    update: ({ uuid, listId, workspaceId }, changes) =>
      listId
        ? store.dispatch(store.listAccesses({ listId }).update({ uuid, ...changes }))
        : store.dispatch(
            store.workspaceAccesses({ workspaceId: workspaceId ?? id }).update({ uuid, roleId: changes.roleId }),
          ),
    remove: ({ uuid }) =>
      given.list
        ? store.dispatch(store.listAccesses({ listId: id }).delete({ uuid }))
        : store.dispatch(store.workspaceAccesses({ workspaceId: id }).delete({ uuid })),
    transferTo: ({ id: userId }) =>
      given.list
        ? store.dispatch(store.list({ id }).transferOwnership({ userId }), { waitForServerResponse: true })
        : store.dispatch(store.workspace({ id }).transferOwnership({ userId }), { waitForServerResponse: true }),
  }
}
