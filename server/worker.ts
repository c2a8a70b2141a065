/**
 * Work behind the requests: mails that wait, reminders that fall due, what follows later from a change. An area says what is
 * next, and how it is done; here it is decided when, and what becomes of a failure.
 *
 * Always true: no failure ends the server, holds up what waits behind it, or is the last try. What has gone out doesn't go
 * out again because it could not be written down.
 */
import { log } from './log'
import type { Runtime } from './runtime'
import { defineService, type Service } from './service'

type Key = string | number
export interface Job {
  /** By which it is known while it waits, and after a restart. */
  key: Key
  /** When it is due, in milliseconds since 1970. Now without it. */
  at?: number
}

export interface WorkerState {
  /** Those that are under way, or rest after a failure: whoever asks for few jobs leaves them out. */
  others: readonly Key[]
  /** When something was done last; at first, when the server began. For what is done every so often. */
  doneAt: number
}
export interface Working {
  runtime: Runtime
  /** The server is about to stop. */
  signal: AbortSignal
  /** How often this job has failed or was postponed. */
  failures: number
  /** Whether nothing else of its kind is under way. */
  isAlone(): boolean
}

export interface WorkerDescription<J extends Job> {
  /** For the log, such as "Mails". */
  about: string
  /** The next ones, in their order. Asked again when those that are due are done, and when another one falls due. */
  next(runtime: Runtime, known: WorkerState): readonly J[]
  /**
   * What it answers with writes down that the job is done. If that fails, it alone is tried again. Whatever throws is
   * tried again as a whole: see also `Postponed`.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: most have nothing to answer with.
  work(job: J, working: Working): Promise<(() => unknown) | void>
  /** Writes down that a job will never be done, once it has failed often. Without it, it is tried for ever. */
  giveUp?(job: J, runtime: Runtime): Promise<unknown>
  /** So many are under way at the same time. */
  lanes?: number
  /** In milliseconds: what the server waits for when it stops, and a job has begun. Else what has gone out is not written down. */
  farewellMs?: number
  /** Nothing is under way any more. */
  onIdle?(): void
}

export interface Worker {
  /** There may be something to do, now or in so many milliseconds. Costs nothing when it is called often. */
  wake(afterMs?: number): void
  /** Whatever was in the way may be gone: tries now what would wait for its next try. */
  retry(): void
  /** Nothing of this kind could be done when it was tried last. */
  isHeldUp(): boolean
  /** Resolves when nothing is under way or due. */
  rest(): Promise<void>
}

/** Thrown by `work` where it is no fault: the job waits for so long, or with `forAll` everything of its kind. */
export class Postponed extends Error {
  readonly pauseOf: (times: number) => number
  readonly isForAll: boolean
  constructor(pause: number | ((times: number) => number), { forAll = false } = {}) {
    super('Postponed')
    this.pauseOf = typeof pause === 'number' ? () => pause : pause
    this.isForAll = forAll
  }
}

/** Timers stand still while a machine sleeps. */
const maxSleepMs = 60_000
const pauseAfterFailure = 10_000
const maxPauseMs = 10 * 60_000
const maxResting = 10_000
/** Of different jobs, one after the other. Then it lies in what all need: the disk may be full. */
const maxFailuresInRow = 10
/** In about five minutes. */
const triesBeforeGivingUp = 5
const usualFarewellMs = 3000

export function defineWorker<J extends Job>(description: WorkerDescription<J>): Service<Worker> {
  const { about, next, work, giveUp, lanes = 1, farewellMs = usualFarewellMs, onIdle } = description
  return defineService(runtime => {
    const end = new AbortController()
    const underWay = new Map<Key, Promise<void>>()
    const resting = new Map<Key, { until: number; times: number }>()
    /** Done, but not written down. */
    const undone = new Map<Key, () => unknown>()
    /** While nothing more can be done side by side than `lanes`, or nothing at all. */
    let heldUp = { until: 0, lanes: 0, times: 0 }
    let failuresInRow = 0
    let found: J[] = []
    let doneAt = Date.now()
    let timer: NodeJS.Timeout | undefined
    let wakesAt = Number.POSITIVE_INFINITY
    const whenAtRest: (() => void)[] = []

    function wake(afterMs = 0): void {
      const time = Math.min(Math.max(afterMs, 0), maxSleepMs)
      if (end.signal.aborted || performance.now() + time >= wakesAt) return
      clearTimeout(timer)
      wakesAt = performance.now() + time
      timer = setTimeout(() => {
        wakesAt = Number.POSITIVE_INFINITY
        found = []
        goOn()
      }, time)
    }

    /** Undefined where none is due. Then it wakes in time. */
    function findDue(): J | undefined {
      const now = Date.now()
      // Some of it may have been deleted meanwhile.
      if (resting.size > maxResting) resting.clear()
      for (const { until } of resting.values()) if (until > now) wake(until - now)
      const isResting = (key: Key) => (resting.get(key)?.until ?? 0) > now
      const others = new Set([...underWay.keys(), ...[...resting.keys()].filter(isResting)])
      // The clock may have been set back.
      doneAt = Math.min(doneAt, now)
      if (!found.length) {
        const all = next(runtime, { others: [...others], doneAt })
        for (const { at = 0 } of all) if (at > now) wake(at - now)
        found = all.filter(({ key, at = 0 }) => at <= now && !others.has(key))
      }
      return found.shift()
    }

    function goOn(): void {
      try {
        while (!end.signal.aborted) {
          const isHeldUp = Date.now() < heldUp.until
          if (isHeldUp) wake(heldUp.until - Date.now())
          if (underWay.size >= (isHeldUp ? heldUp.lanes : lanes)) return
          const job = findDue()
          if (!job) break
          underWay.set(job.key, carryOut(job))
        }
      } catch (error) {
        log(about, error)
        wake(pauseAfterFailure)
      }
      if (underWay.size) return
      onIdle?.()
      for (const tell of whenAtRest.splice(0)) tell()
    }

    async function carryOut(job: J): Promise<void> {
      const { key } = job
      try {
        // Whoever wakes it may be in the middle of a write.
        await new Promise(resolve => setImmediate(resolve))
        const failures = resting.get(key)?.times ?? 0
        const working = { runtime, signal: end.signal, failures, isAlone: () => underWay.size === 1 }
        const writeDown = undone.get(key) ?? (await work(job, working))
        if (writeDown) {
          undone.set(key, writeDown)
          await runtime.writeAs({})(() => ({ result: void writeDown() }))
          undone.delete(key)
        }
        resting.delete(key)
        doneAt = Date.now()
        heldUp.times = 0
        failuresInRow = 0
      } catch (error) {
        if (!end.signal.aborted) await postpone(job, error)
      } finally {
        underWay.delete(key)
        goOn()
      }
    }

    async function postpone(job: J, error: unknown): Promise<void> {
      const { key } = job
      const isExpected = error instanceof Postponed
      if (isExpected && error.isForAll) return holdUp(error.pauseOf)
      if (!isExpected) log(about, error)
      const times = (resting.get(key)?.times ?? 0) + 1
      // While nothing can be written, this fails as well: so nothing is given up because a disk was full for long.
      if (giveUp && !isExpected && times >= triesBeforeGivingUp) {
        const isGivenUp = await giveUp(job, runtime).then(
          () => true,
          () => false,
        )
        if (isGivenUp) return void resting.delete(key)
      }
      const pause = isExpected ? error.pauseOf(times) : Math.min(pauseAfterFailure * 2 ** (times - 1), maxPauseMs)
      resting.set(key, { until: Date.now() + pause, times })
      failuresInRow = isExpected ? 0 : failuresInRow + 1
      if (failuresInRow >= maxFailuresInRow) holdUp(() => pauseAfterFailure)
    }
    /** What is under way besides may go well: a mail server may admit one connection only. */
    function holdUp(pauseOf: (times: number) => number): void {
      const others = underWay.size - 1
      const times = heldUp.times + Number(others === 0)
      heldUp = { lanes: others, times, until: Date.now() + pauseOf(Math.max(1, times)) }
    }

    runtime.own(async () => {
      end.abort()
      clearTimeout(timer)
      let patience: NodeJS.Timeout | undefined
      const patient = new Promise(resolve => {
        patience = setTimeout(resolve, farewellMs)
      })
      await Promise.race([Promise.all(underWay.values()), patient])
      clearTimeout(patience)
      for (const tell of whenAtRest.splice(0)) tell()
    })
    wake()
    return {
      wake,
      retry() {
        for (const [key, { times }] of resting) resting.set(key, { until: 0, times })
        heldUp.until = 0
        wake()
      },
      isHeldUp: () => heldUp.times > 0,
      rest: () =>
        new Promise(resolve => {
          if (end.signal.aborted) return resolve()
          whenAtRest.push(resolve)
          wake()
        }),
    }
  })
}
