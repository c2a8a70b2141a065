import { expect, test } from 'vitest'
import { makeLanes } from './lanes'

test('whoever asks for much holds others up by one piece of it, also where some of it fails', async () => {
  const take = makeLanes(1)
  const order: string[] = []
  const ask = (whose: string, name: string) =>
    take(whose, async () => {
      await new Promise(resolve => setImmediate(resolve))
      order.push(name)
      if (name === 'a2') throw new Error(name)
    }).catch(() => {})
  await Promise.all([ask('a', 'a1'), ask('a', 'a2'), ask('a', 'a3'), ask('a', 'a4'), ask('b', 'b1'), ask('b', 'b2')])
  await ask('c', 'c1')
  expect(order).toEqual(['a1', 'a2', 'b1', 'a3', 'b2', 'a4', 'c1'])
})
