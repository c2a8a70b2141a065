import { expect, test } from 'vitest'
import { readFeedApart } from './feed-reader'

const feed = (...lines: string[]) => ['BEGIN:VCALENDAR', ...lines, 'END:VCALENDAR'].join('\r\n')
const start = 'DTSTART;TZID=Studio:20310301T090000'

test('a feed that means work without end is given up, and the next one is read', async () => {
  const restlessClock = ['BEGIN:VTIMEZONE', 'TZID:Studio', 'BEGIN:STANDARD', 'DTSTART:19700101T000000']
  const rule = ['TZOFFSETFROM:+0100', 'TZOFFSETTO:+0200', 'RRULE:FREQ=SECONDLY', 'END:STANDARD', 'END:VTIMEZONE']
  const event = (line: string) => ['BEGIN:VEVENT', 'UID:1', 'SUMMARY:One', line, 'END:VEVENT']
  const endless = feed(...restlessClock, ...rule, ...event(start))
  await expect(readFeedApart({ text: endless, timezone: 'UTC' }, { limitMs: 500 })).rejects.toMatchObject({
    key: 'BAD_REQUEST',
  })
  const sound = feed(...event('DTSTART:20310301T090000Z'))
  expect(await readFeedApart({ text: sound, timezone: 'UTC' })).toMatchObject([{ title: 'One' }])
})
