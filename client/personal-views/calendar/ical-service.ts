/**
 * `ICalService`: the events of calendars elsewhere. What a feed answered stays on this device for a day, and for longer
 * while the feed can't be reached.
 */
import { type Needs, ObservableValue, peek } from '#client/core'
import type { FeedEvent } from '#contract/calendars'
import { getZone } from '#shared/dates/zones'
import type { ExternalCalendar, ExternalEvent } from '#shared/views/external-calendars'
import type { MomentRange } from './expand-events'

export type ICalService = ReturnType<typeof makeICalService>

declare module '#client/core' {
  interface Services {
    ICalService: ICalService
  }
}

interface CachedFeed {
  uuid: string
  events: readonly FeedEvent[]
  /** ISO 8601, in UTC. */
  lastUpdated: string
}
type Identified = Pick<ExternalCalendar, 'uuid'>

const keptForMs = 24 * 3_600_000
/** A feed that can't be reached is left alone for so long, wherever the user leafs meanwhile. */
const restMs = 60_000

export const icalNeeds = ['HttpService', 'TavrikStore', 'AuthenticationService'] as const

export function makeICalService({
  HttpService,
  TavrikStore,
  AuthenticationService,
}: Needs<(typeof icalNeeds)[number]>) {
  const getCacheKeyForCalendar = ({ uuid }: Identified) => `ical_${uuid}`
  const readCache = async (calendar: Identified) =>
    (await TavrikStore.getValueForKeyValueStore(getCacheKeyForCalendar(calendar))) as CachedFeed | null | undefined
  /** So often something was stored. */
  const writes$ = ObservableValue(0)
  async function writeCache(calendar: Identified, value: CachedFeed | null): Promise<void> {
    await TavrikStore.setValueForKeyValueStore({ key: getCacheKeyForCalendar(calendar), value })
    writes$.setValue(peek(writes$) + 1)
  }

  const lastAnswers = new Map<string, { at: number; answer: Promise<readonly FeedEvent[]> }>()
  async function loadFromServer(calendar: Pick<ExternalCalendar, 'uuid' | 'url'>): Promise<readonly FeedEvent[]> {
    const answer = HttpService.ask('GET ical/events', { url: calendar.url })
    lastAnswers.set(calendar.uuid, { at: Date.now(), answer })
    const events = await answer
    writeCache(calendar, { uuid: calendar.uuid, events, lastUpdated: new Date().toISOString() }).catch(console.error)
    return events
  }
  async function load(calendar: ExternalCalendar): Promise<readonly FeedEvent[]> {
    const cached = await readCache(calendar)
    if (cached && Date.now() - Date.parse(cached.lastUpdated) < keptForMs) return cached.events
    const last = lastAnswers.get(calendar.uuid)
    const answer = last && Date.now() - last.at < restMs ? last.answer : loadFromServer(calendar)
    return answer.catch(error => {
      if (!cached) throw error
      return cached.events
    })
  }

  return {
    getCacheKeyForCalendar,
    loadFromServer,
    writes$: writes$.readOnly(),
    /** When the feed was last read; null where it never was. */
    async getLastUpdate(calendar: Identified): Promise<number | null> {
      const { lastUpdated } = (await readCache(calendar)) ?? {}
      return lastUpdated ? Date.parse(lastUpdated) : null
    },
    cleanUpCacheForCalendar: (calendar: Identified) => writeCache(calendar, null),

    /** One that fails takes nothing from the others. */
    async loadEventsForRange({
      calendars,
      range,
    }: {
      calendars?: readonly ExternalCalendar[]
      range?: MomentRange
    }): Promise<readonly ExternalEvent[]> {
      const visible = (calendars ?? []).filter(({ visible }) => visible !== false)
      if (!range || !visible.length) return []
      const [{ RRuleTemporal: Library }, { expandEvents }] = await Promise.all([
        import('rrule-temporal'),
        import('./expand-events'),
      ])
      const zone = getZone(AuthenticationService.currentUser$.getValue()?.timezone)
      const found = await Promise.all(
        visible.map(async calendar => {
          try {
            return expandEvents(await load(calendar), { calendarUuid: calendar.uuid, range, zone, Library })
          } catch (error) {
            // Its address may be a secret.
            console.error('iCal data could not be loaded', calendar.name, error)
            return []
          }
        }),
      )
      return found.flat()
    },
  }
}
