/** The keys of a tree: arrows walk it and fold it, letters find a name. Tab leaves it. */
import type { Needs } from '#client/core'
import { isCollapsible, type TreeNode } from './nodes'

/** In milliseconds: letters that follow each other sooner are one word. */
const typingPause = 600

/** Answers with the node that gets the focus, or with none when the key was not for the tree. */
export function makeTreeKeys({ NavigationCollapseService: collapse }: Needs<'NavigationCollapseService'>) {
  let typed = { word: '', at: Number.NEGATIVE_INFINITY }

  function findByName({ key, timeStamp }: KeyboardEvent, node: TreeNode, rows: readonly TreeNode[]): TreeNode {
    typed = { word: (timeStamp - typed.at < typingPause ? typed.word : '') + key.toLowerCase(), at: timeStamp }
    // A first letter leads on to the next name; further ones may stay on this.
    const from = rows.indexOf(node) + Number(typed.word.length === 1)
    return (
      [...rows.slice(from), ...rows.slice(0, from)].find(({ resource }) =>
        resource.name.toLowerCase().startsWith(typed.word),
      ) ?? node
    )
  }

  return (
    event: KeyboardEvent,
    node: TreeNode,
    rows: readonly TreeNode[],
    isRightToLeft: boolean,
  ): TreeNode | undefined => {
    if (event.ctrlKey || event.metaKey || event.altKey) return undefined
    const index = rows.indexOf(node)
    const [inwards, outwards] = isRightToLeft ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft']
    const isOpen = collapse.isWorkspaceOpen(node)
    if (isCollapsible(node) && event.key === (isOpen ? outwards : inwards)) {
      collapse.toggleWorkspaceCollapsed(node)
      return node
    }
    const ways: Partial<Record<string, TreeNode>> = {
      ArrowDown: rows[index + 1],
      ArrowUp: rows[index - 1],
      Home: rows[0],
      End: rows.at(-1),
      [inwards]: node.children[0],
      [outwards]: node.parent,
    }
    if (event.key in ways) return ways[event.key] ?? node
    return /^\S$/u.test(event.key) ? findByName(event, node, rows) : undefined
  }
}
