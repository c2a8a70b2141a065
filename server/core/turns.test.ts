import { expect, test } from 'vitest'
import { startServer } from '../testing'
import { turns } from './turns'

test('whoever takes much of the server, by however many accounts, leaves its turns to the others', async () => {
  const { runtime, people, signInSample } = await startServer({ isOpen: true })
  const { wait, note } = turns(runtime)
  const [mara, jonas, amira] = (['mara', 'jonas', 'amira'] as const).map(
    name => people.findCaller(signInSample(name)) ?? {},
  )
  const order: string[] = []
  const ask = async (name: string, caller = {}) => {
    await wait(caller)
    order.push(name)
  }
  await ask('first', mara)
  for (const caller of [jonas, amira]) note(caller ?? {}, 60_000)
  const heavy = [jonas, amira, jonas, amira].map(caller => ask('heavy', caller))
  for (let count = 0; count < 5; count++) await ask('usual', mara)
  await Promise.all(heavy)
  expect(order.slice(1, 6)).toEqual(Array(5).fill('usual'))
  expect(order.slice(6)).toEqual(Array(4).fill('heavy'))
})
