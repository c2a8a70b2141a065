import { component } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { CellContext } from './field-view'
import { fieldViewOf } from './field-views'

interface EntryCellContentProps {
  listEntry: ListEntry | null
  listElement: ListElement | null
  context: CellContext
}

/** One value of one entry, as people read it, wherever a view shows it in a cell. */
export const EntryCellContent = component<EntryCellContentProps>(
  'tavrikEntryCellContent',
  ({ listEntry$, listElement$, context$ }) =>
    () => {
      const entry = listEntry$.getValue()
      const element = listElement$.getValue()
      return entry && element && fieldViewOf(element).Cell({ entry, element, context: context$.getValue() })
    },
)
