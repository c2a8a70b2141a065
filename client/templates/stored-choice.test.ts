import { expect, test } from 'vitest'
import { readChoice } from './stored-choice'

const now = Date.parse('2031-03-03T12:00:00Z')
const hour = 3_600_000
const template = { id: 6, listToClone: { id: 8 } }
const chosen = (hoursAgo: number, what: unknown = template) =>
  JSON.stringify({ timestamp: now - hoursAgo * hour, template: what })

test.each([
  ['of this morning', chosen(23), template],
  ['of yesterday', chosen(24), undefined],
  ['cut off', chosen(1).slice(0, -4), undefined],
  ['without a time', JSON.stringify({ template }), undefined],
  ['of nothing that could be copied', chosen(1, { id: 6 }), undefined],
  ['that is no object', 'null', undefined],
])('a choice %s', (_case, stored, expected) => expect(readChoice(stored, now)).toEqual(expected))
