/**
 * The library can't move words: splitting, joining, moving and taking back write them anew. Here each copy says which words it
 * stands for. So a letter stays the same one wherever it goes, and whoever finds two of it knows that one is too much.
 *
 * The notes lie beside the text, among the attributes of its root, which no editor shows and none takes away.
 */
import * as Y from 'yjs'
import { spend } from '../utils/effort'
import { findLive, follow, isNext, nameOf, type SentUpdate } from './letters'
import { countLetters } from './texts'

/** So many letters from `id` on stand for those from `of` on. */
export interface Copy {
  id: Y.ID
  length: number
  of: Y.ID
}

/** Of one letter more. */
export function addCopy(copies: Copy[], id: Y.ID, of: Y.ID): void {
  const last = copies.at(-1)
  if (last && isNext(last.id, last.length, id) && isNext(last.of, last.length, of)) last.length++
  else copies.push({ id, length: 1, of })
}

const prefix = 'copies '

export function writeNotes(change: Y.Transaction, fragment: Y.XmlFragment, copies: readonly Copy[]): string {
  const { doc } = change
  const value = copies.flatMap(({ id, length, of }) => [id.client, id.clock, length, of.client, of.clock])
  const name = `${prefix}${doc.clientID} ${Y.getState(doc.store, doc.clientID)}`
  writeBeside(change, fragment, name, value)
  return name
}

/** Also when the library is about to tell of the change: then it belongs to that, but not to what its writer takes back. */
export function writeBeside(change: Y.Transaction, fragment: Y.XmlFragment, name: string, value: unknown): void {
  const { doc } = change
  const current = doc._transaction
  doc._transaction = change
  try {
    Y.XmlElement.prototype.setAttribute.call(fragment, name, value as never)
  } finally {
    doc._transaction = current
  }
}

/** Whether its writer has said what the new words stand for. Pages with former code don't. */
export const hasNotes = (change: Y.Transaction, fragment: Y.XmlFragment): boolean =>
  findNotes(change, fragment).size > 0

export const findNotes = ({ changed }: Y.Transaction, fragment: Y.XmlFragment): Set<string> =>
  new Set([...(changed.get(fragment as never) ?? [])].filter(name => name?.startsWith(prefix))) as Set<string>

/** Further away nobody looks for a letter. */
export const maxNeighbours = 1000

/** Letters of others that were written a moment ago. */
export const maxWaiting = 100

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

export function readNote({ _map }: Y.XmlFragment, name: string): Copy[] {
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

type DeletedRanges = NonNullable<ReturnType<Y.Transaction['deleteSet']['clients']['get']>>

/** What stands for the place of letters that somebody has put on another level of their list, or that went along. */
export const onOtherLevel = Y.createID(0, -4)

/** What is known of the copies in a document. */
export class Lineage {
  readonly #notes = new Map<string, Copy[]>()
  readonly #copies = new Ranges()
  /** By what they stand for. */
  readonly #madeOf = new Ranges()

  /** From which letters went elsewhere. */
  readonly left = new Set<Y.XmlText>()
  /** Letters that were written among words which somebody has taken away. They may come back elsewhere. */
  waiting: Stray[] = []
  /**
   * What its own writer has taken away again, and spaces that went without their line: whatever was typed behind it begins with a
   * whole word.
   */
  takenBack = Y.createDeleteSet()
  /** What is coming. Where its place is gone, the text itself forgets it at once. */
  sent: SentUpdate['structs'] = []
  /** Letters that were brought along here before all texts have met. */
  forNow: readonly Copy[] = []
  /** Letters that were left where they are while those before them went elsewhere. */
  readonly #staying = new Set<string>()
  readonly #onOtherLevel = new Ranges()

  keepForNow(copies: readonly Copy[]): void {
    this.forNow = [...this.forNow, ...copies].slice(-maxWaiting)
  }

  /** `isSpared`: of what somebody else had taken away. */
  noteTakenBack(change: Y.Transaction, { structs, ds }: SentUpdate, isSpared: (letter: Y.ID) => boolean): void {
    const { clients } = this.takenBack
    const add = (client: number, ranges: DeletedRanges) => {
      if (ranges.length) clients.set(client, [...(clients.get(client) ?? []), ...ranges].slice(-maxWaiting))
    }
    for (const client of new Set(structs.map(({ id }) => id.client))) {
      const removed = ds.clients.get(client) ?? []
      add(
        client,
        removed.filter(({ clock, len }) => !isSpared(Y.createID(client, clock + len - 1))),
      )
    }
    Y.iterateDeletedStructs(change, Y.mergeDeleteSets([change.deleteSet]), item => {
      if (!(item instanceof Y.Item && item.content instanceof Y.ContentString)) return
      const { id, parent, content } = item
      if ((parent as Y.XmlText)._item?.deleted) return
      add(
        id.client,
        [...content.str.matchAll(/\s/g)].map(({ index }) => ({ clock: id.clock + index, len: 1 })),
      )
    })
    this.takenBack = Y.mergeDeleteSets([this.takenBack])
  }

  isStaying(letter: Y.ID): boolean {
    return this.#staying.size > 0 && this.findAll(letter).some(id => this.#staying.has(nameOf(id)))
  }

  isOnOtherLevel(letter: Y.ID): boolean {
    return this.#onOtherLevel.findNear(letter).some(({ id, length }) => follow(letter, id, length, id))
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
        if (!isThere(copy.id, length)) continue
        if (Y.compareIDs(copy.of, onOtherLevel)) this.#onOtherLevel.add(copy.id, length, copy)
        if (!isThere(copy.of, length)) continue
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
    this.#copies.add(copy.id, copy.length, copy)
    this.#madeOf.add(copy.of, copy.length, copy)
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
  isNext({ doc: { store } }: Pick<Y.Transaction, 'doc'>, letter: Y.ID, next: Y.ID): boolean {
    const [first, second] = [this.#findOriginal(letter), this.#findOriginal(next)]
    if (isNext(first, 1, second)) return true
    if (!isNext(first, 2, second)) return false
    // With the first letter of a line its editor writes how that is aligned. It may be forgotten since.
    const between: Y.Item | Y.GC = Y.getItem(store, Y.createID(first.client, first.clock + 1))
    return !(between instanceof Y.Item && between.parentSub === null)
  }

  /** What was written anew of this very one. */
  findCopies(letter: Y.ID): Y.ID[] {
    return this.#madeOf.findNear(letter).flatMap(({ id, length, of }) => follow(letter, of, length, id) ?? [])
  }

  /** All that stand for the same letter. Whoever reads a stored text learns of them in any order. */
  findAll(letter: Y.ID): Y.ID[] {
    const all = [this.#findOriginal(letter)]
    for (const each of all)
      for (const copy of this.findCopies(each)) if (!all.some(known => Y.compareIDs(known, copy))) all.push(copy)
    return all
  }

  /** The letter that stands for this one now. */
  findPresent({ doc }: Pick<Y.Transaction, 'doc'>, letter: Y.ID): Y.ID | null {
    return this.findAll(letter).find(id => findLive(doc, id)) ?? null
  }
}

const lineages = new WeakMap<Y.XmlFragment, Lineage>()

export function lineageOf(fragment: Y.XmlFragment): Lineage {
  const lineage = lineages.get(fragment) ?? new Lineage()
  lineages.set(fragment, lineage)
  return lineage
}

/** Letters that somebody wrote, as they were sent: where their line is gone, the library forgets at once what they said. */
export interface Stray {
  id: Y.ID
  words: string
  /** Beside which letters they were written. */
  origin: Y.ID | null
  rightOrigin: Y.ID | null
  /** The letter behind them, if their writer knew it. */
  next?: Y.ID | null
  /** The text in which they were written, where nothing stands beside them. */
  parent?: Y.ID | null
}

/** Behind the letter that stands for this one now, where somebody has put it elsewhere. */
export function findMoved(fragment: Y.XmlFragment, letter: Y.ID): Y.RelativePosition | null {
  const doc = fragment.doc as Y.Doc
  if (findLive(doc, letter)) return null
  const id = lineageOf(fragment).findPresent({ doc }, letter)
  const text = id && (Y.getItem(doc.store, id).parent as Y.XmlText)
  return text && Y.createRelativePositionFromTypeIndex(text, countLetters(text, id), -1)
}
