/** Carries out actions. Those of one request are one write: their changes, what must be recorded with them, and that it happened. */
import { checkAction } from '#contract/check'
import { type ActionName, findAction } from '#contract/define'
import { TavrikError } from '#shared/errors'
import type { Action, ActionCall, Change } from './action'
import type { Clock } from './clock'
import type { Commits } from './commits'
import type { Consequences } from './consequences'
import { log } from './log'
import { keyOf, type RecordKey } from './records'
import { makeRepeats, withPlaces, withRecords } from './repeats'
import type { Act, ActAlone, Caller, Runtime, Tell } from './runtime'

const actionFiles = import.meta.glob<Action>('./**/*.action.ts', { eager: true, import: 'default' })
const actions = new Map<string, Action>(Object.values(actionFiles).map(action => [action.name, action]))
const consequences = Object.values(import.meta.glob<Consequences>('./**/*.consequences.ts', { eager: true, import: 'default' }))

/** Who acts, and who is told of it. */
export interface Origin {
  caller: Caller
  tell: Tell
}
export interface Asked {
  /** Names this write among all of its person's; without one it is carried out each time. */
  uuid?: string
  action: ActionName
  identifiers: unknown
  payload: unknown
}
export interface Done {
  result: unknown
  /** What it changed. */
  records: RecordKey[]
}

const isOpenToGuests = (description: object | undefined) => Boolean(description && 'isOpenToGuests' in description)

export function makeActing(runtime: Runtime, commits: Commits, clock: Clock) {
  const { database } = runtime
  const repeats = makeRepeats(database)

  /** One after the other, all or none. */
  function actTogether({ caller, tell }: Origin, asked: readonly Asked[]): Promise<Done[]> {
    const now = clock.next()
    const changes: Change[] = []

    const prepare = ({ action: name, identifiers, payload }: Asked) => {
      const action = actions.get(name)
      if (!action) throw new TavrikError('NOT_FOUND', `There is no action ${name}`)
      if (!caller.user && !isOpenToGuests(findAction(name))) throw new TavrikError('UNAUTHENTICATED')
      const call = { runtime, database, caller, user: caller.user, now, act, ...checkAction({ action: name, identifiers, payload }) }
      return { action, call: call as unknown as ActionCall }
    }
    const run = ({ action, call }: ReturnType<typeof prepare>) => {
      const { result, changes: made } = action.run(call)
      changes.push(...made)
      return result
    }
    const act = ((action: ActionName, identifiers: unknown, payload: unknown) => run(prepare({ action, identifiers, payload }))) as Act

    const runOnce = (each: Asked): Done => {
      const prepared = prepare(each)
      const { onRepeat } = prepared.action
      const isKept = each.uuid !== undefined && onRepeat !== 'run'
      const remembered = isKept ? repeats.find(caller, each.uuid as string) : undefined
      if (remembered) {
        const result = typeof onRepeat === 'function' ? onRepeat(prepared.call) : withRecords({ database, caller }, remembered)
        return { result, records: remembered.records }
      }
      const from = changes.length
      const result = run(prepared)
      const made = changes.slice(from)
      const records = made.map(keyOf)
      if (isKept) repeats.keep(caller, each.uuid as string, now, { records, answer: onRepeat ? null : withPlaces(each.action, result, made) })
      return { result, records }
    }

    const about = { runtime, database, changes, user: caller.user, now }
    const write = () => {
      const done = asked.map(runOnce)
      for (const { record } of consequences) if (record && changes.length) changes.push(...record(about))
      return done
    }
    const follow = () => {
      for (const { tell: follows } of consequences) {
        try {
          if (changes.length) follows?.({ ...about, tell })
        } catch (error) {
          // The change is saved: whoever made it must not be told that it failed.
          log('After a change', error)
        }
      }
    }
    return commits.write(write, follow)
  }

  return {
    actTogether,
    actAs: (origin: Origin, nextUuid: () => string | undefined = () => undefined): ActAlone =>
      (async (action: ActionName, identifiers: unknown, payload: unknown) => {
        const [done] = await actTogether(origin, [{ uuid: nextUuid(), action, identifiers, payload }])
        return done?.result
      }) as ActAlone,
  }
}
export type Acting = ReturnType<typeof makeActing>
