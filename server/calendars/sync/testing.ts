/** Google's calendars for tests, as far as its public API is asked. */
import { createHash } from 'node:crypto'
import { vi } from 'vitest'
import { openSite } from '../../links/testing'
import type { GoogleEvent } from './google-calendar'

type HeldEvent = GoogleEvent & { version: number }
const readToken = 'refresh-me'

export async function openGoogle() {
  /** By calendar and id. Taking one away makes it unknown, as the real one does after a while. */
  const calendars = new Map<string, Map<string, HeldEvent>>([['mara@example.com', new Map()]])
  const state = { isTokenLost: false, asked: [] as string[] }
  let version = 0

  const put = (
    calendarId: string,
    event: Partial<GoogleEvent> & { id: string },
    updated = new Date().toISOString(),
  ) => {
    const events = calendars.get(calendarId) as Map<string, HeldEvent>
    version++
    const known = events.get(event.id)
    const held = { status: 'confirmed' as const, ...known, ...event, updated, version, etag: `"${version}"` }
    for (const side of ['start', 'end'] as const)
      if (held[side]) held[side] = Object.fromEntries(Object.entries(held[side]).filter(([, value]) => value !== null))
    events.set(event.id, held)
    return held
  }
  const site = await openSite((request, response) => {
    const url = new URL(request.url ?? '', 'http://google')
    const answer = (status: number, body?: unknown) =>
      response
        .writeHead(status, { 'content-type': 'application/json' })
        .end(body === undefined ? '' : JSON.stringify(body))
    if (url.pathname === '/login') {
      const back = new URL(url.searchParams.get('redirect_uri') ?? '')
      back.searchParams.set('state', url.searchParams.get('state') ?? '')
      back.searchParams.set('code', url.searchParams.get('code_challenge') ?? '')
      return response.writeHead(302, { location: back.href }).end()
    }
    if (url.pathname === '/token') {
      const form = new URLSearchParams(request.body)
      const proof = createHash('sha256')
        .update(form.get('code_verifier') ?? '')
        .digest('base64url')
      const isKnown = form.get('refresh_token') === readToken || form.get('code') === proof
      if (state.isTokenLost || !isKnown || form.get('client_secret') !== 'known')
        return answer(400, { error: 'invalid_grant' })
      return answer(200, { access_token: 'access', token_type: 'bearer', expires_in: 0, refresh_token: readToken })
    }
    if (request.headers.authorization !== 'Bearer access') return answer(401, {})
    if (request.method !== 'GET')
      state.asked.push(`${request.method} ${JSON.parse(request.body || '{}').summary ?? ''}`.trim())
    if (url.pathname === '/users/me/calendarList')
      return answer(200, { items: [...calendars.keys()].map(id => ({ id, summary: id, primary: id.includes('@') })) })
    if (url.pathname === '/calendars') {
      const { summary } = JSON.parse(request.body)
      calendars.set(summary, new Map())
      return answer(200, { id: summary, summary })
    }
    const [, calendarId = '', eventId] =
      /^\/calendars\/([^/]+)\/events(?:\/([^/]+))?$/.exec(decodeURIComponent(url.pathname)) ?? []
    const events = calendars.get(calendarId)
    if (!events) return answer(404, {})
    if (!eventId && request.method === 'GET') {
      const since = Number(url.searchParams.get('syncToken') ?? 0)
      const found = [...events.values()].filter(
        event => event.version > since && (since || event.status !== 'cancelled'),
      )
      // Two on each page.
      const from = Number(url.searchParams.get('pageToken') ?? 0)
      const isLast = from + 2 >= found.length
      return answer(200, {
        items: found.slice(from, from + 2),
        ...(isLast ? { nextSyncToken: String(version) } : { nextPageToken: String(from + 2) }),
      })
    }
    if (!eventId) {
      const event = JSON.parse(request.body)
      return events.has(event.id) ? answer(409, {}) : answer(200, put(calendarId, event))
    }
    const event = events.get(eventId)
    if (!event) return answer(404, {})
    if (request.headers['if-match'] && request.headers['if-match'] !== event.etag) return answer(412, {})
    if (request.method === 'DELETE') {
      put(calendarId, { id: eventId, status: 'cancelled' })
      return answer(204)
    }
    return answer(200, put(calendarId, { id: eventId, ...JSON.parse(request.body) }))
  })
  vi.stubEnv('TAVRIK_GOOGLE_CALENDAR_CLIENT', 'known')
  vi.stubEnv('TAVRIK_GOOGLE_CALENDAR_SECRET', 'known')
  vi.stubEnv('TAVRIK_GOOGLE_CALENDAR_ADDRESS', site)
  vi.stubEnv('TAVRIK_GOOGLE_CALENDAR_LOGIN', `${site}/login`)
  vi.stubEnv('TAVRIK_GOOGLE_CALENDAR_TOKEN', `${site}/token`)
  return {
    state,
    calendars,
    put: (event: Partial<GoogleEvent> & { id: string }, updated?: string) => put('mara@example.com', event, updated),
    /** What the calendar shows, in short. */
    read: (calendarId = 'mara@example.com') =>
      [...(calendars.get(calendarId)?.values() ?? [])]
        .filter(({ status }) => status !== 'cancelled')
        .map(({ summary, start, end }) =>
          [summary, start?.date ?? start?.dateTime, end?.date ?? end?.dateTime].join(' '),
        )
        .sort(),
  }
}
