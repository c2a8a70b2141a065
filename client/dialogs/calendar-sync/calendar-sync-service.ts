/**
 * `TavrikCalendarSyncAddonService`: connects lists with calendars outside. The server keeps both in step, and alone says in
 * the settings of a list what it is connected with.
 */
import { type Needs, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import type { CalendarAuthorization, CalendarProviderId, CalendarSyncSettings } from '#contract/calendar-connections'
import type { AllId } from '#contract/define'
import type { List, ListElement } from '#contract/lists'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { openGrantWindow } from '../grant-window'

export const calendarProviders = [
  { id: 'google', name: 'Google Calendar', icon: 'fa fa-google', disabled: false },
  { id: 'outlook', name: 'Outlook Calendar', icon: 'fa fa-calendar-o', disabled: true },
  { id: 'apple', name: 'Apple Calendar', icon: 'fa fa-apple', disabled: true },
] as const

export const synchronizationModes = [
  { id: 'from-today', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.FROM_TODAY' },
  { id: 'from-year', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.FROM_YEAR' },
  { id: 'all', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.ALL' },
  { id: 'custom', translateId: 'LIST_ADD_ONS.CALENDAR_SYNC.MODI.CUSTOM' },
] as const
export type SynchronizationMode = (typeof synchronizationModes)[number]['id']

interface Connection {
  provider: CalendarProviderId
  refreshToken: string
  /** One that is there, or the name of a new one. */
  calendarId?: string
  calendarName?: string
  fromDate: string | null
}
type Mapping = Pick<CalendarSyncSettings, 'titleElementId' | 'dateElementId' | 'descriptionElementId'>

export const calendarSyncNeeds = [
  'HttpService',
  'TavrikConfirmService',
  'TavrikStore',
  'TavrikUrlService',
  'ToastService',
] as const

/** Where the exchange begins, in the clocks of this device. Without a date: all that there is. */
export function getFormattedFromDate(mode: SynchronizationMode, date?: Temporal.ZonedDateTime): string | null {
  const now = Temporal.Now.zonedDateTimeISO()
  const starts: Record<SynchronizationMode, Temporal.ZonedDateTime | null> = {
    'from-today': now,
    'from-year': now.with({ month: 1, day: 1 }),
    custom: date ?? now,
    all: null,
  }
  return starts[mode]?.startOfDay().toString({ timeZoneName: 'never', fractionalSecondDigits: 0 }) ?? null
}

const ofType = (elements: readonly ListElement[], type: FieldTypeName) =>
  elements.filter(element => typeNameOf(element) === type)
export const getPossibleDateElements = (elements: readonly ListElement[]) => ofType(elements, 'Date')
export const getPossibleTextfieldElements = (elements: readonly ListElement[]) => ofType(elements, 'Textfield')

export const calendarSyncOf = ({ settings }: Pick<List, 'settings'>) =>
  (settings?.calendarSync ?? undefined) as CalendarSyncSettings | undefined

/** What a connected list is kept in step with. Undefined once it has lost all fields for that. */
export function getCalendarSyncData(list: List, elements: readonly ListElement[]) {
  const settings = calendarSyncOf(list)
  const dates = getPossibleDateElements(elements)
  const texts = getPossibleTextfieldElements(elements)
  if (!settings || !dates.length || !texts.length) return undefined
  const find = (all: readonly ListElement[], id: number | null | undefined) =>
    id ? all.find(element => element.id === id) : all[0]
  return {
    provider: calendarProviders.find(({ id }) => id === settings.provider),
    profile: { id: settings.profileId, name: settings.profileName },
    calendar: { id: settings.calendarId, name: settings.calendarName, link: settings.calendarLink },
    dateElement: find(dates, settings.dateElementId),
    titleElement: find(texts, settings.titleElementId),
    descriptionElement: settings.descriptionElementId ? find(texts, settings.descriptionElementId) : undefined,
  }
}

export function makeCalendarSyncAddonService(needed: Needs<(typeof calendarSyncNeeds)[number]>) {
  const { HttpService, TavrikStore, TavrikUrlService, ToastService } = needed

  async function orTell<T>(asking: Promise<T>, explain: () => string): Promise<T> {
    try {
      return await asking
    } catch (thrown) {
      const error = TavrikError.from(thrown)
      const title = error.key === 'UNKNOWN_ERROR' ? explain() : describeError(error)
      ToastService.create({ type: 'error', title, showOkayButton: true })
      throw error
    }
  }
  const getCalendarInformations = (
    provider: CalendarProviderId,
    refreshToken: string,
  ): Promise<CalendarAuthorization> =>
    HttpService.ask('GET connections/:provider/calendars', { provider, refreshToken })

  return {
    getCalendarInformations,
    /** In a window of the provider, which hands over a name for the permission. */
    async oAuthCalendars(provider: CalendarProviderId): Promise<CalendarAuthorization> {
      const url = TavrikUrlService.getAbsolutePath(`api/v1/users/me/oauth/calendars/${provider}?scope=read,write`)
      const refreshToken = await openGrantWindow(needed.TavrikConfirmService, 'Google Calendar', {
        url,
        name: `Tavrik - ${text('LIST_ADD_ONS.CALENDAR_SYNC.NAME')}`,
        width: 500,
        height: 600,
        origin: new URL(url).origin,
      })
      if (typeof refreshToken !== 'string' || !refreshToken)
        throw new Error('Could not authorize calendars, response was empty.')
      return getCalendarInformations(provider, refreshToken)
    },
    createListFromCalendar: (
      workspaceAllId: AllId,
      connection: Connection & { listPrototype: Pick<List, 'name'> & Partial<List> },
    ): Promise<List> =>
      orTell(
        HttpService.ask('POST workspaces/:workspaceAllId/connections/calendar', connection, { workspaceAllId }),
        () => text(peek(TavrikStore.isOnline$) ? 'CREATE_LIST_FAILED' : 'CREATE_LIST_FAILED_OFFLINE'),
      ),
    connectCalendarWithList: (listAllId: AllId, connection: Connection & Mapping): Promise<List> =>
      orTell(HttpService.ask('POST lists/:listAllId/connections/calendar', connection, { listAllId }), () =>
        text('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED'),
      ),
  }
}

export interface CalendarSyncAddonService extends ReturnType<typeof makeCalendarSyncAddonService> {}
declare module '#client/core' {
  interface Services {
    TavrikCalendarSyncAddonService: CalendarSyncAddonService
  }
}
