import { expect, test, vi } from 'vitest'
import '#contract/all'
import { startServer } from '../../server/testing'
import { makeTavrikFetch } from './tavrik-fetch'

/** `onWait`: while a quiet change waits for the name of its connection. */
function makeFetch(serverUrl: string, token?: string, onWait = async () => {}) {
  const signedIn = { token }
  const checkConnection = vi.fn(async () => {})
  const tavrikFetch = makeTavrikFetch({
    settings: { serverUrl, appType: 'base', clientVersion: '1', pretendToBeOffline: false },
    inMemoryDb: { getData: () => ({ get: () => signedIn.token }) } as never,
    SocketService: { getSparkId: async () => void (await onWait()) } as never,
    connectionChecker: { isOnline: () => true, checkConnection, noteAnswer() {} } as never,
    emitEvent() {},
    failToLoad: error => Promise.reject(error) as never,
    ended: new AbortController().signal,
  })
  return { tavrikFetch, signedIn, checkConnection }
}

test('a write whose answer was lost is not done twice, and what others did since stays', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const { tavrikFetch, checkConnection } = makeFetch(server.url, token)
  const save = () => tavrikFetch.forAction({ uuid: 'one' })('PUT users/me', { fullname: 'Mara Holm' })

  server.faults.loseNextAnswer('PUT users/me')
  await expect(save()).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  expect(checkConnection).toHaveBeenCalled()
  await server.signIn(token)('PUT users/me', { fullname: 'Mara Berg' })
  expect(await save()).toMatchObject({ fullname: 'Mara Berg' })
})

test('a change never leaves as that of somebody who signs in while it waits', async () => {
  const server = await startServer()
  const jonas = server.signInSample('jonas')
  const { tavrikFetch, signedIn } = makeFetch(server.url, server.signInSample(), async () => {
    signedIn.token = jonas
  })
  const save = tavrikFetch.forAction({ uuid: 'one' }, { isQuiet: true })('PUT users/me', { fullname: 'Mara Holm' })
  await expect(save).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  expect((await server.signIn(jonas)('GET auth/currentuser')).fullname).not.toBe('Mara Holm')
})

test('a connection that died without a word counts as none', async () => {
  const server = await startServer()
  const { tavrikFetch, checkConnection } = makeFetch(server.url, server.signInSample())
  const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.abort())
  await expect(tavrikFetch('GET auth/currentuser')).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
  limit.mockRestore()
  expect(checkConnection).toHaveBeenCalledOnce()
})

test('a large change has the time that it needs on a weak line, and a small one notices a dead line as soon as ever', async () => {
  const server = await startServer()
  const { tavrikFetch } = makeFetch(server.url, server.signInSample())
  const limit = vi.spyOn(AbortSignal, 'timeout')
  for (const length of [5, 4_900_000])
    await tavrikFetch('PUT users/me', { fullname: 'ä'.repeat(length) }).catch(() => {})
  const [small = 0, large = 0] = limit.mock.calls.map(([milliseconds]) => milliseconds)
  expect(small).toBeLessThan(61_000)
  expect(large).toBeGreaterThan(60_000 + (2 * 4_900_000) / 10)
})

test('an attempt that leaves out what is done already is not taken for that', async () => {
  const server = await startServer()
  const { tavrikFetch } = makeFetch(server.url, server.signInSample())
  const rename = (ask: ReturnType<typeof tavrikFetch.forAction>, fullname: string) => ask('PUT users/me', { fullname })

  const first = tavrikFetch.forAction({ uuid: 'one' })
  await rename(first, 'Mara Holm')
  server.faults.cutNext('PUT users/me')
  await expect(rename(first, 'Mara Berg')).rejects.toThrow()
  expect(await rename(tavrikFetch.forAction({ uuid: 'one' }), 'Mara Berg')).toMatchObject({ fullname: 'Mara Berg' })
})

test('the token of whoever is signed in goes along, in both formats, and refusals keep their code', async () => {
  const server = await startServer()
  const { tavrikFetch, signedIn } = makeFetch(server.url)
  await expect(tavrikFetch('GET auth/currentuser')).rejects.toMatchObject({ key: 'UNAUTHENTICATED' })
  signedIn.token = server.signInSample()
  const user = await tavrikFetch('GET auth/currentuser')
  expect(user).toMatchObject({ fullname: 'Mara Lindqvist' })
  expect(await tavrikFetch.inMessagePack('GET auth/currentuser')).toEqual(user)
  await expect(tavrikFetch('GET lists/:listAllId', { listAllId: '..' })).rejects.toMatchObject({ key: 'BAD_REQUEST' })
  expect(Math.abs(tavrikFetch.serverTime().getTime() - Date.now())).toBeLessThan(60_000)
})

test.each([
  ['a gateway without a server', 502, 'text/html', 'NOT_AVAILABLE_OFFLINE'],
  ["a foreign network's sign-in page", 200, 'text/html', 'NOT_AVAILABLE_OFFLINE'],
  ['an error page', 500, 'text/html', 'UNKNOWN_ERROR'],
  ['a proxy that takes no larger ones', 413, 'text/html', 'CONTENT_TOO_LARGE'],
  ['an error without a code', 400, 'application/json', 'UNKNOWN_ERROR'],
])('%s', async (_case, status, type, key) => {
  vi.stubGlobal('fetch', async () => new Response('{}', { status, headers: { 'content-type': type } }))
  const { tavrikFetch } = makeFetch('http://server.example')
  await expect(tavrikFetch('GET auth/currentuser')).rejects.toMatchObject({ key })
  vi.unstubAllGlobals()
})
