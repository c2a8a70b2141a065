/** Carries out writes: what they change, what must be recorded with it, that it happened, and what follows. */
import { checkAction } from '#contract/check'
import { type ActionName, findAction } from '#contract/define'
import { isUuid } from '#contract/values'
import { TavrikError } from '#shared/errors/errors'
import { withinEffort } from '#shared/utils/effort'
import { hearLeftAlone } from '#shared/utils/left-alone'
import { type Action, type ActionCall, type ResourceChange, type RunAction, usualStepsAtOnce } from '../action'
import type { Clock } from '../clock'
import type { Cause, Consequences } from '../consequences'
import { log } from '../log'
import type { Act, ActAlone, Caller, Runtime, Tell, Write } from '../runtime'
import type { Commits } from './commits'
import { type LeftRecord, nameLeft, tellOfLeft } from './left-alone'
import { nextRound } from './pieces'
import { keyOf, type RecordKey } from './records'
import { makeRepeats, withFollowed, withPlaces, withRecords } from './repeats'
import { turns } from './turns'

const actionFiles = import.meta.glob<Action>('../**/*.action.ts', { eager: true, import: 'default' })
export const actions = new Map<string, Action>(Object.values(actionFiles).map(action => [action.name, action]))
export const consequences = Object.values(
  import.meta.glob<Consequences>('../**/*.consequences.ts', { eager: true, import: 'default' }),
)

/** Who acts, and the voice that tells the others of it. */
export interface Origin {
  caller: Caller
  tell: Tell
}
export interface WriteRequest {
  /** Names this write among all of its person's; without one it is carried out each time. */
  uuid?: string
  action: ActionName
  identifiers: unknown
  payload: unknown
  /** A part of the action, in place of all of it. */
  run?: RunAction
  /** It goes on with what a commit before has begun. */
  isContinued?: boolean
}
export interface WriteResult {
  result: unknown
  /** What it changed. */
  records: RecordKey[]
  /** What it left as somebody else had made it. */
  left?: readonly LeftRecord[] | undefined
}

/** A few seconds at most, of what grows with the filters and texts that a request names. */
const maxStepsOfWrite = 20_000_000

const isOpenToGuests = (description: object | undefined) => Boolean(description && 'isOpenToGuests' in description)

/**
 * A repeat is answered without asking for rights, so its uuid counts for the same action in the same place only. Places
 * are numbers; texts among the identifiers may be made or looked up anew with each request.
 */
const nameOfWrite = ({ uuid, action }: WriteRequest, identifiers: object) =>
  [uuid, action, ...Object.values(identifiers).filter(Number.isInteger).sort()].join('/')

/** One record, or one's own account: that happens all the time, and many of these share a commit. */
const isAboutOne = ({ identifiers }: WriteRequest) => {
  const names = Object.keys(identifiers ?? {})
  return names.length === 0 || names.includes('uuid')
}

/** Another text could be the short id of somebody else's record, or the name of something that every object has. */
function checkUuids(values: object | undefined): void {
  for (const [name, value] of Object.entries(values ?? {}))
    if (/^uuid$|U(uid|UID)$/.test(name) && value != null && !isUuid(value))
      throw new TavrikError('API_VALIDATION_FAILED', `${name} is no uuid`)
}

/**
 * Nobody is answered before the last action of a batch is done. One may fill a whole list, or search it. What the others
 * do besides is bounded: each could double what is there.
 */
const maxBesideLargest = {
  made: 2000,
  changed: 5000,
  searched: 200_000,
  /** Milliseconds of the processor, for work that no count shows. A thousand ordinary changes take one second. */
  worked: 10_000,
} as const
const readProcessorMs = () => {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}
type Effort = Record<keyof typeof maxBesideLargest, number>

export function makeActing(runtime: Runtime, commits: Commits, clock: Clock) {
  const { database } = runtime
  const repeats = makeRepeats(database)
  const causes = new WeakMap<ResourceChange, Cause>()
  const causeOf = (change: ResourceChange) => causes.get(change)

  /** What happens while one write is open. */
  function makeStep(caller: Caller, now: string, changes: ResourceChange[]) {
    const answers: WriteResult[] = []
    let searched = 0
    const countSearched = (records: number) => {
      searched += records
    }
    const prepare = ({ action: name, identifiers, payload }: WriteRequest) => {
      const action = actions.get(name)
      if (!action) throw new TavrikError('NOT_FOUND', `There is no action ${name}`)
      if (!caller.user && !isOpenToGuests(findAction(name))) throw new TavrikError('UNAUTHENTICATED')
      const checked = checkAction({ action: name, identifiers, payload })
      checkUuids(checked.identifiers)
      checkUuids(checked.payload)
      const call = { runtime, database, caller, user: caller.user, now, act, countSearched, ...checked }
      return { action, call: call as unknown as ActionCall }
    }
    const run = (
      { action, call }: ReturnType<typeof prepare>,
      { uuid, isContinued, run: runPart = action.run }: Pick<WriteRequest, 'uuid' | 'isContinued' | 'run'> = {},
    ) => {
      const { result, changes: made } = runPart(call)
      const { identifiers, payload } = call
      const cause = { action: action.name, identifiers, payload, uuid, isContinued } as Cause
      for (const change of made) {
        causes.set(change, cause)
        changes.push(change)
      }
      return result
    }
    const act = ((action: ActionName, identifiers: unknown, payload: unknown) =>
      run(prepare({ action, identifiers, payload }))) as Act

    const nameToRemember = (asked: WriteRequest, { action, call }: ReturnType<typeof prepare>) =>
      action.onRepeat === 'run' || !asked.uuid ? undefined : nameOfWrite(asked, call.identifiers)

    /** In steps that hold nobody up for long: one where it is small, or was done before. */
    const divide = (asked: WriteRequest): WriteRequest[] => {
      if (!actions.get(asked.action)?.divide) return [asked]
      const prepared = prepare(asked)
      const uuid = nameToRemember(asked, prepared)
      const isDone = uuid && repeats.find(caller, uuid)
      const steps = isDone ? [] : (prepared.action.divide?.(prepared.call, asked.uuid) ?? [])
      if (!steps.length) return [asked]
      return steps.map((step, number) => ({
        ...asked,
        ...(typeof step === 'function' ? { run: step as RunAction } : { payload: step }),
        // Only with the last one is it done.
        uuid: number === steps.length - 1 ? asked.uuid : undefined,
        isContinued: number > 0,
      }))
    }
    const actOnce = (asked: WriteRequest): WriteResult => {
      const prepared = prepare(asked)
      const { onRepeat } = prepared.action
      const uuid = nameToRemember(asked, prepared)
      const remembered = uuid && repeats.find(caller, uuid)
      if (remembered) {
        const result =
          typeof onRepeat === 'function' ? onRepeat(prepared.call) : withRecords({ database, caller }, remembered)
        return { result, records: remembered.records, left: remembered.left }
      }
      const from = changes.length
      const { result, left: noted } = hearLeftAlone(() => run(prepared, asked))
      const made = changes.slice(from)
      const records = made.map(keyOf)
      const { resource } = findAction(asked.action) as { resource: RecordKey[0] }
      const left = nameLeft(noted, [resource, prepared.call.identifiers])
      // Only the last step of a large action has one. The others may answer with what they left as it was.
      if (uuid) {
        const answer = onRepeat ? null : withPlaces(asked.action, result, made)
        repeats.keep(caller, uuid, now, { records, answer, left })
      }
      const done: WriteResult = { result, records, left }
      if (!onRepeat) answers.push(done)
      return done
    }
    /**
     * What follows from a write bears its time: a device that hears of it before the answer would take the older state
     * from there, and keep it.
     */
    function renewAnswers(followed: readonly ResourceChange[]): void {
      for (const done of answers) done.result = withFollowed({ database, caller }, done.result, followed)
    }
    /** Undefined where it is to be carried out in the usual way. */
    const actAlone = (asked: WriteRequest, write: Write): Promise<WriteResult> | undefined => {
      const { inSteps } = actions.get(asked.action) ?? {}
      if (!inSteps) return undefined
      const prepared = prepare(asked)
      const uuid = nameToRemember(asked, prepared)
      if (uuid && repeats.find(caller, uuid)) return undefined
      return inSteps({ ...prepared.call, write })?.then(async ({ result, changes: made }) => {
        const records = made.map(keyOf)
        const answer = withPlaces(asked.action, result, made)
        if (uuid) await write(step => ({ result: repeats.keep(caller, uuid, step.now, { records, answer }) }))
        return { result, records }
      })
    }
    return { act, actOnce, actAlone, divide, renewAnswers, now, changes, countSearches: () => searched }
  }

  /** One after the other, so that the other threads stay free. */
  async function prepareAll({ caller }: Origin, asked: readonly WriteRequest[]): Promise<void> {
    for (const { action, identifiers, payload } of asked) {
      const { prepare, readAhead } = actions.get(action) ?? {}
      await readAhead?.({ database, caller, identifiers, payload })
      if (prepare && caller.user)
        await prepare({ runtime, caller, payload: checkAction({ action, identifiers, payload }).payload } as never)
    }
  }

  function write<T>(
    { caller, tell }: Origin,
    work: (step: ReturnType<typeof makeStep>) => T,
    isLarge = true,
  ): Promise<T> {
    const now = clock.next()
    const changes: ResourceChange[] = []
    const about = { runtime, database, changes, user: caller.user, caller, now, causeOf }
    const change = () => turns(runtime).measure(caller, changeAll)
    const changeAll = () => {
      const step = makeStep(caller, now, changes)
      const result = withinEffort(maxStepsOfWrite, () => work(step))
      const made = changes.length
      if (made) {
        for (const { recordFirst } of consequences) changes.push(...(recordFirst?.(about) ?? []))
        for (const { check } of consequences) check?.(about)
        for (const { record } of consequences) changes.push(...(record?.(about) ?? []))
        for (const { schedule } of consequences) schedule?.(about)
        step.renewAnswers(changes.slice(made))
      }
      return result
    }
    const follow = () => {
      if (changes.length === 0) return
      const told = { tell, ...about }
      for (const consequence of consequences) {
        try {
          consequence.tell?.(told)
        } catch (error) {
          // The change is saved: whoever made it must not be told that it failed.
          log('What follows from a change', error)
        }
      }
    }
    return commits.write(change, follow, { isLarge })
  }

  /** Says which of several actions was refused. */
  function naming<T>({ uuid }: WriteRequest, act: () => T): T {
    try {
      return act()
    } catch (error) {
      if (error instanceof TavrikError && uuid) error.refusedAction = uuid
      throw error
    }
  }

  function actWithinBounds(step: ReturnType<typeof makeStep>, asked: readonly WriteRequest[]): WriteResult[] {
    const { actOnce, divide, changes, countSearches } = step
    const total: Effort = { made: 0, changed: 0, searched: 0, worked: 0 }
    const largest = { ...total }
    const kinds = Object.keys(total) as (keyof Effort)[]
    const refuse = () => new TavrikError('API_LIMIT_EXCEEDED', 'These actions do too much to be done at once')
    return asked.map(each => {
      if (kinds.some(kind => total[kind] - largest[kind] > maxBesideLargest[kind])) throw refuse()
      const from = changes.length
      const searchedBefore = countSearches()
      const workedBefore = readProcessorMs()
      const { maxStepsAtOnce = usualStepsAtOnce } = actions.get(each.action) ?? {}
      if (naming(each, () => divide(each)).length > maxStepsAtOnce) throw refuse()
      const done = naming(each, () => actOnce(each))
      const changed = changes.slice(from)
      const effort: Effort = {
        made: changed.filter(({ before }) => !before).length,
        changed: changed.length,
        searched: countSearches() - searchedBefore,
        worked: readProcessorMs() - workedBefore,
      }
      for (const kind of kinds) {
        total[kind] += effort[kind]
        largest[kind] = Math.max(largest[kind], effort[kind])
      }
      return done
    })
  }

  const writeAs =
    (origin: Origin, nextUuid: () => string | undefined = () => undefined): Write =>
    (change, options) => {
      const uuid = options && nextUuid()
      return write(origin, ({ act, now, changes }) => {
        const known = uuid && repeats.find(origin.caller, uuid)
        if (known) {
          tellOfLeft(database, origin, [known])
          return options.onRepeat()
        }
        const { result: made, left: noted } = hearLeftAlone(() => change({ act, now }))
        for (const each of made.changes ?? []) changes.push(each)
        const left = nameLeft(noted)
        if (uuid) repeats.keep(origin.caller, uuid, now, { records: [], answer: null, left })
        tellOfLeft(database, origin, [{ left }])
        return made.result
      })
    }

  /** A large one in steps. The last counts as the action when it is repeated. */
  async function actInSteps(origin: Origin, asked: WriteRequest): Promise<WriteResult> {
    const begun = makeStep(origin.caller, clock.next(), [])
    const alone = begun.actAlone(asked, writeAs(origin))
    if (alone) return alone
    const done: WriteResult[] = []
    const steps = begun.divide(asked)
    // Dividing takes a moment, too. The first round begins before others are heard.
    if (steps.length > 1) await nextRound()
    for (const each of steps) {
      if (steps.length > 1) await nextRound()
      done.push(await write(origin, ({ actOnce }) => actOnce(each), !isAboutOne(asked)))
    }
    const last = done.at(-1) as WriteResult
    const { join } = actions.get(asked.action) as Action
    const left = done.flatMap(each => each.left ?? [])
    return done.length > 1
      ? { ...last, left, ...(join && { result: join(done.map(({ result }) => result) as never) }) }
      : last
  }

  return {
    /** One after the other, all or none. */
    async actTogether(origin: Origin, asked: readonly WriteRequest[]): Promise<WriteResult[]> {
      await prepareAll(origin, asked)
      const [only] = asked
      return asked.length === 1 && only
        ? [await actInSteps(origin, only)]
        : write(origin, step => actWithinBounds(step, asked))
    },
    actAs: (origin: Origin, nextUuid: () => string | undefined = () => undefined): ActAlone =>
      (async (action: ActionName, identifiers: unknown, payload: unknown) => {
        const asked = { uuid: nextUuid(), action, identifiers, payload }
        const { prepare, readAhead } = actions.get(action) ?? {}
        if (prepare || readAhead) await prepareAll(origin, [asked])
        const done = await actInSteps(origin, asked)
        tellOfLeft(database, origin, [done])
        return done.result
      }) as ActAlone,
    writeAs,
  }
}
export type Acting = ReturnType<typeof makeActing>
