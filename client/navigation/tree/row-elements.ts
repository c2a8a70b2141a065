/** How keys, menus and drags find the rows of a tree on the page. */
import { keyOf, type TreeNode } from './nodes'

type NodeIdentity = Pick<TreeNode, 'resourceType' | 'id'>

export const rowSelector = '[tavrik-navigation-tree-drag-and-drop-row]'
export const rowAttributes = ({ resourceType, id }: NodeIdentity) => ({
  'tavrik-navigation-tree-drag-and-drop-row': '',
  'resource-type': resourceType,
  'resource-id': id,
})

export const keyOfRow = (row: Element): string =>
  keyOf(row.getAttribute('resource-type') ?? '', row.getAttribute('resource-id'))
export const findRow = (area: Element, node: NodeIdentity | undefined): HTMLElement | null =>
  node ? area.querySelector(`[resource-type=${node.resourceType}][resource-id="${node.id}"]`) : null
