/**
 * Lists that are kept in step with a calendar outside. The server alone reaches that calendar: what pages hold as
 * `refreshToken` stands for the permission, and is good for nothing elsewhere.
 */
import { requests, type } from '#contract/define'
import type { List } from '#contract/lists'
import { isAmong } from '#contract/place-values'
import { anyJson, isUuid } from '#contract/values'

export const calendarProviderIds = ['google'] as const
export type CalendarProviderId = (typeof calendarProviderIds)[number]

export interface OutsideCalendar {
  id: string
  name: string
  /** The list with which it is connected already. */
  connectedListUUID?: string
}
/** What somebody has let this server see. */
export interface CalendarAuthorization {
  provider: CalendarProviderId
  refreshToken: string
  profile: { id: string; name: string }
  calendars: OutsideCalendar[]
}

/** In the list's settings, under `calendarSync`. Only the server writes it. */
export interface CalendarSyncSettings {
  provider: CalendarProviderId
  profileId: string
  profileName: string
  calendarId: string
  calendarName: string
  calendarLink: string
  titleElementId: number
  dateElementId: number
  descriptionElementId?: number | null
  /** Why nothing is exchanged any more: the permission has ended, or the calendar is gone. */
  problem?: 'token' | 'calendar' | null
}

const provider = { type: 'string', customCheck: isAmong(calendarProviderIds) } as const
const refreshToken = { type: 'string', isSecret: true, customCheck: isUuid } as const
const shortText = { type: ['string', 'null', 'absent'], max: 500 } as const
const elementId = { type: 'number', customCheck: Number.isInteger } as const
const isMoment = (given?: string | null) =>
  given == null ||
  (/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:\d\d)$/.test(given) && !Number.isNaN(Date.parse(given)))

const connection = {
  provider,
  refreshToken,
  /** One that is there, or the name of a new one. */
  calendarId: shortText,
  calendarName: shortText,
  /** What lies before is left alone. */
  fromDate: { type: ['string', 'null', 'absent'], max: 50, customCheck: isMoment },
} as const

export const calendarConnectionRequests = requests({
  'GET connections/:provider/calendars': { query: { refreshToken }, answer: type<CalendarAuthorization>() },
  /** `listPrototype` holds `name`, `uuid`, `defaultViewModus` and `resourceType`. */
  'POST workspaces/:workspaceAllId/connections/calendar': {
    body: { ...connection, listPrototype: { ...anyJson, type: ['object', 'null', 'absent'] } },
    answer: type<List>(),
  },
  'POST lists/:listAllId/connections/calendar': {
    body: {
      ...connection,
      titleElementId: elementId,
      dateElementId: elementId,
      descriptionElementId: { type: ['number', 'null', 'absent'] },
    },
    answer: type<List>(),
  },
  'DELETE lists/:listAllId/connections/calendar': { answer: type<List>() },
})

declare module '#contract/define' {
  interface Requests extends CalendarConnectionRequests {}
}
type CalendarConnectionRequests = typeof calendarConnectionRequests
