/**
 * Loads that had to do with less than the whole, or with nothing, because a request got lost on the way. They run again
 * once the server answers, and whoever follows their record is told when one has come through.
 */
import { chunk } from 'es-toolkit'
import type { ResourceName } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators } from '../interfaces'

/** For a failure that the load gets over. What the server refuses is no loss: another try would bring the same. */
export type NoteFailure = (error: unknown) => void

interface LoadedRecord {
  resource: ResourceName
  identifiers: object
}

/** In milliseconds, between two attempts for requests that go on getting lost. */
const [firstPauseMs, maxPauseMs] = [2000, 120_000]
/** Whoever comes back from a day without a connection may have opened many places. */
const maxAtOnce = 20

export const isLoss = (error: unknown): boolean => TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE'

export function makeLostLoads({
  connectionChecker,
  emitEvent,
}: Pick<Collaborators, 'connectionChecker' | 'emitEvent'>) {
  /** By record and parameters: how to load it again. */
  const lost = new Map<string, () => Promise<unknown>>()
  let pause = firstPauseMs
  let earliest = 0
  let wasOnline = connectionChecker.isOnline()

  async function followLosses<T>(
    record: LoadedRecord,
    params: object | undefined,
    load: (noteFailure: NoteFailure) => Promise<T>,
  ): Promise<T> {
    const key = JSON.stringify([record, params])
    let hasLost = false
    const noteFailure: NoteFailure = error => {
      hasLost ||= isLoss(error)
    }
    try {
      return await load(noteFailure)
    } finally {
      if (hasLost) lost.set(key, () => followLosses(record, params, load))
      else if (lost.delete(key)) emitEvent({ name: 'resourceChanged', ...record, changes: { reloadNeeded: true } })
    }
  }

  connectionChecker.onConnectionChanged(async ({ onLine }) => {
    const isBack = onLine && !wasOnline
    wasOnline = onLine
    if (!lost.size) pause = firstPauseMs
    const now = Date.now()
    if (!onLine || !lost.size || (!isBack && now < earliest)) return
    earliest = now + pause
    pause = Math.min(pause * 2, maxPauseMs)
    for (const some of chunk([...lost.values()], maxAtOnce))
      await Promise.all(some.map(loadAgain => loadAgain().catch(() => {})))
  })

  return { followLosses }
}
