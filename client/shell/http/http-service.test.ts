import { expect, test, vi } from 'vitest'
import { Application } from '#client/core'
import type { Globals } from '../platform/globals'
import { requestHooks, showWhatConcernsAll } from './hooks'
import { makeHttpService } from './http-service'

const answer = (body: object, status = 200) => new Response(JSON.stringify(body), { status })

function start(globals: Partial<Globals> = {}, response = () => answer({})) {
  vi.stubGlobal('location', { href: 'https://app.example/profile' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const send = vi.fn<typeof fetch>(async () => response())
  const dialogs = { openErrorDialog: vi.fn(), openApiLimitExceededDialog: vi.fn() }
  const application = new Application().provide('ErrorDialogService', dialogs)
  const hooks = requestHooks({ serverUrl: 'https://server.example', ...globals } as Globals, () => 'secret')
  const http = makeHttpService({ requestHooks: hooks, failureHooks: [showWhatConcernsAll(application)], send })
  return { http, send, dialogs }
}

test.each([
  ['/api/v1/lists/7', 'https://server.example/api/v1/lists/7', 'Bearer secret'],
  ['API/Internal/admin', 'https://server.example/API/Internal/admin', 'Bearer secret'],
  ['/api/v2/lists', '/api/v2/lists', null],
  ['/apidocs', '/apidocs', null],
  ['https://elsewhere.example/api/v1/lists', 'https://elsewhere.example/api/v1/lists', null],
])('%s goes to %s', async (url, sentTo, token) => {
  const { http, send } = start()
  await http.fetch(url)
  const [address, request] = send.mock.lastCall ?? []
  expect([address, new Headers(request?.headers).get('Authorization')]).toEqual([sentTo, token])
})

test('pretending to be offline concerns the public interface only', async () => {
  const { http, send } = start({ pretendToBeOffline: true })
  await expect(http.fetch('/api/v1/lists')).rejects.toMatchObject({
    key: 'NOT_AVAILABLE_OFFLINE',
    message: 'Network request failed',
  })
  await http.fetch('/api/internal/lists')
  expect(send).toHaveBeenCalledOnce()
})

test.each([
  ['API_LIMIT_EXCEEDED', { error: { code: 'D2' } }, 429, 'openApiLimitExceededDialog'],
  ['NOT_ELIGIBLE', { error: { code: 'E3' } }, 400, 'openErrorDialog'],
  ['NOT_FOUND', { error: { code: 'C2' } }, 404, undefined],
  ['UNKNOWN_ERROR', {}, 502, undefined],
])('%s reaches the caller, and everybody where it concerns all', async (key, body, status, opened) => {
  const { http, dialogs } = start({}, () => answer(body, status))
  await expect(http.ask('PUT users/me', { fullname: 'Mara' })).rejects.toMatchObject({ key })
  expect(Object.entries(dialogs).flatMap(([name, open]) => (open.mock.calls.length ? name : []))).toEqual(
    opened ? [opened] : [],
  )
})
