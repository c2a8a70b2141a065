import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startServer } from '../../server/testing'
import type { ConnectionState, SocketEventName } from '../interfaces'
import { makeSocketService } from './socket-service'

/** As browsers have it: whoever listens for no errors is not ended by one. */
class BrowserSocket extends WebSocket {
  constructor(address: string) {
    super(address)
    this.on('error', () => {})
  }
}

/** A store's socket to the real server, signed in as told, with what it has told. */
async function open() {
  const server = await startServer()
  vi.stubGlobal('WebSocket', BrowserSocket)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const signedIn: { token: string | undefined } = { token: server.signInSample() }
  const end = new AbortController()
  let tell = (_state: ConnectionState) => {}
  const service = makeSocketService({
    settings: { serverUrl: server.url, appType: 'base', clientVersion: '1', pretendToBeOffline: false },
    inMemoryDb: { getData: () => ({ get: () => signedIn.token }) } as never,
    connectionChecker: {
      isOnline: () => true,
      noteAnswer() {},
      onConnectionChanged: (listener: typeof tell) => {
        tell = listener
      },
    } as never,
    ended: end.signal,
  })
  const told: string[] = []
  const names: SocketEventName[] = ['online', 'offline', 'disconnected', 'reconnected', 'socket::sync::me']
  for (const name of names) service.on(name, () => told.push(name))
  onTestFinished(() => {
    end.abort()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const isOpen = (value: boolean) => vi.waitFor(() => expect(service.isOnline()).toBe(value), { timeout: 60_000 })
  return { server, service, signedIn, told, isOpen, answers: () => tell({ onLine: true, status: 200 }) }
}

test('it hears for whoever is signed in, not for the one before, and not of what it asked for in silence', async () => {
  const { server, service, signedIn, told, isOpen } = await open()
  const mara = server.signIn(signedIn.token)
  service.startup()
  await isOpen(true)
  const id = await service.getSparkId()
  await mara('PUT users/me', { fullname: 'Mara Holm' })
  await vi.waitFor(() => expect(told).toEqual(['online', 'socket::sync::me']), { timeout: 60_000 })
  await server.signIn(signedIn.token, { quietConnection: id ?? '' })('PUT users/me', { fullname: 'Mara Berg' })

  signedIn.token = server.signInSample('jonas')
  service.close()
  service.startup()
  await isOpen(true)
  await mara('PUT users/me', { fullname: 'Mara Lund' })
  await server.signIn(signedIn.token)('PUT users/me', { fullname: 'Jonas Lund' })
  await vi.waitFor(() => expect(told.slice(2)).toEqual(['offline', 'online', 'socket::sync::me']), { timeout: 60_000 })
})

test('a store whose session ended while it was connecting looks who is signed in', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { server, service, signedIn, told } = await open()
  await server.signIn(signedIn.token)('POST auth/logout')
  service.startup()
  await vi.waitFor(() => expect(told).toEqual(['online', 'socket::sync::me']), { timeout: 60_000 })
})

test('people hear of a lost connection only when it stays lost, and it is back as soon as the server answers', async () => {
  const { server, service, told, isOpen, answers } = await open()
  service.startup()
  await isOpen(true)
  for (const [pause, expected] of [
    [29_000, ['offline', 'online']],
    [31_000, ['offline', 'disconnected', 'online', 'reconnected']],
  ] as const) {
    told.length = 0
    server.faults.cut(true)
    await isOpen(false)
    vi.advanceTimersByTime(pause)
    server.faults.cut(false)
    answers()
    await isOpen(true)
    expect(told).toEqual(expected)
  }
})
