/**
 * Writes into the shared text what its user has changed in the editor: the same letters, wherever these went. The library looks
 * for them by what the lines say, takes letters of one word for those of another, and forgets which ones it writes anew.
 *
 * One step after the other: where everything has gone, what the shared text holds of it, what goes on as what, writing that, and
 * saying which letters the new ones stand for.
 */
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import type { StepMap } from '@tiptap/pm/transform'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { pointNames } from '#shared/documents/begun-lines'
import { type Copy, onOtherLevel } from '#shared/documents/copies'
import { insertBehind, removeLetters } from '#shared/documents/letters'
import { notePutElsewhere } from '#shared/documents/removals'
import { itemsOf } from '#shared/documents/texts'
import { type ChangedUnits, findChanged, type OldUnit, readOldUnits, readUnits, type Unit } from './units'

interface Input {
  change: Y.Transaction
  binding: ProsemirrorBinding
  /** What the shared text says, as the editor had it. */
  before: Node
  after: Node
  /** What has led from one to the other. */
  maps: readonly StepMap[]
  /** Of others. */
  carets: readonly Y.AbsolutePosition[]
  takenWords: TakenWords
}

/** Throws where the shared text does not say what the editor had. */
export function writeExactly(input: Input): { copies: Copy[]; blocks: Map<Y.XmlElement, Node> } {
  const { change, binding, before, after, takenWords } = input
  const kept = followMaps(before, input.maps)
  const changed = findChanged(binding.type, before, 0, after, 0)
  const former = readFormer(changed.old, kept, input)
  const written: WritingState = { change, binding, former, blocks: new Map(), parts: [], made: [], staying: [] }
  write(written, binding.type, changed)
  const originals = findOriginals(written, takenWords)
  const copies = [...written.staying, ...originals]
  if (former.letters.some(({ from, to }) => isOtherLevel(before.resolve(from), after.resolve(to))))
    copies.push(...originals.map(copy => ({ ...copy, of: onOtherLevel })))
  takenWords.splice(0, takenWords.length - maxTaken)
  return { copies, blocks: written.blocks }
}

/** Of a list. */
function isOtherLevel(place: ResolvedPos, next: ResolvedPos): boolean {
  const isInPoint = (each: ResolvedPos) => each.depth > 1 && pointNames.has(each.node(-1).type.name)
  return place.depth !== next.depth && isInPoint(place) && isInPoint(next)
}

// ---- Where everything has gone

/** So much of the former document stands in the new one, there. */
interface KeptRange {
  from: number
  to: number
  length: number
}

/** What this step leaves, in order. */
function keptBy(map: StepMap): KeptRange[] {
  const kept: KeptRange[] = []
  let [from, to] = [0, 0]
  map.forEach((oldStart, oldEnd, _newStart, newEnd) => {
    if (oldStart > from) kept.push({ from, to, length: oldStart - from })
    from = oldEnd
    to = newEnd
  })
  kept.push({ from, to, length: Number.MAX_SAFE_INTEGER / 2 })
  return kept
}
function follow(all: readonly KeptRange[], next: readonly KeptRange[]): KeptRange[] {
  const kept: KeptRange[] = []
  let first = 0
  for (const one of all) {
    while (first < next.length && (next[first] as KeptRange).from + (next[first] as KeptRange).length <= one.to) first++
    for (let index = first; index < next.length; index++) {
      const other = next[index] as KeptRange
      if (other.from >= one.to + one.length) break
      const start = Math.max(one.to, other.from)
      const end = Math.min(one.to + one.length, other.from + other.length)
      if (end > start)
        kept.push({ from: one.from + start - one.to, to: other.to + start - other.from, length: end - start })
    }
  }
  return kept
}

function followMaps({ content }: Node, maps: readonly StepMap[]): KeptRange[] {
  let kept: KeptRange[] = [{ from: 0, to: 0, length: content.size }]
  for (const map of maps) kept = follow(kept, keptBy(map))
  return kept
}

// ---- What the shared text holds of it

/** Letters that are still there, and where. */
interface KeptLetters extends KeptRange {
  id: Y.ID
}

/** What was taken away last may come back elsewhere: it was cut. */
interface Taken {
  words: string
  /** Of each letter. */
  ids: Y.ID[]
  /** The letter behind it that stayed. */
  next: Y.ID | null
}
const maxTaken = 50
export type TakenWords = Taken[]

/** The part that has changed, as it was. */
interface Former {
  kept: readonly KeptRange[]
  letters: KeptLetters[]
  /** Where others write. */
  places: number[]
}

function readFormer(
  changed: readonly OldUnit[],
  kept: readonly KeptRange[],
  { carets, takenWords }: Pick<Input, 'carets' | 'takenWords'>,
): Former {
  const former: Former = { kept, letters: [], places: [] }
  const read = (unit: OldUnit): void => {
    const { type, from, node } = unit
    if (!(type instanceof Y.XmlText)) {
      if (node) for (const each of readOldUnits(type, node, from + 1)) read(each)
      return
    }
    for (const caret of carets) if (caret.type === type) former.places.push(from + caret.index)
    readLetters(type, from, former, takenWords)
  }
  for (const unit of changed) read(unit)
  return former
}

function readLetters(text: Y.XmlText, from: number, { kept, letters }: Former, takenWords: TakenWords): void {
  let at = from
  let taken: Taken | null = null
  for (const { deleted, content, length, id } of itemsOf(text)) {
    if (deleted || !(content instanceof Y.ContentString)) continue
    const pieces = follow([{ from: 0, to: at, length }], kept)
    for (const piece of pieces)
      letters.push({ ...piece, from: at + piece.from, id: Y.createID(id.client, id.clock + piece.from) })
    for (let offset = 0; offset < length; offset++) {
      const letter = Y.createID(id.client, id.clock + offset)
      if (pieces.some(piece => piece.from <= offset && offset < piece.from + piece.length)) {
        if (taken) taken.next = letter
        taken = null
        continue
      }
      if (!taken) {
        taken = { words: '', ids: [], next: null }
        takenWords.push(taken)
      }
      taken.words += content.str[offset]
      taken.ids.push(letter)
    }
    at += length
  }
}

const lettersIn = ({ letters }: Former, unit: OldUnit): KeptLetters[] =>
  letters.filter(({ from }) => from >= unit.from && from < unit.to)

/** The letters that stand between these places now. */
const lettersBetween = ({ letters }: Pick<Former, 'letters'>, from: number, to: number): KeptLetters[] =>
  letters.flatMap((letter): KeptLetters | [] => {
    const start = Math.max(letter.to, from)
    const end = Math.min(letter.to + letter.length, to)
    const skipped = start - letter.to
    const id = Y.createID(letter.id.client, letter.id.clock + skipped)
    return end > start ? { id, from: letter.from + skipped, to: start, length: end - start } : []
  })

// ---- What goes on as what

/**
 * Which of the former ones goes on as which of the new ones. Their order stays. Of a line that is parted it is the half in which
 * somebody else is writing, and of two that are joined likewise.
 */
function pair(former: Former, old: readonly OldUnit[], units: readonly Unit[]): Map<Unit, OldUnit> {
  const { kept, places } = former
  const findKept = (place: number) =>
    kept.flatMap(({ from, to, length }) => (from <= place && place < from + length ? to + place - from : []))
  const find = (one: OldUnit, next: number) => {
    const own = lettersIn(former, one)
    const ofOthers = places.flatMap(place => (place > one.from && place <= one.to ? findKept(place - 1) : []))
    const search = (found: readonly number[]) =>
      units.findIndex(
        ({ node, from, to }, index) =>
          index >= next &&
          node?.type === one.node?.type &&
          found.some(place => place >= from && place < Math.max(to, from + 1)),
      )
    const index = one.node && ofOthers.length ? search(ofOthers) : -1
    return index >= 0 ? index : search(own.length ? own.map(({ to }) => to) : findKept(one.from))
  }
  const hasOthers = ({ from, to }: OldUnit) => places.some(place => place >= from && place <= to)
  const pairs = new Map<Unit, OldUnit>()
  let next = 0
  for (const [place, one] of old.entries()) {
    const index = find(one, next)
    const below = old[place + 1]
    if (index >= 0 && below?.node && !hasOthers(one) && hasOthers(below) && find(below, next) === index) continue
    // A text without letters is like any other.
    const isSpare = !one.node && !lettersIn(former, one).length && old.length - place <= 1
    const found = index >= 0 || !isSpare ? index : units.findIndex((unit, at) => at >= next && !unit.node)
    if (found < 0) continue
    pairs.set(units[found] as Unit, one)
    next = found + 1
  }
  return pairs
}

// ---- Writing that

interface WritingState {
  change: Y.Transaction
  binding: ProsemirrorBinding
  former: Former
  /** The library finds nothing to write, and would not learn which block is which. */
  blocks: Map<Y.XmlElement, Node>
  /** Words in a text that was there. */
  parts: Part[]
  /** New texts, which have no ids before they stand somewhere. */
  made: { text: Y.XmlText; unit: Unit }[]
  /** Letters that belong where they are, whatever becomes of those before them. */
  staying: Copy[]
}
interface Part {
  id: Y.ID
  from: number
  to: number
  words: string
}

function write(written: WritingState, type: Y.XmlFragment, { first, old, units }: ChangedUnits): void {
  const { binding, blocks, former } = written
  binding.mapping.delete(type)
  const pairs = pair(former, old, units)
  const rest = [...old]
  let index = first
  const removeUntil = (last?: OldUnit) => {
    for (let one = rest.shift(); one && one !== last; one = rest.shift()) {
      binding.mapping.delete(one.type)
      type.delete(index, 1)
    }
  }
  for (const unit of units) {
    const one = pairs.get(unit)
    if (!one) {
      type.insert(index, [make(written, unit)])
    } else {
      removeUntil(one)
      if (one.type instanceof Y.XmlElement && unit.node) blocks.set(one.type, unit.node)
      if (one.type instanceof Y.XmlText) writeText(written, one, one.type, unit)
      else if (one.node && unit.node && one.node !== unit.node && !unit.node.isLeaf)
        write(written, one.type, findChanged(one.type, one.node, one.from + 1, unit.node, unit.from + 1))
    }
    index++
  }
  removeUntil()
}

function make(written: WritingState, unit: Unit): Y.XmlElement | Y.XmlText {
  if (!unit.node) {
    const text = new Y.XmlText(unit.words)
    written.made.push({ text, unit })
    return text
  }
  const element = new Y.XmlElement(unit.node.type.name)
  written.blocks.set(element, unit.node)
  const children = unit.node.isLeaf ? [] : readUnits(unit.node, unit.from + 1).map(each => make(written, each))
  if (children.length) element.insert(0, children)
  return element
}

function writeText(written: WritingState, one: OldUnit, text: Y.XmlText, unit: Unit): void {
  const stay = lettersBetween({ letters: lettersIn(written.former, one) }, unit.from, unit.to)
  removeOthers(written, text, stay)
  let left: Y.ID | null = null
  let at = unit.from
  for (const piece of [...stay, null]) {
    const end = piece ? piece.to : unit.to
    if (end > at) {
      const words = unit.words.slice(at - unit.from, end - unit.from)
      written.parts.push({ id: insertBehind(written.change, text, left, words), from: at, to: end, words })
    }
    if (!piece) break
    left = Y.createID(piece.id.client, piece.id.clock + piece.length - 1)
    at = piece.to + piece.length
  }
  if (text._searchMarker) text._searchMarker.length = 0
  written.binding.mapping.delete(text)
}

/** Of this text: all letters that don't stay in it. */
function removeOthers({ change, former, staying }: WritingState, text: Y.XmlText, stay: readonly KeptLetters[]): void {
  const findIn = (letters: readonly KeptLetters[], client: number, clock: number) =>
    letters.find(({ id, length }) => id.client === client && id.clock <= clock && clock < id.clock + length)
  let hasLeft = false
  for (const { deleted, content, id, length } of [...itemsOf(text)]) {
    if (deleted || !(content instanceof Y.ContentString)) continue
    for (let clock = id.clock; clock < id.clock + length; ) {
      const found = findIn(stay, id.client, clock)
      if (found) {
        if (hasLeft) staying.push({ id: Y.createID(id.client, clock), length: 0, of: id })
        hasLeft = false
        clock = found.id.clock + found.length
        continue
      }
      let end = clock + 1
      while (end < id.clock + length && !findIn(stay, id.client, end)) end++
      hasLeft = Boolean(findIn(former.letters, id.client, end - 1))
      removeLetters(change, Y.createID(id.client, clock), end - clock)
      clock = end
    }
  }
}

// ---- Which letters the new ones stand for

function findOriginals({ change, former, parts, made }: WritingState, takenWords: TakenWords): Copy[] {
  const all = [
    ...parts,
    ...made.flatMap(({ text, unit: { from, to, words } }) =>
      text._start && words ? { id: text._start.id, from, to, words } : [],
    ),
  ]
  return all.flatMap(({ id, from, to, words }) => {
    const copies: Copy[] = []
    let at = from
    const findBetween = (end: number) => {
      const start = Y.createID(id.client, id.clock + at - from)
      if (end > at) copies.push(...findTaken(change, start, words.slice(at - from, end - from), takenWords))
    }
    for (const letter of lettersBetween(former, from, to)) {
      findBetween(letter.to)
      copies.push({ id: Y.createID(id.client, id.clock + letter.to - from), length: letter.length, of: letter.id })
      at = letter.to + letter.length
    }
    findBetween(to)
    return copies
  })
}

/** Where these words were cut before. */
function findTaken({ doc }: Y.Transaction, id: Y.ID, words: string, takenWords: TakenWords): Copy[] {
  const index = takenWords.findLastIndex(taken => taken.words === words)
  const taken = takenWords[index]
  // Whoever takes back that they cut it has it twice.
  const isRestored = (letter: Y.ID) => (Y.getItem(doc.store, letter) as Y.Item).redone
  if (!taken || taken.ids.some(isRestored)) return []
  takenWords.splice(index, 1)
  const copies: Copy[] = []
  for (const [offset, of] of taken.ids.entries()) {
    const last = copies.at(-1)
    if (last && last.of.client === of.client && last.of.clock + last.length === of.clock) last.length++
    else copies.push({ id: Y.createID(id.client, id.clock + offset), length: 1, of })
  }
  copies.push(...notePutElsewhere(copies))
  if (taken.next) copies.push({ id: taken.next, length: 0, of: taken.next })
  return copies
}
