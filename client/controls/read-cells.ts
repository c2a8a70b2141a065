import { memoize } from 'es-toolkit'
import type { Scope } from '#client/core'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { findNotation, notationOf } from '#shared/exchange/find-notation'
import { readForField } from '#shared/exchange/read-for-field'
import { type FieldValue, valuesFor } from './field-view'
import { loadPeopleFinder } from './persons/named-people'
import { loadEntryFinder, takesNamesOfEntries } from './references/named-entries'
import { valuesOfPlainText } from './text/text-value'

/** A column of cells, as a field would hold them. */
export interface ReadCells {
  /** One a row, ready to be saved; none for an empty cell, and for one that the field can't take. */
  values: readonly (NewEntry | undefined)[]
  /** The rows of those that it can't take. */
  unread: readonly number[]
  /** The people or entries that they name could not be looked up: they may be right. */
  isUnsure: boolean
}

export type ReadableColumn<Column> = Column & {
  /** Once for a field, however often that is asked. */
  readFor(element: ListElement): Promise<ReadCells>
}

const toEntry = (element: ListElement, value: FieldValue): NewEntry =>
  value.textType === 'plain' ? valuesOfPlainText(element, value.text ?? '') : valuesFor(element, value)

/**
 * For columns that come from a spreadsheet or a file together, since how a cell is written shows in the others. `isSeen`: the
 * user sees at once what became of it.
 */
export function makeReadableColumns<Column extends { cells: readonly string[] }>(
  scope: Scope,
  columns: readonly Column[],
  { isSeen = false, delimiter }: { isSeen?: boolean; delimiter?: string | undefined },
): ReadableColumn<Column>[] {
  const { getUserSettings, getTimezone } = scope.service('AuthenticationService')
  const own = notationOf({ settings: getUserSettings(), timezone: getTimezone() })
  const notation = findNotation(
    columns.map(({ cells }) => cells),
    { ...own, isSeen },
    delimiter,
  )

  /** Whom or what the cells name is looked up only where they meet a field of people or entries. */
  async function loadFinders(element: ListElement, cells: readonly string[]) {
    if (!cells.some(each => each.trim())) return {}
    if (takesNamesOfEntries(element)) return { findEntries: await loadEntryFinder(scope, element, cells) }
    if (typeNameOf(element) !== 'Persons') return {}
    return { findPeople: await loadPeopleFinder(scope.service('TavrikStore'), element.listId, cells) }
  }
  return columns.map(column => {
    const readFor = memoize(async (element: ListElement): Promise<ReadCells> => {
      const finders = await loadFinders(element, column.cells).catch(error => {
        console.error('What cells name was not loaded', error)
        readFor.cache.delete(element)
        return undefined
      })
      const { values, unread } = readForField(column.cells, { element, notation, ...finders })
      return { values: values.map(value => value && toEntry(element, value)), unread, isUnsure: !finders }
    })
    return { ...column, readFor }
  })
}
