/*
 * Checks in which order waiting jobs begin when two may run at once, and that a failed job frees
 * its place.
 */
import { expect, test } from 'vitest'
import { makeTurns } from './turns'

test('few run at once; what was opened last comes first, and a failure lets the next one begin', async () => {
  const turns = makeTurns(2)
  const begun: number[] = []
  const ends = new Map<number, () => void>()
  const run = (key: number, isUrgent = false) =>
    turns
      .run(key, isUrgent, () => {
        begun.push(key)
        return new Promise<void>((resolve, reject) => ends.set(key, key === 2 ? reject : resolve))
      })
      .catch(() => {})
  const all = [run(1), run(2), run(3), run(4), run(5), run(6, true)]
  turns.hurry(5)
  // The waiting ones now stand as 4, 3, 6, 5 with the next one last. Ending 2, which fails, then
  // 5, 6 and 3 begins 5, 6, 3 and 4.
  for (const next of [[], [5], [6], [3], [4]]) {
    const last = begun.at(-1) as number
    if (next.length) ends.get(last)?.()
    await expect.poll(() => begun.slice(2).slice(-1)).toEqual(next)
  }
  for (const end of ends.values()) end()
  await Promise.all(all)
  expect(begun).toEqual([1, 2, 5, 6, 3, 4])
})
