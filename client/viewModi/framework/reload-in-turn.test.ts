import { expect, onTestFinished, test, vi } from 'vitest'
import { Scope } from '#client/core'
import { reloadInTurn } from './reload-in-turn'

test('where news come faster than answers, none is dropped, and the last news are asked for', async () => {
  vi.useFakeTimers()
  const scope = new Scope('test')
  onTestFinished(() => {
    scope.end()
    vi.useRealTimers()
  })
  let [news, open, most, seen] = [0, 0, 0, -1]
  const ask = async () => {
    const known = news
    most = Math.max(most, ++open)
    await new Promise(resolve => setTimeout(resolve, 1000))
    open--
    seen = known
  }
  // Somebody has asked already.
  let latest = ask()
  const questions = vi.fn(() => {
    latest = ask()
  })
  const reload = reloadInTurn(scope, questions, () => latest)
  for (; news < 60; await vi.advanceTimersByTimeAsync(100)) {
    news++
    reload()
  }
  expect(seen).toBeGreaterThan(0)
  await vi.advanceTimersByTimeAsync(5000)
  expect({ most, seen }).toEqual({ most: 1, seen: 60 })
  expect(questions.mock.calls.length).toBeLessThan(6)
})
