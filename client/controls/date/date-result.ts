/** What the date dialog answers with, and what becomes of it in an entry. */
import { isEqual } from 'es-toolkit'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '#shared/dates/days'
import { getUniversalDateTime } from '#shared/dates/zones'
import { type FieldValue, readValue, valuesFor } from '../field-view'

type DateTime = Temporal.ZonedDateTime

/** All of it null: the user took the date away. */
export interface DateEditResult {
  date: DateTime | null
  hasTime: boolean | null
  endDate: DateTime | null
  duration: string | null
  reminder: { offset: string } | null
}

const toStored = (date: DateTime | null | undefined, hasTime: boolean | null | undefined): string | null =>
  date ? toISODateString({ date: date.epochMilliseconds, hasTime, timezone: date.timeZoneId }) : null

/** The part of a result that belongs to the field's value, in its stored form. */
export function toFieldValue(result: Partial<DateEditResult>): FieldValue {
  const value: FieldValue = {}
  if ('date' in result) value.date = toStored(result.date, result.hasTime)
  if ('endDate' in result) value.endDate = toStored(result.endDate, result.hasTime)
  if ('hasTime' in result) value.hasTime = result.hasTime ?? null
  if ('duration' in result) value.duration = result.duration ?? null
  return value
}

export const convertDateEditDialogResultToEntryUpdates = ({
  result,
  listElementUUID,
}: {
  result: Partial<DateEditResult>
  listElementUUID: string
}): EntryValues => valuesFor({ uuid: listElementUUID }, toFieldValue(result))

/** A stored value as the dialog takes it. An end and a duration say the same, and the end holds. */
export function toDialogDates(value: FieldValue, timezone: string | null | undefined) {
  const read = getUniversalDateTime({ timezone })
  const endDate = value.endDate ? read(value.endDate) : null
  return {
    date: value.date ? read(value.date) : null,
    hasTime: value.hasTime ?? null,
    endDate,
    duration: endDate ? null : (value.duration ?? null),
  }
}

export const dateValueOf = (entry: NewEntry, element: Pick<ListElement, 'uuid'>): FieldValue => ({
  date: readValue(entry, element, 'date') ?? null,
  hasTime: readValue(entry, element, 'hasTime') ?? null,
  endDate: readValue(entry, element, 'endDate') ?? null,
  duration: readValue(entry, element, 'duration') ?? null,
})

/**
 * Choosing the same date again saves nothing. Another one is saved whole, as its user saw it: what a colleague has chosen
 * meanwhile could end before it begins.
 */
export function findDateChanges(
  entry: ListEntry,
  element: Pick<ListElement, 'uuid'>,
  result: DateEditResult,
): FieldValue {
  const before = dateValueOf(entry, element)
  const hasTime = typeof result.hasTime === 'boolean' ? result.hasTime : before.hasTime
  const endDate = toStored(result.endDate, hasTime)
  const after: FieldValue = {
    date: toStored(result.date, hasTime),
    hasTime,
    endDate,
    duration: endDate === null ? result.duration : null,
  }
  return isEqual(after, before) ? {} : after
}
