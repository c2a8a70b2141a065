import { expect, onTestFinished, test } from 'vitest'
import { ObservableValue, peek, Scope } from '#client/core'
import { changeWidgets, findWidgetChanges } from '#shared/views/changed-widgets'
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

test('what is done in two windows at once stays, and what one of them removes does not return', async () => {
  const start = [note('mine', ''), note('theirs', ''), note('old', '')]
  const stored$ = [start, start].map(widgets => ObservableValue<readonly WidgetRecord[]>(widgets))
  let count = 0
  /** As store and server change them. */
  function save(widgets: readonly WidgetRecord[], before: readonly WidgetRecord[]): void {
    count++
    const changed = changeWidgets(peek(stored$[0] as never), findWidgetChanges(before, widgets))
    for (const each$ of stored$) each$.setValue(changed as WidgetRecord[])
  }
  const [here, there] = stored$.map((own$, index) => {
    const scope = new Scope(`window ${index}`)
    onTestFinished(() => scope.end())
    return openArrangement(scope, { stored$: own$, alwaysCompact$: ObservableValue(false), save })
  }) as [ReturnType<typeof openArrangement>, ReturnType<typeof openArrangement>]
  const read = () =>
    [here, there].map(({ widgets$ }) =>
      peek(widgets$).map(({ uuid, settings }) => `${uuid}: ${(settings as { text: string }).text}`),
    )

  here.update('mine', { settings: { text: 'Milk' } })
  here.remove('old')
  here.add(note('new', 'Tea'))
  there.update('theirs', { settings: { text: 'Bread' } })
  const both = ['mine: Milk', 'theirs: Bread', 'new: Tea']
  await expect.poll(read).toEqual([both, both])
  await expect.poll(() => count).toBe(2)

  there.remove('new')
  await expect.poll(read).toEqual([both.slice(0, 2), both.slice(0, 2)])
  expect(count).toBe(3)
})
