/** Google's calendars over their public API, version 3. */
import { setTimeout as wait } from 'node:timers/promises'
import { pick, pickBy } from 'es-toolkit'
import type { OutsideCalendar } from '#contract/calendar-connections'
import { TavrikError } from '#shared/errors/errors'
import { fetchOutside, type OutsideRequest } from '../../links/fetch-outside'
import type { Runtime } from '../../runtime'
import { calendarSyncSetup, requireCalendarSync } from './settings'

interface EventTime {
  /** Of whole days; the end is the first day behind them. */
  date?: string | null
  dateTime?: string | null
}
export interface GoogleEvent {
  id: string
  etag?: string
  status?: 'confirmed' | 'tentative' | 'cancelled'
  summary?: string
  description?: string
  start?: EventTime
  end?: EventTime
  updated?: string
  /** An occurrence of this series. */
  recurringEventId?: string
}
/** What is not written as it should be counts as missing. */
const pickTexts = <Key extends string>(given: unknown, keys: readonly Key[]): { [Name in Key]?: string } =>
  pickBy(pick((given ?? {}) as Record<Key, string>, keys), value => typeof value === 'string')
const eventTexts = ['id', 'etag', 'status', 'summary', 'description', 'updated', 'recurringEventId'] as const
const readEvent = (given: Partial<GoogleEvent> | null): GoogleEvent[] => {
  const { id, ...texts } = pickTexts(given, eventTexts)
  const [start, end] = [given?.start, given?.end].map(time => time && pickTexts(time, ['date', 'dateTime']))
  return id ? [{ ...(texts as Partial<GoogleEvent>), id, ...(start && { start }), ...(end && { end }) }] : []
}
function parse<T>(text: string): T {
  try {
    return JSON.parse(text)
  } catch {
    throw new CalendarFailure('trouble')
  }
}

export type GoogleEventDraft = Pick<GoogleEvent, 'summary' | 'description' | 'start' | 'end' | 'status'>

/** What a failure means for whoever keeps a calendar in step. */
export class CalendarFailure extends Error {
  /** `token`: the permission has ended. `gone`: there is no such thing. `stale`: it has changed since. */
  readonly kind: 'token' | 'gone' | 'stale' | 'exists' | 'refused' | 'trouble'
  constructor(kind: CalendarFailure['kind']) {
    super(`The calendar's server: ${kind}`)
    this.kind = kind
  }
}

const kinds: Readonly<Record<number, CalendarFailure['kind']>> = {
  401: 'token',
  404: 'gone',
  409: 'exists',
  410: 'gone',
  412: 'stale',
}
/** In milliseconds. */
const pauses = [1000, 5000]
const maxPageBytes = 20 * 1024 * 1024
const maxPages = 100
const isPassing = (status: number, body: string) =>
  status === 0 || status === 429 || status >= 500 || (status === 403 && /rateLimit|quota/i.test(body))

export function openGoogleCalendar(runtime: Runtime, refreshToken: string, signal?: AbortSignal) {
  const { address, grant } = requireCalendarSync(calendarSyncSetup(runtime))
  let access: { token: string; endsAt: number } | undefined

  async function send(url: string, request: OutsideRequest): Promise<{ status: number; text: string }> {
    for (const pause of [...pauses, undefined]) {
      signal?.throwIfAborted()
      const answer = await fetchOutside(runtime, url, { ...request, mostBytes: maxPageBytes, timeout: 30_000 }).catch(
        () => undefined,
      )
      const status = answer?.status ?? 0
      const text = answer?.body.toString() ?? ''
      if (!isPassing(status, text)) return { status, text }
      if (pause !== undefined) await wait(pause, undefined, { signal })
    }
    throw new CalendarFailure('trouble')
  }

  async function getAccessToken(): Promise<string> {
    if (access && access.endsAt > Date.now()) return access.token
    const { clientId, clientSecret, tokenUrl } = grant
    const form = {
      client_id: clientId,
      client_secret: clientSecret,
      refresh_token: refreshToken,
      grant_type: 'refresh_token',
    }
    const { status, text } = await send(tokenUrl, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams(form).toString(),
    })
    if (status !== 200) throw new CalendarFailure('token')
    const { access_token: token, expires_in = 300 } = parse<{ access_token: string; expires_in?: number }>(text)
    access = { token, endsAt: Date.now() + (expires_in - 60) * 1000 }
    return token
  }

  async function ask<T>(
    method: 'GET' | 'POST' | 'PATCH' | 'DELETE',
    path: string,
    { query = {}, body, etag }: { query?: Record<string, string>; body?: object; etag?: string | null } = {},
  ): Promise<T> {
    const url = new URL(address + path)
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value)
    const headers = {
      authorization: `Bearer ${await getAccessToken()}`,
      accept: 'application/json',
      ...(body && { 'content-type': 'application/json' }),
      ...(etag && { 'if-match': etag }),
    }
    const { status, text } = await send(url.href, { method, headers, body: body && JSON.stringify(body) })
    if (status >= 300) throw new CalendarFailure(kinds[status] ?? 'refused')
    return (text ? parse(text) : undefined) as T
  }

  async function* readPages<Page extends { nextPageToken?: string }>(
    path: string,
    query: Record<string, string>,
  ): AsyncGenerator<Page> {
    let pageToken: string | undefined
    for (let count = 0; count < maxPages; count++) {
      const page = await ask<Page>('GET', path, { query: { ...query, ...(pageToken && { pageToken }) } })
      yield page
      pageToken = page.nextPageToken
      if (!pageToken) return
    }
    throw new CalendarFailure('refused')
  }

  const eventsOf = (calendarId: string) => `/calendars/${encodeURIComponent(calendarId)}/events`
  return {
    /** Those into which the user may write. The first one bears the address of the account. */
    async readCalendars(): Promise<{ profileName: string; calendars: OutsideCalendar[] }> {
      const calendars: OutsideCalendar[] = []
      let profileName = ''
      type Page = { items?: { id: string; summary: string; primary?: boolean }[]; nextPageToken?: string }
      for await (const { items = [] } of readPages<Page>('/users/me/calendarList', { minAccessRole: 'writer' })) {
        for (const { id, summary, primary } of items) {
          calendars.push({ id, name: summary })
          if (primary) profileName = id
        }
      }
      return { profileName, calendars }
    },
    createCalendar: async (name: string): Promise<OutsideCalendar> => {
      const { id, summary } = await ask<{ id: string; summary: string }>('POST', '/calendars', {
        body: { summary: name },
      })
      return { id, name: summary }
    },
    /** What has changed since the token was given out; without one all from that moment on. */
    async readEvents(
      calendarId: string,
      since: { syncToken: string } | { timeMin: string | null },
    ): Promise<{ events: GoogleEvent[]; syncToken: string | undefined }> {
      const events: GoogleEvent[] = []
      let syncToken: string | undefined
      const from: Record<string, string> =
        'syncToken' in since ? since : since.timeMin ? { timeMin: since.timeMin } : {}
      const query = { singleEvents: 'true', maxResults: '2500', ...from }
      type Page = { items?: GoogleEvent[]; nextPageToken?: string; nextSyncToken?: string }
      for await (const page of readPages<Page>(eventsOf(calendarId), query)) {
        events.push(...(page.items ?? []).flatMap(readEvent))
        syncToken = page.nextSyncToken ?? syncToken
      }
      return { events, syncToken }
    },
    addEvent: (calendarId: string, event: GoogleEventDraft & { id: string }) =>
      ask<GoogleEvent>('POST', eventsOf(calendarId), { body: event }),
    changeEvent: (calendarId: string, id: string, change: GoogleEventDraft, etag?: string | null) =>
      ask<GoogleEvent>('PATCH', `${eventsOf(calendarId)}/${encodeURIComponent(id)}`, { body: change, etag }),
    deleteEvent: (calendarId: string, id: string) =>
      ask<void>('DELETE', `${eventsOf(calendarId)}/${encodeURIComponent(id)}`),
  }
}
export type GoogleCalendar = ReturnType<typeof openGoogleCalendar>

/** For somebody who is just connecting one. */
export const describeFailure = (error: unknown): unknown => {
  if (!(error instanceof CalendarFailure)) return error
  const sentence = {
    token: 'Google Calendar no longer lets this account in. Connect it again.',
    gone: 'There is no such calendar any more.',
  }[error.kind as string]
  const why = sentence ?? 'Google Calendar can’t be reached at the moment.'
  return new TavrikError('BAD_REQUEST', why, why)
}
