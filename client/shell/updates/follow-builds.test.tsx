import { expect, test, vi } from 'vitest'
import { ObservableValue, Scope } from '#client/core'
import { followBuilds, isBuildReplaced } from './follow-builds'

test.each([
  ['the connection went while the first build was fetched', 'redundant', null, 2],
  ['the first build is there', 'activated', {}, 1],
  ['an update could not be fetched', 'redundant', {}, 1],
])('once connected again, the service worker is installed anew when %s', async (_case, state, active, expected) => {
  const worker = Object.assign(new EventTarget(), { state: 'installing' })
  const register = vi.fn(async () => ({ installing: worker, active }))
  vi.spyOn(navigator, 'serviceWorker', 'get').mockReturnValue(
    Object.assign(new EventTarget(), { controller: { postMessage() {} }, register }) as never,
  )
  const isOnline$ = ObservableValue(true)
  const page = new Scope('page')
  await followBuilds(page, { isOnline$ }, () => {})
  worker.state = state
  worker.dispatchEvent(new Event('statechange'))
  isOnline$.setValue(false)
  isOnline$.setValue(true)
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
