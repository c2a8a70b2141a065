import { component } from '#client/core'
import type { ListElement } from '#contract/lists'
import type { TableController } from './table-controller'

interface ColumnSumProps {
  table: TableController
  element: ListElement
  /** Of the first level. Without one it is that of the whole table. */
  groupKey?: string
}

/** It renders alone when a value changes, without the row that it stands in. */
export const ColumnSum = component<ColumnSumProps>('tavrikTableViewSum', ({ table$, element$, groupKey$ }) => () => {
  const sum = table$.getValue().readSum(element$.getValue(), groupKey$.getValue())
  return (
    sum && (
      <span class="ui-truncate" title={sum.title}>
        {sum.text}
      </span>
    )
  )
})
