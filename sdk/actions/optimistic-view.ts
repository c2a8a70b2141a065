/**
 * What people see: the confirmed data with every queued action on top, in their order.
 *
 * A new action is applied to what is shown, an answer is laid beneath the later actions, and what other people change
 * is laid in where no queued action has a say. Only where the outcome could differ, the actions concerned are applied
 * anew.
 * So the cost of a change depends neither on the size of its list nor on the length of the queue.
 */
import { isEqual, partition } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { Stored } from '#contract/lists'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { ChangeListener, ChangeOrigin, DataState, DataStep, InMemoryDb, RecordChange, Stop } from '../interfaces'
import { noting } from '../storage/in-memory-db'
import { isOutdated } from '../storage/merge'
import { keyOf } from '../storage/state'
import { isAsMade, withServerValues } from './as-made'
import { findWatermark, makeGuesses } from './guesses'
import { type AnyHandler, actedOf, canBeShown } from './handlers'
import { ReadWriteSet, reachOf, watched } from './read-write-set'

interface Layer {
  action: QueuedAction
  changes: readonly RecordChange[]
  /** What it read or wrote. */
  reach: ReadWriteSet
}
type RecordAddress = Pick<RecordChange, 'resource' | 'identifiers'>

export interface OptimisticView {
  getData(): DataState
  onChange(listener: ChangeListener): Stop
  /** Shows the action at once, and answers with what it changed. */
  add(action: QueuedAction): readonly RecordChange[]
  /** A queued action has another payload than before. */
  replace(action: QueuedAction): void
  /** Takes back what these changed: they left the queue without an answer. */
  remove(uuids: Iterable<string>): void
  /** Shows nothing but what is confirmed. */
  clear(): void
  /**
   * Lays an answer into the confirmed data, as a part of that step: its actions leave with it. What the answer does not
   * name is written as the actions make it, since the server follows the same rules. But not where what is held may be
   * ahead of them: an entry that the server never changed would be wrong for good. Answers with those that are to be
   * looked up there. `changedNothing`: the server has found no entry that was meant.
   */
  settle(
    actions: readonly QueuedAction[],
    step: DataStep,
    merge: (step: DataStep) => void,
    options?: { changedNothing?: boolean },
  ): readonly RecordAddress[]
}

const withTimeOf = (before: unknown, after: unknown) =>
  before && after && (before as Stored).updated_at ? { ...after, updated_at: (before as Stored).updated_at } : after
const findNewestTime = (answered: readonly RecordChange[]): string | undefined =>
  answered
    .flatMap(({ resource, after }) =>
      resource === 'LIST_ENTRY' ? ((after as Stored | undefined)?.updated_at ?? []) : [],
    )
    .sort()
    .at(-1)
/** An entry that the copy has passed and does not have left it since the server answered: nothing would take it out again. */
function isGoneSince(held: DataState, { resource, before, after }: RecordChange): boolean {
  const entry = after as ListEntry | undefined
  if (resource !== 'LIST_ENTRY' || before || !entry?.updated_at || entry.deprecated_at) return false
  return entry.updated_at <= findWatermark(held, entry.listId)
}
/**
 * What was deleted is asked for after what has changed, and may be further: then it is one of these, or a new one, which
 * comes with the next update.
 */
function mayBeGone(held: DataState, { resource, before, after }: RecordChange): boolean {
  const { listId, updated_at, deprecated_at } = (after ?? {}) as Partial<ListEntry>
  if (resource !== 'LIST_ENTRY' || before || !listId || !updated_at || deprecated_at) return false
  const { nextDeletedEntriesWatermark } = held.get('LIST_SYNCHRONIZATION', { listId }) ?? {}
  return updated_at <= (nextDeletedEntriesWatermark?.updated_at ?? '')
}
const isWholeList = ({ resource }: RecordAddress) => resource === 'LIST_ENTRIES'
const isSame = (record: RecordAddress, one: unknown, other: unknown) =>
  one === other || (!isWholeList(record) && isEqual(one, other))

export function makeView(inMemoryDb: InMemoryDb, getHandler: (name: string) => AnyHandler): OptimisticView {
  let confirmed = inMemoryDb.getData()
  let shown = confirmed
  const layers = new Map<string, Layer>()
  const listeners = new Set<ChangeListener>()
  const guesses = makeGuesses(inMemoryDb)
  /** Their answer is being laid into the confirmed data. */
  let leaving: Layer[] = []

  function apply(state: DataState, action: QueuedAction, isFirstTime = false): { state: DataState; layer: Layer } {
    const reach = new ReadWriteSet()
    const handler = getHandler(action.action)
    try {
      const applied = state.change(step => {
        const seen = watched(step, reach)
        if (canBeShown(handler, seen, action)) handler.optimistic?.(seen, actedOf(action))
      })
      return { state: applied.state, layer: { action, changes: applied.changes, reach } }
    } catch (error) {
      // Later the rules may refuse it with reason: its own outcome can arrive before its answer. The server has the
      // last word.
      if (isFirstTime || !(error instanceof TavrikError))
        console.error('Optimistic update failed.', action.action, action.uuid, error)
      return { state, layer: { action, changes: [], reach } }
    }
  }

  /** One change a record, from what was held: what an earlier one of the actions made of it was never confirmed. */
  function changeTogether(held: DataState, actions: readonly QueuedAction[]): readonly RecordChange[] {
    const changes = new Map<string, RecordChange>()
    let made = held
    for (const action of actions) {
      const { state, layer } = apply(made, action)
      made = state
      for (const change of layer.changes) {
        const key = keyOf(change.resource, change.identifiers as never)
        const { before } = changes.get(key) ?? change
        changes.set(key, { ...change, before } as RecordChange)
      }
    }
    return [...changes.values()]
  }

  function tell(changes: readonly RecordChange[], origin: ChangeOrigin): void {
    for (const listener of listeners) {
      try {
        listener(changes, origin)
      } catch (error) {
        console.error('A listener to the data failed', error)
      }
    }
  }

  /** Tells which of these records are other than before. */
  function show(next: DataState, records: readonly RecordAddress[], origin: ChangeOrigin = {}): void {
    const before = shown
    shown = next
    const wholes = reachOf(records.filter(isWholeList))
    const distinct = new Map(records.map(record => [keyOf(record.resource, record.identifiers as never), record]))
    const changes = [...distinct.values()].flatMap((record): RecordChange[] => {
      const { resource, identifiers } = record
      const old = before.get(resource, identifiers)
      const now = next.get(resource, identifiers)
      const isToldWithItsList = !isWholeList(record) && wholes.meets(reachOf([record]))
      return isToldWithItsList || isSame(record, old, now) ? [] : [{ resource, identifiers, before: old, after: now }]
    })
    if (changes.length) tell(changes, origin)
  }

  /** Finds all actions that have to do with these records, and adds what else those have to do with. */
  function gather(outdated: ReadWriteSet, again: Set<Layer>): void {
    const written = reachOf([...layers.values()].flatMap(({ changes }) => changes))
    // An action is to find what it reads as it was when it came, without what later ones made of it.
    for (const layer of again) outdated.addAll(layer.reach, written)
    for (let known = -1; known < again.size; ) {
      known = again.size
      for (const layer of layers.values()) {
        if (again.has(layer) || !layer.reach.meets(outdated)) continue
        again.add(layer)
        outdated.addAll(layer.reach, written)
      }
    }
  }

  /**
   * Puts these records back to what is confirmed, and applies anew the actions that have to do with them. Names what
   * may be other than before.
   */
  function replay(
    state: DataState,
    outdated: ReadWriteSet,
    again = new Set<Layer>(),
  ): { state: DataState; records: RecordAddress[] } {
    gather(outdated, again)
    const replayed: Layer[] = []
    let next = state.change(step => outdated.copy(confirmed, step)).state
    for (const layer of layers.values()) {
      if (!again.has(layer)) continue
      const applied = apply(next, layer.action)
      next = applied.state
      replayed.push(applied.layer)
    }
    const fresh = reachOf(replayed.flatMap(({ changes }) => changes))
    if ([...layers.values()].some(layer => !again.has(layer) && layer.reach.meets(fresh))) {
      // This time they wrote something that others have to do with.
      outdated.addAll(fresh)
      return replay(state, outdated, again)
    }
    const records = [...again, ...replayed].flatMap(({ changes }) => changes)
    for (const layer of replayed) layers.set(layer.action.uuid, layer)
    return { state: next, records }
  }

  /** The confirmed data changed. */
  function follow(changes: readonly RecordChange[], origin: ChangeOrigin): void {
    const left = leaving
    leaving = []
    confirmed = inMemoryDb.getData()
    for (const layer of left) layers.delete(layer.action.uuid)
    if (layers.size + left.length === 0) {
      shown = confirmed
      tell(changes, origin)
      return
    }
    const taken = left.flatMap(layer => layer.changes)
    const records = [...changes, ...taken]
    if (layers.size === 0) {
      show(confirmed, records, origin)
      return
    }

    /** Each record as the actions that stay had found it. */
    const found = new Map<string, { record: RecordAddress; value: unknown }>()
    for (const change of changes)
      found.set(keyOf(change.resource, change.identifiers as never), { record: change, value: change.before })
    for (const change of taken)
      found.set(keyOf(change.resource, change.identifiers as never), { record: change, value: change.after })
    const outdated = new ReadWriteSet()
    const { state } = shown.change(step => {
      const others = lookAtLayers()
      for (const { record, value } of found.values()) {
        if (!layBeneath(step, record, value, others)) outdated.add(record.resource, record.identifiers)
      }
    })
    const replayed = outdated.isEmpty ? { state, records: [] } : replay(state, outdated)
    show(replayed.state, [...records, ...replayed.records], origin)
  }

  /** What all queued actions together read or wrote, and what they wrote. Put together when first asked. */
  function lookAtLayers(): { isTouched(record: RecordAddress): boolean; isChanged(record: RecordAddress): boolean } {
    let touched: ReadWriteSet | undefined
    let changed: ReadWriteSet | undefined
    return {
      isTouched(record) {
        if (!touched) {
          touched = new ReadWriteSet()
          for (const { reach } of layers.values()) touched.addAll(reach)
        }
        return touched.meets(reachOf([record]))
      },
      isChanged(record) {
        changed ??= reachOf([...layers.values()].flatMap(({ changes }) => changes))
        return changed.meets(reachOf([record]))
      },
    }
  }

  /** Lays what is confirmed now beneath the queued actions. False where they might make something else of it. */
  function layBeneath(
    step: DataStep,
    record: RecordAddress,
    found: unknown,
    { isTouched, isChanged }: ReturnType<typeof lookAtLayers>,
  ): boolean {
    const { resource, identifiers } = record
    const now = confirmed.get(resource, identifiers)
    if (now === found) return true
    const seen = step.get(resource, identifiers)
    const put = (value: unknown) => step.set(resource, identifiers, (value ?? null) as never)
    // Where a later action changed it, the answer to that one brings its time up to date.
    if (!isWholeList(record) && isAsMade(found, now))
      put(seen !== found && isChanged(record) ? withServerValues(seen, now) : now)
    else if (isTouched(record)) return false
    else put(now)
    return true
  }

  function remove(uuids: Iterable<string>): void {
    const gone = [...uuids].flatMap(uuid => layers.get(uuid) ?? [])
    if (gone.length === 0) return
    for (const layer of gone) layers.delete(layer.action.uuid)
    leaving = leaving.filter(layer => !gone.includes(layer))
    const records = gone.flatMap(({ changes }) => changes)
    const replayed = replay(shown, reachOf(records))
    show(replayed.state, [...records, ...replayed.records])
  }

  inMemoryDb.onChange(follow)
  return {
    getData: () => shown,
    onChange(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    add(action) {
      const { state, layer } = apply(shown, action, !action.wasSent)
      layers.set(action.uuid, layer)
      show(state, layer.changes)
      return layer.changes
    },
    replace(action) {
      const former = layers.get(action.uuid)
      if (!former) return
      const layer = { ...former, action }
      layers.set(action.uuid, layer)
      const { state, records } = replay(shown, reachOf(former.changes), new Set([layer]))
      show(state, records)
    },
    remove,
    clear: () => remove(layers.keys()),
    settle(actions, step, merge, { changedNothing = false } = {}) {
      const held = inMemoryDb.getData()
      const set: RecordAddress[] = []
      const answered = held.change(step => merge(noting(step, set))).changes
      // Also what it leaves as it is: a push may have brought the same before, or somebody else's later change.
      const named = reachOf(set)
      const own = changeTogether(held, actions)
      // With the time that they had: what others made of them meanwhile is still to come, and must not be taken for
      // older.
      const unnamed = own
        .filter(change => !named.meets(reachOf([change])))
        .map(change => ({ ...change, after: withTimeOf(change.before, change.after) }))
      // Somebody else's later change may have arrived before this answer.
      const current = answered.filter(
        change => !isOutdated((change.after ?? {}) as Stored, change.before as Stored) && !isGoneSince(held, change),
      )
      const ownReach = reachOf(own)
      const [doubtful, fresh] = partition(
        current,
        change => mayBeGone(held, change) && !ownReach.meets(reachOf([change])),
      )
      const until = findNewestTime(answered)
      // So may anything since an earlier attempt.
      const isAhead = current.length < answered.length || actions.some(({ wasSent }) => wasSent)
      const isUpToDate = ({ identifiers }: RecordAddress) =>
        until !== undefined && findWatermark(held, (identifiers as { listId: number }).listId) >= until
      const [unsure, sure] = partition(
        unnamed,
        change => change.resource === 'LIST_ENTRY' && (isAhead || changedNothing || isUpToDate(change)),
      )
      const guessed = until === undefined ? [] : guesses.note(sure, until)
      for (const { resource, identifiers, after } of [...sure, ...fresh])
        step.set(resource, identifiers, (after ?? null) as never)
      leaving = actions.flatMap(({ uuid }) => layers.get(uuid) ?? [])
      return [...unsure, ...guessed, ...doubtful]
    },
  }
}
