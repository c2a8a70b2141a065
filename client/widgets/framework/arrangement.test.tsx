import { expect, test } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import { makeUsual, openArrangement } from './arrangement'
import type { WidgetRecord } from './widgets'

const note = (uuid: string, text: string): WidgetRecord => ({
  uuid,
  type: 'stickyNote',
  title: 'Note',
  settings: { text },
})

test('two people have the same widgets before anybody has changed any', () => {
  const [here, there] = ['a', 'b'].map(uuid => makeUsual('0b6f1f0e-52a7-4e3c-9d53-7a1d9c0f4e21', [note(uuid, '')]))
  expect(here).toEqual(there)
})

test('saves of two people that cross each other take nothing from either', async () => {
  const start = [note('mine', ''), note('theirs', ''), note('old', '')]
  const stored$ = ObservableValue<readonly WidgetRecord[]>(start)
  const saved: (readonly WidgetRecord[])[] = []
  const scope = new Scope('test')
  const arrangement = openArrangement(scope, {
    ...{ stored$, alwaysCompact$: ObservableValue(false) },
    save: widgets => {
      saved.push(widgets)
      stored$.setValue(widgets)
    },
  })
  const textsOf = (widgets: readonly WidgetRecord[] | undefined) =>
    widgets?.map(({ uuid, settings }) => `${uuid}: ${(settings as { text: string }).text}`)

  arrangement.update('mine', { settings: { text: 'Milk' } })
  arrangement.remove('old')
  arrangement.add(note('new', 'Tea'))
  await expect.poll(() => saved).toHaveLength(1)
  stored$.setValue([note('mine', ''), note('theirs', 'Bread'), note('old', '')])
  const both = ['mine: Milk', 'theirs: Bread', 'new: Tea']
  expect(textsOf(peek(arrangement.widgets$))).toEqual(both)
  await expect.poll(() => textsOf(saved[1])).toEqual(both)

  // What they do on purpose holds, and so does an undo.
  stored$.setValue([note('mine', 'Milk and honey'), note('new', 'Tea')])
  expect(textsOf(peek(arrangement.widgets$))).toEqual(['mine: Milk and honey', 'new: Tea'])
  arrangement.update('new', { settings: { text: 'Coffee' } })
  await expect.poll(() => saved).toHaveLength(3)
  stored$.setValue([note('mine', 'Milk and honey'), note('new', 'Tea')])
  expect(textsOf(peek(arrangement.widgets$))).toEqual(['mine: Milk and honey', 'new: Tea'])
  scope.end()
  expect(saved).toHaveLength(3)
})
