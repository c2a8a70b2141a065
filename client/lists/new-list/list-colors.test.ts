/*
 * Feeds `nextListColor` its own answers: fourteen lists must go through the seven colours twice in
 * the same order.
 */
import { expect, test } from 'vitest'
import { nextListColor } from './list-colors'

test('new lists take their colours in turn, and first one that is not there yet', () => {
  const lists: { iconColor: string | null }[] = [{ iconColor: null }]
  for (let count = 0; count < 14; count++) lists.push({ iconColor: nextListColor(lists) })
  const taken = lists.flatMap(({ iconColor }) => iconColor ?? [])
  expect(new Set(taken.slice(0, 7)).size).toBe(7)
  expect(taken.slice(7)).toEqual(taken.slice(0, 7))
  // Leaves out the uncoloured list and the first coloured one, so that colour is the rarest.
  expect(nextListColor(lists.slice(2))).toBe(taken[0])
})
