/**
 * The entries of a list as a calendar for programs outside. They can't sign in: a random hash in the address lets them
 * read what the member sees who made it, for as long as that member sees it.
 */

import { isEqual, omit, sortBy } from 'es-toolkit'
import ICAL from 'ical.js'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type DateValue, dateValueOf, endOf, startOf } from '#shared/dates/entry-dates'
import { dayLength, getZone } from '#shared/dates/zones'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { compileListFilter } from '#shared/queries/readable-list'
import { readAccount } from '../accounts/people'
import { nextRound } from '../core/pieces'
import { htmlToLines } from '../elements/lines'
import { readAllOccurrences } from '../queries/calendars'
import { openSeenList } from '../queries/seen-list'
import { permits, type ReadContext } from '../rights/rights'
import type { Database } from '../runtime'
import { at, findOne, listFilters } from '../views/shelves'
import { findRecord, getId } from './records'

/** In the list's settings, under `icalLink`. */
interface IcalLink {
  hash?: string
  summaryElementId?: number
  dateElementId?: number
  descriptionElementId?: number
  /** Whose eyes the feed sees with. Only the server writes it. */
  userId?: number
}

/** Calendars on phones take no more. Those that begin last stay. */
const maxEvents = 10_000
/** In days: so far ahead stands what repeats. Calendars ask again long before. */
const daysAhead = 366

/** Of one description, and of all together, in characters. Calendars show no more, and each of them asks every hour. */
const maxDescriptionLength = 10_000
const maxDescriptionsLength = 5_000_000

const maxStretchMs = 20
function takeTurns(): () => Promise<void> {
  let begunAt = performance.now()
  return async () => {
    if (performance.now() - begunAt < maxStretchMs) return
    await nextRound()
    begunAt = performance.now()
  }
}

const linkOf = ({ settings }: Pick<List, 'settings'>) => (settings?.icalLink ?? undefined) as IcalLink | undefined

/** Whoever changes the link answers for what it shows. */
export function signIcalLink<Settings extends object>(
  settings: Settings | undefined,
  userId: number,
  before?: List,
): Settings | undefined {
  const link = settings && linkOf({ settings: settings as List['settings'] })
  if (!link) return settings
  const held = before && linkOf(before)
  const isSame = held && isEqual(omit(link, ['userId']), omit(held, ['userId']))
  return { ...settings, icalLink: { ...link, userId: isSame ? held.userId : userId } }
}

function openLink(
  database: Database,
  listAllId: AllId,
  hash: string,
  address: string,
): { list: List; link: IcalLink; from: ReadContext } {
  const list = findRecord(database, 'lists', getId(database, 'lists', listAllId))
  const link = list && !list.deprecated_at ? linkOf(list) : undefined
  const user = link?.userId === undefined ? undefined : readAccount(database, link.userId)
  // Nobody learns by the answer whether there is such a list.
  if (!list || !link?.hash || link.hash !== hash || !user || user.deprecated_at) throw new TavrikError('NOT_FOUND')
  // With their eyes, but from where the calendar asks.
  return { list, link, from: { database, caller: { user, address } } }
}

/** One line each. A line break of its own would begin another property, or a whole event. */
const toPlain = (text: string) => text.replace(/\r\n?|[\u2028\u2029]/g, '\n')
/** The format knows nothing of this property, and so escapes nothing in it. */
const escapeText = (text: string) =>
  toPlain(text)
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\n/g, '\\n')

const textOf = (entry: ListEntry, element: ListElement | undefined): string => {
  if (!element) return ''
  const text = (entry[`${element.uuid}_text`] ?? '').slice(0, maxDescriptionLength)
  return entry[`${element.uuid}_textType`] === 'html' ? htmlToLines(text) : text
}

/** Days are days wherever the calendar is read. Their end is the first day behind them. */
const utc = getZone('UTC')
function writeMoment(moment: number, hasTime: boolean | null | undefined, isEnd: boolean): ICAL.Time {
  if (hasTime) return ICAL.Time.fromJSDate(new Date(moment), true)
  const day = Temporal.Instant.fromEpochMilliseconds(moment).toZonedDateTimeISO('UTC').toPlainDate()
  // Years have four digits there, too.
  const { year, month, day: date } = isEnd && !day.equals('9999-12-31') ? day.add({ days: 1 }) : day
  return ICAL.Time.fromData({ year, month, day: date, isDate: true })
}

interface Dated {
  uid: string
  entry: ListEntry
  value: DateValue
  start: number
}

function writeEvent({ uid, entry, value, start }: Dated, summary: string, description: string): ICAL.Component {
  const event = new ICAL.Component('vevent')
  const end = Math.max(endOf(value, utc) ?? start, start)
  event.addPropertyWithValue('uid', uid)
  event.addPropertyWithValue('dtstamp', ICAL.Time.fromJSDate(new Date(entry.updated_at ?? start), true))
  event.addPropertyWithValue('dtstart', writeMoment(start, value.hasTime, false))
  if (!value.hasTime || end > start) event.addPropertyWithValue('dtend', writeMoment(end, value.hasTime, true))
  event.addPropertyWithValue('summary', toPlain(summary))
  if (description) event.addPropertyWithValue('description', toPlain(description))
  return event
}

export async function writeIcalFeed(
  database: Database,
  listAllId: AllId,
  hash: string,
  filterAllId: string | null,
  address: string,
): Promise<string> {
  const { list, link, from } = openLink(database, listAllId, hash, address)
  const seen = await openSeenList(from, list.id)
  if (!permits(seen.sight.right, 'getListEntries')) throw new TavrikError('NOT_FOUND')
  const filter = filterAllId ? findOne(from, at(listFilters, list.id), filterAllId) : undefined
  if (filterAllId && (!filter || filter.deprecated_at)) throw new TavrikError('NOT_FOUND')
  const matches = compileListFilter(seen, filter?.filterTree)

  const find = (id: number | undefined, type: string) =>
    seen.elements.find(element => element.id === id && typeNameOf(element) === type)
  const date = find(link.dateElementId, 'Date')
  const summary = find(link.summaryElementId, 'Textfield')
  const description = find(link.descriptionElementId, 'Textfield')

  const read = (entry: ListEntry, uid: string): Dated | [] => {
    if (!date || entry.deprecated_at || !entry[`${date.uuid}_date`] || !matches(entry)) return []
    const value = dateValueOf({ listEntry: entry, listElement: date })
    const start = startOf(value, utc)
    return start === null ? [] : { uid, entry, value, start }
  }
  const inOrder = (dated: Dated[]) => sortBy(dated, ['start'])
  const pause = takeTurns()
  const dated: Dated[] = []
  for (const entry of date ? [...seen.values()] : []) {
    dated.push(...[read(entry, entry.uuid)].flat())
    await pause()
  }
  const stored = inOrder(dated).slice(-maxEvents)
  const now = Date.now()
  const ahead = { from: now - dayLength, to: now + daysAhead * dayLength }
  const repeated = date
    ? await readAllOccurrences(from, [{ list: seen, dateElement: date, filter: null }], ahead, true)
    : []
  const coming = inOrder(
    repeated.flatMap(each => {
      const { ruleId, sequence } = each.occurrence
      return read(each as ListEntry, `${list.uuid}-${ruleId}-${sequence}`)
    }),
  ).slice(0, maxEvents - stored.length)

  const calendar = new ICAL.Component('vcalendar')
  calendar.addPropertyWithValue('version', '2.0')
  calendar.addPropertyWithValue('prodid', '-//Tavrik//Lists//EN')
  calendar.addPropertyWithValue('x-wr-calname', escapeText(list.name))
  const [head, end] = calendar.toString().split(/(?=^END:VCALENDAR)/m)
  const events: string[] = []
  let left = maxDescriptionsLength
  for (const each of inOrder([...stored, ...coming])) {
    const name = textOf(each.entry, summary) || (each.entry.displayString ?? '')
    const words = left > 0 ? textOf(each.entry, description) : ''
    left -= words.length
    events.push(`${writeEvent(each, name, words)}\r\n`)
    await pause()
  }
  return [head, ...events, end].join('')
}
