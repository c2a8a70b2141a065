/**
 * The library can't move words: splitting, joining, moving and taking back write them anew. Here each copy says which words it
 * stands for. So a letter stays the same one wherever it goes, and whoever finds two of it knows that one is too much.
 *
 * The notes lie beside the text, among the attributes of its root, which no editor shows and none takes away.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { countLetters, itemsOf, textsIn } from './texts'

/** Letters in a row, with the place of each in what its writer has written. */
interface Run {
  words: string
  ids: Y.ID[]
}
/** So many letters from `id` on stand for those from `of` on. */
export interface Copy {
  id: Y.ID
  length: number
  of: Y.ID
}

const prefix = 'copies '

/** The letters of these texts that match, as they stand together. */
function readRuns(texts: Iterable<Y.XmlText>, matches: (item: Y.Item) => boolean): Run[] {
  const runs: Run[] = []
  for (const text of texts) {
    let run: Run | null = null
    for (const item of itemsOf(text)) {
      if (!(item.content instanceof Y.ContentString)) continue
      const { content, id } = item
      if (matches(item)) {
        if (!run) {
          run = { words: '', ids: [] }
          runs.push(run)
        }
        run.words += content.str
        for (let at = 0; at < item.length; at++) run.ids.push(Y.createID(id.client, id.clock + at))
      } else if (!item.deleted) run = null
    }
  }
  return runs
}
const part = ({ words, ids }: Run, start: number, end = words.length): Run => ({
  words: words.slice(start, end),
  ids: ids.slice(start, end),
})

/** Fewer letters are the same in many a text. */
const minLetters = 3
function findPart(
  made: Run,
  gone: readonly Run[],
): { index: number; start: number; at: number; length: number } | null {
  const same = gone.findIndex(({ words }) => words === made.words)
  if (same >= 0) return { index: same, start: 0, at: 0, length: made.words.length }
  let best = { index: -1, start: 0, at: 0, length: minLetters - 1 }
  for (const [index, { words }] of gone.entries()) {
    spend(1)
    const [shorter, longer] = words.length < made.words.length ? [words, made.words] : [made.words, words]
    const place = shorter.length > best.length ? longer.indexOf(shorter) : -1
    if (place >= 0) {
      const isWhole = shorter === made.words
      best = { index, start: isWhole ? 0 : place, at: isWhole ? place : 0, length: shorter.length }
      continue
    }
    let common = 0
    while (common < shorter.length && words[common] === made.words[common]) common++
    if (common > best.length) best = { index, start: 0, at: 0, length: common }
    common = 0
    while (common < shorter.length && words.at(-1 - common) === made.words.at(-1 - common)) common++
    if (common > best.length)
      best = { index, start: made.words.length - common, at: words.length - common, length: common }
  }
  return best.index < 0 ? null : best
}

/** Which of the letters that are gone stand in those that were written. */
function match(made: Run, gone: Run[], found: (copy: Run, original: Run) => void): void {
  if (!made.words) return
  const best = findPart(made, gone)
  if (!best) return
  const { index, start, at, length } = best
  const [original] = gone.splice(index, 1) as [Run]
  found(part(made, start, start + length), part(original, at, at + length))
  const rest = [part(original, 0, at), part(original, at + length)].filter(({ words }) => words)
  gone.splice(index, 0, ...rest)
  match(part(made, 0, start), gone, found)
  match(part(made, start + length), gone, found)
}

/** Letters that were taken from where somebody else had taken them before: they stand elsewhere. */
function readElsewhere(change: Y.Transaction, fragment: Y.XmlFragment, { clients }: Y.Transaction['deleteSet']): Run[] {
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const runs: Run[] = []
  for (const [client, ranges] of clients)
    for (const { clock, len } of ranges) {
      const run: Run = { words: '', ids: [] }
      const end = Math.min(clock + len, Y.getState(change.doc.store, client))
      for (let at = clock; at < end; at++) {
        const id = Y.createID(client, at)
        const present = lineage.findPresent(change, id)
        const item = present && findLive(change.doc, present)
        if (!(item && item.content instanceof Y.ContentString)) continue
        run.words += item.content.str[present.clock - item.id.clock]
        run.ids.push(id)
      }
      if (run.words) runs.push(run)
    }
  return runs
}

/**
 * Notes of the words that were written within this change what they stand for. Belongs to its end. `sent`: what its sender has
 * taken away, where nobody has said that.
 */
export function noteCopies(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  { sent, since: ownSince = 0 }: { sent?: Y.Transaction['deleteSet'] | null; since?: number } = {},
): boolean {
  const { doc, deleteSet } = change
  const isOfAll = Boolean(sent)
  const beforeState = new Map(change.beforeState)
  beforeState.set(doc.clientID, Math.max(beforeState.get(doc.clientID) ?? 0, ownSince))
  if (!deleteSet.clients.size && !sent?.clients.size) return false
  const isMade = ({ id, deleted }: Y.Item) =>
    !deleted && (isOfAll || id.client === doc.clientID) && id.clock >= (beforeState.get(id.client) ?? 0)
  const madeIn = new Set<Y.XmlText>()
  for (const [client, structs] of doc.store.clients) {
    const since = beforeState.get(client) ?? 0
    if ((!isOfAll && client !== doc.clientID) || since === Y.getState(doc.store, client)) continue
    for (let index = Y.findIndexSS(structs, since); index < structs.length; index++) {
      const item = structs[index]
      if (item instanceof Y.Item && isMade(item) && item.parent instanceof Y.XmlText) madeIn.add(item.parent)
    }
  }
  if (!madeIn.size) return false
  const deleted = Y.mergeDeleteSets([deleteSet])
  const goneFrom = new Set<Y.XmlText>()
  Y.iterateDeletedStructs(change, deleted, item => {
    if (item instanceof Y.Item && item.content instanceof Y.ContentString && item.parent instanceof Y.XmlText)
      goneFrom.add(item.parent)
  })
  const gone = readRuns(goneFrom, item => Y.isDeleted(deleted, item.id))
  if (sent) gone.push(...readElsewhere(change, fragment, sent))
  const copies: Copy[] = []
  for (const made of readRuns(madeIn, isMade))
    match(made, gone, (copy, original) => {
      for (const [index, id] of copy.ids.entries()) {
        const of = original.ids[index] as Y.ID
        const last = copies.at(-1)
        if (last && isNext(last.id, last.length, id) && isNext(last.of, last.length, of)) last.length++
        else copies.push({ id, length: 1, of })
      }
    })
  if (copies.length) writeNotes(change, fragment, copies)
  return copies.length > 0
}

export function writeNotes(change: Y.Transaction, fragment: Y.XmlFragment, copies: readonly Copy[]): string {
  const { doc } = change
  const value = copies.flatMap(({ id, length, of }) => [id.client, id.clock, length, of.client, of.clock])
  const name = `${prefix}${doc.clientID} ${Y.getState(doc.store, doc.clientID)}`
  within(change, () => Y.XmlElement.prototype.setAttribute.call(fragment, name, value as never))
  return name
}
const isNext = ({ client, clock }: Y.ID, length: number, next: Y.ID) =>
  client === next.client && clock + length === next.clock

/** Also when the library is about to tell of the change: then it belongs to that, but not to what its writer takes back. */
function within(change: Y.Transaction, write: () => void): void {
  const { doc } = change
  const current = doc._transaction
  doc._transaction = change
  try {
    write()
  } finally {
    doc._transaction = current
  }
}

/** Whether they say of all that they write anew what it stands for. */
export const isFromExact = (update: Uint8Array): boolean =>
  Y.decodeUpdate(update).structs.every(({ id }) => id.client >= firstExactId)

/** What stands here for the place of a letter that nobody wanted to take away. */
const spared = Y.createID(0, -1)

/** Letters went with the line in which they stood, though whoever tells of it has not taken them away. */
export function noteSpared(change: Y.Transaction, fragment: Y.XmlFragment, taken: Y.Transaction['deleteSet']): void {
  const copies: Copy[] = []
  for (const [client, ranges] of Y.mergeDeleteSets([change.deleteSet]).clients)
    for (const { clock, len } of ranges) {
      let length = 0
      for (let at = clock; at <= clock + len; at++) {
        const isSpared = at < clock + len && !Y.isDeleted(taken, Y.createID(client, at))
        if (isSpared) length++
        else if (length) {
          copies.push({ id: Y.createID(client, at - length), length, of: spared })
          length = 0
        }
      }
    }
  if (copies.length) writeNotes(change, fragment, copies)
}
export function readSpared(change: Y.Transaction, fragment: Y.XmlFragment): (letter: Y.ID) => boolean {
  const ranges = [...findNotes(change, fragment)].flatMap(name => readNote(fragment, name)).filter(isSpare)
  return letter => ranges.some(({ id, length }) => follow(letter, id, length, id))
}
const isSpare = ({ of }: Copy) => of.clock === spared.clock

/** Whether its writer has said what the new words stand for. Pages with former code don't. */
export const hasNotes = (change: Y.Transaction, fragment: Y.XmlFragment): boolean =>
  findNotes(change, fragment).size > 0
const findNotes = ({ changed }: Y.Transaction, fragment: Y.XmlFragment): Set<string> =>
  new Set([...(changed.get(fragment as never) ?? [])].filter(name => name?.startsWith(prefix))) as Set<string>

/** Fewer letters were typed while the line was taken away, and would stay as a shred of a word. */
const minLettersOfLine = 20
const maxWaiting = 100
/** Further away nobody looks for a letter. */
const maxNeighbours = 1000

/** Finds what covers a letter among thousands. */
class Ranges {
  static readonly #size = 64
  readonly #all = new Map<number, Map<number, Copy[]>>()

  add({ client, clock }: Y.ID, length: number, copy: Copy): void {
    const ofClient = this.#all.get(client) ?? new Map<number, Copy[]>()
    this.#all.set(client, ofClient)
    const last = Math.floor((clock + length - 1) / Ranges.#size)
    for (let index = Math.floor(clock / Ranges.#size); index <= last; index++)
      ofClient.set(index, [...(ofClient.get(index) ?? []), copy])
  }
  findNear({ client, clock }: Y.ID): readonly Copy[] {
    const found = this.#all.get(client)?.get(Math.floor(clock / Ranges.#size)) ?? []
    spend(found.length)
    return found
  }
}
/** The letter as far behind `to` as this one is behind `from`, if it is one of so many. */
function follow(letter: Y.ID, from: Y.ID, length: number, to: Y.ID): Y.ID | null {
  const offset = letter.clock - from.clock
  return offset >= 0 && offset < length ? Y.createID(to.client, to.clock + offset) : null
}

function readNote({ _map }: Y.XmlFragment, name: string): Copy[] {
  const content = _map.get(name)?.content
  const values: unknown = content instanceof Y.ContentAny ? content.arr[0] : []
  const copies: Copy[] = []
  for (let at = 0; Array.isArray(values) && at + 4 < values.length; at += 5) {
    const [client, clock, length, ofClient, ofClock] = values.slice(at, at + 5).map(Number) as Five
    copies.push({ id: Y.createID(client, clock), length, of: Y.createID(ofClient, ofClock) })
  }
  return copies
}

type Five = [number, number, number, number, number]
/** What is known of the copies in a document. */
class Lineage {
  readonly #notes = new Map<string, Copy[]>()
  readonly #copies = new Ranges()
  /** By what they stand for at first. */
  readonly #originals = new Ranges()

  /** From which letters went elsewhere. */
  readonly left = new Set<Y.XmlText>()
  /** Letters that were written among words which somebody has taken away. They may come back elsewhere. */
  waiting: Stray[] = []
  /** Letters that were left where they are while those before them went elsewhere. */
  readonly #staying = new Set<string>()

  isStaying(letter: Y.ID): boolean {
    return this.#staying.size > 0 && this.findAll(letter).some(id => this.#staying.has(nameOf(id)))
  }

  /** Answers with those of these notes. */
  read(fragment: Y.XmlFragment, notes: ReadonlySet<string>): Copy[] {
    const { store } = fragment.doc as Y.Doc
    const isThere = ({ client, clock }: Y.ID, length: number) =>
      clock >= 0 && length > 0 && clock + length <= Y.getState(store, client)
    for (const name of fragment._map.keys()) {
      if (this.#notes.has(name) || !name.startsWith(prefix)) continue
      const copies: Copy[] = []
      for (const copy of readNote(fragment, name)) {
        const { length } = copy
        if (!length) this.#staying.add(nameOf(copy.id))
        // Whoever sends more than there is would keep everybody busy.
        if (!isThere(copy.id, length) || !isThere(copy.of, length)) continue
        copies.push(copy)
        this.add(copy)
      }
      this.#notes.set(name, copies)
    }
    return [...notes].flatMap(name => this.#notes.get(name) ?? [])
  }

  /** Of a note whose copies were added before. */
  know(name: string, copies: Copy[]): void {
    this.#notes.set(name, copies)
  }

  add(copy: Copy): void {
    const { id, length, of } = copy
    spend(length)
    // What it was made of may be a copy itself, or several.
    let first = 0
    let original = this.#findOriginal(of)
    for (let at = 1; at <= length; at++) {
      const next = at < length ? this.#findOriginal(Y.createID(of.client, of.clock + at)) : null
      if (next && isNext(original, at - first, next)) continue
      const start = Y.createID(id.client, id.clock + first)
      this.#originals.add(original, at - first, { id: start, length: at - first, of: original })
      first = at
      if (next) original = next
    }
    this.#copies.add(id, length, copy)
  }

  #findOriginal(letter: Y.ID): Y.ID {
    let found = letter
    // Nobody writes a word anew that often. Notes that lead in a circle would do so for ever.
    for (let count = 0; count < maxNeighbours; count++) {
      const place = found
      const [next] = this.#copies.findNear(place).flatMap(({ id, length, of }) => follow(place, id, length, of) ?? [])
      if (!next) break
      found = next
    }
    return found
  }

  isCopy(letter: Y.ID): boolean {
    return this.#copies.findNear(letter).some(({ id, length }) => follow(letter, id, length, id))
  }

  /** Whether somebody has typed the one right behind the other. */
  isNext(letter: Y.ID, next: Y.ID): boolean {
    return isNext(this.#findOriginal(letter), 1, this.#findOriginal(next))
  }

  /** All that stand for the same letter. */
  findAll(letter: Y.ID): Y.ID[] {
    const original = this.#findOriginal(letter)
    const copies = this.#originals.findNear(original)
    return [original, ...copies.flatMap(({ id, length, of }) => follow(original, of, length, id) ?? [])]
  }

  /** The letter that stands for this one now. */
  findPresent({ doc }: Pick<Y.Transaction, 'doc'>, letter: Y.ID): Y.ID | null {
    return this.findAll(letter).find(id => findLive(doc, id)) ?? null
  }
}
const lineages = new WeakMap<Y.XmlFragment, Lineage>()
function lineageOf(fragment: Y.XmlFragment): Lineage {
  const lineage = lineages.get(fragment) ?? new Lineage()
  lineages.set(fragment, lineage)
  return lineage
}

function findLive({ store }: Y.Doc, { client, clock }: Y.ID): Y.Item | null {
  if (clock >= Y.getState(store, client)) return null
  const item = Y.getItem(store, Y.createID(client, clock)) as Y.Item | Y.GC
  return item instanceof Y.Item && !item.deleted ? item : null
}

/** Two have parted a line at two places. What is left of the upper half may have got below the lower one. */
function putAbove(change: Y.Transaction, fragment: Y.XmlFragment, text: Y.XmlText, lower: Y.XmlText): void {
  let [line, lowerLine] = [text.parent, lower.parent]
  while (line?.parent && lowerLine?.parent && line.parent !== lowerLine.parent) {
    if (line.parent._length !== 1) return
    ;[line, lowerLine] = [line.parent as Y.XmlElement, lowerLine.parent as Y.XmlElement]
  }
  const parent = line?.parent
  if (!(line instanceof Y.XmlElement && lowerLine instanceof Y.XmlElement && parent instanceof Y.XmlFragment)) return
  const siblings = parent.toArray()
  const [place, lowerPlace] = [siblings.indexOf(line), siblings.indexOf(lowerLine)]
  const lineage = lineageOf(fragment)
  if (line === lowerLine || lowerPlace < 0 || place < lowerPlace) return
  const letters = lettersIn(line)
  const moved = line.clone()
  parent.insert(lowerPlace, [moved])
  parent.delete(place + 1)
  const copies = lettersIn(moved).map((id, at): Copy => ({ id, length: 1, of: letters[at] as Y.ID }))
  for (const copy of copies) lineage.add(copy)
  lineage.know(writeNotes(change, fragment, copies), copies)
}

const lettersIn = (type: Y.XmlFragment | Y.XmlText): Y.ID[] =>
  [...itemsOf(type)].flatMap(({ deleted, content, id, length }) => {
    if (deleted) return []
    if (content instanceof Y.ContentType) return lettersIn(content.type as Y.XmlFragment)
    if (!(content instanceof Y.ContentString)) return []
    return Array.from({ length }, (_, at) => Y.createID(id.client, id.clock + at))
  })

/** Takes away what stands there twice. `emptied`: texts that are left without words. */
export function removeDoubles(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
): { hasFound: boolean; emptied: Y.XmlText[] } {
  const { doc } = change
  const lineage = lineageOf(fragment)
  const lengths = new Map<Y.XmlText, number>()
  const lengthOf = (text: Y.XmlText) => {
    const countCopies = () => lettersIn(text).filter(id => lineage.findAll(id).length > 1).length
    if (!lengths.has(text)) lengths.set(text, countCopies())
    return lengths.get(text) as number
  }
  /** Of the block in which it stands: a point of a list stays there. */
  const sizeOf = (text: Y.XmlText) => {
    let top = text.parent
    while (top?.parent instanceof Y.XmlElement) top = top.parent
    return top?._length ?? 0
  }
  let places: Map<Y.XmlText, number> | undefined
  const placeOf = (text: Y.XmlText) => {
    places ??= new Map([...textsIn(fragment)].map((each, place) => [each, place]))
    return places.get(text) ?? 0
  }
  const doubles: { id: Y.ID; text: Y.XmlText }[] = []
  /** The lower half of a line that somebody else has parted as well, further up. */
  const lowerHalves = new Map<Y.XmlText, Y.XmlText>()
  for (const { of, length } of lineage.read(fragment, findNotes(change, fragment)))
    for (let at = 0; at < length; at++) {
      const all = lineage.findAll(Y.createID(of.client, of.clock + at)).flatMap(id => {
        const text = findLive(doc, id)?.parent
        return text instanceof Y.XmlText ? { id, text } : []
      })
      // Where somebody has parted the line, it stays parted. What was begun below it stays below the upper one.
      const [kept] = all.toSorted(
        (one, other) =>
          lengthOf(one.text) - lengthOf(other.text) ||
          sizeOf(other.text) - sizeOf(one.text) ||
          placeOf(one.text) - placeOf(other.text),
      )
      for (const each of all) {
        if (each === kept) continue
        doubles.push(each)
        if (kept) lowerHalves.set(each.text, kept.text)
      }
    }
  for (const { id } of doubles) removeLetters(change, id, 1)
  const moved: Copy[] = []
  if (doubles.length) bringAlong(change, fragment, lineage, moved)
  if (moved.length) lineage.know(writeNotes(change, fragment, moved), moved)
  for (const [text, lower] of lowerHalves)
    if (text.length && !text._start?.deleted) putAbove(change, fragment, text, lower)
  for (const { text } of doubles) lineage.left.add(text)
  const emptied = [...lineage.left].filter(text => !text.length && !text._item?.deleted)
  lineage.left.clear()
  return { hasFound: doubles.length > 0, emptied }
}

/** A step back restores letters that it had written anew. Where somebody else has put those elsewhere since, they stay there. */
export function removeRestored(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  taken: Y.Transaction['deleteSet'],
): void {
  const lineage = lineageOf(fragment)
  lineage.read(fragment, new Set())
  const restored: { letter: Y.ID; others: Y.ID[] }[] = []
  Y.iterateDeletedStructs(change, taken, item => {
    const redone = item instanceof Y.Item && item.content instanceof Y.ContentString ? item.redone : null
    const { id, length } = item
    for (let at = 0; redone && at < length; at++) {
      const letter = Y.createID(redone.client, redone.clock + at)
      const others = lineage.findAll(Y.createID(id.client, id.clock + at)).filter(each => !Y.compareIDs(each, letter))
      restored.push({ letter, others })
    }
  })
  const isLive = (id: Y.ID) => findLive(change.doc, id) !== null
  // One after the other: of two that were restored one stays.
  for (const { letter, others } of restored) if (isLive(letter) && others.some(isLive)) removeLetters(change, letter, 1)
}

/** Such a document writes each letter right behind the one that its writer saw there. */
const firstExactId = 2 ** 32
/**
 * A document for somebody who writes. The library puts letters behind what is gone, wherever that is. Here they stand behind the
 * letter that their writer saw before them, so that they go along with that one. Its number says that it does: other documents
 * have smaller ones.
 */
export function openExactDocument(): Y.Doc {
  const doc = new Y.Doc()
  doc.clientID += firstExactId
  return doc
}

export const isExactLetter = ({ client }: Pick<Y.ID, 'client'>): boolean => client >= firstExactId

/** Behind this letter of the text, or at its start. */
export function insertBehind(change: Y.Transaction, text: Y.XmlText, letter: Y.ID | null, words: string): Y.ID {
  const { store, clientID } = change.doc
  const left = letter && Y.getItemCleanEnd(change, store, letter)
  const right = left ? left.right : text._start
  const id = Y.createID(clientID, Y.getState(store, clientID))
  const content = new Y.ContentString(words)
  new Y.Item(id, left, left?.lastId ?? null, right, right?.id ?? null, text, null, content).integrate(change, 0)
  const { _searchMarker } = text
  if (_searchMarker) _searchMarker.length = 0
  return id
}

/** Letters that somebody wrote, as they were sent: where their line is gone, the library forgets at once what they said. */
interface Stray {
  id: Y.ID
  words: string
  /** Beside which letters they were written. */
  origin: Y.ID | null
  rightOrigin: Y.ID | null
  /** The text in which they were written, where nothing stands beside them. */
  parent?: Y.ID | null
}
interface PlaceInText {
  text: Y.XmlText
  behind: Y.ID | null
}

/** Where these letters belong now: those beside which they were written stand elsewhere. */
function findPlace(change: Y.Transaction, lineage: Lineage, { origin, rightOrigin }: Stray): PlaceInText | null {
  const { store } = change.doc
  function search(start: Y.ID | null, side: 'left' | 'right'): Y.ID | null {
    let letter = start
    for (let count = 0; letter && count < maxNeighbours; count++) {
      const present = lineage.findPresent(change, letter)
      if (present) return present
      const item: Y.Item | Y.GC = Y.getItem(store, letter)
      if (!(item instanceof Y.Item)) return null
      const step: number = side === 'left' ? -1 : 1
      const clock: number = letter.clock + step
      const isInside = clock >= item.id.clock && clock < item.id.clock + item.length
      const next: Y.Item | null = item[side]
      letter = isInside ? Y.createID(letter.client, clock) : next && (side === 'left' ? next.lastId : next.id)
    }
    return null
  }
  const textOf = (id: Y.ID) => Y.getItem(store, id).parent as Y.XmlText
  const left = search(origin, 'left')
  if (left) return { text: textOf(left), behind: left }
  const right = search(rightOrigin, 'right')
  if (!right) return null
  const { left: before } = Y.getItemCleanStart(change, right)
  return { text: textOf(right), behind: before?.lastId ?? null }
}

function readNew({ beforeState }: Y.Transaction, update: Uint8Array): Stray[] {
  return Y.decodeUpdate(update).structs.flatMap((struct): Stray | [] => {
    if (!(struct instanceof Y.Item && struct.content instanceof Y.ContentString)) return []
    const { client, clock } = struct.id
    const known = Math.max((beforeState.get(client) ?? 0) - clock, 0)
    if (known >= struct.length) return []
    const id = Y.createID(client, clock + known)
    const origin = known ? Y.createID(client, clock + known - 1) : struct.origin
    const parent = struct.parent instanceof Y.ID ? struct.parent : null
    return { id, words: struct.content.str.slice(known), origin, rightOrigin: struct.rightOrigin, parent }
  })
}

type IsUnheard = (id: Y.ID) => boolean
interface Arrival {
  update: Uint8Array
  /** Whoever took their line away had not heard of them. */
  isUnheard: IsUnheard
  /** Where all texts meet. */
  isAll: boolean
}

/**
 * Brings letters to where the words went among which they were written. Answers with those that stand somewhere now, by the
 * last letter of each run.
 */
export function followWords(change: Y.Transaction, fragment: Y.XmlFragment, arrival: Arrival): Set<string> {
  const { update, isUnheard, isAll } = arrival
  const { doc, beforeState } = change
  const lineage = lineageOf(fragment)
  lineage.read(fragment, findNotes(change, fragment))
  const isKnown = ({ client, clock }: Y.ID) => clock < (beforeState.get(client) ?? 0)
  const strays = isAll ? readNew(change, update).filter(({ id }) => !findLive(doc, id) && isUnheard(id)) : []
  const begun: Y.Item[] = []
  Y.iterateDeletedStructs(change, Y.mergeDeleteSets([change.deleteSet]), item => {
    const type = item instanceof Y.Item && item.content instanceof Y.ContentType ? item.content.type : null
    // Somebody is about to write in a point of a list.
    const isBegun = type instanceof Y.XmlText && !type._start && isPoint(type.parent?.parent)
    if (!isAll && isBegun && isExactLetter(item.id) && isUnheard(item.id)) begun.push(item as Y.Item)
    if (!(item instanceof Y.Item && item.content instanceof Y.ContentString && item.parent instanceof Y.XmlText)) return
    if (!item.parent._item?.deleted || !isKnown(item.id) || !isUnheard(item.lastId)) return
    // Whoever took the line away may have heard of the first letters of a word.
    let at = 0
    while (!isUnheard(Y.createID(item.id.client, item.id.clock + at))) at++
    strays.push(strayOf(item, at))
  })
  const found = new Set<string>()
  const moved: Copy[] = []
  for (const { id } of begun) {
    beginLine(change, fragment, lineage, { id, words: '', origin: null, rightOrigin: null, parent: id })
    found.add(nameOf(id))
  }
  for (const stray of strays) {
    const { id, words } = stray
    const last = Y.createID(id.client, id.clock + words.length - 1)
    // Of pages that don't say what they write anew nothing more is known.
    const isWhole = !isExactLetter(id)
    const missing = isWhole ? (lineage.findPresent(change, last) ? [] : [stray]) : findMissing(change, lineage, stray)
    const isBack = (part: Stray) => bringBack(change, lineage, part, moved, fragment)
    const astray = missing.filter(part => !isBack(part))
    if (!astray.length) found.add(nameOf(last))
    else if (isAll && id.client >= firstExactId) lineage.waiting.push(...astray)
  }
  if (isAll)
    lineage.waiting = lineage.waiting
      .filter(stray => !lineage.findPresent(change, stray.id) && !bringBack(change, lineage, stray, moved))
      .slice(-maxWaiting)
  if (isAll) bringAlong(change, fragment, lineage, moved)
  for (const { of } of moved) found.add(nameOf(of))
  if (moved.length) lineage.know(writeNotes(change, fragment, moved), moved)
  return found
}

const strayOf = (
  { id: { client, clock }, content, origin, rightOrigin, left, right, parent }: Y.Item,
  at = 0,
): Stray => ({
  id: Y.createID(client, clock + at),
  words: (content as Y.ContentString).str.slice(at),
  origin: at ? Y.createID(client, clock + at - 1) : (origin ?? left?.lastId ?? null),
  rightOrigin: rightOrigin ?? right?.id ?? null,
  parent: (parent as Y.XmlText)._item?.id ?? null,
})

/** Those of them that stand nowhere. */
function findMissing(change: Y.Transaction, lineage: Lineage, stray: Stray): Stray[] {
  const missing: Stray[] = []
  let isMissing = false
  for (let at = 0; at < stray.words.length; at++) {
    const id = Y.createID(stray.id.client, stray.id.clock + at)
    const wasMissing = isMissing
    isMissing = !lineage.findPresent(change, id)
    const last = missing.at(-1)
    const letter = stray.words[at] as string
    if (isMissing && wasMissing && last) last.words += letter
    else if (isMissing)
      missing.push({ ...stray, id, words: letter, origin: at ? Y.createID(id.client, id.clock - 1) : stray.origin })
  }
  return missing
}

/** The text that goes on with what stood before this item, in the same block or above it. */
function findAbove(change: Y.Transaction, lineage: Lineage, start: Y.Item | null): Y.XmlText | null {
  function search(item: Y.Item): Y.XmlText | null {
    if (item.content instanceof Y.ContentType) {
      const inside = [...itemsOf(item.content.type as Y.XmlFragment)]
      for (const each of inside.reverse()) {
        const found = search(each)
        if (found) return found
      }
      return null
    }
    const present = item.parentSub === null ? lineage.findPresent(change, item.lastId) : null
    return present && (Y.getItem(change.doc.store, present).parent as Y.XmlText)
  }
  for (let item = start; item; item = (item.parent as Y.XmlElement)._item)
    for (let { left } = item; left; { left } = left) {
      spend(1)
      const found = search(left)
      if (found) return found
    }
  return null
}

const pointNames = new Set(['listItem', 'taskItem'])
const isPoint = (type: unknown): type is Y.XmlElement => type instanceof Y.XmlElement && pointNames.has(type.nodeName)

/** Somebody has taken the line away while these were written in it: they get another one, below the same line as before. */
function beginLine(
  change: Y.Transaction,
  fragment: Y.XmlFragment,
  lineage: Lineage,
  { parent, origin, rightOrigin }: Stray,
): PlaceInText {
  const { store } = change.doc
  let above: Y.XmlText | null = null
  let place = fragment.length
  // What is inside of something was made right behind it.
  for (let letter = parent ?? origin ?? rightOrigin; letter && letter.clock >= 0; ) {
    const item: Y.Item | Y.GC = Y.getItem(store, letter)
    if (item instanceof Y.Item) {
      above = findAbove(change, lineage, item)
      let top: Y.Item | null = item
      while (top && top.parent !== fragment) top = (top.parent as Y.XmlElement | null)?._item ?? null
      if (top) {
        place = 0
        for (let left = top.left; left; { left } = left) if (!left.deleted && left.countable) place += left.length
        break
      }
    }
    letter = item.id.clock > 0 ? Y.createID(letter.client, item.id.clock - 1) : null
  }
  const line = new Y.XmlElement('paragraph')
  const text = new Y.XmlText()
  line.insert(0, [text])
  const block = above?.parent as Y.XmlElement | undefined
  const point = isPoint(block?.parent) ? block.parent : null
  const beside = point ?? block
  const list = beside?.parent as Y.XmlFragment | undefined
  if (beside && list) {
    const added = point ? new Y.XmlElement(point.nodeName) : line
    if (point) added.insert(0, [line])
    list.insert(list.toArray().indexOf(beside) + 1, [added])
  } else fragment.insert(place, [line])
  return { text, behind: null }
}

function bringBack(
  change: Y.Transaction,
  lineage: Lineage,
  stray: Stray,
  moved: Copy[],
  fragment?: Y.XmlFragment,
): boolean {
  const isAlone =
    fragment &&
    stray.id.client >= firstExactId &&
    (!stray.origin || !isNext(stray.origin, 1, stray.id) || stray.words.length >= minLettersOfLine)
  const place = findPlace(change, lineage, stray) ?? (isAlone ? beginLine(change, fragment, lineage, stray) : null)
  if (!place) return false
  const { id: of, words } = stray
  const copy = { id: insertBehind(change, place.text, place.behind, words), length: words.length, of }
  moved.push(copy)
  lineage.add(copy)
  const item = findLive(change.doc, of)
  if (item) {
    lineage.left.add(item.parent as Y.XmlText)
    removeLetters(change, of, words.length)
  }
  return true
}

/** Whether somebody has put something between these two, and knew both. Pages with former code don't say what they knew. */
function isWrittenBetween(lineage: Lineage, letter: Y.ID, next: Y.Item): boolean {
  const isGuess = ({ id }: Y.Item) => !isExactLetter(id) && !lineage.isCopy(id)
  for (let { left } = next; left && !Y.compareIDs(left.lastId, letter); { left } = left)
    if (!left.deleted && (isGuess(left) || Y.compareIDs(left.rightOrigin, next.id))) return true
  return false
}

/** Letters that were written behind one which somebody else has put elsewhere, without having heard of them. */
function bringAlong(change: Y.Transaction, fragment: Y.XmlFragment, lineage: Lineage, moved: Copy[]): void {
  const { doc } = change
  const texts = new Set<Y.XmlText>()
  for (const type of change.changed.keys() as Iterable<unknown>) if (type instanceof Y.XmlText) texts.add(type)
  for (const { of } of lineage.read(fragment, findNotes(change, fragment)))
    for (const id of lineage.findAll(of)) {
      const item = id.clock < Y.getState(doc.store, id.client) ? Y.getItem(doc.store, id) : null
      if (item?.parent instanceof Y.XmlText) texts.add(item.parent)
    }
  for (const text of texts) {
    if (text._item?.deleted) continue
    let before: Y.ID | null = null
    for (const item of [...itemsOf(text)]) {
      const { deleted, content, origin, id } = item
      if (deleted || !(content instanceof Y.ContentString)) continue
      const last: Y.ID | null = before
      before = item.lastId
      if (!origin || !(id.client >= firstExactId || lineage.isCopy(id))) continue
      if (last && Y.compareIDs(origin, last)) continue
      if (findLive(doc, origin)) {
        // Somebody else has begun to write behind the first letters of a word.
        if (!lineage.isNext(origin, id) || isWrittenBetween(lineage, origin, item)) continue
      } else {
        const present = lineage.findPresent(change, origin)
        if (!present || (last && Y.compareIDs(present, last)) || lineage.isStaying(id)) continue
        if (Y.getItem(doc.store, present).parent === text && !lineage.isNext(origin, id)) continue
      }
      if (bringBack(change, lineage, strayOf(item), moved)) before = last
    }
  }
}

export const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`

export function removeLetters(change: Y.Transaction, { client, clock }: Y.ID, length: number): void {
  for (let at = clock; at < clock + length; ) {
    const item = Y.getItemCleanStart(change, Y.createID(client, at))
    if (item.length > clock + length - at)
      Y.getItemCleanEnd(change, change.doc.store, Y.createID(client, clock + length - 1))
    at += item.length
    if (!item.deleted) item.delete(change)
  }
}

/** Behind the letter that stands for this one now, where somebody has put it elsewhere. */
export function findMoved(fragment: Y.XmlFragment, letter: Y.ID): Y.RelativePosition | null {
  const doc = fragment.doc as Y.Doc
  if (findLive(doc, letter)) return null
  const id = lineageOf(fragment).findPresent({ doc }, letter)
  const text = id && (Y.getItem(doc.store, id).parent as Y.XmlText)
  return text && Y.createRelativePositionFromTypeIndex(text, countLetters(text, id), -1)
}
