import type { UIRouter } from '@uirouter/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Scope } from '../reactive/scope'
import { RouterContext } from '../router'
import { afterPaint } from './after-paint'

function open() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame'] })
  const idle: (() => void)[] = []
  vi.stubGlobal('requestIdleCallback', (callback: () => void) => idle.push(callback))
  const scope = new Scope('test')
  const action = vi.fn()
  onTestFinished(() => {
    scope.end()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const globals = { transition: undefined as object | undefined, lastStartedTransitionId: 1 }
  scope.offer(RouterContext, { globals } as UIRouter)
  afterPaint(scope, action)
  function paint(meanwhile = () => {}): void {
    vi.advanceTimersToNextFrame()
    meanwhile()
    for (const callback of idle.splice(0)) callback()
  }
  return { scope, action, globals, paint }
}

test('a screen that a click opens after the picture is painted first too', () => {
  const { action, globals, paint } = open()
  paint(() => Object.assign(globals, { transition: {}, lastStartedTransitionId: 2 }))
  paint(() => (globals.transition = undefined))
  expect(action).not.toHaveBeenCalled()
  paint()
  expect(action).toHaveBeenCalledOnce()
  vi.runAllTimers()
  expect(action).toHaveBeenCalledOnce()
})

test('a screen that does not come holds nothing up for long', () => {
  const { action, globals, paint } = open()
  globals.transition = {}
  for (let frame = 0; frame < 20; frame++) paint()
  expect(action).toHaveBeenCalledOnce()
})

test('nothing runs for a scope that has ended', () => {
  const { scope, action, paint } = open()
  paint(() => scope.end())
  vi.runAllTimers()
  expect(action).not.toHaveBeenCalled()
})
