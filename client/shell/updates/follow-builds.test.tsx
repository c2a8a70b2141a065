import { expect, test, vi } from 'vitest'
import { Scope } from '#client/core'
import { fakeConnection } from '../../core/loading/testing'
import { followBuilds, isBuildReplaced } from './follow-builds'

const settled = () => new Promise(resolve => setTimeout(resolve))
const isGone = [false, true]
const stays = [true]
test.each([
  ['the connection went while the first build was fetched', 'redundant', null, isGone, 2],
  ['only some of its requests got lost', 'redundant', null, stays, 2],
  ['the first build is there', 'activated', {}, isGone, 1],
  ['an update could not be fetched', 'redundant', {}, isGone, 1],
])('the service worker is installed until it is there: %s', async (_case, state, active, checks, expected) => {
  const worker = Object.assign(new EventTarget(), { state: 'installing' })
  const register = vi.fn(async () => ({ installing: worker, active }))
  vi.spyOn(navigator, 'serviceWorker', 'get').mockReturnValue(
    Object.assign(new EventTarget(), { controller: { postMessage() {} }, register }) as never,
  )
  const { connected, checkConnection } = fakeConnection()
  const page = new Scope('page')
  await followBuilds(page, connected as never, { onChange: () => () => {} }, vi.fn(), vi.fn())
  await settled()
  worker.state = state
  worker.dispatchEvent(new Event('statechange'))
  await settled()
  for (const check of checks) checkConnection(check)
  expect(register).toHaveBeenCalledTimes(expected)
  page.end()
})

test('a build is replaced once new pages begin with another script', async () => {
  const own =
    document.querySelector<HTMLScriptElement>('script[src]') ??
    document.head.appendChild(document.createElement('script'))
  own.src ||= '/assets/start-1.js'
  const answerWith = (script: string) =>
    vi.spyOn(window, 'fetch').mockResolvedValue(new Response(`<script src="${script}"></script>`))
  answerWith(new URL(own.src).pathname)
  expect(await isBuildReplaced()).toBe(false)
  answerWith('/assets/start-2.js')
  expect(await isBuildReplaced()).toBe(true)
})
