import type { UIRouter } from '@uirouter/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Scope } from '../reactive/scope'
import { RouterContext } from '../router'
import { afterContent, noteLoading } from './after-content'

function open() {
  vi.useFakeTimers()
  // A page that is never idle.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  const scope = new Scope('test')
  const action = vi.fn()
  onTestFinished(() => {
    scope.end()
    vi.useRealTimers()
  })
  const globals = { transition: {} as object | undefined }
  scope.offer(RouterContext, { globals } as UIRouter)
  return { scope, action, globals }
}

test('what stands beside a screen waits until it is open, and all its parts are loaded', () => {
  const { scope, action, globals } = open()
  afterContent(scope, action)
  vi.advanceTimersByTime(1000)
  const figure = scope.child('figure')
  const chart = scope.child('chart')
  noteLoading(figure)
  noteLoading(chart)
  globals.transition = undefined
  figure.end()
  vi.advanceTimersByTime(1000)
  expect(action).not.toHaveBeenCalled()
  chart.end()
  vi.advanceTimersByTime(1000)
  expect(action).toHaveBeenCalledOnce()
  vi.runAllTimers()
  expect(action).toHaveBeenCalledOnce()
})

test('a figure whose chart comes a moment later is not all there yet, however long both take', () => {
  const { scope, action, globals } = open()
  globals.transition = undefined
  const parts = ['data', 'chart', 'legend'].map(name => scope.child(name))
  noteLoading(parts[0] as Scope)
  afterContent(scope, action)
  for (const [index, part] of parts.entries()) {
    vi.advanceTimersByTime(4000)
    part.end()
    // As long as a look takes.
    vi.advanceTimersByTime(200)
    const next = parts[index + 1]
    if (next) noteLoading(next)
    expect(action).not.toHaveBeenCalled()
  }
  vi.advanceTimersByTime(1000)
  expect(action).toHaveBeenCalledOnce()
})

test('a screen whose files come slowly is not given up, but when no more of them come', () => {
  const { scope, action, globals } = open()
  const files: PerformanceEntry[] = []
  vi.spyOn(performance, 'getEntriesByType').mockImplementation(() => [...files])
  globals.transition = undefined
  noteLoading(scope.child('figure'))
  afterContent(scope, action)
  for (let file = 0; file < 4; file++) {
    vi.advanceTimersByTime(4000)
    files.push({} as PerformanceEntry)
  }
  expect(action).not.toHaveBeenCalled()
  vi.advanceTimersByTime(11_000)
  expect(action).toHaveBeenCalledOnce()
})

test('a part that never comes holds nothing up for ever, and an end of its own stops the waiting', () => {
  const { scope, action } = open()
  noteLoading(scope.child('lost'))
  const stopped = vi.fn()
  const stop = afterContent(scope, stopped)
  afterContent(scope, action)
  vi.advanceTimersByTime(1000)
  stop()
  vi.runAllTimers()
  expect(action).toHaveBeenCalledOnce()
  expect(stopped).not.toHaveBeenCalled()
})

test('a part that begins to load again and again does not hold up the others for ever', () => {
  const { scope, action, globals } = open()
  globals.transition = undefined
  afterContent(scope, action)
  for (let second = 0; second < 40; second += 2) {
    const part = scope.child('part')
    noteLoading(part)
    vi.advanceTimersByTime(2000)
    part.end()
    noteLoading(scope.child('next'))
  }
  expect(action).toHaveBeenCalledOnce()
})
