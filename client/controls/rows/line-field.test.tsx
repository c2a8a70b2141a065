import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, peek } from '#client/core'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { drawn, pageServices, show } from '../../core/testing'
import type { CellContext } from '../field-view'
import { fieldViewOf } from '../field-views'
import { LineField } from './line-field'

test('keys that follow a press before the page is drawn again take the place of the whole value', async () => {
  const saved: NewEntry[] = []
  const context: CellContext = {
    settings: getUserSettingsWithDefaults({ decimalFormat: 0 }),
    taskData: null,
    now$: ObservableValue(0),
    save: async (_, values) => saved.push(values),
  }
  const element: ListElement = {
    id: 1,
    uuid: 'hours',
    name: 'Hours',
    listId: 1,
    elementcategory: elementcategoriesByName.Number.id,
  }
  const cell$ = ObservableValue({
    entry: { uuid: 'e', listId: 1, sortOrder: 0, hours_number: 3456 } as ListEntry,
    element,
    context,
  })
  const line = fieldViewOf(element).line
  if (!line) throw new Error('A number has no line')
  const place = show(
    <LineField
      cell$={cell$}
      line={line}
      shown={() => '€ 3,456.00'}
      placeholder=""
      isReadOnly$={ObservableValue(false)}
    />,
    applicationScope(pageServices()),
  )
  const input = place.querySelector('input') as HTMLInputElement
  // The key comes in the same task as the focus: what waits for a timer or a drawing comes too late for it.
  input.addEventListener('focus', () => document.execCommand('insertText', false, '7'), { once: true })
  await userEvent.click(input)
  await userEvent.keyboard('12{Enter}')
  expect(saved).toEqual([{ hours_number: 712 }])

  // A colleague's value arrives between the press and the first key.
  await userEvent.click(input)
  cell$.setValue({ ...peek(cell$), entry: { ...peek(cell$).entry, hours_number: 88 } as ListEntry })
  await drawn()
  await userEvent.keyboard('5{Enter}')
  expect(saved.at(-1)).toEqual({ hours_number: 5 })
})
