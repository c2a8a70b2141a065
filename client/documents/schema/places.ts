/** Places in the editor, told by the letter or marker right before them. */
import type { Node } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { elementIn, isMarker, readLines } from '#shared/documents/lines'
import { findMoved } from '#shared/documents/moves'
import { after, findBeside, isShown, nameOf } from '#shared/documents/parts'
import { gridOf } from '#shared/documents/tables'
import { childrenOf, linesOf, type NodePlace, type ShownLine } from './shown-lines'

export type LetterBefore = Y.ID | null
type Markers = readonly (Y.Item | null)[]

const markersIn = (text: Y.XmlText): Markers => readLines(text).map(({ marker }) => marker)

interface Cell extends NodePlace {
  text: Y.XmlText
}
function findCell(line: ShownLine, table: Y.XmlElement, position: number): Cell | null {
  const find = (parent: NodePlace) => childrenOf(parent).findLastIndex(({ from }) => from < position)
  const row = find(line)
  const shownRow = childrenOf(line)[row]
  const cell = shownRow ? find(shownRow) : -1
  const shown = shownRow && childrenOf(shownRow)[cell]
  const element = gridOf(table).rows[row]?.[cell]?.element
  return shown && element ? { ...shown, text: element.get(0) as Y.XmlText } : null
}

/** `markers`: of the lines. */
export function findPlace(text: Y.XmlText, markers: Markers, doc: Node, position: number, start = 0): LetterBefore {
  const lines = linesOf(doc, start)
  const index = lines.findLastIndex(({ from }) => from < position)
  const line = lines[index]
  const marker = markers[index] ?? null
  const element = marker && elementIn(marker)
  const cell = line?.node.type.name === 'table' && element ? findCell(line, element, position) : null
  if (cell) return findPlace(cell.text, markersIn(cell.text), cell.node, position, cell.from + 1)
  let place: LetterBefore = marker?.id ?? null
  let left = line?.node.isTextblock ? position - line.from - 1 : 0
  const above = markers.slice(0, index + 1).findLast(Boolean)
  for (let item = above ? above.right : text._start; item && left > 0; item = item.right) {
    if (!isShown(item)) continue
    place = Y.createID(item.id.client, item.id.clock + Math.min(left, item.length) - 1)
    left -= item.length
  }
  return place
}

const around = ({ parent }: Y.Item): Y.Item | null => (parent as Y.AbstractType<unknown>)._item
/** The last part of what stands before this one: of the row above, say. */
function findBefore(item: Y.Item): Y.Item | null {
  let before = findBeside(item, 'left')
  if (!before) return around(item) && findBefore(around(item) as Y.Item)
  while (!(before.parent instanceof Y.XmlText)) {
    const { type } = before.content as Y.ContentType
    let last: Y.Item | null = type._first
    for (let next = last; next; next = next.right) if (isShown(next)) last = next
    if (!last) return findBefore(before)
    before = last
  }
  return before
}
/** Also the row, or the whole table, may be gone. */
function leaveGone(item: Y.Item): Y.Item | null {
  let gone: Y.Item | null = null
  for (let outer = around(item); outer; outer = around(outer)) if (outer.deleted) gone = outer
  return gone ? findBefore(gone) : item
}

/** Whether its letter has come. */
export const isHeard = ({ store }: Y.Doc, place: LetterBefore): boolean =>
  !place || place.clock < Y.getState(store, place.client)

/** Where that is gone, behind what stood before it. */
export function findPosition(root: Y.XmlText, markers: Markers, doc: Node, place: LetterBefore): number {
  const shared = root.doc as Y.Doc
  const id = place && isHeard(shared, place) ? findMoved(shared, place) : null
  const found: Y.Item | Y.GC | null = id && Y.getItem(shared.store, id)
  let item = found instanceof Y.Item ? leaveGone(found) : null
  const text = (item?.parent ?? root) as Y.XmlText
  let count = 0
  if (id && item && isShown(item) && !isMarker(item)) {
    count = item === found ? id.clock - item.id.clock + 1 : item.length
    item = item.left
  }
  for (; item && !(isShown(item) && isMarker(item)); item = item.left) if (isShown(item)) count += item.length
  const { lines, markers: known } = findLines(root, markers, doc, text)
  const index = item ? known.indexOf(item) : 0
  // Words behind a picture are a line of their own.
  const line = lines[count && !lines[index]?.node.isTextblock ? index + 1 : index]
  return line ? Math.min(line.from + 1 + count, line.from + line.node.nodeSize - 1) : 0
}

/** Whether it changes what stands before this letter in its line. */
export function changesLineBefore({ store }: Y.Doc, letter: LetterBefore, update: Uint8Array): boolean {
  if (!letter) return false
  const { structs, ds } = Y.decodeUpdate(update)
  const origins = new Set(structs.map(part => part instanceof Y.Item && part.origin && nameOf(part.origin)))
  origins.delete(nameOf(letter))
  for (let item: Y.Item | null = Y.getItem(store, letter); item; item = item.left) {
    for (let at = 0; at < item.length; at++) {
      const id = after(item.id, at)
      if (origins.has(nameOf(id)) || Y.isDeleted(ds, id)) return true
    }
    if (!item.deleted && isMarker(item)) return false
  }
  return false
}

/** Of this text: that is the document, or a cell in it. */
function findLines(
  root: Y.XmlText,
  markers: Markers,
  doc: Node,
  text: Y.XmlText,
): { lines: readonly ShownLine[]; markers: Markers } {
  const cell = text === root ? null : (text.parent as Y.XmlElement | null)
  const row = cell?.parent as Y.XmlElement | null
  const table = (row?.parent as Y.XmlElement | null)?._item
  if (!cell || !row || !table || table.deleted) return { lines: linesOf(doc), markers }
  const outer = findLines(root, markers, doc, table.parent as Y.XmlText)
  const line = outer.lines[outer.markers.indexOf(table)]
  const element = elementIn(table) as Y.XmlElement
  const number = element.toArray().indexOf(row)
  const shownRow = line && childrenOf(line)[number]
  const shown =
    shownRow && childrenOf(shownRow)[gridOf(element).rows[number]?.findIndex(each => each.element === cell) ?? -1]
  return { lines: shown ? linesOf(shown.node, shown.from + 1) : [], markers: markersIn(text) }
}
