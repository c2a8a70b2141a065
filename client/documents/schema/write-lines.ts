/** Writes into the shared text what its user has changed in the editor: letters and markers that stay are the same ones. */
import type { Mark, Node } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import type { StepMap } from '@tiptap/pm/transform'
import * as Y from 'yjs'
import {
  elementIn,
  isMarker,
  type Look,
  lineName,
  markKeyOf,
  movesOf,
  noteFormat,
  readLines,
  writeLook,
} from '#shared/documents/lines'
import { given, makeElement } from '#shared/documents/make-text'
import { type Move, movesIn, removeLetters } from '#shared/documents/moves'
import { after, findBeside, findNew, insertBehind, isAt, isShown, nameOf } from '#shared/documents/parts'
import { addCell, columnsKey, firstNames, type Grid, gridOf, nameBetween, noteGone } from '#shared/documents/tables'
import { align, followPlace, type Part } from './align'
import { childrenOf, linesOf, type NodePlace, type ShownLine } from './shown-lines'

export type Markers = readonly (Y.Item | null)[]

interface Input {
  change: Y.Transaction
  text: Y.XmlText
  /** Of a new cell there is none. */
  before: Node | null
  after: Node
  /** Of the lines that were there. */
  markers: Markers
  /** What has led from one to the other. */
  maps: readonly StepMap[]
  isPut: boolean
  takenWords: TakenWords
  /** Those that its user has taken away, by their markers. */
  removedLines: Map<string, Look>
  /** Where the content of both begins. */
  start?: number
  nextStart?: number
}

const isInSameList = (one: ShownLine | undefined, other: ShownLine | undefined): boolean =>
  one !== undefined &&
  other !== undefined &&
  one.node.type === other.node.type &&
  one.depth === other.depth &&
  one.isApart === other.isApart &&
  (one.list === other.list || Boolean(one.list && other.list?.sameMarkup(one.list)))
const isSame = (one: ShownLine | undefined, other: ShownLine | undefined): boolean =>
  one?.node === other?.node && isInSameList(one, other)

const kindOf = ({ isTextblock, type }: Node) => (isTextblock ? lineName : type.name)
export const listOf = ({ type, attrs }: Node) => ({ type: type.name, attrs: given(attrs) })
const lookOf = ({ node, depth, list, isApart }: ShownLine): Look => ({
  type: node.type.name,
  attrs: given(node.attrs),
  depth,
  list: list && listOf(list),
  isApart,
})

// ---- What is there, and what is shown

interface KnownPart extends Part {
  id: Y.ID | null
  line?: ShownLine
}

/** The first part of a line. */
function startOf(text: Y.XmlText, markers: Markers, index: number): Y.Item | null {
  const marker = markers.slice(0, index + 1).findLast(Boolean)
  return marker ? marker.right : text._start
}
/** What stands right before this line. */
function lastBefore(text: Y.XmlText, markers: Markers, index: number): Y.ID | null {
  let item = markers[index]?.left ?? null
  if (!markers[index]) {
    item = markers.slice(0, index).findLast(Boolean) ?? null
    if (index >= markers.length) for (let next = item ?? text._start; next; next = next.right) item = next
  }
  if (item && !isShown(item)) item = findBeside(item, 'left')
  return item?.lastId ?? null
}

function readKnown({ text, markers, maps }: Input, lines: readonly ShownLine[], first: number): KnownPart[] {
  return lines.flatMap((line, index) => {
    const { node, from } = line
    const marker = markers[first + index] ?? null
    const place = node.isTextblock ? null : followPlace(from, maps)
    const parts: KnownPart[] = marker ? [{ id: marker.id, place, letter: '', marker: kindOf(node), line }] : []
    let at = from + 1
    const start = node.isTextblock ? startOf(text, markers, first + index) : null
    for (let item = start; item && (item.deleted || !isMarker(item)); item = item.right) {
      if (!isShown(item)) continue
      const words = item.content instanceof Y.ContentString ? item.content.str : ''
      for (let offset = 0; offset < item.length; offset++)
        parts.push({ id: after(item.id, offset), place: followPlace(at++, maps), letter: words[offset] ?? '' })
    }
    if (node.isTextblock && at !== from + 1 + node.content.size) throw new Error('The shared text says something else')
    return parts
  })
}

interface ShownPart extends Part {
  line?: ShownLine
  node: Node
}
const readShown = (lines: readonly ShownLine[]): ShownPart[] =>
  lines.flatMap(line => {
    const { node, from } = line
    const place = node.isTextblock ? null : from
    const parts: ShownPart[] = [{ place, letter: '', marker: kindOf(node), line, node }]
    if (node.isTextblock)
      node.forEach((each, offset) => {
        for (let at = 0; at < each.nodeSize; at++)
          parts.push({ place: from + 1 + offset + at, letter: each.text?.[at] ?? '', node: each })
      })
    return parts
  })

// ---- Writing

/** Markers have numbers of their own, behind those of all letters: whoever goes on in a line stays in it. */
export const markerId = 2 ** 40

interface WrittenPart {
  id: Y.ID
  length: number
  marks: readonly Mark[]
}

/** Answers with the markers of the lines. */
export function writeLines(input: Input): Markers {
  const { change, text, markers, takenWords } = input
  const { doc } = change
  const old = input.before ? linesOf(input.before, input.start) : []
  const lines = linesOf(input.after, input.nextStart)
  const least = Math.min(old.length, lines.length)
  let first = 0
  while (first < least && isSame(old[first], lines[first])) first++
  let rest = 0
  while (first + rest < least && isSame(old.at(-1 - rest), lines.at(-1 - rest))) rest++
  const known = readKnown(input, old.slice(first, old.length - rest), first)
  const shown = readShown(lines.slice(first, lines.length - rest))
  const found = align(known, shown)

  let left = lastBefore(text, markers, first)
  const insert = (content: string | Y.XmlElement, client?: number) =>
    insertBehind(change, text, left && Y.getItemCleanEnd(change, doc.store, left), content, client)
  const made: Y.Item[] = []
  const runs: Run[] = []
  const written: WrittenPart[] = []
  for (let index = 0; index < shown.length; index++) {
    const { line, node, letter } = shown[index] as ShownPart
    let id = known[found[index] as number]?.id
    if (line) {
      const marker = id
        ? (Y.getItem(doc.store, id) as Y.Item)
        : insert(new Y.XmlElement(kindOf(node)), doc.clientID + markerId)
      writeLook(elementIn(marker) as Y.XmlElement, lookOf(line))
      made.push(marker)
      if (node.type.name === 'table') {
        const former = old[markers.indexOf(marker)] ?? null
        writeRows(input, elementIn(marker) as Y.XmlElement, former, line)
      }
      left = marker.id
      continue
    }
    if (!id && letter) {
      let words = letter
      while (found[index + 1] === -1 && shown[index + 1]?.node === node) words += shown[++index]?.letter
      id = insert(words).id
      addRun(runs, words, id, left)
      written.push({ id, length: words.length, marks: node.marks })
      left = after(id, words.length - 1)
      continue
    }
    id ??= insert(makeElement(node.type.name, node.attrs)).id
    const last = written.at(-1)
    if (last?.marks === node.marks && Y.compareIDs(after(last.id, last.length), id)) last.length++
    else written.push({ id, length: 1, marks: node.marks })
    left = id
  }
  const staying = new Set(found)
  remove(change, known, index => !staying.has(index), input)
  if (text._searchMarker) text._searchMarker.length = 0
  if (input.isPut) movesIn(doc).write(runs.flatMap(run => findTaken(change, run, takenWords) ?? []))
  if (text._hasFormatting || written.some(({ marks }) => marks.length)) writeMarks(text, written)
  keepBelow(input, old, lines, first, rest)
  return [...markers.slice(0, first), ...made, ...markers.slice(markers.length - rest)]
}

/**
 * In which lists lines stand follows also from those above: when these change, the ones below stay where their user sees them.
 * `first`, `rest`: so many are the same at the start and at the end.
 */
function keepBelow(
  { markers }: Input,
  old: readonly ShownLine[],
  lines: readonly ShownLine[],
  first: number,
  rest: number,
): void {
  const changed = [old, lines].flatMap<ShownLine | undefined>(all => all.slice(first, all.length - rest))
  // Where lines have only come, or gone, the one above says in which list.
  if (Math.min(old.length, lines.length) === first + rest) changed.push(lines[first - 1])
  if (changed.every(line => isInSameList(changed[0], line))) return
  for (let left = rest; left > 0; left--) {
    const marker = markers.at(-left)
    const element = marker && elementIn(marker)
    if (element && !element.getAttribute('#depth')) return
    if (element) writeLook(element, lookOf(lines.at(-left) as ShownLine))
  }
}

/**
 * Whoever has taken a line away gives one to words of which they had not heard: else these would stand at the end of the line above.
 */
export function keepLines(change: Y.Transaction, text: Y.XmlText, removedLines: ReadonlyMap<string, Look>): void {
  const { doc } = change
  const findRemoved = (item: Y.Item): Look | undefined => {
    let look: Look | undefined
    let { left } = item
    for (; left && !isShown(left); { left } = left)
      for (let at = 0; at < left.length; at++) look ??= removedLines.get(nameOf(after(left.id, at)))
    // They begin one: somebody has gone back to a version that had it.
    return left && isMarker(left) ? undefined : look
  }
  const endsLine = (item: Y.Item): boolean => {
    const next = findBeside(item, 'right')
    return !next || isMarker(next)
  }
  for (const item of removedLines.size ? findNew(change) : []) {
    const isWords = item.parent === text && item.content instanceof Y.ContentString && !item.deleted
    const look = isWords && endsLine(item) ? findRemoved(item) : undefined
    if (!look) continue
    doc.transact(inner => {
      const marker = insertBehind(inner, text, item.left, new Y.XmlElement(lineName), doc.clientID + markerId)
      writeLook(elementIn(marker) as Y.XmlElement, look)
    })
  }
}

// ---- Tables

/** Of each the number of the one that it was, or -1. */
function findFormer(old: readonly NodePlace[], next: readonly NodePlace[], maps: readonly StepMap[]): number[] {
  let start = 0
  return next.map(({ from }) => {
    // Its kind may be another one, with the same words in it.
    const isSame = (place: number) => followPlace(place, maps) === from || followPlace(place + 1, maps) === from + 1
    const found = old.findIndex((each, index) => index >= start && isSame(each.from))
    start = Math.max(start, found + 1)
    return found
  })
}

function writeRows(input: Input, table: Y.XmlElement, old: NodePlace | null, next: NodePlace): void {
  const { change, maps } = input
  const { columns, rows }: Pick<Grid, 'columns' | 'rows'> = old ? gridOf(table) : { columns: [], rows: [] }
  const { map, width } = TableMap.get(next.node)
  const lefts = new Map(map.map((place, index) => [place, index % width] as const).reverse())
  const names: (string | undefined)[] = old ? (width === columns.length ? [...columns] : []) : firstNames(width)
  const written: { cell: Y.XmlElement; left: number; colspan: number }[] = []

  const oldRows = old ? childrenOf(old) : []
  const nextRows = childrenOf(next)
  const formerRows = findFormer(oldRows, nextRows, maps)
  const staying = new Set(formerRows)
  for (const [number, row] of table.toArray().entries()) if (!staying.has(number)) row._item?.delete(change)
  for (const [index, nextRow] of nextRows.entries()) {
    const number = formerRows[index] as number
    const oldRow = oldRows[number]
    if (!oldRow) table.insert(index, [new Y.XmlElement('tableRow')])
    // Most of them, with each keystroke.
    if (oldRow?.node === nextRow.node && width === columns.length) continue
    const row = table.get(index) as Y.XmlElement
    const [oldCells, nextCells] = [oldRow ? childrenOf(oldRow) : [], childrenOf(nextRow)]
    const formerCells =
      oldRow?.node === nextRow.node ? nextCells.map((_, index) => index) : findFormer(oldCells, nextCells, maps)
    const known = rows[number] ?? []
    for (const [number, { element }] of known.entries())
      if (!formerCells.includes(number)) element?._item?.delete(change)
    let before: Y.XmlElement | null = null
    for (const [index, nextCell] of nextCells.entries()) {
      const former = formerCells[index] as number
      const { element = null, from = 0, to = 0 } = known[former] ?? {}
      const left = lefts.get(nextCell.from - next.from - 1) as number
      const colspan = Number(nextCell.node.attrs.colspan)
      if (known[former])
        for (let at = 0; at < (to - from + 1 === colspan ? colspan : 1); at++) names[left + at] ??= columns[from + at]
      const isChanged = oldCells[former]?.node !== nextCell.node
      // What a row lacks is written by the server, or by whoever writes in it.
      if (!element && !isChanged) continue
      const cell: Y.XmlElement = element ?? addCell(row, before)
      before = cell
      written.push({ cell, left, colspan })
      if (isChanged) writeCell(input, cell, oldCells[former] ?? null, nextCell)
    }
  }

  const ending = `${change.doc.clientID}${Y.getState(change.doc.store, change.doc.clientID)}1`
  for (let at = 0; at < width; at++) names[at] ??= nameBetween(names[at - 1], names.slice(at).find(Boolean), ending)
  for (const name of columns) if (!names.includes(name)) noteGone(table, name)
  for (const { cell, left, colspan } of written) {
    const covered = names.slice(left, left + colspan).join(' ')
    if (cell.getAttribute(columnsKey) !== covered) cell.setAttribute(columnsKey, covered)
  }
}
function writeCell(input: Input, cell: Y.XmlElement, old: NodePlace | null, { node, from }: NodePlace): void {
  const attrs = { ...given(node.attrs), ...(node.type.name !== 'tableCell' && { '#type': node.type.name }) }
  writeLook(cell, { type: 'tableCell', attrs, depth: 0, list: null, isApart: false })
  const text = cell.get(0) as Y.XmlText
  const markers = old ? readLines(text).map(({ marker }) => marker) : []
  const places = { start: (old?.from ?? 0) + 1, nextStart: from + 1 }
  writeLines({ ...input, text, before: old?.node ?? null, after: node, markers, ...places })
}

// ---- Words that are cut, and pasted elsewhere

/** What was taken away last may come back. */
interface Taken {
  words: string
  /** Of each letter. */
  ids: Y.ID[]
  /** What stood behind it. */
  next: Y.ID | null
}
export type TakenWords = Taken[]
const maxTaken = 50

function remove(
  change: Y.Transaction,
  known: readonly KnownPart[],
  isGone: (index: number) => boolean,
  { takenWords, removedLines }: Input,
): void {
  const { store } = change.doc
  let taken: Taken | null = null
  for (const [index, { id, letter, line }] of known.entries()) {
    if (!id || !isGone(index) || !letter) taken = null
    if (!id || !isGone(index)) continue
    const item = Y.getItemCleanStart(change, id)
    if (item.length > 1) Y.getItemCleanEnd(change, store, id)
    if (letter) {
      if (!taken) {
        taken = { words: '', ids: [], next: null }
        takenWords.push(taken)
      }
      taken.words += letter
      taken.ids.push(id)
      taken.next = item.right?.id ?? null
    }
    if (line) removedLines.set(nameOf(id), lookOf(line))
    item.delete(change)
  }
  takenWords.splice(0, takenWords.length - maxTaken)
}

/** What its user has taken away goes also where somebody else, who had not heard of that, has put it elsewhere. */
export function removeAgain(change: Y.Transaction, takenWords: TakenWords): void {
  const { doc } = change
  const notes = movesOf(doc)
  if (!takenWords.length || !findNew(change).some(({ parent }) => parent === notes)) return
  const moves = movesIn(doc)
  moves.read()
  const isTaken = (id: Y.ID) => moves.isKnown(id) && !(Y.getItem(doc.store, id) as Y.Item).redone
  const taken = takenWords.flatMap(({ ids }) => ids.filter(isTaken))
  const hasJustCome = (id: Y.ID) => id.clock >= (change.beforeState.get(id.client) ?? 0)
  const back = taken.flatMap(id => moves.findAll(id)).filter(id => hasJustCome(id) && !Y.getItem(doc.store, id).deleted)
  if (!back.length) return
  doc.transact(inner => {
    for (const id of back) removeLetters(inner, id)
  })
}

/** New letters in a row. */
interface Run {
  words: string
  ids: Y.ID[]
}
function addRun(runs: Run[], words: string, id: Y.ID, left: Y.ID | null): void {
  if (!left || !Y.compareIDs(runs.at(-1)?.ids.at(-1) ?? null, left)) runs.push({ words: '', ids: [] })
  const run = runs.at(-1) as Run
  run.words += words
  for (let at = 0; at < words.length; at++) run.ids.push(after(id, at))
}

/** Where these words were cut before. */
function findTaken({ doc }: Y.Transaction, { words, ids }: Run, all: TakenWords): Move | null {
  const index = all.findLastIndex(taken => taken.words === words)
  const taken = all[index]
  // Whoever takes back that they cut it has it twice.
  if (!taken || taken.ids.some(id => (Y.getItem(doc.store, id) as Y.Item).redone)) return null
  all.splice(index, 1)
  const copies: Move['copies'] = []
  for (const [at, of] of taken.ids.entries()) {
    const last = copies.at(-1)
    const id = ids[at] as Y.ID
    const goesOn =
      last && Y.compareIDs(after(last.of, last.length), of) && Y.compareIDs(after(last.id, last.length), id)
    if (goesOn) last.length++
    else copies.push({ id, of, length: 1 })
  }
  return { copies, next: taken.next }
}

// ---- Marks

/** As the text keeps them. */
function attributesOf(marks: readonly Mark[]): Record<string, unknown> {
  return Object.fromEntries(marks.map(({ type, attrs }) => [markKeyOf(type.name, attrs), attrs]))
}

/** Gives these their marks, where they lack them. They are in order. */
function writeMarks(text: Y.XmlText, written: readonly WrittenPart[]): void {
  const changes: [index: number, length: number, attributes: Record<string, unknown>][] = []
  const current = new Map<string, unknown>()
  let index = 0
  let item = text._start
  for (const { id, length, marks } of written) {
    const wanted = attributesOf(marks)
    for (let at = 0; at < length; ) {
      const letter = after(id, at)
      for (; item && !isAt(item, letter); item = item.right) {
        if (item.deleted) continue
        if (item.content instanceof Y.ContentFormat) noteFormat(current, item.content)
        else if (item.countable) index += item.length
      }
      if (!item) throw new Error('A letter has no place')
      const offset = letter.clock - item.id.clock
      const count = Math.min(item.length - offset, length - at)
      const change: Record<string, unknown> = {}
      for (const name of current.keys()) if (!(name in wanted)) change[name] = null
      for (const [name, value] of Object.entries(wanted))
        if (JSON.stringify(current.get(name)) !== JSON.stringify(value)) change[name] = value
      if (Object.keys(change).length) changes.push([index + offset, count, change])
      at += count
    }
  }
  for (const [index, length, attributes] of changes) text.format(index, length, attributes)
}
