import 'temporal-polyfill/global'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { RRuleTemporal } from 'rrule-temporal'
import { expect, test } from 'vitest'
import { getZone } from '#shared/dates/zones'
import { readFeed } from '../../../server/calendars/read-feed'
import { expandEvents } from './expand-events'

const zone = getZone('Europe/Berlin')
const show = (feed: string, from: string, to: string, reader = zone): string[] => {
  const range = { start: Date.parse(from), end: Date.parse(to) }
  const events = expandEvents(readFeed(feed, reader.id), {
    calendarUuid: 'feed',
    range,
    zone: reader,
    Library: RRuleTemporal,
  })
  const write = (moment: number, hasTime: boolean) =>
    hasTime ? `${new Date(moment).toISOString().slice(0, 16)}Z` : reader.dateTime(moment).toPlainDate().toString()
  expect(new Set(events.map(({ uuid }) => uuid)).size).toBe(events.length)
  return events
    .map(({ startDate, endDate, hasTime, title }) => `${write(startDate, hasTime)} ${write(endDate, hasTime)} ${title}`)
    .sort()
}

/** As another reader of calendars works it out; that one also shows the date whose status says that it is cancelled. */
test('a feed shows its moved dates and none that are cancelled, at the same hour when clocks change', () => {
  const feed = readFileSync(join(import.meta.dirname, 'studio.ics'), 'utf8')
  expect(show(feed, '2031-03-08T23:00Z', '2031-04-30T21:59Z')).toEqual([
    '2031-03-10T08:30Z 2031-03-10T09:15Z Monday planning',
    '2031-03-24T08:30Z 2031-03-24T09:15Z Monday planning',
    '2031-03-28 2031-04-01 Spring break',
    '2031-03-29T15:00Z 2031-03-29T15:45Z Call with Boston',
    '2031-03-31 2031-03-31 Rent',
    '2031-04-01T12:00Z 2031-04-01T13:00Z Planning, with the client',
    '2031-04-05T15:00Z 2031-04-05T15:45Z Call with Boston',
    '2031-04-14T07:30Z 2031-04-14T08:15Z Monday planning',
    '2031-04-21T07:30Z 2031-04-21T08:15Z Monday planning',
    '2031-04-28T07:30Z 2031-04-28T08:15Z Monday planning',
    '2031-04-30 2031-04-30 Rent',
  ])
})

const aFeed = (...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', 'SUMMARY:One', ...lines, 'END:VEVENT', 'END:VCALENDAR'].join('\r\n')
test.each([
  ['a zone by the name of another system', ['DTSTART;TZID=Eastern Standard Time:20310301T090000'], '2031-03-01T14:00Z'],
  [
    'a zone of three names, behind that of its program',
    ['DTSTART;TZID=/example.org/1/America/Argentina/Buenos_Aires:20310301T090000'],
    '2031-03-01T12:00Z',
  ],
  ['no zone, so that of the reader', ['DTSTART:20310301T090000'], '2031-03-01T08:00Z'],
  ['a daily rule from long ago', ['DTSTART;VALUE=DATE:19700101', 'RRULE:FREQ=DAILY'], '2031-03-01 2031-03-01'],
])('an event with %s', (_case, lines, expected) => {
  expect(show(aFeed(...lines), '2031-02-28T23:00Z', '2031-03-01T22:59Z')).toEqual([expect.stringContaining(expected)])
})

test('a repeated weekend shows also on its last day alone, and a series of days keeps its last one everywhere', () => {
  const weekend = ['DTSTART;VALUE=DATE:20310301', 'DTEND;VALUE=DATE:20310304', 'RRULE:FREQ=WEEKLY']
  expect(show(aFeed(...weekend), '2031-03-16T23:00Z', '2031-03-17T22:59Z')).toEqual(['2031-03-15 2031-03-17 One'])
  const days = ['DTSTART;VALUE=DATE:20310208', 'RRULE:FREQ=DAILY;UNTIL=20310210T000000Z']
  for (const reader of ['Europe/Berlin', 'America/New_York', 'Pacific/Auckland'].map(getZone))
    expect(show(aFeed(...days), '2031-02-01T00:00Z', '2031-03-01T00:00Z', reader), reader.id).toHaveLength(3)
})

test.each([
  ['a page', '<!doctype html><p>BEGIN:VCALENDAR', 'no calendar'],
  ['a card', 'BEGIN:VCARD\r\nEND:VCARD', 'no calendar'],
  ['a rule for each second', aFeed('DTSTART:20310301T090000Z', 'RRULE:FREQ=SECONDLY'), 'too often'],
  [
    'the same in other words',
    aFeed(
      'DTSTART:20310301T090000Z',
      `RRULE:FREQ=DAILY;BYMINUTE=${Array.from({ length: 60 }, (_, minute) => minute)};BYSECOND=0,30`,
    ),
    'too often',
  ],
])('%s is refused with a sentence', (_case, feed, why) => {
  expect(() => readFeed(feed, 'UTC')).toThrow(why)
})
