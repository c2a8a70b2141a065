/**
 * The entries of lists in use, in memory: one by one until somebody needs them all, and left when nobody has asked for
 * them for ten minutes, or sooner where memory gets short. Each thread holds its own.
 *
 * Always true: what lies here is what the database says. Whoever begins to read or write opens the list anew, and
 * whatever another thread wrote or an aborted write had changed is put right then. Nobody changes an entry in place.
 */
// Node.js has no dates of that kind yet, and filters and values rest on them.
import 'temporal-polyfill/global'
import { constants, PerformanceObserver } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { getHeapStatistics } from 'node:v8'
import type { Account } from '#contract/accounts'
import type { EntryMap, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { Watermark } from '#contract/synchronization'
import type { User } from '#contract/users'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { EntryPerson } from '#shared/entries/data'
import { findEnds, followEnds, type ListEnds } from '#shared/entries/ends'
import { type SubentryKeys, subentryKeysOf } from '#shared/entries/subentry-paths'
import type { Choice } from '#shared/queries/readable-list'
import { type KeptEntries, keepEntries } from '#shared/sorting/kept-entries'
import { readAccount, toPublicUser } from '../accounts/people'
import { nextRound } from '../core/pieces'
import { remembered } from '../core/remembered'
import { readElements } from '../elements/elements'
import { findFile } from '../files/records'
import type { Database } from '../runtime'
import { type CompleteEntry, completeWith, Rows } from './rows'

const findElementsTime = remembered(
  ['elements'],
  (database, listId: number) =>
    database.prepare('SELECT MAX(updated_at) AS changedAt FROM elements WHERE listId = ?').get(listId) as {
      changedAt: string | null
    },
)

const minute = 60_000
const listRests = 10 * minute
const resultRests = minute
/** Of the memory that a thread may use. Beyond it lists leave early: the rest is for the next one, and for answers. */
const fullShare = 0.6
/** In milliseconds, for whoever waits until another list is read. */
const turnRests = 20
/** Reading so many entries at once holds nobody up. */
const pieceLength = 500

interface SeenChoice extends Choice {
  /** The entry as the reader has it, if at all. The same entry must give the same values every time. */
  see(entry: ListEntry): ListEntry | undefined
}

/** A filtered and sorted list. What has changed since somebody last asked for it waits until the next one does. */
interface Result {
  kept: KeptEntries
  see: SeenChoice['see']
  /** Each entry as the result has it. */
  waiting: Map<string, ListEntry | undefined>
  usedAt: number
}

export class HeldList implements EntryMap {
  readonly listId: number
  readonly #database: Database
  readonly #rows: Rows
  readonly #entries = new Map<string, ListEntry>()
  readonly #results = new Map<string, Result>()
  /** Changed by writes that may still be taken back. */
  readonly #unsettled = new Set<string>()
  #readTo: Watermark | 'end' = { updated_at: '', id: 0 }
  #changedAt: string | null
  #isTakenBack = false
  #elementsChangedAt: string | null | undefined
  #complete: CompleteEntry = () => {}
  /** Worked out when somebody asks, and again when an entry has left one of them. */
  #ends: ListEnds | undefined
  /** The live fields, in their order. */
  elements: readonly ListElement[] = []
  elementsByUuid: Readonly<Record<string, ListElement>> = {}
  usedAt = 0

  constructor(database: Database, rows: Rows, listId: number) {
    this.#database = database
    this.#rows = rows
    this.listId = listId
    this.#changedAt = rows.findChangeTime(listId)
  }

  /** What a write has changed here does not stand in the database yet. */
  get isSettled(): boolean {
    return this.#unsettled.size === 0
  }
  get size(): number {
    while (this.readOn());
    return this.#entries.size
  }
  get(uuid: string): ListEntry | undefined {
    if (this.#readTo !== 'end' && !this.#knows(uuid)) this.#readAnew(uuid)
    return this.#entries.get(uuid)
  }
  values(): IterableIterator<ListEntry> {
    while (this.readOn());
    return this.#entries.values()
  }

  /** Brings the list to what the database says now. */
  renew(): void {
    this.#renewElements()
    this.#renewEntries()
  }
  #renewEntries(): void {
    const changedAt = this.#rows.findChangeTime(this.listId)
    if (changedAt === this.#changedAt && !this.#isTakenBack) return
    // A later time means that another thread wrote, an earlier one that a write was taken back.
    this.#rows.forget()
    for (const uuid of [...this.#unsettled, ...this.#rows.findChanged(this.listId, this.#changedAt ?? '')])
      this.#readAnew(uuid)
    this.#changedAt = changedAt
    this.#isTakenBack = false
  }

  /** Reads a piece of the list. False when there is no more. */
  readOn(): boolean {
    if (this.#readTo === 'end') return false
    if (this.#elementsChangedAt === undefined) this.#renewElements()
    const { entries, isEnd } = this.#rows.readAfter(this.listId, this.#readTo, pieceLength)
    for (const entry of entries) if (!this.#knows(entry.uuid)) this.#putRead(entry.uuid, entry)
    this.#readTo = isEnd ? 'end' : (entries.at(-1) as Watermark)
    return !isEnd
  }
  /** In the middle of a write the database is behind: it still has what was removed here. */
  #knows(uuid: string): boolean {
    return this.#entries.has(uuid) || this.#unsettled.has(uuid)
  }
  #readAnew(uuid: string): void {
    this.#putRead(uuid, this.#rows.find(this.listId, uuid))
  }
  #putRead(uuid: string, entry: ListEntry | undefined): void {
    if (entry) this.#complete(entry)
    this.#put(uuid, entry)
  }

  #renewElements(): void {
    const { changedAt } = findElementsTime(this.#database, this.listId)
    if (changedAt === this.#elementsChangedAt) return
    this.#elementsChangedAt = changedAt
    this.elements = readElements(this.#database, this.listId)
    this.elementsByUuid = Object.fromEntries(this.elements.map(element => [element.uuid, element]))
    const findStored = (id: number) => findFile(this.#database, id)?.file
    this.#complete = completeWith(this.elements, makePersonReader(this.#database), findStored)
    this.#results.clear()
    this.#ends = undefined
    for (const entry of this.#entries.values()) this.#putRead(entry.uuid, { ...entry })
  }

  /** A person bears another name than before. */
  outdatePeople(): void {
    this.#elementsChangedAt = undefined
  }

  /** Follows a write, which the database has to get as well. */
  change(uuid: string, entry: ListEntry | undefined, now: string): void {
    this.#put(uuid, entry)
    this.#unsettled.add(uuid)
    this.#changedAt = now
  }
  /** What was changed here never reached the database. */
  takeBack(): void {
    this.#isTakenBack = true
  }
  /** No write is open any more. Not each of them was saved: one may have failed while another went through. */
  settle(): void {
    if (this.#unsettled.size) this.#renewEntries()
    this.#unsettled.clear()
  }

  /** The keys of the tree, if the list has one. */
  #treeKeys(): SubentryKeys | undefined {
    const tree = this.elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)
    return tree && subentryKeysOf(tree)
  }
  ends(): ListEnds {
    this.#ends ??= findEnds(this.values(), this.#treeKeys())
    return this.#ends
  }

  #put(uuid: string, entry: ListEntry | undefined): void {
    const before = this.#entries.get(uuid)
    if (this.#ends) this.#ends = followEnds(this.#ends, before, entry, this.#treeKeys())
    for (const { waiting } of this.#results.values()) if (!waiting.has(uuid)) waiting.set(uuid, before)
    if (entry) this.#entries.set(uuid, entry)
    else this.#entries.delete(uuid)
  }

  /**
   * The entries that `choose` wants, in its order. The key stands for all that it depends on besides the entries and
   * fields.
   */
  keep(key: string, choose: () => SeenChoice): KeptEntries {
    const result = this.#results.get(key) ?? this.#work(choose())
    this.#results.set(key, result)
    const changes = [...result.waiting]
      .map(([uuid, before]) => ({ before, after: this.#entries.get(uuid) }))
      .filter(({ before, after }) => before !== after)
    try {
      result.kept.change(
        changes.map(({ before, after }) => ({
          before: before && result.see(before),
          after: after && result.see(after),
        })),
      )
    } catch (error) {
      // It has followed some of them, and nobody knows which.
      this.#results.delete(key)
      throw error
    }
    result.waiting.clear()
    result.usedAt = performance.now()
    return result.kept
  }
  #work({ order, isWanted, see }: SeenChoice): Result {
    const seen = Array.from(this.values(), see).filter(entry => entry !== undefined)
    return { kept: keepEntries(seen, order, isWanted), see, waiting: new Map(), usedAt: 0 }
  }

  leaveUnusedResults(): void {
    for (const [key, { usedAt }] of this.#results)
      if (usedAt < performance.now() - resultRests) this.#results.delete(key)
  }
}

/** Reads each person once. Whoever is known already need not be read at all. */
export function makePersonReader(database: Database, known?: User): (id: number) => EntryPerson | undefined {
  const people = new Map<number, EntryPerson | undefined>()
  if (known) people.set(known.id, toPublicUser(known as Account))
  return id => {
    if (!people.has(id)) {
      const account = readAccount(database, id)
      people.set(id, account && toPublicUser(account))
    }
    return people.get(id)
  }
}

export class HeldLists {
  readonly #database: Database
  readonly rows: Rows
  readonly #lists = new Map<number, HeldList>()
  readonly #preparing = new Map<number, Promise<void>>()
  #isMemoryShort = false
  #lastEntryId = 0
  /** Hears of the changes that no time in the database shows. Without a list they concern all. */
  onOutdated?: (listId?: number) => void
  /** Hears of each list that comes into memory, here or in the reader's thread. */
  onHeld?: (listId: number) => void

  constructor(database: Database) {
    this.#database = database
    this.rows = new Rows(database)
  }

  get count(): number {
    return this.#lists.size
  }

  #hold(listId: number): HeldList {
    const held = this.#lists.get(listId)
    const list = held ?? new HeldList(this.#database, this.rows, listId)
    this.#lists.set(listId, list)
    list.usedAt = performance.now()
    if (!held) this.onHeld?.(listId)
    return list
  }
  open(listId: number): HeldList {
    const list = this.#hold(listId)
    list.renew()
    return list
  }
  /** Lets others have their turn while a long list is read. */
  async prepare(listId: number): Promise<void> {
    if (!this.#preparing.has(listId) && (this.#isMemoryShort || this.#hold(listId).readOn()))
      this.#preparing.set(listId, this.#readRest(listId))
    await this.#preparing.get(listId)
  }
  /** The first of those that are being read. */
  #isNext(listId: number): boolean {
    return this.#preparing.keys().next().value === listId
  }
  async #readRest(listId: number): Promise<void> {
    try {
      do {
        await nextRound()
        while (this.#isMemoryShort && !this.#isNext(listId)) await wait(turnRests)
      } while (this.#database.isOpen && this.#hold(listId).readOn())
    } finally {
      this.#preparing.delete(listId)
    }
  }

  /** Given at once, so that one new entry can refer to another before either is written. */
  nextEntryId(): number {
    const stored = this.#database.prepare("SELECT seq FROM sqlite_sequence WHERE name = 'entries'").get() as
      | { seq: number }
      | undefined
    this.#lastEntryId = Math.max(this.#lastEntryId, stored?.seq ?? 0) + 1
    return this.#lastEntryId
  }

  /** A part of a write was taken back that had saved all its entries. */
  takeBack(): void {
    for (const list of this.#lists.values()) if (!list.isSettled) list.takeBack()
  }
  settle(): void {
    if (!this.#database.isTransaction) for (const list of this.#lists.values()) list.settle()
  }
  /** Fields and people are read anew together. */
  outdateElements(listId: number): void {
    this.#lists.get(listId)?.outdatePeople()
    this.onOutdated?.(listId)
  }
  outdatePeople(): void {
    for (const list of this.#lists.values()) list.outdatePeople()
    this.onOutdated?.()
  }

  /** Whoever needs one of them reads it anew. */
  leave(listIds: readonly number[]): void {
    for (const listId of listIds) this.#lists.delete(listId)
  }
  /**
   * Where memory is short, half of the lists leave each time, those first that nobody has asked for the longest. The
   * others are read one after the other, and begin anew if they have begun.
   */
  noteMemory(isShort: boolean): void {
    this.#isMemoryShort = isShort
    if (!isShort) return
    const free = [...this.#lists.values()].filter(list => list.isSettled && !this.#isNext(list.listId))
    const oldestFirst = free.sort((one, other) => one.usedAt - other.usedAt)
    this.leave(oldestFirst.slice(0, Math.ceil(free.length / 2)).map(({ listId }) => listId))
  }
  leaveUnused(): void {
    for (const [listId, list] of this.#lists) {
      if (list.usedAt < performance.now() - listRests) this.#lists.delete(listId)
      else list.leaveUnusedResults()
    }
  }
}

/** Lists that nobody uses leave memory. Answers with how to end that. */
export function keepTidy(lists: HeldLists): () => void {
  const tidying = setInterval(() => lists.leaveUnused(), 30_000)
  // What a full collection has left is in use.
  const watching = new PerformanceObserver(collections => {
    const kinds = collections.getEntries().map(entry => (entry as { detail?: { kind?: number } }).detail?.kind)
    if (!kinds.includes(constants.NODE_PERFORMANCE_GC_MAJOR)) return
    const { used_heap_size, heap_size_limit } = getHeapStatistics()
    lists.noteMemory(used_heap_size > fullShare * heap_size_limit)
  })
  watching.observe({ entryTypes: ['gc'] })
  return () => {
    clearInterval(tidying)
    watching.disconnect()
  }
}

const known = new WeakMap<Database, HeldLists>()
export function heldLists(database: Database): HeldLists {
  const lists = known.get(database) ?? new HeldLists(database)
  known.set(database, lists)
  return lists
}
