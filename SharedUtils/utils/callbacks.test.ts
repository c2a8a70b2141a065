/*
 * Exercises the subscription set through its public methods: when the hooks fire, and who is
 * called while callbacks leave, join or throw during a change.
 */
import { expect, test, vi } from 'vitest'
import { ChangeCallbackMixin } from './callbacks'

test('the hooks run when the first one comes and the last one goes, each once', () => {
  const onFirstSubscription = vi.fn()
  const onLastSubscriptionRemoved = vi.fn()
  const changes = ChangeCallbackMixin({ onFirstSubscription, onLastSubscriptionRemoved })
  const callback = () => {}
  const remove = changes.onChange(callback)
  changes.onChange(callback)
  expect([changes.getSubscriptionCount(), onFirstSubscription.mock.calls.length]).toEqual([1, 1])
  remove()
  // The second removal finds nothing to delete, so the hook stays at one call although the set is
  // empty.
  remove()
  expect([changes.getSubscriptionCount(), onLastSubscriptionRemoved.mock.calls.length]).toEqual([0, 1])
})

test('everybody who was there hears of a change, whatever the others do', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard: string[] = []
  const changes = ChangeCallbackMixin<string>()
  const remove = changes.onChange(text => {
    heard.push(`leaving ${text}`)
    remove()
    // Joins during the call for "a", which runs over a copy of the set, and therefore hears only
    // "b", after those who came earlier.
    changes.onChange(late => heard.push(`late ${late}`))
  })
  changes.onChange(() => {
    throw new Error('broken')
  })
  changes.onChange(text => heard.push(`staying ${text}`))
  expect([changes.triggerChange('a'), changes.triggerChange('b')]).toEqual(['a', 'b'])
  expect(heard).toEqual(['leaving a', 'staying a', 'staying b', 'late b'])
  expect(error).toHaveBeenCalledTimes(2)
})
