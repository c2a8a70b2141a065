/** What an entry and its event have in common, as both sides write it. */
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateValueOf, endOf, startOf } from '#shared/dates/entry-dates'
import { dayAt, dayLength, getZone, writeDay } from '#shared/dates/zones'
import { toValue } from '#shared/entries/rules'
import { htmlToLines, writeLines } from '../../elements/lines'
import type { GoogleEvent, GoogleEventDraft } from './google-calendar'

export interface EventDate {
  /** YYYY-MM-DD, also the last day; or moments. */
  start: string
  end: string
  hasTime: boolean
}
export interface EventContent {
  title: string
  description: string
  date: EventDate
}
export type ContentPart = keyof EventContent
export const contentParts = ['title', 'description', 'date'] as const satisfies readonly ContentPart[]

export interface SyncedFields {
  title: ListElement
  date: ListElement
  description?: ListElement
}

/** In characters, as far as they go over. */
const maxLengths = { title: 1000, description: 8000 } as const
/** The calendar holds the beginning alone: what stands there must not replace the whole. */
export const isCut = (content: EventContent, part: ContentPart): boolean =>
  part !== 'date' && content[part].length >= maxLengths[part]

const utc = getZone('UTC')

const readText = (entry: ListEntry, element: ListElement | undefined): string => {
  if (!element) return ''
  const text = entry[`${element.uuid}_text`] ?? ''
  return entry[`${element.uuid}_textType`] === 'html' ? htmlToLines(text) : text
}

/** Without a date there is nothing for a calendar. */
export function contentOfEntry(entry: ListEntry, { title, date, description }: SyncedFields): EventContent | undefined {
  const value = dateValueOf({ listEntry: entry, listElement: date })
  const start = startOf(value, utc)
  if (start === null) return undefined
  const end = Math.max(endOf(value, utc) ?? start, start)
  const hasTime = value.hasTime === true
  const write = (moment: number) => (hasTime ? new Date(moment).toISOString() : writeDay(dayAt(moment)))
  return {
    title: readText(entry, title).slice(0, maxLengths.title),
    description: readText(entry, description).slice(0, maxLengths.description),
    date: { start: write(start), end: write(end), hasTime },
  }
}

export function contentOfEvent({ summary = '', description = '', start, end }: GoogleEvent): EventContent | undefined {
  const hasTime = Boolean(start?.dateTime)
  const [from, behind] = [start, end ?? start].map(time => Date.parse(time?.dateTime ?? time?.date ?? ''))
  if (from === undefined || behind === undefined || Number.isNaN(from) || Number.isNaN(behind)) return undefined
  const to = Math.max(from, hasTime ? behind : behind - dayLength)
  const write = (moment: number) => (hasTime ? new Date(moment).toISOString() : writeDay(dayAt(moment)))
  // The database would cut a text at a zero.
  const [title, text] = [summary, description].map(each => each.replaceAll('\0', '')) as [string, string]
  const isHtml = /<\/?[a-z][^<>]*>/i.test(text)
  return {
    title,
    description: isHtml ? htmlToLines(text) : text,
    date: { start: write(from), end: write(to), hasTime },
  }
}

/** Events need an end behind their beginning. */
const minEventMs = 30 * 60_000
function writeDate({ start, end, hasTime }: EventDate): Pick<GoogleEventDraft, 'start' | 'end'> {
  // Null takes away what an event had of the other kind.
  if (!hasTime)
    return {
      start: { date: start, dateTime: null },
      end: { date: writeDay(dayAt(Date.parse(end)) + 1), dateTime: null },
    }
  const last = end > start ? end : new Date(Date.parse(start) + minEventMs).toISOString()
  return { start: { dateTime: start, date: null }, end: { dateTime: last, date: null } }
}

export const toEvent = (content: EventContent, parts: readonly ContentPart[] = contentParts): GoogleEventDraft => ({
  ...(parts.includes('title') && { summary: content.title }),
  ...(parts.includes('description') && { description: content.description }),
  ...(parts.includes('date') && writeDate(content.date)),
})

export function toEntry(
  content: EventContent,
  { title, date: { uuid }, description }: SyncedFields,
  parts: readonly ContentPart[] = contentParts,
): EntryValues {
  const { start, end, hasTime } = content.date
  return {
    ...(parts.includes('title') && writeLines(title, content.title)),
    ...(parts.includes('description') && description && writeLines(description, content.description)),
    ...(parts.includes('date') && {
      ...toValue(`${uuid}_date`, start),
      ...toValue(`${uuid}_endDate`, end > start ? end : null),
      ...toValue(`${uuid}_hasTime`, hasTime),
      ...toValue(`${uuid}_duration`, null),
    }),
  }
}
