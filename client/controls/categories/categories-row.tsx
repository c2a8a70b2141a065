import { component, ObservableValue, peek } from '#client/core'
import { DialogToggle } from '#client/ui'
import { type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'
import { drawCategory } from './category-chip'
import { getCategories } from './find-categories'

export const CategoriesElementControlRows = component<RowProps>(
  'tavrikCategoriesElementControlRows',
  (props, scope) => {
    const { cell$, readOnly$, emptyText, save, beginsWithPicking } = makeRowState(props, scope)
    const dialogs = scope.service('TavrikUiDialogService')
    const isOpen$ = ObservableValue(beginsWithPicking(true))
    let seen: number[] = []
    const pick = () => {
      const { entry, element } = peek(cell$)
      seen = readValue(entry, element, 'categories') ?? []
      return dialogs.createDialog(
        'SelectCategoriesDialog',
        { list$: props.list$, listElement$: props.element$, initial: getCategories({ entry, element }) },
        { mode: 'dropdown', title: element.name },
      )
    }
    return () => {
      const cell = cell$.getValue()
      const categories = getCategories(cell)
      const isReadOnly = readOnly$.getValue()
      const value = (
        <PropertyValue isFixed={isReadOnly} tag={isReadOnly ? 'div' : 'button'}>
          {!isReadOnly && <span class="ui-hidden-text">{cell.element.name} </span>}
          {categories.length ? (
            <span class="ui-chips">{categories.map(drawCategory)}</span>
          ) : (
            <span class="tavrik-control-empty-message">{emptyText('CONTROLS.CATEGORIES.NO_CATEGORIES_SELECTED')}</span>
          )}
        </PropertyValue>
      )
      if (isReadOnly) return value
      return (
        <DialogToggle
          opens={pick}
          isOpen$={isOpen$}
          onResult={chosen => void save({ categories: chosen }, { categories: seen })}
        >
          {value}
        </DialogToggle>
      )
    }
  },
)
