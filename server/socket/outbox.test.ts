import { decode } from '@msgpack/msgpack'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ToClient } from '#contract/socket'
import type { Caller } from '../runtime'
import { makeOutbox, type SocketListener } from './outbox'

const entries = { messagetype: 'sync', modelName: 'entries', listIdentifier: 5 } as const
const typing = { messagetype: 'broadcast', modelName: 'list', listId: 5, data: {} } as const

/** Three connections: two of person 1, one of person 2, who is the only one to ask for the topic by name. */
function openOutbox() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const heard: Record<string, ToClient[]> = { a: [], b: [], c: [] }
  const listening = Object.entries({ a: 1, b: 1, c: 2 }).map(
    ([id, userId]): SocketListener => ({
      listener: { appType: 'base', user: { id: userId } as SocketListener['listener']['user'] },
      id,
      token: `token of ${id}`,
      follows: topic => id !== 'c' || topic === 'list_5',
      send: frame => heard[id]?.push(decode(frame) as ToClient),
    }),
  )
  return { heard, outbox: makeOutbox(() => listening) }
}
const everybody = () => () => true

test('equal prompts go out once, and are silent only for who caused all of them', () => {
  const { heard, outbox } = openOutbox()
  const add = (quietConnection?: string) =>
    outbox.add({ topic: 'list_5', audience: everybody, message: entries, source: { quietConnection } })
  for (const source of ['a', 'a', 'a']) add(source)
  vi.runAllTimers()
  expect(heard).toEqual({ a: [], b: [entries], c: [entries] })
  for (const source of ['a', 'b']) add(source)
  vi.advanceTimersByTime(49)
  expect(heard.b).toHaveLength(1)
  vi.runAllTimers()
  expect(heard).toEqual({ a: [entries], b: [entries, entries], c: [entries, entries] })
})

test('who may hear is asked when it goes out, each hears its own words, and nobody hears himself typing', () => {
  const { heard, outbox } = openOutbox()
  let members = [1, 2]
  const audience = () => {
    const ids = members
    return ({ user }: Caller) => ids.includes(user?.id ?? 0)
  }
  outbox.add({ topic: 'list_5', audience, message: typing, source: { token: 'token of a' } })
  outbox.add({ topic: 'list_5', audience, message: ({ user }) => (user?.id === 1 ? entries : undefined), source: {} })
  members = [1]
  vi.runAllTimers()
  expect(heard).toEqual({ a: [entries], b: [typing, entries], c: [] })
})
