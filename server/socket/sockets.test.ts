import { expect, test } from 'vitest'
import { turns } from '../core/turns'
import { startServer } from '../testing'

const me = { messagetype: 'sync', modelName: 'me' }

test('a change is heard by its person alone, not where silence was asked for, and not after the session', async () => {
  const server = await startServer()
  const tokens = [server.signInSample(), server.signInSample()] as const
  const jonas = server.signInSample('jonas')
  const here = await server.listen(tokens[0])
  const there = await server.listen(tokens[1])
  const stranger = await server.listen(jonas)

  await server.signIn(tokens[0])('PUT users/me/settings', { language: 'de' })
  await expect.poll(() => [here.heard, there.heard]).toEqual([[me], [me]])
  await server.signIn(tokens[0], { quietConnection: here.id })('PUT users/me/settings', { language: 'de' })
  await expect.poll(() => there.heard).toEqual([me, me])

  await server.signIn(tokens[1])('POST auth/logout')
  there.say({ messagetype: 'joinRoomsForMe', accessToken: tokens[1] })
  await expect
    .poll(() => there.heard.at(-1))
    .toMatchObject({ messagetype: 'error', error: { code: 'UNAUTHENTICATED' } })
  expect(JSON.stringify(there.heard)).not.toContain(tokens[1])
  await server.signIn(tokens[0])('PUT users/me/settings', { language: 'de' })
  await expect.poll(() => here.heard).toEqual([me, me])

  await server.signIn(jonas)('PUT users/me/settings', { language: 'de' })
  await expect.poll(() => stranger.heard).toEqual([me])
  expect([here.heard.length, there.heard.length]).toEqual([2, 3])
})

test('many changes at once are heard of a few times', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const listener = await server.listen(token)
  const act = server.runtime.actAs({ user: server.people.findCaller(token)?.user })
  const rename = (_: unknown, count: number) => act('UPDATE_CURRENT_USER', {}, { fullname: `Mara ${count}` })
  await Promise.all(Array.from({ length: 50 }, rename))
  await expect.poll(() => listener.heard.length).toBeGreaterThan(0)
  expect(listener.heard.length).toBeLessThan(5)
})

test('a token that is no text is refused, and others go on hearing of changes', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const guest = await server.listen('')
  const listener = await server.listen(token)
  guest.say({ messagetype: 'joinRoomsForMe', accessToken: 5 as never })
  await expect.poll(() => guest.heard.at(-1)).toMatchObject({ messagetype: 'error' })
  await server.signIn(token)('PUT users/me/settings', { language: 'de' })
  await expect.poll(() => listener.heard).toEqual([me])
})

test('what is said on sockets takes the turns of its person, each socket in its order', async () => {
  const { runtime, people, signInSample, listen } = await startServer({ isOpen: true })
  /** Says what the server does not know, since that is answered. */
  async function enter(accessToken: string) {
    const { say, heard, leave } = await listen(accessToken)
    return {
      leave,
      say: (...names: string[]) => {
        for (const modelName of names) say({ messagetype: 'push', modelName, accessToken } as never)
      },
      look: () => heard.map(message => 'incomingMessage' in message && message.incomingMessage),
    }
  }
  const token = signInSample('jonas')
  const [mara, staying, leaving] = [await enter(signInSample()), await enter(token), await enter(token)]
  // He has taken much, is let in once more, and that takes long.
  const { wait, note } = turns(runtime)
  const jonas = people.findCaller(token) ?? {}
  note(jonas, 60_000)
  await wait(jonas)
  note(jonas, 60_000)

  leaving.say('gone', 'gone')
  leaving.leave()
  staying.say('one', 'two', 'three')
  mara.say('usual')
  await expect.poll(mara.look).toHaveLength(1)
  expect(staying.look()).toEqual([])
  await expect
    .poll(staying.look, { timeout: 10_000 })
    .toMatchObject(['one', 'two', 'three'].map(modelName => ({ modelName })))
})
