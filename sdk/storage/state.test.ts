/*
 * Checks that records read from a step or a state stay as they were when later writes follow.
 */
import { expect, test } from 'vitest'
import { State } from './state'

test('what a step has handed out stays as it is, whatever the step does next', () => {
  const named = (uuid: string) => ({ listId: 1, uuid })
  const { state } = State.empty.change(step => {
    const seen: string[][] = []
    const all = () => step.get('ACTIVITIES', { listId: 1 }) ?? {}
    const add = (uuid: string) => step.set('LIST_ACTIVITY', named(uuid), { uuid } as never)
    add('a')
    add('b')
    // Reading hands the records out, so the next set has to work on a copy instead of adding c to
    // this same object.
    const first = all()
    add('c')
    const second = all()
    step.set('LIST_ACTIVITY', named('a'), null)
    // The keys are taken only after the last write: taken at each read, they would hide an edit
    // made in place.
    for (const records of [first, second, all()]) seen.push(Object.keys(records))
    expect(seen).toEqual([
      ['a', 'b'],
      ['a', 'b', 'c'],
      ['b', 'c'],
    ])
  })
  const { state: next } = state.change(step => step.set('LIST_ACTIVITY', named('b'), null))
  const keys = (data: State) => Object.keys(data.get('ACTIVITIES', { listId: 1 }) ?? {})
  expect([keys(state), keys(next)]).toEqual([['b', 'c'], ['c']])
})
