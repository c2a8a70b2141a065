/*
 * Checks the two functions that work out where a dialog is docked. `withDockChange` gets a small
 * table with two dialogs in one column, to see how a third is numbered and what stays untouched.
 * `dockSettingsOf` gets the default table, once with all columns offered and once with none.
 */
import { expect, test } from 'vitest'
import { type DockTable, defaultDockTable, dockModes, dockSettingsOf, withDockChange } from './dock-settings'

const column: DockTable = {
  first: { dockMode: 'innerRight', sortOrder: 0, isOpen: true },
  second: { dockMode: 'innerRight', sortOrder: 1, isOpen: true },
  other: { dockMode: 'outerLeft', sortOrder: 0 },
}

test.each([
  ['between two others', { sortOrder: 1 }, { first: 0, added: 1, second: 2 }],
  ['far behind the end', { sortOrder: 7 }, { first: 0, second: 1, added: 2 }],
  ['without a place: at the end', {}, { first: 0, second: 1, added: 2 }],
])('a dialog docked %s', (_case, place, order) => {
  // The 2 counts `first` and `second`, and is the place only when none is given. A place of 7 is
  // cut to the end by `splice`, so the column still counts 0, 1, 2.
  const table = withDockChange(column, { key: 'added', dockMode: 'innerRight', ...place }, 2)
  const places = Object.entries(table).filter(([, { dockMode }]) => dockMode === 'innerRight')
  expect(Object.fromEntries(places.map(([key, { sortOrder }]) => [key, sortOrder]))).toEqual(order)
  expect(table.added?.isOpen).toBe(true)
  expect(table.other).toBe(column.other)
})

test('closing keeps the place, and what is not offered here floats', () => {
  expect(withDockChange(column, { key: 'second', isOpen: false }, 2)).toEqual({
    ...column,
    second: { dockMode: 'innerRight', sortOrder: 1, isOpen: false },
  })
  const floating = { dockMode: 'none', sortOrder: 0 }
  expect(dockSettingsOf('entryDetails', defaultDockTable, dockModes)).toEqual({
    dockMode: 'outerRight',
    isOpen: false,
    sortOrder: 0,
  })
  expect(dockSettingsOf('entryDetails', defaultDockTable, [])).toEqual(floating)
  expect(dockSettingsOf(undefined, defaultDockTable, dockModes)).toEqual(floating)
})
