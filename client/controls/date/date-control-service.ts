/**
 * `DateControlService`: dates, durations and reminders as the signed-in user reads and writes them.
 * Cells and cards don't need it: they get the user's settings with their context, and call the functions beside this file.
 */
import type { Needs } from '#client/core'
import type { Reminder } from '#contract/reminders'
import { getDateDisplayString, getDateFormat } from '#shared/dates/display'
import { getPartOfDurationString } from '#shared/dates/durations'
import { isAllDay } from '#shared/dates/entry-dates'
import { getUniversalDateTime } from '#shared/dates/zones'
import type { DateFormat } from '#shared/formats/dates'
import { type EntryDateProps, getDateControlClassNames } from './date-classes'
import { convertDateEditDialogResultToEntryUpdates } from './date-result'
import {
  buildDurationString,
  DURATION_UNITS,
  getDurationDisplayString,
  getReminderClassNames,
  getReminderDisplayString,
  getReminderTemplateString,
  getReminderTooltip,
} from './duration-texts'
import { setupNowObservableValue } from './follow-now'
import { getMomentParsePattern, getPattern, PARSE_PATTERNS } from './typed-dates'

export type DateControlService = ReturnType<typeof makeDateControlService>
declare module '#client/core' {
  interface Services {
    DateControlService: DateControlService
  }
}

type DateKind = 'date' | 'time' | 'full'
type Display = Omit<Parameters<typeof getDateDisplayString>[0], 'userSettings' | 'timezone' | 'locale'>

export function makeDateControlService({ AuthenticationService }: Needs<'AuthenticationService'>) {
  const { getUserSettings, getTimezone } = AuthenticationService
  const reading = () => ({ settings: getUserSettings(), timezone: getTimezone() })

  /** Cut to what counts for the kind, so that two dates can be compared. What can't be read stays as it is. */
  function formatDate(date: unknown, kind?: DateKind): unknown {
    if (date === undefined || date === null || date === '') return null
    const isReadable = typeof date === 'string' ? /^\d{4}-\d\d-\d\d(?:$|T)/.test(date) : date instanceof Date
    const read = isReadable ? getUniversalDateTime({ timezone: getTimezone() })(date as string | Date) : date
    if (!(read instanceof Temporal.ZonedDateTime)) return date
    if (kind === 'date') return read.startOfDay()
    return kind === 'time' ? read.round({ smallestUnit: 'minute', roundingMode: 'floor' }) : read
  }

  return {
    DURATION_UNITS,
    PARSE_PATTERNS,
    getMomentParsePattern: (kind: DateKind) => getMomentParsePattern(kind, getUserSettings().dateFormat),
    getPattern: (format: DateFormat = getUserSettings().dateFormat) => getPattern(format),
    getFormat: (kind: DateKind) => getDateFormat(kind, getUserSettings()),
    getDisplayString: (display: Display): string =>
      getDateDisplayString({
        ...display,
        userSettings: getUserSettings(),
        locale: getUserSettings().language,
        timezone: getTimezone(),
      }) ?? '',
    buildDurationString,
    getDurationDisplayString,
    getReminderDisplayString,
    getReminderTemplateString,
    getReminderTooltip: (reminder: Reminder) => getReminderTooltip(reminder, reading()),
    formatDate,
    getDateControlClassNames: ({
      now = Date.now(),
      ...given
    }: Omit<EntryDateProps, 'now' | 'timezone'> & { now?: number }) =>
      getDateControlClassNames({ ...given, now, timezone: getTimezone() }),
    getReminderClassNames: ({ reminder, now }: { reminder?: Reminder | null; now?: number }) =>
      getReminderClassNames(reminder, now),
    convertDateEditDialogResultToEntryUpdates,
    setupNowObservableValue,
    isAllDay,
    getPartOfDurationString,
  }
}
