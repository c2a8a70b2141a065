/** One change of entries, as the shared rules make it: in memory at once, in the database when they are done. */
import { memoize } from 'es-toolkit'
import { baseOf } from '#contract/base'
import type { ListEntry } from '#contract/entries'
import type { EntryOrigin, EntryStep } from '#shared/entries/data'
import { typeNameOf } from '#shared/entries/rules'
import { makeShortId, readerOf } from '../accounts/people'
import type { ResourceChange } from '../action'
import { remembered } from '../core/remembered'
import { findTakeable } from '../files/rights'
import { findRecord } from '../lists/records'
import { mayAuthorRefer, mayReferTo } from '../rights/referring'
import type { WriteContext } from '../rights/rights'
import { type EntryAddress, followFormulas } from './formulas'
import { noteFilesOfEntries } from './held-files'
import { type HeldList, type HeldLists, heldLists, makePersonReader } from './held-lists'
import { findReadScope } from './visible-list'

const findList = remembered(['lists'], (database, listId: number) => findRecord(database, 'lists', listId))

/** Only who knows an entry's list, and the rules, write into its history. */
const ownLastChangesNaming = `SELECT 1 FROM
  (SELECT content FROM activities WHERE listEntryId = ? AND userId = ? ORDER BY id DESC LIMIT 50) WHERE instr(content, ?)`

interface Touched extends EntryAddress {
  before: ListEntry | undefined
  after: ListEntry | undefined
  /** As the database has it. */
  saved: ListEntry | undefined
  origin?: EntryOrigin
}

/** The values that name entries of other lists. */
const referenceKeysOf = ({ elements }: HeldList) =>
  elements.filter(element => typeNameOf(element) === 'References').map(({ uuid }) => `${uuid}_references` as const)

/** What one change writes. */
function makeWrites(held: HeldLists, now: string) {
  const opened = new Map<number, HeldList>()
  const touched: Touched[] = []
  /** The same by list and uuid. */
  const byList = new Map<number, Map<string, Touched>>()
  const findTouched = ({ listId, uuid }: EntryAddress) => byList.get(listId)?.get(uuid)
  function touch(address: EntryAddress): Touched {
    const known = findTouched(address)
    if (known) return known
    const { listId, uuid } = address
    const before = entries(listId).get(uuid)
    const each = { listId, uuid, before, saved: before, after: before }
    const ofList = byList.get(listId) ?? new Map<string, Touched>()
    byList.set(listId, ofList.set(uuid, each))
    touched.push(each)
    return each
  }
  const unsaved = new Set<Touched>()
  /** What rests on these is still to be worked out. */
  let unfollowed = new Set<EntryAddress>()
  /** Once each, because a list that is opened anew forgets what the database does not have yet. */
  const entries = (listId: number): HeldList => {
    const list = opened.get(listId) ?? held.open(listId)
    opened.set(listId, list)
    return list
  }

  return {
    entries,
    write(listId: number, uuid: string, after: ListEntry | undefined): void {
      const each = touch({ listId, uuid })
      each.after = after
      unsaved.add(each)
      unfollowed.add(each)
      entries(listId).change(uuid, after, now)
    },
    isNew(entry: ListEntry): boolean {
      const each = findTouched(entry)
      return each !== undefined && !each.before
    },
    /** What it did so far, one change an entry. */
    changes: (): (ResourceChange & { resource: 'LIST_ENTRY' })[] =>
      touched.flatMap(({ before, after, origin }) =>
        before || after ? [{ resource: 'LIST_ENTRY', before, after, ...(origin && { origin }) }] : [],
      ),
    noteOrigin(copy: ListEntry, origin: EntryOrigin): void {
      const each = findTouched(copy)
      if (each) each.origin = origin
    },
    /** Lets the formulas follow, which write entries themselves. */
    follow(follow: (changed: readonly EntryAddress[]) => void): void {
      if (unfollowed.size) follow([...unfollowed])
      unfollowed = new Set()
    },
    /** Writes to the database what is not there yet: before anybody opens the lists on another way. */
    save(): void {
      const keysOf = memoize((listId: number) => referenceKeysOf(entries(listId)))
      for (const each of unsaved) {
        const { saved, after } = each
        if (after && saved) held.rows.update(after)
        else if (after) held.rows.insert(after)
        else if (saved) held.rows.delete(saved, now)
        const keys = after ? keysOf(after.listId) : []
        // All of them: another field may still name the entry that one has lost.
        if (after && keys.some(key => after[key] !== saved?.[key]))
          held.rows.refer(
            after,
            keys.flatMap(key => saved?.[key] ?? []),
            keys.flatMap(key => after[key] ?? []),
          )
        each.saved = after
      }
      unsaved.clear()
    },
    takeBack(): void {
      for (const list of opened.values()) list.takeBack()
    },
  }
}

export interface EntryWriteStep
  extends Omit<EntryStep, 'entries' | 'noteOrigin'>,
    Omit<ReturnType<typeof makeWrites>, 'write' | 'takeBack' | 'follow'> {
  /** Works out all that rests on the entries of these lists. */
  workOut(listIds: readonly number[]): void
  /** What it writes elsewhere are the words of this entry, which the person need not have read. */
  passOnWordsOf(entry: ListEntry): void
}

/** All that `change` does, or nothing when it throws. */
export function changeEntries<T>(
  writing: WriteContext & { payload?: unknown },
  change: (step: EntryWriteStep) => T,
): { result: T; changes: ResourceChange[] } {
  const { database, caller, now } = writing
  const held = heldLists(database)
  const { write, takeBack, entries, isNew, changes, noteOrigin, ...writes } = makeWrites(held, now)
  const save = () => {
    writes.follow(changed => followFormulas({ database, held, step }, changed))
    writes.save()
  }
  let { wordsOf } = caller
  const isUndo = baseOf((writing.payload ?? {}) as object).undoes !== undefined
  const findOwnSight = memoize((listId: number) => findReadScope(writing, entries(listId)))
  const step: EntryWriteStep = {
    entries,
    isNew,
    changes,
    noteOrigin,
    save,
    now,
    user: readerOf(caller),
    list: listId => findList(database, listId),
    elements: listId => entries(listId).elementsByUuid,
    ends: listId => entries(listId).ends(),
    mayReferTo: listId => mayReferTo(writing, listId),
    mayAuthorRefer: element => mayAuthorRefer(database, element),
    sees(listId, uuid) {
      const entry = entries(listId).get(uuid)
      return entry !== undefined && findOwnSight(listId)?.sees(entry) === true
    },
    hasTakenFrom: (entry, uuid) =>
      caller.user !== undefined &&
      database.prepare(ownLastChangesNaming).get(entry.id as number, caller.user.id, uuid) !== undefined,
    person: makePersonReader(database, caller.user),
    file: memoize((fileId: number) => findTakeable(writing, fileId, isUndo)),
    put(entry) {
      const { id = held.nextEntryId(), shortId = makeShortId() } = entries(entry.listId).get(entry.uuid) ?? {}
      const own = { id, shortId, sortOrder: Number(entry.sortOrder), updated_at: now }
      // One that has these names already need not be copied to get them.
      const after =
        entry.id && entry.shortId
          ? Object.assign(held.rows.shape(entry), own)
          : held.rows.shape(Object.assign({}, entry, own))
      write(entry.listId, entry.uuid, after)
      return after
    },
    remove: (listId, uuid) => write(listId, uuid, undefined),
    passOnWordsOf({ id }) {
      wordsOf = { holder: 'entries', holderId: id as number }
    },
    workOut: listIds =>
      followFormulas(
        { database, held, step },
        listIds.flatMap(listId => Array.from(entries(listId).values(), ({ uuid }) => ({ listId, uuid }))),
        // Not these entries have changed, but what is read of them.
        { isQuiet: true },
      ),
  }
  try {
    const result = change(step)
    save()
    const made = changes()
    noteFilesOfEntries({ database, now, caller: { ...caller, wordsOf } }, made, { entries, isUndo })
    return { result, changes: made }
  } catch (error) {
    takeBack()
    throw error
  }
}
