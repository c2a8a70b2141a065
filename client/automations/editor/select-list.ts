import { peek, type Scope, text } from '#client/core'
import type { Dialog } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { resourceVisibilityTypes } from '#shared/constants/data-model/access'
import { hasPermissions } from '#shared/people/roles'

/**
 * The lists of an organization that the user may automate. A role in the workspace counts for the lists that show
 * themselves to its members; one further up does not.
 */
async function findLists(scope: Scope, organizationId: number): Promise<readonly Workspace[]> {
  const { allWorkspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  const workspaces = peek(allWorkspaces$).filter(workspace => workspace.organizationId === organizationId)
  if (!workspaces.length) return []
  const accesses = await scope.service('TavrikStore').accesses().load()
  const roles = new Map(
    accesses.map(({ resourceType, resourceId, roleId }) => [`${resourceType} ${resourceId}`, roleId]),
  )
  const mayAutomate = (roleId: string | undefined) => hasPermissions(roleId, ['updateListAutomations'])
  const isOffered = ({ id, visibility, workspaceId }: List) => {
    const own = roles.get(`List ${id}`)
    if (own) return mayAutomate(own)
    const isShown = visibility === resourceVisibilityTypes.INCLUDE_PARENT_ACCESSES
    return isShown && mayAutomate(roles.get(`Workspace ${workspaceId}`))
  }
  return workspaces.flatMap(workspace => {
    const lists = (workspace.lists ?? []).filter(isOffered)
    return lists.length ? { ...workspace, lists } : []
  })
}

export const selectAutomationList = (
  scope: Scope,
  { organizationId, selectedList }: { organizationId: number; selectedList: List | undefined },
): Dialog<List | null> =>
  scope.service('TavrikUiDialogService').createDialog(
    'SelectListDialog',
    {
      dialogTitle: text('AUTOMATIONS.LIST'),
      selectedList: selectedList ?? null,
      getWorkspacesWithLists: () => findLists(scope, organizationId),
    },
    { mode: 'dropdown' },
  )

/** What new steps begin with: the open list, where it belongs to the organization, else the first of its lists. */
export function getCurrentListIdForOrganization(scope: Scope, organizationId: number): number | undefined {
  const { allLists$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const isOfOrganization = ({ workspaceId }: Pick<List, 'workspaceId'>) =>
    peek(allWorkspacesById$)[workspaceId]?.organizationId === organizationId
  const open = scope.service('CollectionService').getList()
  if (open && isOfOrganization(open)) return open.id
  return peek(allLists$).find(
    list =>
      isOfOrganization(list) && hasPermissionsInResource({ listId: list.id, permissions: ['updateListAutomations'] }),
  )?.id
}
