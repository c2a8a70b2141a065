/**
 * The workspaces and lists of one organization as a tree, and the rows that show of it. In a workspace its workspaces
 * stand before its lists.
 */
import type { List, Workspace } from '#contract/lists'
import {
  isWorkspaceChat,
  isWorkspaceDocument,
  isWorkspaceNotebook,
  isWorkspaceSomeKindOfFolder,
} from '#shared/lists/resource-types'
import { inOrder } from '#shared/places/order'

export type TreeWorkspace = Workspace & { workspaces: readonly TreeWorkspace[] }
export type TreeResource = { resourceType: 'workspace'; resource: Workspace } | { resourceType: 'list'; resource: List }

export type TreeNode = TreeResource & {
  readonly key: string
  readonly id: number
  readonly depth: number
  /** None at the top, also where there is one that this person doesn't see. */
  readonly parent: TreeNode | undefined
  readonly children: readonly TreeNode[]
}

export interface NavigationTree {
  readonly top: readonly TreeNode[]
  readonly byKey: ReadonlyMap<string, TreeNode>
}

/** Chats and notebooks have places of their own. */
export const isInTree = (workspace: Workspace): boolean =>
  !isWorkspaceChat(workspace) && !isWorkspaceNotebook(workspace)

export const keyOf = (resourceType: string, id: number | string | null): string => `${resourceType}-${id}`

export function buildTree(workspaces: readonly TreeWorkspace[]): NavigationTree {
  const byKey = new Map<string, TreeNode>()
  function add(given: TreeResource, parent: TreeNode | undefined, children: readonly TreeNode[] = []): TreeNode {
    const id = given.resource.id
    const node = {
      ...given,
      key: keyOf(given.resourceType, id),
      id,
      depth: parent ? parent.depth + 1 : 0,
      parent,
      children,
    }
    byKey.set(node.key, node)
    return node
  }
  function addWorkspace({ workspaces, ...resource }: TreeWorkspace, parent?: TreeNode): TreeNode {
    const children: TreeNode[] = []
    const node = add({ resourceType: 'workspace', resource }, parent, children)
    for (const child of workspaces) children.push(addWorkspace(child, node))
    for (const list of inOrder(resource.lists ?? [])) children.push(add({ resourceType: 'list', resource: list }, node))
    return node
  }
  return { top: workspaces.map(workspace => addWorkspace(workspace)), byKey }
}

export const isFolder = (node: TreeResource): boolean =>
  node.resourceType === 'workspace' && isWorkspaceSomeKindOfFolder(node.resource)
export const isDocument = (node: TreeResource): boolean =>
  node.resourceType === 'workspace' && isWorkspaceDocument(node.resource)
export const isCollapsible = (node: TreeNode): boolean =>
  node.children.length > 0 && (isFolder(node) || isDocument(node))

/** From top to bottom, without what lies in closed workspaces. */
export function shownNodes(nodes: readonly TreeNode[], isOpen: (workspace: { id: number }) => boolean): TreeNode[] {
  return nodes.flatMap(node =>
    isCollapsible(node) && !isOpen(node) ? node : [node, ...shownNodes(node.children, isOpen)],
  )
}

export const liesIn = (node: TreeNode | undefined, around: TreeNode): boolean =>
  node !== undefined && (node === around || liesIn(node.parent, around))
