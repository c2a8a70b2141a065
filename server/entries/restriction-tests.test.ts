import 'temporal-polyfill/global'
import { expect, test, vi } from 'vitest'
import type { NewEntry } from '#contract/entries'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aField } from '#shared/entries/testing'
import { findRestrictionTest } from './restriction-tests'

test('what a restriction lets somebody see follows their day, and each reader is another one', () => {
  vi.useFakeTimers()
  const due = aField('Date', 'due')
  const people = aField('Persons', 'people')
  const listElementsByUuid = { due, people }
  const entry = { due_date: '2031-03-02', people_persons: [1] } as NewEntry
  const isMet = (term: object, id = 1) =>
    findRestrictionTest(term, { listElementsByUuid, currentUser: { id, timezone: 'Europe/Berlin' } })(entry)
  const today = { AND: { TERMS: [{ elementId: due.id, dateType: dateTimeFilterModi.TODAY }] } }
  const mine = { AND: { TERMS: [{ elementId: people.id, modus: 'containsCurrentUser' }] } }
  const seen = ['2031-03-01T22:59Z', '2031-03-01T23:01Z', '2031-03-02T22:59Z', '2031-03-02T23:01Z'].map(now => {
    vi.setSystemTime(now)
    return isMet(today)
  })
  expect(seen).toEqual([false, true, true, false])
  expect([isMet(mine), isMet(mine, 2), isMet(mine)]).toEqual([true, false, true])
})
