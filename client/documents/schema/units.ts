/** Blocks and words, as both the editor's document and the shared text hold them. */
import type { Node } from '@tiptap/pm/model'
import * as Y from 'yjs'

/** A block, or all words between two things in a line. */
export interface Unit {
  node: Node | null
  words: string
  from: number
  to: number
}
export interface OldUnit extends Unit {
  type: Y.XmlElement | Y.XmlText
}

export function readUnits(parent: Node, start: number): Unit[] {
  const units: Unit[] = []
  parent.forEach((child, offset) => {
    const [from, to] = [start + offset, start + offset + child.nodeSize]
    const last = units.at(-1)
    if (!child.isText) units.push({ node: child, words: '', from, to })
    else if (last && !last.node) Object.assign(last, { words: last.words + child.text, to })
    else units.push({ node: null, words: child.text ?? '', from, to })
  })
  // Whoever begins in an empty line writes into the same text as everybody else.
  if (parent.isTextblock && !units.length) units.push({ node: null, words: '', from: start, to: start })
  return units
}

export class Misaligned extends Error {}
/** Throws where the shared text says something else. */
export function readOldUnits(type: Y.XmlFragment, parent: Node, start: number): OldUnit[] {
  const units = readUnits(parent, start)
  let index = 0
  let used = 0
  const old = type.toArray().map((child): OldUnit => {
    const unit = units[index]
    if (child instanceof Y.XmlText) {
      const at = unit ? unit.from + used : (units.at(-1)?.to ?? start)
      const { length } = child
      if (length && (!unit || unit.node || used + length > unit.words.length)) throw new Misaligned()
      used += length
      if (unit && !unit.node && used >= unit.words.length) {
        index++
        used = 0
      }
      return { type: child, node: null, words: '', from: at, to: at + length }
    }
    if (!(child instanceof Y.XmlElement) || used || unit?.node?.type.name !== child.nodeName) throw new Misaligned()
    index++
    return { ...unit, type: child }
  })
  if (units.slice(index).some(({ node, words }) => node || words) || used) throw new Misaligned()
  return old
}

export interface ChangedUnits {
  /** So many before them stay. */
  first: number
  old: OldUnit[]
  units: Unit[]
}
/** Both documents are the same before and behind these. */
export function findChanged(
  type: Y.XmlFragment,
  parent: Node,
  start: number,
  next: Node,
  nextStart: number,
): ChangedUnits {
  const old = readOldUnits(type, parent, start)
  const units = readUnits(next, nextStart)
  const isSame = (one?: Unit, other?: Unit) => one?.node && one.node === other?.node
  const least = Math.min(old.length, units.length)
  let first = 0
  while (first < least && isSame(old[first], units[first])) first++
  let rest = 0
  while (first + rest < least && isSame(old.at(-1 - rest), units.at(-1 - rest))) rest++
  return { first, old: old.slice(first, old.length - rest), units: units.slice(first, units.length - rest) }
}
