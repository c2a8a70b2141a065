/**
 * Writes into the shared text what its user has changed in the editor: the same letters, wherever these went. The library looks
 * for them by what the lines say, takes letters of one word for those of another, and forgets which ones it writes anew.
 */
import type { Node } from '@tiptap/pm/model'
import type { StepMap } from '@tiptap/pm/transform'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { type Copy, insertBehind, removeLetters } from '#shared/documents/copies'
import { itemsOf } from '#shared/documents/texts'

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

/** A block, or all words between two things in a line. */
interface Unit {
  node: Node | null
  words: string
  from: number
  to: number
}
interface OldUnit extends Unit {
  type: Y.XmlElement | Y.XmlText
}

function readUnits(parent: Node, start: number): Unit[] {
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
function readOldUnits(type: Y.XmlFragment, parent: Node, start: number): OldUnit[] {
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

/** `before`: what the shared text says, as the editor had it. Throws where that is not so. */
export function writeExactly(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: Node,
  after: Node,
  maps: readonly StepMap[],
  { takenWords, carets }: { takenWords: TakenWords; carets: readonly Y.AbsolutePosition[] },
): { copies: Copy[]; blocks: Map<Y.XmlElement, Node> } {
  let kept: KeptRange[] = [{ from: 0, to: 0, length: before.content.size }]
  for (const map of maps) kept = follow(kept, keptBy(map))
  const letters: KeptLetters[] = []
  /** Where others write. */
  const places: number[] = []
  function readLetters({ type, from }: OldUnit): void {
    for (const caret of carets) if (caret.type === type) places.push(from + caret.index)
    let at = from
    let taken: Taken | null = null
    for (const { deleted, content, length, id } of itemsOf(type as Y.XmlText)) {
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

  /** Both documents are the same before and behind these. */
  function findChanged(type: Y.XmlFragment, parent: Node, start: number, next: Node, nextStart: number) {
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
  const readAll = (unit: OldUnit): void => {
    if (unit.type instanceof Y.XmlText) readLetters(unit)
    else if (unit.node) for (const each of readOldUnits(unit.type, unit.node, unit.from + 1)) readAll(each)
  }

  const lettersIn = (unit: OldUnit) => letters.filter(({ from }) => from >= unit.from && from < unit.to)

  const findKept = (place: number) =>
    kept.flatMap(({ from, to, length }) => (from <= place && place < from + length ? to + place - from : []))

  /**
   * Which of the former ones goes on as which of the new ones. Their order stays. Of a line that is parted it is the half in which
   * somebody else is writing, and of two that are joined likewise.
   */
  function pair(old: readonly OldUnit[], units: readonly Unit[]): Map<Unit, OldUnit> {
    const find = (one: OldUnit, next: number) => {
      const own = lettersIn(one)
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
      const isSpare = !one.node && !lettersIn(one).length && old.length - place <= 1
      const found = index >= 0 || !isSpare ? index : units.findIndex((unit, at) => at >= next && !unit.node)
      if (found < 0) continue
      pairs.set(units[found] as Unit, one)
      next = found + 1
    }
    return pairs
  }

  /** The library finds nothing to write, and would not learn which block is which. */
  const blocks = new Map<Y.XmlElement, Node>()
  const made: { text: Y.XmlText; unit: Unit }[] = []
  function make(unit: Unit): Y.XmlElement | Y.XmlText {
    if (!unit.node) {
      const text = new Y.XmlText(unit.words)
      made.push({ text, unit })
      return text
    }
    const element = new Y.XmlElement(unit.node.type.name)
    blocks.set(element, unit.node)
    const children = unit.node.isLeaf ? [] : readUnits(unit.node, unit.from + 1).map(make)
    if (children.length) element.insert(0, children)
    return element
  }

  const copies: Copy[] = []
  const written: { id: Y.ID; from: number; to: number; words: string }[] = []
  function noteTaken(id: Y.ID, words: string): void {
    const index = words ? takenWords.findLastIndex(taken => taken.words === words) : -1
    const taken = takenWords[index]
    // Whoever takes back that they cut it has it twice.
    const isRestored = (id: Y.ID) => (Y.getItem(change.doc.store, id) as Y.Item).redone
    if (!taken || taken.ids.some(isRestored)) return
    takenWords.splice(index, 1)
    for (const [offset, of] of taken.ids.entries()) {
      const last = copies.at(-1)
      if (offset && last && last.of.client === of.client && last.of.clock + last.length === of.clock) last.length++
      else copies.push({ id: Y.createID(id.client, id.clock + offset), length: 1, of })
    }
    if (taken.next) copies.push({ id: taken.next, length: 0, of: taken.next })
  }
  const note = (id: Y.ID, from: number, to: number, words: string) => {
    let at = from
    const noteBetween = (end: number) => {
      if (end > at) noteTaken(Y.createID(id.client, id.clock + at - from), words.slice(at - from, end - from))
    }
    for (const letter of letters) {
      const start = Math.max(letter.to, from)
      const end = Math.min(letter.to + letter.length, to)
      if (end <= start) continue
      noteBetween(start)
      at = end
      const of = Y.createID(letter.id.client, letter.id.clock + start - letter.to)
      copies.push({ id: Y.createID(id.client, id.clock + start - from), length: end - start, of })
    }
    noteBetween(to)
  }

  function writeText({ type, ...one }: OldUnit, unit: Unit): void {
    const text = type as Y.XmlText
    const stay = lettersIn({ type, ...one }).flatMap((letter): KeptLetters | [] => {
      const start = Math.max(letter.to, unit.from)
      const end = Math.min(letter.to + letter.length, unit.to)
      const skipped = start - letter.to
      const id = Y.createID(letter.id.client, letter.id.clock + skipped)
      return end > start ? { id, from: letter.from + skipped, to: start, length: end - start } : []
    })
    const isStaying = (client: number, clock: number) =>
      stay.find(({ id, length }) => id.client === client && id.clock <= clock && clock < id.clock + length)
    const isElsewhere = (client: number, clock: number) =>
      letters.some(({ id, length }) => id.client === client && id.clock <= clock && clock < id.clock + length)
    let hasLeft = false
    for (const { deleted, content, id, length } of [...itemsOf(text)]) {
      if (deleted || !(content instanceof Y.ContentString)) continue
      for (let clock = id.clock; clock < id.clock + length; ) {
        const staying = isStaying(id.client, clock)
        if (staying) {
          // It belongs here, whatever becomes of those before it.
          if (hasLeft) copies.push({ id: Y.createID(id.client, clock), length: 0, of: id })
          hasLeft = false
          clock = staying.id.clock + staying.length
          continue
        }
        let end = clock + 1
        while (end < id.clock + length && !isStaying(id.client, end)) end++
        hasLeft = isElsewhere(id.client, end - 1)
        removeLetters(change, Y.createID(id.client, clock), end - clock)
        clock = end
      }
    }
    let left: Y.ID | null = null
    let at = unit.from
    for (const piece of [...stay, null]) {
      const end = piece ? piece.to : unit.to
      if (end > at) {
        const words = unit.words.slice(at - unit.from, end - unit.from)
        written.push({ id: insertBehind(change, text, left, words), from: at, to: end, words })
      }
      if (!piece) break
      left = Y.createID(piece.id.client, piece.id.clock + piece.length - 1)
      at = piece.to + piece.length
    }
    if (text._searchMarker) text._searchMarker.length = 0
    binding.mapping.delete(text)
  }

  function write(type: Y.XmlFragment, changed: ReturnType<typeof findChanged>): void {
    const { first, old, units } = changed
    binding.mapping.delete(type)
    const pairs = pair(old, units)
    const former = [...old]
    let index = first
    const removeUntil = (last?: OldUnit) => {
      for (let one = former.shift(); one && one !== last; one = former.shift()) {
        binding.mapping.delete(one.type)
        type.delete(index, 1)
      }
    }
    for (const unit of units) {
      const one = pairs.get(unit)
      if (!one) {
        type.insert(index, [make(unit)])
      } else {
        removeUntil(one)
        if (one.type instanceof Y.XmlElement && unit.node) blocks.set(one.type, unit.node)
        if (one.type instanceof Y.XmlText) writeText(one, unit)
        else if (one.node && unit.node && one.node !== unit.node && !unit.node.isLeaf)
          write(one.type, findChanged(one.type, one.node, one.from + 1, unit.node, unit.from + 1))
      }
      index++
    }
    removeUntil()
  }

  const changed = findChanged(binding.type, before, 0, after, 0)
  for (const unit of changed.old) readAll(unit)
  write(binding.type, changed)
  for (const { id, from, to, words } of written) note(id, from, to, words)
  for (const { text, unit } of made) if (text._start && unit.words) note(text._start.id, unit.from, unit.to, unit.words)
  takenWords.splice(0, takenWords.length - maxTaken)
  return { copies, blocks }
}
