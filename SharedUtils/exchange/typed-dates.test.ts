/*
 * Three readers of typed text are checked here, each alone: readDay for a day without a time,
 * readTime for a time without a day, and splitTime for cutting one from the other. Tables hold
 * what is typed and what must come of it, with undefined for texts that must stay unread. The day
 * tables bring their own today, so that no result hangs on the clock of the machine.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { DateFormat } from '../formats/dates'
import { readDay } from './read-day'
import { readTime, splitTime } from './read-time'

/**
 * With isSeen, short forms such as "24.12." or "Fri" count as days. Without it the cases that
 * written.cases.ts marks as short stay unread.
 */
const read = (typed: string, dateFormat: DateFormat, today: string, language: string) =>
  readDay(typed, { dateFormat, today, language, isSeen: true })

// Today is 2031-11-20. "30.9." is 51 days past and keeps this year, while "12.1." moves on to
// 2032. "31.02.2026" must fail instead of rolling over into March, and "12.1. 18 Uhr" fails
// because a time is left in it.
test.each<[string, DateFormat, string | undefined]>([
  ['13.05.2026', 'DD.MM.YYYY', '2026-05-13'],
  ['3/4/26', 'MM/DD/YYYY', '2026-03-04'],
  ['3/4/26', 'DD/MM/YYYY', '2026-04-03'],
  ['24.12.', 'DD.MM.YYYY', '2031-12-24'],
  ['12-24', 'YYYY-MM-DD', '2031-12-24'],
  ['30.9.', 'DD.MM.YYYY', '2031-09-30'],
  ['12.1.', 'DD.MM.YYYY', '2032-01-12'],
  ['12.1.31', 'DD.MM.YYYY', '2031-01-12'],
  ['13.12.63', 'DD.MM.YYYY', '1963-12-13'],
  ['2026-05-13', 'MM/DD/YYYY', '2026-05-13'],
  ['２０２６／５／１３', 'YYYY-MM-DD', '2026-05-13'],
  ['31.02.2026', 'DD.MM.YYYY', undefined],
  ['13', 'DD.MM.YYYY', undefined],
  ['4.2.20271', 'DD.MM.YYYY', undefined],
  ['12.1. 18 Uhr', 'DD.MM.YYYY', undefined],
  ['soon', 'DD.MM.YYYY', undefined],
])('"%s" in the format %s is %s', (typed, format, expected) =>
  expect(read(typed, format, '2031-11-20', 'en')).toBe(expected),
)

// Five days after it, "30.12." still means the year before, but "30.11.", 35 days back, means the
// coming November. A written year wins over nearness: "30.12.31" stays in 2031.
test.each([
  ['30.12.', '2031-01-04', '2030-12-30'],
  ['30.11.', '2031-01-04', '2031-11-30'],
  ['31.12.', '2031-02-01', '2031-12-31'],
  ['4.1.', '2030-12-30', '2031-01-04'],
  ['30.12.31', '2031-01-04', '2031-12-30'],
])('around the turn of the year "%s" means, on %s, %s', (typed, today, expected) =>
  expect(read(typed, 'DD.MM.YYYY', today, 'de')).toBe(expected),
)

// A Thursday.
test.each([
  ['tomorrow', 'en', '2026-03-06'],
  ['yesterday', 'en', '2026-03-04'],
  ['Fri', 'en', '2026-03-06'],
  ["aujourd'hui", 'fr', '2026-03-05'],
  ['thursday', 'en', '2026-03-12'],
  ['Übermorgen', 'de', '2026-03-07'],
  ['mo', 'de', '2026-03-09'],
  ['明天', 'zh-Hant', '2026-03-06'],
  ['fried', 'en', undefined],
  ['8 Jan', 'en', '2026-01-08'],
  ['Sept 8, 2027', 'en', '2027-09-08'],
  ['8 May 27', 'en', '2027-05-08'],
  ['3. März', 'de', '2026-03-03'],
  ['31 Feb', 'en', undefined],
  ['Do 7.1.', 'de', '2026-01-07'],
  ['7/1 noon 26', 'en', undefined],
  ['Jan 7 9.30', 'en', undefined],
  ['7/1 vers 9', 'fr', undefined],
  ['2027年5月13日', 'ja', '2027-05-13'],
  ['2027. 5. 13. (목)', 'ko', '2027-05-13'],
  ['116/1/20', 'zh', '2027-01-20'],
  ['8.1.202', 'de', undefined],
  ['8 января', 'ru', '2026-01-08'],
  ['Friday, 8th January', 'en', '2026-01-08'],
  ['8 de enero de 2027', 'es', '2027-01-08'],
  ['1er janvier', 'fr', '2026-01-01'],
  ['7.1. 9', 'de', undefined],
  ['7. 1. 27', 'de', '2027-01-07'],
])('the day "%s" is %s: %s', (typed, language, expected) =>
  expect(read(typed, 'DD.MM.YYYY', '2026-03-05', language)).toBe(expected),
)

// "12 am" gives 12 % 12 = 0, and "12:05pm" gives 0 + 12 = 12. "13 pm" fails since am and pm take
// hours from 1 to 12 only.
test.each([
  ['14:30', 14, 30],
  ['9', 9, 0],
  ['1430', 14, 30],
  ['2:30 PM', 14, 30],
  ['12 am', 0, 0],
  ['12:05pm', 12, 5],
  ['29:10', undefined, undefined],
  ['오후 2:30', 14, 30],
  ['午前0時15分', 0, 15],
  ['下午2點', 14, 0],
  ['18 Uhr', 18, 0],
  ['18h30', 18, 30],
  ['12:75', undefined, undefined],
  ['13 pm', undefined, undefined],
  ['noon', undefined, undefined],
])('the time "%s" is %s:%s', (typed, hour, minute) =>
  expect(readTime(typed)).toEqual(hour === undefined ? undefined : { hour, minute }),
)

// A time with a point needs a whole day in front: "7.1." is one, so "18.30" is split off, but
// "Fri" holds no digit, so "30.12" stays a date.
test.each([
  ['30.12. 8:00', '30.12.', '8:00'],
  ['12/30/2026, 2:30 PM', '12/30/2026', '14:30'],
  ['morgen 9:10 Uhr', 'morgen', '9:10'],
  ['Di 12.1. 18 Uhr', 'Di 12.1.', '18:00'],
  ['12.1. um 18.30 Uhr', '12.1.', '18:30'],
  ['12.1. ab 18', '12.1.', '18:00'],
  ['12/30 6pm', '12/30', '18:00'],
  ['8 Jan 2027 at 9 am', '8 Jan 2027', '9:00'],
  ['12/1 à 18h', '12/1', '18:00'],
  ['7 Jan 9.30am', '7 Jan', '9:30'],
  ['Jan 7 9.30', 'Jan 7', '9:30'],
  ['7/1 ore 9', '7/1', '9:00'],
  ['7.1. 18.30', '7.1.', '18:30'],
  ['Fri 30.12', 'Fri 30.12', undefined],
  ['12.1. 18', '12.1. 18', undefined],
  ['12.1. 18 - 20 Uhr', '12.1. 18 - 20 Uhr', undefined],
  ['3. 12.26', '3. 12.26', undefined],
  ['30.12. 8:75', '30.12. 8:75', undefined],
])('"%s" is the day "%s" at %s', (typed, day, time) => {
  const found = splitTime(typed)
  // Hours stay unpadded and minutes get two digits, as in "8:00". Without a time the second item
  // stays undefined.
  expect([found.day, found.time && `${found.time.hour}:${String(found.time.minute).padStart(2, '0')}`]).toEqual([
    day,
    time,
  ])
})
