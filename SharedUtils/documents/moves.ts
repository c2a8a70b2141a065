/**
 * Words that somebody has cut and pasted are written anew: the library can't move them. A note beside the text says which letters
 * the new ones stand for. By it the server, where all changes meet, brings along what somebody else was typing there meanwhile,
 * and takes away what two people have pasted.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { findFormerBlocks } from './former'
import { elementIn, isMarker, lineName, movesOf, textIn } from './lines'
import { after, findBeside, findNew, insertBehind, isAt, nameOf } from './parts'
import { sharedParts } from './schema-names'
import { findChangedTables, tidyTable } from './tables'

/** These letters in a row stand for those. */
interface Copy {
  id: Y.ID
  of: Y.ID
  length: number
}
export interface Move {
  copies: Copy[]
  /** What stood behind them where they were cut: whatever came in between was not known there. */
  next?: Y.ID | null
}

class Moves {
  readonly #notes: Y.XmlElement
  readonly #read = new Set<string>()
  /** Of each letter those that stand for it, and those for which it stands. */
  readonly #links = new Map<string, { id: Y.ID; others: Y.ID[] }>()

  constructor(notes: Y.XmlElement) {
    this.#notes = notes
  }

  /** Answers with those that are new. */
  read(): Move[] {
    const { store } = this.#notes.doc as Y.Doc
    const found: Move[] = []
    /** Whoever names more letters than there are would keep everybody busy. */
    const isThere = (id: Y.ID, length: number) =>
      id.clock >= 0 && length > 0 && id.clock + length <= Y.getState(store, id.client)
    for (const [name, { content }] of this.#notes._map) {
      if (this.#read.has(name) || !(content instanceof Y.ContentAny)) continue
      this.#read.add(name)
      for (const { copies, next } of content.arr[0] as Move[]) {
        const known = copies.filter(({ id, of, length }) => isThere(id, length) && isThere(of, length))
        found.push({ copies: known, ...(next !== undefined && { next }) })
        for (const { id, of, length } of known)
          for (let at = 0; at < length; at++) {
            spend(1)
            this.#link(after(id, at), after(of, at))
            this.#link(after(of, at), after(id, at))
          }
      }
    }
    return found
  }
  #link(id: Y.ID, other: Y.ID): void {
    const known = this.#links.get(nameOf(id)) ?? { id, others: [] }
    known.others.push(other)
    this.#links.set(nameOf(id), known)
  }
  isKnown(id: Y.ID): boolean {
    return this.#links.has(nameOf(id))
  }
  /** All that stand for the same one. */
  findAll(id: Y.ID): readonly Y.ID[] {
    const all = new Map([[nameOf(id), id]])
    for (const [name] of all) for (const other of this.#links.get(name)?.others ?? []) all.set(nameOf(other), other)
    spend(all.size)
    return [...all.values()]
  }
  findWhere(matches: (id: Y.ID) => boolean): Y.ID[] {
    return [...this.#links.values()].flatMap(({ id }) => (matches(id) ? id : []))
  }
  findPresent({ store }: Y.Doc, id: Y.ID): Y.ID | null {
    return this.findAll(id).find(each => !Y.getItem(store, each).deleted) ?? null
  }
  /** Whether one was typed right behind the other. */
  isTypedBehind(letter: Y.ID, next: Y.ID): boolean {
    const { store } = this.#notes.doc as Y.Doc
    const all = this.findAll(next)
    return this.findAll(letter).some(one => {
      const other = all.find(each => Y.compareIDs(after(one), each))
      const item = other && Y.getItem(store, other)
      // What somebody wrote next may stand elsewhere.
      return item instanceof Y.Item && (isAt(item, one) || Y.compareIDs(item.origin, one))
    })
  }
  write(moves: readonly Move[]): void {
    if (!moves.length) return
    const { clientID, store } = this.#notes.doc as Y.Doc
    this.#notes.setAttribute(`${clientID} ${Y.getState(store, clientID)}`, moves as never)
    this.read()
  }
}

const all = new WeakMap<Y.Doc, Moves>()
export function movesIn(doc: Y.Doc): Moves {
  const known = all.get(doc)
  if (known) return known
  const moves = new Moves(movesOf(doc))
  all.set(doc, moves)
  moves.read()
  return moves
}

/** The letter that stands for this one now. */
export function findMoved(doc: Y.Doc, letter: Y.ID): Y.ID {
  const moves = movesIn(doc)
  moves.read()
  return moves.findPresent(doc, letter) ?? letter
}

export function removeLetters(change: Y.Transaction, id: Y.ID, length = 1): void {
  for (let at = 0; at < length; ) {
    const item = Y.getItemCleanStart(change, after(id, at))
    if (item.length > length - at) Y.getItemCleanEnd(change, change.doc.store, after(id, length - 1))
    at += item.length
    if (!item.deleted) item.delete(change)
  }
}

/**
 * Words that came into what somebody else has taken away meanwhile, such as a row of a table: the library drops them. They get a
 * line of their own, below what is left there.
 */
function keepLost(change: Y.Transaction, { structs, ds }: ReturnType<typeof Y.decodeUpdate>): boolean {
  const { doc, beforeState } = change
  const { store, clientID } = doc
  const root = textIn(doc)
  const moves = movesIn(doc)
  const lost: { id: Y.ID; words: string; origin: Y.ID | null; above: Y.Item | null }[] = []
  const isLive = (id: Y.ID) => !Y.getItem(store, id).deleted
  for (const struct of structs) {
    if (!(struct instanceof Y.Item && struct.content instanceof Y.ContentString)) continue
    const { id, origin, content } = struct
    const isNew = id.clock >= (beforeState.get(id.client) ?? 0)
    if (isNew && !isLive(id) && !Y.isDeleted(ds, id)) lost.push({ id, words: content.str, origin, above: null })
  }
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([change.deleteSet]), item => {
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString) || Y.isDeleted(ds, item.id)) return
    let above = (item.parent as Y.XmlText)._item
    let isInGone = above?.deleted
    while (above && above.parent !== root) {
      above = (above.parent as Y.XmlText)._item
      isInGone ||= above?.deleted
    }
    const isKnown = item.id.clock < (beforeState.get(item.id.client) ?? 0)
    if (isInGone && isKnown) lost.push({ id: item.id, words: item.content.str, origin: null, above })
  })
  for (const { id, words, origin, above } of lost) {
    const place = origin && moves.findPresent(doc, origin)
    let left = place && isLive(place) ? Y.getItemCleanEnd(change, store, place) : above
    for (let next = left ?? root._start; !left && next; next = next.right) if (!next.right) left = next
    if (!place || !isLive(place)) {
      if (!words.trim()) continue
      left = insertBehind(change, root, left, new Y.XmlElement(lineName))
    }
    const made = insertBehind(change, (left?.parent ?? root) as Y.XmlText, left, words)
    moves.write([{ copies: [{ id: made.id, of: id, length: words.length }] }])
  }
  return lost.length > 0 && Y.getState(store, clientID) > (beforeState.get(clientID) ?? 0)
}

/**
 * Lines that somebody has added without a connection to a document of the former kind. Their words are kept like all that have lost
 * their place.
 */
function takeFormer(change: Y.Transaction): boolean {
  const blocks = findFormerBlocks(change.doc)
  const text = textIn(change.doc)
  for (const block of blocks) {
    if (sharedParts.text?.has(block.nodeName) && block.nodeName !== 'table')
      text.insertEmbed(text.length, block.clone())
    block._item?.delete(change)
  }
  return blocks.length > 0
}

/** Nobody who wrote one of these markers had heard of the other one, and there were words behind them. */
function isSameParting(one: Y.Item, other: Y.Item): boolean {
  const [first, second] = [elementIn(one), elementIn(other)]
  if (first?.nodeName !== lineName || second?.nodeName !== lineName || one.id.client === other.id.client) return false
  const next = findBeside(other, 'right')
  return (
    next !== null &&
    !isMarker(next) &&
    Y.compareIDs(one.origin, other.origin) &&
    Y.compareIDs(one.rightOrigin, other.rightOrigin) &&
    JSON.stringify(first.getAttributes()) === JSON.stringify(second.getAttributes())
  )
}

/** Where all changes meet: behind one that came. */
export function followMoves(change: Y.Transaction, update: Uint8Array): boolean {
  const { doc } = change
  const { store, clientID } = doc
  const moves = movesIn(doc)
  const fresh = moves.read()
  const hasTaken = takeFormer(change)
  let hasWritten = hasTaken
  for (const table of findChangedTables(change)) hasWritten = tidyTable(change, table) || hasWritten
  hasWritten = keepLost(change, Y.decodeUpdate(update)) || hasWritten
  /** Puts letters behind the one that stands for that now. */
  function bring(item: Y.Item, behind: Y.ID): void {
    const { str } = item.content as Y.ContentString
    const left = Y.getItemCleanEnd(change, store, behind)
    const { id } = insertBehind(change, left.parent as Y.XmlText, left, str)
    const move = { copies: [{ id, of: item.id, length: item.length }] }
    removeLetters(change, item.id, item.length)
    moves.write([move])
    hasWritten = true
  }
  const isWords = (item: Y.Item) => !item.deleted && item.content instanceof Y.ContentString && !isMarker(item)

  // What two have pasted stands there once, with the rest of a word of which only one had heard.
  const gone: Y.ID[] = []
  for (const { copies } of fresh)
    for (const { id, length } of copies)
      for (let at = 0; at < length; at++) {
        const [, ...others] = moves.findAll(after(id, at)).filter(each => !Y.getItem(store, each).deleted)
        for (const other of others) removeLetters(change, other)
        gone.push(...others)
        hasWritten ||= others.length > 0
      }
  const since = Y.getState(store, clientID)
  for (let letter = gone.shift(); letter; letter = gone.shift()) {
    const right = Y.getItemCleanEnd(change, store, letter).next
    const place = moves.findPresent(doc, letter)
    // What has just been put there would follow itself without end.
    if (!right || (right.id.client === clientID && right.id.clock >= since)) continue
    if (!place || !isWords(right) || !moves.isTypedBehind(letter, right.id)) continue
    gone.push(right.lastId)
    bring(right, place)
  }

  // What was written among them before they were pasted.
  for (const { copies, next } of fresh) {
    const [first] = copies
    if (!first || next === undefined) continue
    let behind: Y.ID | null = null
    for (let item: Y.Item | null = Y.getItemCleanStart(change, first.of); item && !(next && isAt(item, next)); ) {
      const following: Y.Item | null = item.right
      if (item.deleted) behind = item.lastId
      else if (isWords(item) && behind) {
        const place = moves.findPresent(doc, behind)
        behind = item.lastId
        if (place && !isAt(item, place)) bring(item, place)
      }
      item = following
    }
  }

  const news = findNew(change)
  // Two who have parted a line at the same place have parted it once. Behind the first marker stands what both go on to write.
  for (const item of news) {
    if (item.deleted || !isMarker(item)) continue
    const left = findBeside(item, 'left')
    const second = left && isSameParting(left, item) ? item : findBeside(item, 'right')
    if (!second || (second !== item && !isSameParting(item, second))) continue
    removeLetters(change, second.id)
    hasWritten = true
  }

  // What has come since.
  for (const item of news) {
    if (item.id.client === clientID || !isWords(item) || !item.origin) continue
    if (!Y.getItem(store, item.origin).deleted || moves.isKnown(item.id)) continue
    const place = moves.findPresent(doc, item.origin)
    if (place) bring(item, place)
  }
  return hasWritten
}

type Step = Pick<Y.UndoManager['undoStack'][number], 'insertions'>

function removeFrom({ clients }: Y.Transaction['deleteSet'], { client, clock }: Y.ID): void {
  const ranges = (clients.get(client) ?? []).flatMap(range => {
    const rest = range.clock + range.len - clock - 1
    if (clock < range.clock || rest < 0) return range
    const parts = [
      { clock: range.clock, len: clock - range.clock },
      { clock: clock + 1, len: rest },
    ]
    return parts.filter(({ len }) => len > 0)
  })
  // The library fails over a list without any.
  if (ranges.length) clients.set(client, ranges)
  else clients.delete(client)
}

/**
 * What others have put elsewhere of the words that this step wrote is still its own. Of words that it has pasted the first letters
 * of one stay that somebody else was typing: the rest of it has followed them.
 */
export function followWritten({ doc }: Y.Transaction, step: Step): void {
  const moves = movesIn(doc)
  const { store } = doc
  const isOfStep = (id: Y.ID) => Y.isDeleted(step.insertions, id)
  const moved = moves.findWhere(isOfStep).flatMap(id => moves.findAll(id))
  const present = moved.filter(id => !Y.getItem(store, id).deleted)
  if (!present.length) return
  const elsewhere = Y.createDeleteSet()
  for (const { client, clock } of present)
    elsewhere.clients.set(client, [...(elsewhere.clients.get(client) ?? []), { clock, len: 1 }])
  step.insertions = Y.mergeDeleteSets([step.insertions, elsewhere])

  const findLetterBeside = (id: Y.ID, side: 'left' | 'right'): Y.ID | null => {
    const item = Y.getItem(store, id)
    const inside = after(id, side === 'left' ? -1 : 1)
    if (isAt(item, inside)) return inside
    const next = findBeside(item, side)
    return next && (side === 'left' ? next.lastId : next.id)
  }
  const isSpace = (id: Y.ID) => {
    const { content, id: first } = Y.getItem(store, id)
    return !(content instanceof Y.ContentString) || /\s/.test(content.str[id.clock - first.clock] ?? ' ')
  }
  const isOwn = (id: Y.ID) => moves.findAll(id).every(({ client }) => client === doc.clientID)
  for (const last of present) {
    if (isOwn(last)) continue
    const next = findLetterBeside(last, 'right')
    if (!next || isSpace(last) || isOfStep(next) || !moves.isTypedBehind(last, next)) continue
    for (let letter: Y.ID | null = last; letter && isOfStep(letter) && !isSpace(letter); ) {
      removeFrom(step.insertions, letter)
      const before = findLetterBeside(letter, 'left')
      letter = before && moves.isTypedBehind(before, letter) ? before : null
    }
  }
}

/** Says what the letters stand for that a step back has brought: somebody else may have brought the same ones. */
export function followRestored(doc: Y.Doc, taken: Y.Transaction['deleteSet']): void {
  doc.transact(change => {
    const moves = movesIn(doc)
    const copies: Copy[] = []
    Y.iterateDeletedStructs(change, taken, item => {
      const redone = item instanceof Y.Item && item.content instanceof Y.ContentString ? item.redone : null
      if (redone && !moves.isKnown(redone)) copies.push({ id: redone, of: item.id, length: item.length })
    })
    if (copies.length) moves.write([{ copies }])
  })
}
