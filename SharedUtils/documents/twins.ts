/**
 * Two people make a list of the same line at the same moment. Neither has heard of the other, so each puts a line of their own
 * in its place, and it would stand there twice. Where all texts meet, the later one joins the earlier: only there, since
 * letters that several copies moved would be doubled themselves.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { readText, textsIn, withoutSigns } from './texts'

interface Replacement {
  /** The text that is gone. */
  id: Y.ID
  words: string
  /** What goes on with it, and the block that came with that. */
  text: Y.XmlText
  block: Y.Item
}
const replacements = new WeakMap<Y.Doc, Replacement[]>()
/** It is a matter of moments, and of what somebody wrote without a connection. */
const maxReplacements = 200
const maxComparisons = 100_000

const parentOf = ({ parent }: Y.Item): Y.Item | null => (parent as Y.XmlElement)._item

/** The largest part of the text that came with this one. */
export function findNewBlock(text: Y.XmlText, { beforeState }: Y.Transaction): Y.Item {
  let block = text._item as Y.Item
  for (let item = parentOf(block); item; item = parentOf(item)) {
    if (item.id.clock < (beforeState.get(item.id.client) ?? 0)) break
    block = item
  }
  return block
}

/** Somebody has put `text` in the place of another one, which said this. */
export function noteReplacement(
  change: Y.Transaction,
  { _item }: Y.XmlText,
  said: string,
  text: Y.XmlText,
  block = findNewBlock(text, change),
): void {
  const words = withoutSigns(said).trim()
  if (!(words && _item)) return
  const next = { text, block }
  const all = replacements.get(change.doc) ?? []
  // It may have stood for another one itself.
  for (const earlier of all) if (earlier.text._item === _item) Object.assign(earlier, next)
  all.push({ id: _item.id, words, ...next })
  replacements.set(change.doc, all.slice(-maxReplacements))
}

/** Whether two people have put these there without having heard of each other. */
function areTwins(one: Y.Item, other: Y.Item, { store }: Y.Doc): boolean {
  const find = (id: Y.ID | null) => {
    const item = id && Y.getItem(store, id)
    return item instanceof Y.Item ? item : null
  }
  const [client, otherClient] = [one.id.client, other.id.client]
  let [left, right]: (Y.Item | null)[] = [one, other]
  // Of several lines in a row each stands behind the one before.
  while (left?.id.client === client && right?.id.client === otherClient && client !== otherClient) {
    spend(1)
    if (!Y.compareIDs(left.rightOrigin, right.rightOrigin)) return false
    if (Y.compareIDs(left.origin, right.origin)) return left.parent === right.parent
    left = find(left.origin)
    right = find(right.origin)
  }
  return false
}

const maxNeighbours = 50
function findTwins(item: Y.Item, doc: Y.Doc): Y.Item[] {
  const neighbours: Y.Item[] = []
  for (const side of ['left', 'right'] as const) {
    let next = item[side]
    for (let count = 0; next && count < maxNeighbours; count++) {
      if (!next.deleted) neighbours.push(next)
      next = next[side]
    }
  }
  return neighbours.filter(neighbour => areTwins(item, neighbour, doc))
}

/** Whether these letters stand in the other text, in this order. */
function isPartOf(words: string, all: string): boolean {
  let found = 0
  for (const letter of all) if (letter === words[found]) found++
  return found === words.length
}
/** Whether this line was made of that one, perhaps before the last letters of somebody else had arrived. */
function goesOnWith(line: string, words: string): boolean {
  const known = withoutSigns(line).trim()
  return line.includes(words) || (known.length * 2 >= words.length && isPartOf(known, words))
}

const isMostOf = (words: string, line: string): boolean => withoutSigns(line).trim().length < words.length * 2

const isElement = (type: unknown): type is Y.XmlElement => type instanceof Y.XmlElement
const inside = (line: Y.XmlElement): string => line.toArray().map(String).join('')
const isEmptyLine = ({ content }: Y.Item): boolean =>
  content instanceof Y.ContentType &&
  isElement(content.type) &&
  content.type.nodeName === 'paragraph' &&
  content.type.toArray().every(each => each instanceof Y.XmlText && !each.length)

/** With its marks, such as a comment on it. */
function copy(from: Y.XmlText, start: number, end: number, to: Y.XmlText, at: number): void {
  let place = 0
  for (const { insert, attributes = {} } of from.toDelta() as { insert: string; attributes?: object }[]) {
    const words = insert.slice(Math.max(start - place, 0), Math.max(end - place, 0))
    if (words) to.insert(at + Math.max(place - start, 0), words, attributes)
    place += insert.length
  }
}

/** Answers whether all that the other one says stands in the first one now. */
function join(kept: Y.XmlText, other: Y.XmlText, words: string): boolean {
  const [line, otherLine] = [kept.parent, other.parent]
  if (!isElement(line) || !isElement(otherLine)) return false
  if (inside(line) === inside(otherLine)) return true
  if (line.length !== 1 || otherLine.length !== 1) return false
  const [said, saidThere] = [readText(kept), readText(other)]
  const [at, atThere] = [said.indexOf(words), saidThere.indexOf(words)]
  if (at < 0 || atThere < 0) return isPartOf(withoutSigns(saidThere).trim(), said)
  const [before, beforeThere] = [said.slice(0, at), saidThere.slice(0, atThere)]
  const end = atThere + words.length
  if (!said.endsWith(saidThere.slice(end))) copy(other, end, saidThere.length, kept, at + words.length)
  if (before === beforeThere) return true
  const isSign = (text: string) => withoutSigns(text) === ''
  if (!isSign(beforeThere)) copy(other, 0, atThere, kept, at)
  // One of them typed it to make the list.
  if (before && isSign(before)) kept.delete(0, before.length)
  return true
}

/** Of the whole document in which this one stands, or stood. */
function findAllTexts({ parent }: Y.XmlText): Y.XmlText[] {
  let root = parent as Y.XmlFragment
  while (root._item) root = root._item.parent as Y.XmlFragment
  return [...textsIn(root)]
}

/** A point needs its first line, and a cell has at least one. */
function canGo(line: Y.Item): boolean {
  const { parent } = line
  if (!(parent instanceof Y.XmlElement)) return true
  if (parent.length > 1) return parent.nodeName !== 'listItem' || parent.get(0)._item !== line
  return !parent.nodeName.startsWith('table') && canGo(parent._item as Y.Item)
}

function remove(item: Y.Item | null, change: Y.Transaction): void {
  if (!item) return
  const parent = parentOf(item)
  item.delete(change)
  if (parent && !(parent.content as Y.ContentType).type._length) remove(parent, change)
}

/** Of a text without words. */
export function removeLine({ parent }: Y.XmlText, change: Y.Transaction): void {
  const line = (parent as Y.XmlElement)._item
  if (line && !line.deleted && canGo(line)) remove(line, change)
}

interface Pair {
  replacement: Replacement
  twin: Y.XmlText
  twinBlock: Y.Item
}
/**
 * One may have put the line elsewhere than the other, such as out of the list of which that one has made another kind. Then it
 * has to say the same.
 */
function findPairs(change: Y.Transaction, known: readonly Replacement[], texts: readonly Y.XmlText[]): Pair[] {
  const lines = texts.map(readText)
  const taken = new Set<Y.XmlText>()
  return known.flatMap((replacement): Pair | [] => {
    const { text, words, block } = replacement
    const candidates = texts.filter(
      (each, index) =>
        each !== text && !taken.has(each) && !each._item?.deleted && goesOnWith(lines[index] ?? '', words),
    )
    const twin =
      candidates.find(each => areTwins(findNewBlock(each, change), block, change.doc)) ??
      candidates.find(each => isMostOf(words, readText(each)))
    if (!twin) return []
    taken.add(twin)
    return { replacement, twin, twinBlock: findNewBlock(twin, change) }
  })
}
/** What stands in a point below its first line goes before that. */
const fromLast = (one: Pair, other: Pair): number =>
  (other.twin._item as Y.Item).id.clock - (one.twin._item as Y.Item).id.clock

/** Whether other words that came now stand between the two: there the line stays in its place. */
function findPairsApart(pairs: readonly Pair[], texts: readonly Y.XmlText[]): Set<Pair> {
  const [first] = pairs
  if (!first) return new Set()
  const places = new Map(findAllTexts(first.twin).map((text, place) => [text, place]))
  const placeOf = (text: Y.XmlText) => places.get(text) ?? -1
  const paired = new Set(pairs.flatMap(({ replacement, twin }) => [replacement.text, twin]))
  const others = texts.filter(text => !paired.has(text) && readText(text).trim()).map(placeOf)
  const areApart = ({ replacement, twin }: Pair) => {
    const [start = 0, end = 0] = [placeOf(replacement.text), placeOf(twin)].sort((one, other) => one - other)
    return others.some(place => place > start && place < end)
  }
  return new Set(pairs.filter(areApart))
}

/** `sent`: what its sender has taken away. Answers whether there were any. */
export function joinTwins(
  change: Y.Transaction,
  texts: readonly Y.XmlText[],
  sent: Y.Transaction['deleteSet'],
): boolean {
  const { doc } = change
  const known = (replacements.get(doc) ?? []).filter(({ id, text }) => !text._item?.deleted && Y.isDeleted(sent, id))
  if (!known.length || known.length * texts.length > maxComparisons) return false
  const pairs = findPairs(change, known, texts)
  const apart = findPairsApart(pairs, texts)
  let hasJoined = false
  for (const pair of pairs.sort(fromLast)) {
    const { replacement, twin, twinBlock } = pair
    const { text, words, block } = replacement
    const lineOf = ({ parent }: Y.XmlText) => (parent as Y.XmlElement)._item as Y.Item
    // What was written below a heading stays below it.
    const isKept = apart.has(pair) ? canGo(lineOf(text)) : !canGo(lineOf(twin))
    const [kept, other] = isKept ? [twin, text] : [text, twin]
    if (!canGo(lineOf(other)) || !join(kept, other, words)) continue
    remove(lineOf(other), change)
    if (isKept) Object.assign(replacement, { text: twin, block: twinBlock })
    // Whoever has put it there may go on to replace it before they hear of this.
    noteReplacement(change, other, words, kept, isKept ? twinBlock : block)
    hasJoined = true
  }
  if (hasJoined) joinEmptyLines(change, texts)
  return hasJoined
}

/** Below a list or a heading at the end each has begun a line to go on. */
function joinEmptyLines(change: Y.Transaction, texts: readonly Y.XmlText[]): void {
  for (const text of texts) {
    const line = (text.parent as Y.XmlElement)._item
    if (text._item?.deleted || !line || !isEmptyLine(line)) continue
    if (findTwins(line, change.doc).some(isEmptyLine)) remove(line, change)
  }
}

/** Of a text that is gone because it had a twin: all that may be that one. */
export function findTextsOfTwins({ _item, doc }: Y.XmlText): Y.XmlText[] {
  const texts: Y.XmlText[] = []
  for (let item = _item; item && doc; item = parentOf(item))
    for (const { content } of findTwins(item, doc))
      if (content instanceof Y.ContentType) texts.push(...textsIn(content.type as Y.XmlFragment))
  return texts
}

/** Fewer letters stand in many a line. */
const minLetters = 5
/** Nobody changes more lines at the same moment as somebody else. Whoever takes most of a long text away holds up nobody. */
const maxSearches = 200
/**
 * Of a line that is gone: one of somebody else that says the same, wherever it stands. Others may have gone on in it. All lines
 * are read once.
 */
export function openSameLines() {
  let lines: { text: Y.XmlText; words: string }[] | undefined
  let searches = 0
  return (gone: Y.XmlText, words: string): Y.XmlText | undefined => {
    if (++searches > maxSearches) return undefined
    lines ??= findAllTexts(gone).map(text => ({ text, words: readText(text) }))
    const others = lines.filter(({ text }) => text._item?.id.client !== gone._item?.id.client)
    const found =
      others.find(each => each.words === words) ??
      others.find(each => words.length >= minLetters && each.words.includes(words))
    return found?.text
  }
}
