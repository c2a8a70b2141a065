/**
 * Keeps lists and calendars in step: a while after each change of an entry, and every minute for what changes over there.
 * One that can't be reached any more is asked again once an hour. The list says so, and loses nothing.
 */
import type { CalendarSyncSettings } from '#contract/calendar-connections'
import { TavrikError } from '#shared/errors/errors'
import { readAccount } from '../../accounts/people'
import { readElements } from '../../elements/elements'
import { getVisibleList } from '../../entries/visible-list'
import { changeList } from '../../lists/changing'
import { findRecord } from '../../lists/records'
import { log } from '../../log'
import type { Runtime } from '../../runtime'
import { defineService } from '../../service'
import { defineWorker, type Job } from '../../worker'
import { type CalendarSync, changeSync, findDueLists, findSync } from './connections'
import type { SyncedFields } from './content'
import { exchangeOnce } from './exchange'
import { CalendarFailure, type GoogleCalendar, openGoogleCalendar } from './google-calendar'
import { forgetOldGrants } from './grants'
import { calendarSyncSetup } from './settings'

/** In milliseconds. */
const lookEvery = 5000
const usualPause = 60_000
const pauseAfterChange = 2000
const pauseInTrouble = 60 * 60_000
const maxAtOnce = 4

const settingsOf = (runtime: Runtime, listId: number) =>
  findRecord(runtime.database, 'lists', listId)?.settings?.calendarSync as CalendarSyncSettings | null | undefined

/** Undefined once one of them is gone, or hidden from whoever connected the calendar. */
function findFields(runtime: Runtime, { listId, userId }: CalendarSync): SyncedFields | undefined {
  const { database } = runtime
  const { titleElementId, dateElementId, descriptionElementId } = settingsOf(runtime, listId) ?? {}
  const { elementsByUuid } = getVisibleList({ database, caller: { user: readAccount(database, userId) } }, listId)
  const find = (wanted: number | null | undefined) =>
    readElements(database, listId).find(({ id, uuid }) => id === wanted && elementsByUuid[uuid])
  const title = find(titleElementId)
  const date = find(dateElementId)
  const description = find(descriptionElementId)
  return title && date && { title, date, description }
}

export const calendarSync = defineService(runtime => {
  const { database } = runtime
  const isReachable = calendarSyncSetup(runtime) !== undefined
  const stop = new AbortController()
  const underWay = new Map<number, Promise<void>>()
  /** Each holds what it was let in with for the next hour. */
  const calendars = new Map<number, GoogleCalendar>()

  async function showProblem(sync: CalendarSync, problem: CalendarSyncSettings['problem']): Promise<void> {
    const held = settingsOf(runtime, sync.listId)
    if (!held || (held.problem ?? null) === (problem ?? null) || findSync(database, sync.listId)?.id !== sync.id) return
    await runtime.writeAs({})(({ now }) => {
      const settings = { ...findRecord(database, 'lists', sync.listId)?.settings, calendarSync: { ...held, problem } }
      return changeList({ database, caller: {}, now }, sync.listId, { settings })
    })
  }

  /** Answers with how long to wait until the next round. */
  async function exchange(sync: CalendarSync): Promise<number> {
    const user = readAccount(database, sync.userId)
    try {
      // Whoever connected the calendar has deleted their account.
      if (!user || user.deprecated_at) throw new CalendarFailure('token')
      // Archived lists, and those of which that person has no part any more, rest.
      const fields = findFields(runtime, sync)
      if (!fields) return pauseInTrouble
      const calendar = calendars.get(sync.id) ?? openGoogleCalendar(runtime, sync.refreshToken, stop.signal)
      calendars.set(sync.id, calendar)
      await exchangeOnce({ runtime, sync, user, fields, calendar, signal: stop.signal })
      await showProblem(sync, null)
      return usualPause
    } catch (error) {
      if (stop.signal.aborted) return usualPause
      if (error instanceof TavrikError && ['NOT_FOUND', 'FORBIDDEN'].includes(error.key)) return pauseInTrouble
      if (!(error instanceof CalendarFailure)) log('A calendar', error)
      else if (error.kind === 'stale') return pauseAfterChange
      else if (error.kind === 'token' || error.kind === 'gone') {
        await showProblem(sync, error.kind === 'token' ? 'token' : 'calendar')
        return pauseInTrouble
      }
      return usualPause
    }
  }

  async function run(listId: number): Promise<void> {
    const sync = findSync(database, listId)
    if (!sync) return
    const began = Date.now()
    const pause = await exchange(sync)
    if (stop.signal.aborted) return
    await runtime.writeAs({})(() => {
      const { next_at = 0 } = (findSync(database, listId) ?? {}) as { next_at?: number }
      // An entry was changed meanwhile.
      const isWanted = next_at > began
      return { result: isWanted ? undefined : changeSync(database, sync.id, { next_at: Date.now() + pause }) }
    })
  }
  /** One round at a time. Resolves after one that began now or later. */
  async function syncNow(listId: number): Promise<void> {
    await underWay.get(listId)
    const round = underWay.get(listId) ?? run(listId).finally(() => underWay.delete(listId))
    underWay.set(listId, round)
    await round
  }

  forgetOldGrants(database)
  const { wake } = defineWorker<Job>({
    about: 'A calendar',
    lanes: maxAtOnce,
    next(_, { others }) {
      if (!isReachable) return []
      const now = Date.now()
      const due = findDueLists(database, now, others)
      return [...due.map(listId => ({ key: listId })), { key: 'look', at: now + lookEvery }]
    },
    work: ({ key }) => syncNow(Number(key)),
  })(runtime)
  runtime.own(() => stop.abort())
  return {
    syncNow,
    /** Behind the answer. */
    begin: wake,
    /** Inside of the write that has changed an entry. */
    syncSoon(listId: number): void {
      database
        .prepare('UPDATE calendarSyncs SET next_at = ? WHERE listId = ?')
        .run(Date.now() + pauseAfterChange, listId)
    },
  }
})
export default calendarSync
