/** Carries out a move in the tree, whichever way it was asked for, and offers to take it back. */
import { type Observable, peek, type Scope, text } from '#client/core'
import { offerUndo } from '#client/shell'
import type { Toast } from '#client/ui'
import type { Permission } from '#shared/people/roles'
import { withTopWorkspace } from '#shared/places/order'
import { createUUID } from '#shared/utils/random'
import { showStoppedRulesToast } from '../stopped-rules-toast'
import { type DropTarget, isSameTarget, parentOf, placeOf } from './drop-target'
import type { NavigationTree, TreeNode } from './nodes'

/** Only the last move can be taken back: the place that an earlier one left may be gone. */
let offer: Toast | undefined

/**
 * The two functions are independent: move does not ask isAllowed, so whoever calls it has to ask
 * first.
 */
export function makeMoving(scope: Scope, tree$: Observable<NavigationTree>) {
  const store = scope.service('TavrikStore')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const collapse = scope.service('NavigationCollapseService')
  const toasts = scope.service('ToastService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')

  /** As the server will decide. The order at the top is everybody's own. */
  function isAllowed({ resourceType, id, parent }: TreeNode, { parentWorkspaceId: workspaceId }: DropTarget): boolean {
    const mayThere = (permission: Permission) =>
      workspaceId === null || hasPermissionsInResource({ workspaceId, permissions: [permission] })
    // Within the same workspace one permission covers lists and workspaces alike. At the top both
    // sides are null, and the answer is yes.
    if (workspaceId === (parent?.id ?? null)) return mayThere('reorderListsInWorkspace')
    // Leaving takes two permissions: one to move the thing itself, and one to create its kind at
    // the destination.
    return resourceType === 'list'
      ? hasPermissionsInResource({ listId: id, permissions: ['moveListToAnotherWorkspace'] }) &&
          mayThere('createListsInWorkspace')
      : hasPermissionsInResource({ workspaceId: id, permissions: ['moveWorkspaceToAnotherWorkspace'] }) &&
          mayThere('createWorkspaceInWorkspace')
  }

  // Each change gets the same undoAs, so a move that consists of two changes still belongs to one
  // step.
  async function carryOut(
    { resourceType, id }: TreeNode,
    from: DropTarget,
    to: DropTarget,
    topIds: readonly number[],
    undoAs: { step: string },
  ): Promise<unknown> {
    const { parentWorkspaceId, beforeAnchorId } = to
    const isLeaving = parentWorkspaceId !== from.parentWorkspaceId
    const moveWorkspace = () => store.dispatch(store.workspace({ id }).moveToWorkspace(to), { undoAs })
    // The top holds workspaces only, so no list is handled here.
    if (parentWorkspaceId === null) {
      // Also before a move: an anchor that the stored order doesn't name yet would be missed.
      await cache.reorderTopLevelWorkspaces(withTopWorkspace(topIds, id, beforeAnchorId), {
        addToUndoStack: !isLeaving,
        undoAs,
      })
      // For a workspace that stood at the top already, the new order was the whole change.
      return isLeaving && moveWorkspace()
    }
    if (!isLeaving) {
      const parent = store.workspace({ id: parentWorkspaceId })
      const order = { toSortId: id, beforeAnchorId }
      return resourceType === 'list'
        ? store.dispatch(parent.reorderLists(order), { undoAs })
        : store.dispatch(parent.reorderWorkspaces(order), { undoAs })
    }
    // Opened so that the moved row shows at its destination instead of vanishing into a closed
    // workspace.
    collapse.openWorkspace({ id: parentWorkspaceId })
    if (resourceType === 'workspace') return moveWorkspace()
    const moving = store.list({ id }).moveToWorkspace({ workspaceId: parentWorkspaceId, beforeAnchorId })
    return store.dispatch(moving, { undoAs })
  }

  function isLeavingOrganization({ resourceType, id }: TreeNode, from: DropTarget, to: DropTarget): boolean {
    const organizationOf = (workspaceId: number | null) =>
      workspaceId === null ? undefined : peek(cache.allWorkspacesById$)[workspaceId]?.organizationId
    // The lookup knows workspaces only, so a list counts as belonging to the organization of the
    // workspace it leaves.
    const own = organizationOf(resourceType === 'list' ? from.parentWorkspaceId : id)
    // The top belongs to no organization, so a move there never counts as leaving one.
    return to.parentWorkspaceId !== null && organizationOf(to.parentWorkspaceId) !== own
  }

  /** The shell shows what fails. */
  async function move(node: TreeNode, to: DropTarget): Promise<void> {
    const tree = peek(tree$)
    // The old place and the order at the top are read before the first await, since the tree may
    // change once the move is under way.
    const from = placeOf(tree, node)
    const topIds = tree.top.map(({ id }) => id)
    // Dropped where it already stands, nothing is sent, and an earlier offer to undo stays.
    if (isSameTarget(from, to)) return
    // Awaited, because the rules have to be known as active, and the subscription has to be in
    // place, before the move can switch them off.
    if (isLeavingOrganization(node, from, to)) await showStoppedRulesToast(scope)
    const step = createUUID()
    await carryOut(node, from, to, topIds, { step })
    // The place stays undefined for a new order in the same workspace and for a move to the top,
    // where there is no parent to name. Both then get the shorter title.
    const [{ name }, place] = [
      node.resource,
      to.parentWorkspaceId === from.parentWorkspaceId ? undefined : parentOf(tree, to)?.resource.name,
    ]
    const title =
      place === undefined ? text('NAVIGATION.MOVED', { name }) : text('NAVIGATION.MOVED_TO', { name, place })
    // Reached only when the move has succeeded. If it fails, the earlier offer remains and the
    // error goes on to the caller.
    offer?.dismiss()
    offer = offerUndo({ TavrikStore: store, ToastService: toasts }, { title, step })
  }

  return { isAllowed, move }
}
