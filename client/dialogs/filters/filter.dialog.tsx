import { type ObservableValue, peek, text } from '#client/core'
import { DefaultListFilter, type ListFilter } from '#client/filters'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { FilterEditor } from './filter-editor'

interface FilterInput {
  list: List
  listElements: readonly ListElement[]
  /** Follows every change. */
  filter$: ObservableValue<ListFilter>
}

/** A filter that belongs to whoever opened this, such as a chart. */
export const FilterDialog = defineDialog<FilterInput>(
  'FilterDialog',
  { isForm: false, size: 'medium' },
  ({ list$, listElements$, filter$ }, scope, $dialog) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    let stop = () => {}
    function follow(filter: ListFilter): void {
      stop()
      stop = filter.onChange(() => filter$.setValue(filter))
    }
    follow(peek(filter$))
    scope.own(() => stop())
    function reset(): void {
      const filter = DefaultListFilter({ currentUser: peek(currentUser$), list: peek(list$) })
      follow(filter)
      filter$.setValue(filter)
    }
    return () => (
      <>
        <DialogHeader title={text('FILTER')} />
        <DialogContent class="tavrik-filter-dialog">
          <FilterEditor
            filter={filter$.getValue()}
            list={list$.getValue()}
            listElements={listElements$.getValue()}
            dialogContainerKey={$dialog.containerKey}
            canClear
            onClear={reset}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FilterDialog: typeof FilterDialog
  }
}
