/** The lines of a document as its editor has them. */
import type { Node } from '@tiptap/pm/model'

export interface NodePlace {
  node: Node
  from: number
}
/** Also a picture or a table between lines. */
export interface ShownLine extends NodePlace {
  depth: number
  /** It begins a point of this one. */
  list: Node | null
  isApart: boolean
}

const isList = ({ type }: Node) => type.name === 'bulletList' || type.name === 'orderedList'

/** Of the last documents: each keystroke asks for them several times. */
const known = new WeakMap<Node, { start: number; lines: readonly ShownLine[] }>()

export function linesOf(parent: Node, start = 0): readonly ShownLine[] {
  const before = known.get(parent)
  if (before?.start === start) return before.lines
  const lines: ShownLine[] = []
  function read(around: Node, from: number, depth: number, first: Node | null, isFirstApart: boolean): void {
    let isBehindList = false
    let at = from
    for (const [index, node] of around.children.entries()) {
      if (isList(node)) {
        let place = at + 1
        for (const [number, point] of node.children.entries()) {
          read(point, place + 1, depth + 1, node, isBehindList && number === 0)
          place += point.nodeSize
        }
        isBehindList = true
      } else {
        const list = index === 0 ? first : null
        lines.push({ node, from: at, depth, list, isApart: list !== null && isFirstApart })
        isBehindList = false
      }
      at += node.nodeSize
    }
  }
  read(parent, start, 0, null, false)
  known.set(parent, { start, lines })
  return lines
}

export const childrenOf = ({ node, from }: NodePlace): NodePlace[] => {
  const children: NodePlace[] = []
  node.forEach((child, offset) => void children.push({ node: child, from: from + 1 + offset }))
  return children
}
