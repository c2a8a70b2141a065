import { type ObservableValue, peek, text } from '#client/core'
import { ListFilter } from '#client/filters'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { FilterEditor } from './filter-editor'
import { toEditable, toEditableTree, toVirtualTree, type VirtualFilterElement } from './virtual-filter-tree'

interface VirtualFilterInput {
  virtualElements: readonly VirtualFilterElement[]
  /** Follows every change. */
  virtualFilterTree$: ObservableValue<FilterTree | null>
  offerToClearFilter?: boolean
}

/** Filters the entries of many lists at once, by the fields that these have in common. */
export const VirtualFilterDialog = defineDialog<VirtualFilterInput>(
  'VirtualFilterDialog',
  { isForm: false, size: 'medium' },
  ({ virtualElements$, virtualFilterTree$, offerToClearFilter$ }, scope, $dialog) => {
    const elements = peek(virtualElements$).map(toEditable)
    const userId = scope.service('AuthenticationService').getCurrentUserId()
    const filterTree = toEditableTree(peek(virtualFilterTree$) ?? {})
    const filter = ListFilter.deserializeFromJSON(
      { listId: 'virtual', userId, name: 'Virtual Filter', filterTree },
      elements,
    )
    const addFirst = (
      element = elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Textfield.id),
    ) => element && filter.addTerm(element)
    if (!filter.termCount) addFirst()

    scope.own(filter.onChange(() => virtualFilterTree$.setValue(toVirtualTree(filter.buildFilterCriteria()))))
    function clear(): void {
      filter.removeTerms()
      addFirst(elements.find(({ isPrimary }) => isPrimary))
      filter.filterCriteriaChanged()
    }
    return () => (
      <>
        <DialogHeader title={text('FILTERS.FILTERS_POPUP.TITLE')} />
        <DialogContent class="tavrik-filter-dialog">
          <FilterEditor
            filter={filter}
            listElements={elements}
            hasSearchTerm={false}
            dialogContainerKey={$dialog.containerKey}
            canClear={offerToClearFilter$.getValue()}
            onClear={clear}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    VirtualFilterDialog: typeof VirtualFilterDialog
  }
}
