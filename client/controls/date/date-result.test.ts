import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { anEntry } from '#shared/entries/testing'
import { findDateChanges, toDialogDates } from './date-result'

test.each<[string, string, object]>([
  ['the same day saves nothing', '2026-12-30', {}],
  // A colleague may have chosen an end while the dialog was open.
  [
    'another day says that there is no end',
    '2026-12-31',
    { date: '2026-12-31', hasTime: false, endDate: null, duration: null },
  ],
])('of a date that is chosen, %s', (_case, date, expected) => {
  const entry = anEntry('tea', { due_date: '2026-12-30', due_hasTime: false })
  const chosen = { ...toDialogDates({ date, hasTime: false }, 'Europe/Berlin'), reminder: null }
  expect(findDateChanges(entry, { uuid: 'due' }, chosen)).toEqual(expected)
})
