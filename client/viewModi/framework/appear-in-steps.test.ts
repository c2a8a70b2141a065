/*
 * Plays the frames of appearInSteps by hand: the stubbed requestAnimationFrame keeps one callback,
 * and paint() runs it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import { appearInSteps } from './appear-in-steps'

test('a few new items come in each frame, and those that are there change and go at once', () => {
  let frame: (() => void) | undefined
  const paint = () => {
    const run = frame
    // Emptied before the run, because the callback may ask for the next frame, which would be lost
    // otherwise.
    frame = undefined
    run?.()
  }
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    frame = run
    return 1
  })
  vi.stubGlobal('cancelAnimationFrame', () => {
    frame = undefined
  })
  const scope = new Scope('test')
  onTestFinished(() => scope.end())
  const items$ = ObservableValue(['a1', 'b1', 'c1', 'd1', 'e1'])
  // The key is the first letter, so a2 is a1 changed, not a new item.
  const shown$ = appearInSteps(scope, items$, { keyOf: ([key = '']) => key, mostPerFrame: 2 })
  expect(peek(shown$)).toEqual(['a1', 'b1'])
  // In the same frame there is no room for more.
  items$.setValue(['a2', 'c1', 'd1', 'e1'])
  expect(peek(shown$)).toEqual(['a2'])
  paint()
  expect(peek(shown$)).toEqual(['a2', 'c1', 'd1'])
  paint()
  expect(peek(shown$)).toEqual(['a2', 'c1', 'd1', 'e1'])
  // Nothing new came in, so this frame only refills the room.
  paint()
  expect(frame).toBeUndefined()
  // Somebody scrolls on by one, long after.
  items$.setValue(['d1', 'e1', 'f1'])
  expect(peek(shown$)).toEqual(['d1', 'e1', 'f1'])
})
