/**
 * What this page has done, and can take back or do again. What taking back means is decided by the store.
 * Always true: nothing stays on top that can never be taken back, or nobody would reach what lies below it.
 */
import { difference, uniq } from 'es-toolkit'
import type { CommandResultOf } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'

/** Each may be thousands of changes. */
const maxSteps = 1000

export interface History {
  note(change: UndoableChange): void
  undo(): Promise<null>
  redo(): Promise<null>
  /**
   * Takes a step back for good, whatever was done since: redo brings back nothing of it. A change that shares none is a
   * step of its own, under its uuid. `instead`: what takes it back, where its caller knows more of it than the store.
   */
  discard(step: string, instead?: () => Promise<unknown>): Promise<void>
  canDiscard(step: string): boolean
  getLastStep(): string | undefined
  /** What the next step back or forward is about, to be said after it. */
  getNextChange(direction: Direction): Pick<UndoableChange, 'action' | 'identifiers' | 'entryUuids'> | undefined
  /** Whoever knows the screens says what they are about. */
  followChangeContext(context: ChangeContext): void
}

/** Where the user was while making a change, so that undoing it can lead back there. */
export interface ChangeContext {
  getCurrent(): unknown
  /** False where the user lacks the right to do the opposite, such as archiving the entries that they may make. */
  mayTakeBack(change: Pick<UndoableChange, 'action' | 'identifiers'>): boolean
  restore(context: unknown): void
}

/** The action that was dispatched, by its name. */
export interface UndoableChange {
  uuid: string
  action: string
  /** What it was about. */
  identifiers?: unknown
  /** Of a change of many entries those that it names. */
  entryUuids?: readonly string[] | undefined
  /** Changes that share it are taken back together, and come back together. */
  step?: string
}

type Direction = 'undo' | 'redo'

/** Not that it failed this time: there is no way back, or the store does not know the change any more. */
const isLasting = (error: unknown) =>
  error instanceof TavrikError && ['BAD_REQUEST', 'NOT_FOUND', 'FORBIDDEN'].includes(error.key)

export function makeHistory(
  revert: (action: { uuid: string; wasDropped: boolean }) => Promise<CommandResultOf<'revertAction'>>,
  /** What the server does not have yet just leaves the queue. */
  isQueued: (uuid: string) => boolean = () => false,
): History {
  let done: string[] = []
  let undone: string[] = []
  /** Those that never reached the server are brought back under their own uuid. */
  const dropped = new Set<string>()
  const changes = new Map<string, Omit<UndoableChange, 'uuid'> & { place: unknown }>()
  let context: ChangeContext | undefined
  let isReverting = false
  const getStack = (direction: Direction) => (direction === 'undo' ? done : undone)

  async function revertOne(uuid: string, direction: Direction): Promise<void> {
    const { removeFromSourceStack, addToTargetStack } = await revert({ uuid, wasDropped: dropped.has(uuid) })
    if (!dropped.delete(uuid) && addToTargetStack.includes(uuid)) dropped.add(uuid)
    const change = changes.get(uuid)
    if (change) for (const added of addToTargetStack) changes.set(added, change)
    const without = (stack: string[]) => stack.filter(each => !removeFromSourceStack.includes(each))
    // What was done meanwhile stays on its stack.
    if (direction === 'undo') [done, undone] = [without(done), [...undone, ...addToTargetStack]]
    else [done, undone] = [[...done, ...addToTargetStack], without(undone)]
  }

  function forget(uuids: readonly string[], direction: Direction): void {
    const left = getStack(direction).filter(uuid => !uuids.includes(uuid))
    if (direction === 'undo') done = left
    else undone = left
  }

  /**
   * A step bears the name of the entry that it makes, with its first title. That goes as it is; and where it stays, because a
   * colleague has worked on it, it keeps its title. What is still to be sent would have nothing left to write to.
   */
  const isPartOfMade = (uuid: string, index: number, together: readonly string[]): boolean => {
    const { step, identifiers } = changes.get(uuid) ?? {}
    const isLater = index < together.length - 1
    return isLater && step !== undefined && (identifiers as { uuid?: string })?.uuid === step && !isQueued(uuid)
  }

  async function move(direction: Direction): Promise<null> {
    if (isReverting) throw new Error('Undo or redo in progress.')
    const stack = getStack(direction)
    const last = stack.at(-1)
    if (!last) throw new Error(`Nothing to ${direction}.`)
    isReverting = true
    const change = changes.get(last)
    const { step, place } = change ?? {}
    const together = step ? stack.filter(uuid => changes.get(uuid)?.step === step).reverse() : [last]
    try {
      // The server would refuse it only later, and that as a change that was not saved.
      if (direction === 'undo' && change && context?.mayTakeBack(change) === false && !isQueued(last))
        throw new TavrikError('FORBIDDEN')
      const left = direction === 'undo' ? together.filter(isPartOfMade) : []
      for (const uuid of difference(together, left)) await revertOne(uuid, direction)
      forget(left, direction)
      context?.restore(place)
      return null
    } catch (error) {
      // It is said once, and the next press reaches the change below.
      if (isLasting(error)) forget(together, direction)
      throw error
    } finally {
      isReverting = false
    }
  }

  const getStep = (uuid: string | undefined) => changes.get(uuid ?? '')?.step ?? uuid
  /** Makes room for one more. Whole steps go: half of one can't be taken back. */
  const forgetOldest = (stack: readonly string[]): string[] => {
    const steps = uniq(stack.map(getStep))
    if (steps.length < maxSteps) return [...stack]
    const kept = new Set(steps.slice(1 - maxSteps))
    return stack.filter(uuid => kept.has(getStep(uuid)))
  }

  return {
    note({ uuid, ...change }) {
      changes.set(uuid, { ...change, place: context?.getCurrent() })
      if (done.length >= maxSteps && getStep(uuid) !== getStep(done.at(-1))) done = forgetOldest(done)
      done = [...done, uuid]
      undone = []
    },
    followChangeContext(given) {
      context = given
    },
    undo: () => move('undo'),
    redo: () => move('redo'),
    canDiscard: step => done.some(uuid => getStep(uuid) === step),
    getLastStep: () => getStep(done.at(-1)),
    async discard(step, instead) {
      const uuids = done.filter(uuid => getStep(uuid) === step).reverse()
      // At once, or undo would take back the same changes meanwhile.
      forget(uuids, 'undo')
      if (instead) return void (await instead())
      // The others of its transaction go with it.
      const left = uuids.filter(isPartOfMade)
      for (const uuid of difference(uuids, left))
        forget((await revert({ uuid, wasDropped: dropped.has(uuid) })).removeFromSourceStack, 'undo')
    },
    getNextChange: direction => changes.get(getStack(direction).at(-1) ?? ''),
  }
}
