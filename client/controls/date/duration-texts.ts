/** Durations and reminders in the user's words. */
import { getLanguage, type TextKey, text } from '#client/core'
import type { Reminder, ReminderTemplate } from '#contract/reminders'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { type DurationUnit, nameDurationUnit, splitDurationString } from '#shared/dates/durations'
import { getUniversalDateTime } from '#shared/dates/zones'
import type { GeneralSettings } from '#shared/settings/settings'

const unit = (value: DurationUnit) => {
  const key = `DATE_AND_TIME.DURATION_UNITS.${value.toUpperCase()}`
  return { value, singular: key as TextKey, plural: `${key}S` as TextKey }
}
/** What a duration can be counted in, the shortest first. `value` is stored. */
export const DURATION_UNITS = {
  MINUTE: unit('minute'),
  HOUR: unit('hour'),
  DAY: unit('day'),
  WEEK: unit('week'),
  MONTH: unit('month'),
  YEAR: unit('year'),
} as const
export type DurationUnitOption = (typeof DURATION_UNITS)[keyof typeof DURATION_UNITS]

export const buildDurationString = (number: number, unit: string): string => `${number} ${unit}`.trim()

const readDuration = (duration: string | null | undefined) => {
  const [number, name] = splitDurationString(duration) ?? []
  const unit = Object.values(DURATION_UNITS).find(({ value }) => value === name)
  return number === undefined || !unit ? undefined : { number, unit }
}
export const nameOfUnit = ({ value }: DurationUnitOption, number: number): string =>
  nameDurationUnit(value, number, getLanguage())

/** "3 days"; nothing for what is no duration. */
export function getDurationDisplayString(duration: string | null | undefined): string {
  const read = readDuration(duration)
  return read ? buildDurationString(read.number, nameOfUnit(read.unit, read.number)) : ''
}

/** `early` and `late`: for an offset before the date and one after it. */
function writeOffset(offset: string | null | undefined, early: TextKey, late: TextKey): string | undefined {
  const read = readDuration(offset)
  if (!read) return undefined
  const number = Math.abs(read.number)
  return text(read.number < 0 ? late : early, { number, unit: nameOfUnit(read.unit, number) })
}

export const getReminderDisplayString = ({ offset }: { offset?: string | null }): string =>
  writeOffset(offset, 'REMINDERS.FORMATED.REMIND_ME_IN_ADVANCE', 'REMINDERS.FORMATED.REMIND_ME_LATER') ??
  'Invalid reminder duration'

export const getReminderTemplateString = ({ offset }: Pick<ReminderTemplate, 'offset'>): string =>
  writeOffset(
    offset,
    'REMINDERS.FORMATED.REMINDER_TEMPLATE_IN_ADVANCE',
    'REMINDERS.FORMATED.REMINDER_TEMPLATE_LATER',
  ) ?? 'Invalid reminder template duration'

export interface ReadingSettings {
  settings: Pick<GeneralSettings, 'dateFormat' | 'timeFormat'>
  timezone?: string | null
}

/** When it fires, or that it was put off for ever. */
export function getReminderTooltip(
  { alarmDate, isPostponement }: Pick<Reminder, 'alarmDate' | 'isPostponement'>,
  { settings, timezone }: ReadingSettings,
): string {
  const alarm = alarmDate ? getUniversalDateTime({ timezone })(alarmDate) : null
  if (!alarm) return text('REMINDERS.FORMATED.IGNORED')
  const [day, time] = (['date', 'time'] as const).map(kind => formatDateTime(alarm, getDateFormat(kind, settings)))
  const key = isPostponement ? 'REMINDERS.FORMATED.POSTPONED' : 'REMINDERS.FORMATED.ALARM_DATE'
  return text(key, { day: day as string, time: time as string })
}

/** How the bell of a reminder looks. */
export function getReminderClassNames(
  reminder: Pick<Reminder, 'alarmDate' | 'isPostponement' | 'checked_at'> | null | undefined,
  now = Date.now(),
): string {
  if (!reminder) return ''
  if (reminder.checked_at) return 'tavrik-reminder--checked'
  const isPast = reminder.alarmDate !== null && Date.parse(reminder.alarmDate) < now
  return reminder.isPostponement || isPast ? 'tavrik-reminder--overdue' : ''
}
