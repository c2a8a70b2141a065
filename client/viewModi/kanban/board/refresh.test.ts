/*
 * Checks stepRefresh as a pure function: no timers and no requests, since the test hands in the
 * events that a pause or an answer would bring. A table covers single steps, each from one state
 * to the next. A second test feeds every state and due back into the function until the board
 * rests, which shows that what is due gets asked for and is then settled.
 */
import { expect, test } from 'vitest'
import { type Due, type Refresh, type RefreshEvent, stepRefresh } from './refresh'

/**
 * What can be asked for when nothing stands in the way; the lists below leave out what is held
 * off.
 */
const all: readonly Due[] = ['count', 'board', 'order']
/**
 * The cast is needed because the type allows no pause with nothing due, while the default for
 * `due` is just that.
 */
const at = (at: Refresh['at'], due: Due = 'nothing') => ({ at, due }) as Refresh
/** While changes made here are not sent. */
const unsent: readonly Due[] = ['board']
/** Without a connection, or with a card in use. */
const none: readonly Due[] = []

// In a row: its name, the state before, the event with what it adds to what is due, what can be
// asked for at that moment, and the state after.
test.each<[string, Refresh, [RefreshEvent, Due?], readonly Due[], Refresh]>([
  ['a doubt is counted after a pause', at('resting'), ['doubt', 'count'], all, at('pausing', 'count')],
  ['more doubts share that pause', at('pausing', 'count'), ['doubt', 'count'], all, at('pausing', 'count')],
  ['a pause ends with the count', at('pausing', 'count'), ['paused'], all, at('counting')],
  [
    'no count is asked for while changes are unsent',
    at('pausing', 'count'),
    ['paused'],
    unsent,
    at('resting', 'count'),
  ],
  ['a count that waits is taken up again', at('resting', 'count'), ['doubt'], all, at('pausing', 'count')],
  ['nothing happens while nothing is due', at('resting'), ['doubt'], all, at('resting')],
  ['a doubt during a count waits for its answer', at('counting'), ['doubt', 'count'], all, at('counting', 'count')],
  [
    'what came up during a count is counted after it',
    at('counting', 'count'),
    ['answered'],
    all,
    at('pausing', 'count'),
  ],
  ['an answer leaves nothing due', at('counting'), ['answered'], all, at('resting')],
  ['a lost count stays due', at('counting'), ['failed', 'count'], all, at('resting', 'count')],

  ['everything is loaded at once', at('resting'), ['doubt', 'board'], unsent, at('loading')],
  ['a load takes the place of a count to come', at('pausing', 'count'), ['doubt', 'board'], all, at('loading')],
  ['a load takes the place of a count under way', at('counting', 'count'), ['doubt', 'board'], all, at('loading')],
  ['a second load waits for the first', at('loading'), ['doubt', 'board'], all, at('loading', 'board')],
  ['a second load comes after a pause', at('loading', 'board'), ['answered'], all, at('pausing', 'board')],
  ['a card in use keeps a load off', at('resting'), ['doubt', 'board'], none, at('pausing', 'board')],
  ['a load waits as long as a card is in use', at('pausing', 'board'), ['paused'], none, at('resting', 'board')],
  ['a load begins when the card is free', at('resting', 'board'), ['doubt'], all, at('loading')],
  ['a lost load stays due', at('loading', 'count'), ['failed', 'board'], all, at('resting', 'board')],
  [
    'a single change does not repeat a lost load at once',
    at('resting', 'board'),
    ['doubt', 'count'],
    all,
    at('pausing', 'board'),
  ],

  ['a new order is loaded', at('resting'), ['doubt', 'order'], all, at('loading')],
  ['a new order waits until it is sent', at('resting'), ['doubt', 'order'], unsent, at('pausing', 'order')],
  ['a new filter settles what is due', at('pausing', 'board'), ['asked'], all, at('loading')],
  ['a new filter leaves an unsent order due', at('resting', 'order'), ['asked'], unsent, at('loading', 'order')],
])('%s', (_case, state, [event, added = 'nothing'], possible, expected) => {
  // An event without a second part adds nothing, so what was due before decides alone.
  expect(stepRefresh(state, event, added, due => possible.includes(due))).toEqual(expected)
})

/**
 * Crossed with the three kinds of due this makes twelve starts, among them ones with something due
 * while a request is under way.
 */
const underWay = ['resting', 'pausing', 'counting', 'loading'] as const
test.each(underWay.flatMap(state => all.map(due => [state, due] as const)))(
  'while %s, a due %s is asked for next, and then the board rests',
  (before, due) => {
    // Takes in changes of `at`, not the start itself; otherwise a start at rest would end the loop
    // before its first step.
    const next: Refresh['at'][] = []
    let state = at(before, due)
    // From resting with a count due: doubt leads to pausing, paused to counting, answered to
    // resting. From loading with a board due, the doubt changes nothing, and the answer leads into
    // the pause before the second load. The limit of nine ends a machine that goes round without
    // coming to rest.
    for (let event: RefreshEvent = 'doubt'; next.at(-1) !== 'resting' && next.length < 9; ) {
      const after = stepRefresh(state, event, 'nothing', () => true)
      if (after.at !== state.at) next.push(after.at)
      state = after
      event = state.at === 'pausing' ? 'paused' : 'answered'
    }
    // Pauses are left out because some starts have none: a board that is due at rest loads at
    // once.
    expect(next.filter(step => step !== 'pausing')).toEqual([due === 'count' ? 'counting' : 'loading', 'resting'])
    expect(state.due).toBe('nothing')
  },
)
