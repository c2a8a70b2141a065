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
  async function ask(name: string, caller = {}, time = 0): Promise<void> {
    await wait(caller)
    note(caller, time)
    order.push(name)
  }
  for (const caller of [mara, jonas, amira]) await ask('before', caller)
  for (const caller of [jonas, amira]) note(caller ?? {}, 60_000)
  const heavy = [jonas, amira, jonas, amira].map(caller => ask('heavy', caller, 100))
  for (let count = 0; count < 5; count++) await ask('usual', mara)
  await Promise.all(heavy)
  // One of them was let in at once.
  expect(order.slice(3, 9).filter(name => name === 'usual')).toHaveLength(5)
  expect(order.slice(9)).toEqual(['heavy', 'heavy', 'heavy'])
})
