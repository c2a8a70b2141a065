import { expect, test } from 'vitest'
import { changeView, undoOfView } from './change-view'
import { areWidgetChanges, findWidgetChanges } from './changed-widgets'
import { joinViewChanges } from './map-nodes'

const widget = (uuid: string, title = uuid) => ({ uuid, title })

test('of two who change the same dashboard at once each keeps what he did, also joined and taken back', () => {
  const start = { alwaysCompact: true, widgets: [widget('ring'), widget('chart'), widget('note')] }
  const changesTo = (before: readonly object[], after: readonly object[]) => ({
    changedWidgets: findWidgetChanges(before, after),
  })
  const yours = changeView(start, changesTo(start.widgets, [...start.widgets, widget('day')]))

  const first = [widget('ring', 'Progress'), widget('chart'), widget('note')]
  const second = [widget('ring', 'Progress'), widget('note'), widget('chat')]
  const changes = [changesTo(start.widgets, first), changesTo(first, second)] as const
  const both = changes.reduce(changeView, yours)
  expect(both).toEqual({
    alwaysCompact: true,
    widgets: [widget('ring', 'Progress'), widget('note'), widget('day'), widget('chat')],
  })
  const joined = joinViewChanges(...changes)
  expect(changeView(yours, joined)).toEqual(both)
  const back = changeView(both, undoOfView(start, joined)).widgets as { uuid: string }[]
  expect(new Set(back)).toEqual(new Set(yours.widgets as object[]))

  // One that replaces all does so before and behind another.
  const whole = { settings: { widgets: [widget('ring')] } }
  for (const [one, other] of [
    [whole, changes[1]],
    [changes[1], whole],
  ] as [object, object][])
    expect(changeView(yours, joinViewChanges(one, other))).toEqual(changeView(changeView(yours, one), other))
})

test.each([
  ['a widget under the name of another', { ring: widget('chart') }],
  ['a name that every object has', { constructor: 1 }],
  ['a list', [widget('ring')]],
])('%s is no change of widgets', (_case, given) => expect(areWidgetChanges(given)).toBe(false))
