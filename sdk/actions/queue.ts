/**
 * The changes that the server has not confirmed, in the order in which they were made.
 *
 * Always true: what stands in here also stands on this device, but for the changes of transactions that are still open.
 * A queue belongs to one person; those of others are kept beside it and wait.
 */
import { omit, pick } from 'es-toolkit'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import { ChangeCallbackMixin } from '#shared/utils/callbacks'
import type { OptimisticState, QueueStorage, StoredAction, StoredChange } from '../interfaces'
import type { ChangeWrites } from './changes'
import { findPastedTooLarge, takeFormerQueue } from './former-queue'
import { type Secrets, takeSecrets } from './secrets'

export type Addition = StoredAction & {
  secrets?: Secrets | undefined
  /** What is to be stored with it. */
  changes: ChangeWrites
}
/** What was there before has nothing to add. */
type QueuedRecord = StoredAction &
  Partial<Addition> & {
    /**
     * Of those that it holds. Where they could not be taken off the device, they go with it: sent later, they would
     * undo it.
     */
    joinedNumbers?: readonly number[]
  }
type QueueListener = Parameters<OptimisticState['onQueueChange']>[0]

export interface Queue {
  load(): Promise<StoredChange[]>
  getOwner(): string
  setOwner(owner: string): void
  /** Whether changes wait here that this owner gets. */
  hasAnyOf(owner: string): boolean
  getAll(): readonly QueuedAction[]
  /** Of all that waits on this device, whosever it is. */
  getEverybodysUuids(): ReadonlySet<string>
  find(uuid: string): QueuedAction | undefined
  getSecrets(uuid: string): Secrets | undefined
  /** Gives the next change its place. */
  reserve(): { number: number; owner: string }
  /** The action is in the queue as soon as it is stored. */
  add(action: Addition): Promise<void>
  /** So are those of a transaction, and from then on they are sent. `how` holds for all of them. */
  commit(actions: readonly QueuedAction[], how?: Partial<QueuedAction>): Promise<void>
  /** Somebody typed them again. */
  giveSecrets(uuid: string, secrets: Secrets): void
  /** Replaces queued actions by their uuid. `isQuiet`: nobody needs to know. */
  update(actions: readonly QueuedAction[], options?: { isQuiet?: boolean }): Promise<void>
  remove(uuids: readonly string[], changes?: ChangeWrites): Promise<void>
  /** Of somebody who is not here. They lie in memory only. */
  forgetUncommitted(isGone: (action: QueuedAction) => boolean): void
  /** Leaves this action in place of those that it holds. */
  join(action: QueuedAction): Promise<void>
  onChange: OptimisticState['onQueueChange']
}

/** Until its transaction is committed, an action is neither stored nor sent. */
export const isOpen = ({ transactionId, dependentOnTransactionId, committed }: QueuedAction): boolean =>
  Boolean((transactionId || dependentOnTransactionId) && !committed)

/** Changes from a time when a device had one person only. They belong to the first one who comes. */
const anyone = '*'

/** What becomes of an action in the queue. */
const changingFields = ['wasSent', 'retryCount', 'attemptCount', 'error'] as const satisfies (keyof QueuedAction)[]

const isOwnedBy = (owner: string, action: QueuedRecord): boolean =>
  action.owner === owner || (action.owner === anyone && owner !== '')

const numbersOf = ({ number, joinedNumbers = [] }: QueuedRecord) => [number, ...joinedNumbers]

function apart(given: QueuedAction) {
  const { open: action, secrets } = takeSecrets(given)
  return { action, secrets }
}

/** The form that waited for the answer, and would have shown a failure, is gone: the user is asked like for any other. */
const withoutCaller = (action: QueuedAction): QueuedAction =>
  action.waitForServerResponse && action.manualErrorHandling ? { ...action, manualErrorHandling: false } : action

/** Nobody but its person can complete it. */
const withoutSecrets = (action: QueuedAction, missingSecrets: readonly string[]): QueuedAction => ({
  ...action,
  missingSecrets,
  error: new TavrikError('MISSING_PARAMETERS').toRecord(),
})

/** `onNotKept`: a new change could not be stored. */
export function makeQueue(storage: QueueStorage, onNotKept: (error: unknown) => void = () => {}): Queue {
  let kept = new Map<string, QueuedRecord>()
  let others: QueuedRecord[] = []
  let all: readonly QueuedAction[] | undefined
  let owner = ''
  let lastNumber = 0
  const listeners = ChangeCallbackMixin<Parameters<QueueListener>[0]>()

  const tell = (change: Parameters<QueueListener>[0]) => {
    all = undefined
    listeners.triggerChange(change)
  }
  const toStored = ({ number, owner, action, secrets }: QueuedRecord): StoredAction => ({
    number,
    owner,
    action,
    ...(secrets && { secretFields: [...Object.keys(secrets.payload), ...(secrets.captcha ? ['captcha'] : [])] }),
  })

  const store = (added: readonly QueuedRecord[]) =>
    storage
      .write({ actions: added.map(toStored), changes: added.flatMap(({ changes }) => changes ?? []) })
      .catch(error => {
        onNotKept(error)
        throw error
      })
  /** They wait like new ones, whatever the server has said of them. */
  async function dividePastes(changes: readonly StoredChange[]): Promise<StoredChange[]> {
    const pasted = new Set(findPastedTooLarge(others.map(({ action }) => action)).map(({ uuid }) => uuid))
    const isPasted = ({ uuid }: { uuid: string }) => pasted.has(uuid)
    const divide = <T extends object>(record: T) => ({ ...record, isDivisible: true })
    others = others.map(each =>
      isPasted(each.action)
        ? { ...each, action: { ...divide(omit(each.action, ['error'])), attemptCount: 0 } as QueuedAction }
        : each,
    )
    const divided = others.filter(({ action }) => isPasted(action))
    if (divided.length)
      await storage
        .write({
          actions: divided.map(toStored),
          states: divided.map(({ number, action }) => ({ number, state: pick(action, changingFields) })),
          changes: changes.filter(isPasted).map(divide),
        })
        .catch(error => console.error('The queue could not be written', error))
    return changes.map(change => (isPasted(change) ? divide(change) : change))
  }
  const keep = (added: readonly QueuedRecord[]) => {
    for (const each of added) kept.set(each.action.uuid, each)
    tell({ set: added.map(({ action }) => action) })
  }

  return {
    async load() {
      const { actions, states, changes } = await storage.load()
      const stateOf = new Map(states.map(({ number, state }) => [number, state]))
      others = actions.map(stored => {
        const action = withoutCaller({ ...stored.action, ...stateOf.get(stored.number) })
        return { ...stored, action: stored.secretFields ? withoutSecrets(action, stored.secretFields) : action }
      })
      lastNumber = Math.max(0, ...[...actions, ...changes].map(({ number }) => number))
      await takeFormerQueue(async former => {
        const known = new Set(others.map(({ action }) => action.uuid))
        const taken = former
          .filter(({ uuid }) => !known.has(uuid))
          .map(given => ({ number: ++lastNumber, owner: anyone, ...apart(given) }))
        await store(taken)
        others.push(...taken)
      }).catch(error => console.error('Changes of an earlier version could not be taken over', error))
      return dividePastes(changes)
    },
    getOwner: () => owner,
    hasAnyOf: owner => [...kept.values(), ...others].some(each => isOwnedBy(owner, each)),
    setOwner(next) {
      const everything = [...kept.values(), ...others].sort((one, other) => one.number - other.number)
      const removed = [...kept.keys()]
      owner = next
      const isNew = (each: QueuedRecord) => each.owner === anyone && owner !== ''
      const isOwn = (each: QueuedRecord) => isOwnedBy(owner, each)
      kept = new Map(everything.filter(isOwn).map(each => [each.action.uuid, { ...each, owner }]))
      others = everything.filter(each => !isOwn(each))
      const taken = everything.filter(isNew)
      if (taken.length)
        store(taken.map(each => ({ ...each, owner }))).catch(error =>
          console.error('The queue could not be written', error),
        )
      tell({ removed, set: [...kept.values()].map(({ action }) => action) })
    },
    getAll() {
      // Those that are stored first come in a little later than those of open transactions.
      all ??= [...kept.values()].sort((one, other) => one.number - other.number).map(({ action }) => action)
      return all
    },
    getEverybodysUuids: () =>
      new Set([...kept.values(), ...others].flatMap(({ action: { uuid, joined = [] } }) => [uuid, ...joined])),
    find: uuid => kept.get(uuid)?.action,
    getSecrets: uuid => kept.get(uuid)?.secrets,
    giveSecrets(uuid, secrets) {
      const former = kept.get(uuid)
      if (former) kept.set(uuid, { ...former, secrets })
    },
    reserve: () => ({ number: ++lastNumber, owner }),
    async add(addition) {
      if (!isOpen(addition.action)) await store([addition])
      if (addition.owner === owner) keep([addition])
      else others.push(addition)
    },
    async commit(actions, how) {
      const committed = actions.flatMap(action => {
        const former = kept.get(action.uuid)
        return former ? { ...former, action: { ...former.action, ...how, committed: true } } : []
      })
      await store(committed)
      // Not what was taken back meanwhile.
      keep(committed.filter(({ action }) => kept.has(action.uuid)))
    },
    async update(actions, { isQuiet = false } = {}) {
      const updated = actions.flatMap(action => {
        const former = kept.get(action.uuid)
        if (!former) return []
        const next = { ...former, action }
        kept.set(action.uuid, next)
        return isOpen(action) ? [] : [{ next, isOther: former.action.payload !== action.payload }]
      })
      all = undefined
      if (!isQuiet) tell({ set: actions.filter(({ uuid }) => kept.has(uuid)) })
      await storage.write({
        actions: updated.filter(({ isOther }) => isOther).map(({ next }) => toStored(next)),
        states: updated.map(({ next: { number, action } }) => ({ number, state: pick(action, changingFields) })),
      })
    },
    async remove(uuids, changes = []) {
      const removed = uuids.flatMap(uuid => kept.get(uuid) ?? [])
      for (const { action } of removed) kept.delete(action.uuid)
      if (removed.length) tell({ removed: removed.map(({ action }) => action.uuid) })
      const numbers = removed.flatMap(numbersOf)
      await storage.write({ actions: numbers, states: numbers, changes }).catch(error => {
        if (!isQuotaExceededError(error)) throw error
        // What was dropped must not be sent after the next start. Doing it again is possible until then.
        const gone = changes.map(change => (typeof change === 'number' ? change : change.number))
        return storage.write({ actions: numbers, states: numbers, changes: gone })
      })
    },
    forgetUncommitted(isGone) {
      others = others.filter(({ action }) => !isOpen(action) || !isGone(action))
    },
    async join(action) {
      const gone = (action.joined ?? []).flatMap(uuid => kept.get(uuid) ?? [])
      for (const { action } of gone) kept.delete(action.uuid)
      const last = kept.get(action.uuid) as QueuedRecord
      const numbers = [...gone.flatMap(numbersOf), ...(last.joinedNumbers ?? [])]
      const joined = { ...last, action, joinedNumbers: numbers }
      kept.set(action.uuid, joined)
      tell({ set: [action], removed: gone.map(({ action }) => action.uuid) })
      await storage.write({ actions: [toStored(joined), ...numbers], states: numbers })
    },
    onChange: listener => listeners.onChange(listener),
  }
}
