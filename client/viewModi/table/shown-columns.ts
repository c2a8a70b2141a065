/** Which columns are in sight, and how their cells look. Worked out once for all rows. */

import { sumBy } from 'es-toolkit'
import { fieldViewOf } from '#client/controls'
import type { Observable, Scope } from '#client/core'
import { classes } from '#client/ui'
import type { TableViewColumn } from './columns'
import type { TableController } from './table-controller'

export interface ShownColumn extends TableViewColumn {
  look: string
  style: Record<string, string>
  /** The first field: it says which entry this is. */
  isTitle: boolean
  isFirst: boolean
}
export interface ShownColumns {
  columns: readonly ShownColumn[]
  /** Room for the columns that are scrolled out of sight, before the one with this index and behind the last. */
  before: { index: number; width: number }
  after: number
  /** Of all columns, for the style of the printed table. */
  widths: Record<'--tavrik-columns' | '--tavrik-narrow-columns', number>
}

/** On paper texts can wrap. A number that lacks its end is another one. */
const narrowShare = 0.7

const isNumber = ({ element }: TableViewColumn) => element !== undefined && fieldViewOf(element).isNumber
const canWrap = (column: TableViewColumn) => column.element !== undefined && !isNumber(column)

export function showColumns(
  scope: Scope,
  { columns$, frozenColumnCount$, scroller }: Pick<TableController, 'columns$' | 'frozenColumnCount$' | 'scroller'>,
): Observable<ShownColumns> {
  const { firstRenderedColumnIndex$, lastRenderedColumnIndex$ } = scroller
  return scope.ComputedObservableValue(
    [columns$, frozenColumnCount$, firstRenderedColumnIndex$, lastRenderedColumnIndex$],
    (columns, frozenCount, first, last) => {
      const title = columns.findIndex(({ element }) => element)
      const from = Math.max(first, frozenCount)
      const shown = columns.flatMap((column, index): ShownColumn[] => {
        const isFrozen = index < frozenCount
        if (!isFrozen && (index < from || index > last)) return []
        const look = classes(
          'ui-table__cell tavrik-table-view__cell',
          isFrozen && 'ui-table__cell--frozen',
          isFrozen && index === frozenCount - 1 && 'ui-table__cell--edge',
          column.type === 'rowNumberColumn' && 'tavrik-table-view__number',
          isNumber(column) && 'ui-table__cell--number',
        )
        const style: Record<string, string> = { width: `${column.width}px` }
        if (isFrozen) style['--ui-start'] = `${scroller.getOffsetX(index)}px`
        return [{ ...column, look, style, isTitle: index === title, isFirst: index === 0 }]
      })
      return {
        columns: shown,
        before: { index: frozenCount, width: scroller.getOffsetX(from, frozenCount) },
        after: scroller.getOffsetX(columns.length, last + 1),
        widths: {
          '--tavrik-columns': sumBy(columns, ({ width }) => width),
          '--tavrik-narrow-columns': sumBy(columns, column => column.width * (canWrap(column) ? narrowShare : 1)),
        },
      }
    },
  )
}
