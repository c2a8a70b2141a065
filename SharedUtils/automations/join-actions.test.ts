import { expect, test } from 'vitest'
import { joinActions } from './join-actions'
import { archive } from './testing'

test('of two who change the steps of an automation neither takes away what the other has saved', () => {
  const [kept, changed, removed, mine, theirs] = Array.from({ length: 5 }, () => archive())
  const before = [kept, changed, removed] as never
  const edited = [kept, { ...changed, inputs: {} }, removed, mine] as never
  const stored = [kept, changed, theirs] as never
  const joined = joinActions(before, edited, stored)
  expect(joined).toEqual([kept, { ...changed, inputs: {} }, mine, theirs])
  // Saved again, because the answer got lost.
  expect(joinActions(before, edited, joined)).toEqual(joined)
})
