/** What this page has done, and can take back or do again. What taking back means is decided by the store. */
import type { CommandResultOf } from '#contract/define'

const mostKept = 1000

export interface History {
  note(change: Change): void
  undo(): Promise<null>
  redo(): Promise<null>
  /** What the next step back or forward is about, to be said after it. */
  getNextChange(direction: 'undo' | 'redo'): Change | undefined
  /** Whoever knows the screens says what they are about. */
  followChangeContext(context: ChangeContext): void
}

/** Where the user was while making a change, so that undoing it can lead back there. */
export interface ChangeContext {
  getCurrent(): unknown
  restore(context: unknown): void
}

/** The action that was dispatched, by its name. */
export interface Change {
  uuid: string
  action: string
}

export function makeHistory(
  revert: (action: { uuid: string; wasDropped: boolean }) => Promise<CommandResultOf<'revertAction'>>,
): History {
  let done: string[] = []
  let undone: string[] = []
  /** Those that never reached the server are brought back under their own uuid. */
  const dropped = new Set<string>()
  const actions = new Map<string, string>()
  const contexts = new Map<string, unknown>()
  let context: ChangeContext | undefined
  let isReverting = false

  async function move(uuid: string | undefined, direction: 'undo' | 'redo'): Promise<null> {
    if (isReverting) throw new Error('Undo or redo in progress.')
    if (!uuid) throw new Error(`Nothing to ${direction}.`)
    isReverting = true
    try {
      const { removeFromSourceStack, addToTargetStack } = await revert({ uuid, wasDropped: dropped.has(uuid) })
      if (!dropped.delete(uuid) && addToTargetStack.includes(uuid)) dropped.add(uuid)
      const action = actions.get(uuid) ?? ''
      for (const added of addToTargetStack) {
        actions.set(added, actions.get(added) ?? action)
        contexts.set(added, contexts.get(uuid))
      }
      const without = (stack: string[]) => stack.filter(each => !removeFromSourceStack.includes(each))
      // What was done meanwhile stays on its stack.
      if (direction === 'undo') [done, undone] = [without(done), [...undone, ...addToTargetStack]]
      else [done, undone] = [[...done, ...addToTargetStack], without(undone)]
      if (contexts.has(uuid)) context?.restore(contexts.get(uuid))
      return null
    } finally {
      isReverting = false
    }
  }

  return {
    note({ uuid, action }) {
      done = [...done, uuid].slice(-mostKept)
      undone = []
      actions.set(uuid, action)
      if (context) contexts.set(uuid, context.getCurrent())
    },
    followChangeContext(given) {
      context = given
    },
    undo: () => move(done.at(-1), 'undo'),
    redo: () => move(undone.at(-1), 'redo'),
    getNextChange(direction) {
      const uuid = (direction === 'undo' ? done : undone).at(-1)
      return uuid === undefined ? undefined : { uuid, action: actions.get(uuid) ?? '' }
    },
  }
}
