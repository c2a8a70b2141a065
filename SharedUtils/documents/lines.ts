/**
 * A document is one text. Before each line stands a marker, which says what the line is: a heading, say, or a point of a list. So
 * whoever parts a line puts a marker into it, and whoever joins two takes one away: no word is ever written anew. Lists exist only
 * where they are read, as lines in a row that say so: whatever markers several people leave, in any order, are a document.
 */
import * as Y from 'yjs'
import type { RichText } from '#contract/documents'
import { type GridCell, gridOf, tableKey } from './tables'

/** Where the editor keeps its text. */
export const fragmentName = 'default'

type Attributes = Record<string, unknown>
export interface List {
  type: string
  attrs?: Attributes
}
export interface Look {
  type: string
  attrs: Attributes
  /** In so many lists. */
  depth: number
  /** It begins a point of such a list. */
  list: List | null
  /** The list above is another one. */
  isApart: boolean
}
export interface Line<Known = never> extends Look {
  /** Its words were read before. */
  known?: Known | undefined
  /** Words have none at the start of a text, and behind what holds no words. */
  marker: Y.Item | null
  content: RichText[]
}

/** A marker before words has this name: what the line is may change, and is an attribute. Others are named by what they are. */
export const lineName = 'line'
/** Where is said what was cut and pasted. */
const movesName = 'moves'
/** Stand among words. */
const within: ReadonlySet<string> = new Set(['hardBreak', 'badge'])

export const elementIn = ({ content }: Y.Item): Y.XmlElement | null =>
  content instanceof Y.ContentType ? (content.type as Y.XmlElement) : null
export function isMarker(item: Y.Item): boolean {
  const element = elementIn(item)
  return element !== null && !within.has(element.nodeName)
}

// ---- What a line is

const plain: Look = { type: 'paragraph', attrs: {}, depth: 0, list: null, isApart: false }

function readLook(element: Y.XmlElement): Look {
  if (!element._map.size && element.nodeName === lineName) return plain
  const all = element.getAttributes() as Attributes
  return {
    type: element.nodeName === lineName ? String(all['#type'] ?? plain.type) : element.nodeName,
    attrs: Object.fromEntries(Object.entries(all).filter(([name]) => !name.startsWith('#'))),
    depth: Number(all['#depth'] ?? 0),
    list: (all['#list'] as List | undefined) ?? null,
    isApart: all['#apart'] === true,
  }
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
/** Each part alone: what others have changed of the rest stays. */
export function writeLook(element: Y.XmlElement, { type, attrs, depth, list, isApart }: Look): void {
  const wanted: Attributes = {
    ...attrs,
    ...(element.nodeName === lineName && type !== plain.type && { '#type': type }),
    ...(depth > 0 && { '#depth': depth }),
    ...(list && { '#list': list }),
    ...(isApart && { '#apart': true }),
  }
  const known = (element.doc ? element.getAttributes() : {}) as Attributes
  for (const name of Object.keys(known))
    if (!(name in wanted) && !name.startsWith(tableKey)) element.removeAttribute(name)
  for (const [name, value] of Object.entries(wanted))
    if (!isSame(known[name], value)) element.setAttribute(name, value as string)
}

// ---- Reading

/** Comments may overlap: each bears a hash of its own behind their name. */
export const markNameOf = (key: string): string => key.replace(/--[\w+/=]{8}$/, '')
export const markKeyOf = (name: string, attrs: unknown): string =>
  name === 'commentMark' ? `${name}--${hash(JSON.stringify(attrs))}` : name
function hash(words: string): string {
  let [one, other] = [0, 0]
  for (let at = 0; at < words.length; at++) {
    one = (Math.imul(one, 31) + words.charCodeAt(at)) | 0
    other = (Math.imul(other, 37) + words.charCodeAt(at)) | 0
  }
  return ((one >>> 0).toString(36) + (other >>> 0).toString(36)).padEnd(8, '0').slice(0, 8)
}

export function noteFormat(marks: Map<string, unknown>, { key, value }: Y.ContentFormat): void {
  if (value === null) marks.delete(key)
  else marks.set(key, value)
}

const holdsWords = ({ marker }: { marker: Y.Item | null }) => !marker || elementIn(marker)?.nodeName === lineName

/** `findKnown`: what was made of a line before, where that is still the same. */
export function readLines<Known = never>(
  text: Y.XmlText,
  findKnown: (marker: Y.Item) => Known | undefined = () => undefined,
): Line<Known>[] {
  const lines: Line<Known>[] = []
  const marks = new Map<string, unknown>()
  let line: Line<Known> | undefined
  const add = (part: RichText) => {
    // Words that stand in no line are one of their own.
    if (!line || !holdsWords(line)) {
      line = { ...plain, depth: line?.depth ?? 0, marker: null, content: [] }
      lines.push(line)
    }
    const last = line.content.at(-1)
    if (last?.text && part.text && isSame(last.marks, part.marks)) last.text += part.text
    else line.content.push(part)
  }
  const readMarks = () =>
    marks.size ? { marks: [...marks.keys()].sort().map(key => ({ type: markNameOf(key), attrs: marks.get(key) })) } : {}
  for (let item = text._start; item; item = item.right) {
    if (item.deleted) continue
    const { content } = item
    const element = elementIn(item)
    if (content instanceof Y.ContentFormat) noteFormat(marks, content)
    else if (line?.known !== undefined && holdsWords(line) && !isMarker(item)) continue
    else if (content instanceof Y.ContentString) add({ type: 'text', text: content.str, ...readMarks() })
    else if (element && isMarker(item)) {
      const known = findKnown(item)
      const rows = known === undefined && element.nodeName === 'table' ? readRows(element) : []
      // Each by its name: that is ten times as fast, and there may be thousands of lines.
      const { type, attrs, depth, list, isApart } = readLook(element)
      line = { type, attrs, depth, list, isApart, marker: item, content: rows, known }
      lines.push(line)
    } else if (element) add({ type: element.nodeName, attrs: element.getAttributes() as Attributes, ...readMarks() })
  }
  return lines.length ? lines : [{ ...plain, marker: null, content: [] }]
}

function readCell({ element, from, to, rowspan }: GridCell): RichText {
  if (!element) return { type: 'tableCell', content: [{ type: 'paragraph' }] }
  const { attrs } = readLook(element)
  const colspan = to - from + 1
  // Others may have added or removed a column or row among those that it covers.
  for (const [name, value] of Object.entries({ colspan, rowspan }))
    if ((attrs[name] ?? 1) !== value) attrs[name] = value
  if (Array.isArray(attrs.colwidth) && attrs.colwidth.length !== colspan) delete attrs.colwidth
  return { type: element.getAttribute('#type') ?? 'tableCell', attrs, content: readBlocks(element.get(0) as Y.XmlText) }
}
const readRows = (table: Y.XmlElement): RichText[] =>
  gridOf(table).rows.map(cells => ({ type: 'tableRow', content: cells.map(readCell) }))

/** A line as it stands among others. */
export interface PlacedLine<Block> extends Pick<Look, 'type' | 'depth' | 'list' | 'isApart'> {
  block: Block
}
export type Nested<Block> = Block | { list: List | { type: 'listItem' }; content: Nested<Block>[] }

/** These blocks, with the lists around them. */
export function nest<Block>(lines: readonly PlacedLine<Block>[]): Nested<Block>[] {
  const top: Nested<Block>[] = []
  /** On each level the points of the list, and the blocks of its last one. */
  const open: { points: Nested<Block>[]; blocks: Nested<Block>[] }[] = []
  for (const { type, depth, list, isApart, block } of lines) {
    // Points begin with words, and nothing stands below a point that is gone.
    const isPoint = list !== null && type === plain.type
    const level = Math.min(depth, open.length + (isPoint ? 1 : 0))
    open.length = Math.min(open.length, level)
    if (!isPoint || !level) {
      ;(open.at(-1)?.blocks ?? top).push(block)
      continue
    }
    const blocks = [block]
    const point = { list: { type: 'listItem' as const }, content: blocks }
    const above = open[level - 1]
    if (above && !isApart) {
      above.points.push(point)
      above.blocks = blocks
      continue
    }
    const points = [point]
    ;(open[level - 2]?.blocks ?? top).push({ list, content: points })
    open[level - 1] = { points, blocks }
  }
  return top
}

export const blockOf = ({ type, attrs, content }: Pick<Line, 'type' | 'attrs' | 'content'>): RichText => ({
  type,
  ...(Object.keys(attrs).length > 0 && { attrs }),
  ...(content.length > 0 && { content }),
})
const toRichText = (nested: Nested<RichText>): RichText =>
  'list' in nested ? { ...nested.list, content: nested.content.map(toRichText) } : nested
const readBlocks = (text: Y.XmlText): RichText[] =>
  nest(readLines(text).map(line => ({ ...line, block: blockOf(line) }))).map(toRichText)

// ---- The whole

/** Everybody begins with the same parts and the same empty line, which have the same numbers for all of them. */
const beginner = 1
const numberOf = { text: 0, moves: 1, line: 2 }
export const beginning: Uint8Array = (() => {
  const doc = new Y.Doc()
  doc.clientID = beginner
  const text = new Y.XmlText()
  doc.transact(() => {
    doc.getXmlFragment(fragmentName).insert(0, [text, new Y.XmlElement(movesName)])
    text.insertEmbed(0, new Y.XmlElement(lineName))
  })
  return Y.encodeStateAsUpdate(doc)
})()

/** A document made of these updates. */
export function openDocument(updates: readonly Uint8Array[] = [], origin?: unknown): Y.Doc {
  const doc = new Y.Doc()
  // The library tidies up what several have marked at once, each device for itself. That would be a change behind each one that
  // comes, and it looks at all marks of a text for each of its parts. It leaves that to whoever wrote elsewhere.
  doc.on('beforeObserverCalls', change => {
    if (change.local) return
    change.local = true
    // Of what others write here it remembers where letters stood.
    for (const { _searchMarker } of change.changed.keys()) if (_searchMarker) _searchMarker.length = 0
  })
  for (const update of [beginning, ...updates]) Y.applyUpdate(doc, update, origin)
  return doc
}

const beginningOf = ({ store }: Y.Doc, part: keyof typeof numberOf): Y.Item =>
  Y.getItem(store, Y.createID(beginner, numberOf[part])) as Y.Item
const typeOf = ({ content }: Y.Item) => (content as Y.ContentType).type
export const textIn = (doc: Y.Doc): Y.XmlText => typeOf(beginningOf(doc, 'text')) as Y.XmlText
export const movesOf = (doc: Y.Doc): Y.XmlElement => typeOf(beginningOf(doc, 'moves')) as Y.XmlElement
/** Editors of the former kind take away what they don't know: that is all of it. */
export const isWhole = (doc: Y.Doc): boolean => !beginningOf(doc, 'text').deleted && !beginningOf(doc, 'moves').deleted
/** Nobody has written into it: also not what a document of the former kind said. */
export const isUntouched = (doc: Y.Doc): boolean => !beginningOf(doc, 'line').deleted && textIn(doc).length === 1
export const readDocument = (doc: Y.Doc): RichText => ({ type: 'doc', content: readBlocks(textIn(doc)) })
