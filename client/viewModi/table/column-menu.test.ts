/*
 * Builds the menu of one column a single time and presses entries of that same menu in turn. The
 * fake view writes each new width back into columns$, from which the next press has to start.
 */
import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import { aField } from '#shared/entries/testing'
import { columnMenu } from './column-menu'

test('each press of “Wider” and “Narrower” in the open menu of a column counts', () => {
  const element = aField('Number', 'hours')
  const columns$ = ObservableValue([{ key: element.uuid, width: 180 }])
  const view = {
    // The menu hands over a text such as "220px"; parseInt drops the unit.
    setWidthOfElement: (_: unknown, width: string) =>
      columns$.setValue([{ key: element.uuid, width: Number.parseInt(width, 10) }]),
    save: async () => {},
  }
  const table = {
    columns$,
    view,
    settings$: ObservableValue({}),
    listElements$: ObservableValue([element]),
    frozenColumnCount$: ObservableValue(1),
    leastColumnWidth: 60,
    isInTree: () => false,
    canFold: () => false,
  }
  const items = columnMenu(table as never, { element } as never, {} as never)
  const press = (icon: string) => {
    const item = items.find(each => typeof each === 'object' && each && 'icon' in each && each.icon === icon)
    if (typeof item === 'object' && item && 'onPress' in item) item.onPress?.()
  }
  const widths = ['arrow-autofit-width', 'arrow-autofit-width', 'arrows-diagonal-minimize'].map(icon => {
    press(icon)
    return columns$.getValue()[0]?.width
  })
  // From 180 that is 180 + 40, 220 + 40 and 260 - 40. Counting from the width at opening would
  // give 220 twice.
  expect(widths).toEqual([220, 260, 220])
})
