/** Which commands are offered to this person. The server has the last word. A drawing that asks follows the answers. */
import { type Injector, type Scope, ServicesContext } from '#client/core'
import type { List, Workspace } from '#contract/lists'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { findTargetsForList, findTargetsForWorkspace } from './places'

const holds = (scope: Scope, place: { listId?: number } | { workspaceId?: number }) => (permission: Permission) =>
  Object.values(place)[0] !== undefined &&
  scope.service('UserAccessService').hasPermissionsInResource({ ...place, permissions: [permission] })
const injectorOf = (scope: Scope) => scope.find(ServicesContext) as Injector

export function rightsOnList(scope: Scope, list: List) {
  const may = holds(scope, { listId: list.id })
  return {
    canUpdate: may('updateList'),
    canLeave: may('moveListToAnotherWorkspace'),
    get canMove(): boolean {
      return this.canLeave && findTargetsForList(injectorOf(scope), list).length > 0
    },
    /** Into a folder of their own where they may not create lists in this one. */
    canClone: may('getListEntries'),
    canRead: may('getListEntries'),
    canArchive: may('deprecateList'),
    canDelete: may('deleteList'),
  }
}

export function rightsOnWorkspace(scope: Scope, workspace: Workspace) {
  const may = holds(scope, { workspaceId: workspace.id })
  return {
    canSee: may('getWorkspace'),
    canCreate: isWorkspaceFolder(workspace) && (may('createListsInWorkspace') || may('createWorkspaceInWorkspace')),
    canReorder: may('reorderListsInWorkspace'),
    canUpdate: may('updateWorkspace') && scope.service('SharedAppLogic').canWorkspaceBeRenamed(workspace),
    canArchive: may('deprecateWorkspace'),
    /** Asked for by few, and a walk through all workspaces. */
    get canMove(): boolean {
      return may('moveWorkspaceToAnotherWorkspace') && findTargetsForWorkspace(injectorOf(scope), workspace).length > 0
    },
  }
}
