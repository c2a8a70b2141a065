/** The calendars of others that this server can reach, as whoever runs it has registered it there. */
import { TavrikError } from '#shared/errors/errors'
import type { GrantingService } from '../../connections/grant-window'
import { defineService } from '../../service'
import { defineSetup } from '../../setup'

export interface CalendarSyncSetup {
  /** Of the API. */
  address: string
  grant: Omit<GrantingService, 'choose'>
}

const openSetup = defineSetup(
  'google_calendar_client',
  'google_calendar_secret',
  'google_calendar_address',
  'google_calendar_login',
  'google_calendar_token',
)

/**
 * TAVRIK_GOOGLE_CALENDAR_CLIENT and TAVRIK_GOOGLE_CALENDAR_SECRET, by which Google knows this server. The addresses are
 * the public ones unless TAVRIK_GOOGLE_CALENDAR_ADDRESS, _LOGIN and _TOKEN name others.
 */
export const calendarSyncSetup = defineService(({ folder }): CalendarSyncSetup | undefined => {
  const read = openSetup(folder)
  const clientId = read('google_calendar_client')
  const clientSecret = read('google_calendar_secret')
  if (!clientId || !clientSecret) return undefined
  return {
    address: (read('google_calendar_address') ?? 'https://www.googleapis.com/calendar/v3').replace(/(?<!\/)\/+$/, ''),
    grant: {
      clientId,
      clientSecret,
      name: 'Google Calendar',
      authorizeUrl: read('google_calendar_login') ?? 'https://accounts.google.com/o/oauth2/v2/auth',
      tokenUrl: read('google_calendar_token') ?? 'https://oauth2.googleapis.com/token',
      scope: 'https://www.googleapis.com/auth/calendar',
      // Without these it hands out no lasting permission to whoever has agreed before.
      parameters: { access_type: 'offline', prompt: 'consent' },
    },
  }
})

export function requireCalendarSync(setup: CalendarSyncSetup | undefined): CalendarSyncSetup {
  if (!setup)
    throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP', 'This server is not registered with Google Calendar')
  return setup
}
