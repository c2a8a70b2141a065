/*
 * Plays through what happens when two people change one dashboard at once. The difference between
 * two states becomes a change, which is applied to a view that the other has already altered. Both
 * scenarios run their changes one after another and then joined into one, and either way must give
 * the same view. The joined change is then undone from the starting state, which must bring back
 * what the other had made. A table of values that must not pass as widget changes closes it.
 */
import { expect, test } from 'vitest'
import { changeView, undoOfView } from './change-view'
import { areWidgetChanges, findSeenWidgets, findWidgetChanges } from './changed-widgets'
import { joinViewChanges } from './map-nodes'

const widget = (uuid: string, title = uuid) => ({ uuid, title })

test('of two who change the same dashboard at once each keeps what he did, also joined and taken back', () => {
  const start = { alwaysCompact: true, widgets: [widget('ring'), widget('chart'), widget('note')] }
  // No `seenWidgets` go along here, so a changed widget is replaced as a whole.
  const changesTo = (before: readonly object[], after: readonly object[]) => ({
    changedWidgets: findWidgetChanges(before, after),
  })
  const yours = changeView(start, changesTo(start.widgets, [...start.widgets, widget('day')]))

  const first = [widget('ring', 'Progress'), widget('chart'), widget('note')]
  const second = [widget('ring', 'Progress'), widget('note'), widget('chat')]
  const changes = [changesTo(start.widgets, first), changesTo(first, second)] as const
  const both = changes.reduce(changeView, yours)
  // Stored widgets keep their order and new ones go behind them: day was there before chat came.
  expect(both).toEqual({
    alwaysCompact: true,
    widgets: [widget('ring', 'Progress'), widget('note'), widget('day'), widget('chat')],
  })
  const joined = joinViewChanges(...changes)
  expect(changeView(yours, joined)).toEqual(both)
  const back = changeView(both, undoOfView(start, joined)).widgets as { uuid: string }[]
  // chart was removed and comes back behind the others, so the order differs from `yours`. Sets
  // leave it out of account.
  expect(new Set(back)).toEqual(new Set(yours.widgets as object[]))

  // One that replaces all does so before and behind another.
  const whole = { settings: { widgets: [widget('ring')] } }
  for (const [one, other] of [
    [whole, changes[1]],
    [changes[1], whole],
  ] as [object, object][])
    expect(changeView(yours, joinViewChanges(one, other))).toEqual(changeView(changeView(yours, one), other))
})

test('whoever moves a note keeps what a colleague writes on it meanwhile, also when the move is taken back', () => {
  const note = (text: string, offsetTop = 0, font?: string) => ({
    ...widget('note'),
    offsetTop,
    settings: { text, ...(font && { font }) },
  })
  const start = { widgets: [note('Buy milk')] }
  const changesTo = (before: object, after: object) => {
    const changedWidgets = findWidgetChanges([before], [after])
    // The note as its user saw it is the common beginning from which both texts are joined.
    return { changedWidgets, seenWidgets: findSeenWidgets([before], changedWidgets) }
  }
  const theirs = changeView(start, changesTo(note('Buy milk'), note('Buy milk and bread')))
  const moves = [
    changesTo(note('Buy milk'), note('Buy milk', 40)),
    changesTo(note('Buy milk', 40), note('Now buy milk', 80, 'arial')),
  ] as const
  // From "Buy milk" one wrote "and bread" behind it and the other "Now" before it; both stay, with
  // the offset and font of the last move.
  const both = { widgets: [note('Now buy milk and bread', 80, 'arial')] }
  expect(moves.reduce(changeView, theirs)).toEqual(both)
  const joined = joinViewChanges(...moves)
  expect(changeView(theirs, joined)).toEqual(both)
  expect(changeView(both, undoOfView(start, joined))).toEqual(theirs)
})

// The first fails because key and uuid must agree, the second because 1 is neither null nor a
// widget.
test.each([
  ['a widget under the name of another', { ring: widget('chart') }],
  ['a name that every object has', { constructor: 1 }],
  ['a list', [widget('ring')]],
])('%s is no change of widgets', (_case, given) => expect(areWidgetChanges(given)).toBe(false))
