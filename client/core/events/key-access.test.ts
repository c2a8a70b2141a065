import { beforeEach, expect, test, vi } from 'vitest'
import { makeKeyAccess } from './key-access'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const key = (name: string) => Object.assign(new Event('keydown'), { key: name })
const takes = (name: string) => (event: Event) => (event as KeyboardEvent).key === name

test('an event goes to the highest one that accepts it, a question without an event to the top one', () => {
  const keys = makeKeyAccess()
  keys.requestExclusiveKeyListenerAccess('list')
  keys.requestExclusiveKeyListenerAccess('search', takes('Enter'))
  expect(keys.hasKeyListenerAccess('search')).toBe(false)
  vi.runAllTimers()
  const holderOf = (event?: Event) => ['list', 'search'].filter(name => keys.hasKeyListenerAccess(name, event))
  expect([holderOf(), holderOf(key('Enter')), holderOf(key('ArrowDown'))]).toEqual([['search'], ['search'], ['list']])

  keys.requestExclusiveKeyListenerAccess('list', takes('ArrowDown'))
  vi.runAllTimers()
  expect([holderOf(), holderOf(key('Enter')), holderOf(key('Escape'))]).toEqual([['list'], ['search'], []])
})

test('requests and releases take effect in their order, only a real change is told, and a release at once does not wait', () => {
  const keys = makeKeyAccess()
  const told = vi.fn()
  keys.onExclusiveKeyListenerAccessChanged(told)
  const release = keys.requestExclusiveKeyListenerAccess('dialog')
  release()
  keys.releaseExclusiveKeyListenerAccess('unknown')
  vi.runAllTimers()
  expect([keys.isExclusiveKeyListenerAccessRequested(), told.mock.calls.length]).toEqual([false, 2])

  keys.requestExclusiveKeyListenerAccess('dialog')
  keys.releaseExclusiveKeyListenerAccess('dialog', { useTimeout: false })
  vi.runAllTimers()
  expect(keys.hasKeyListenerAccess('dialog')).toBe(true)
})

test('the next key finds who asked before it, also when no timer ran in between', () => {
  const keys = makeKeyAccess()
  const release = keys.requestExclusiveKeyListenerAccess('field')
  keys.settle()
  expect(keys.hasKeyListenerAccess('field', key('Enter'))).toBe(true)
  release()
  keys.settle()
  vi.runAllTimers()
  expect(keys.isExclusiveKeyListenerAccessRequested()).toBe(false)
})
