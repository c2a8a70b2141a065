import { carryOut, component, ObservableValue, peek, text } from '#client/core'
import { Button, DialogToggle, Picked } from '#client/ui'
import type { ListElement } from '#contract/lists'
import type { FieldInputProps } from '../field-view'
import { findCategories } from './find-categories'

export const CategoriesFieldInput = component<FieldInputProps>('tavrikCategoriesFieldInput', (props, scope) => {
  const { element$, value$, onChange, label$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const withNewLabels$ = ObservableValue<ListElement | undefined>(undefined)
  const chosen = () => {
    const element = element$.getValue()
    const latest = withNewLabels$.getValue()
    return findCategories(latest?.uuid === element.uuid ? latest : element, value$.getValue()?.categories)
  }
  const set = (categories: number[]) => {
    const value = { ...peek(value$), categories }
    value$.setValue(value)
    onChange(value)
  }
  async function take(categories: number[]): Promise<void> {
    // Whoever goes on at once has chosen them, though new ones have no names here yet.
    set(categories)
    const { listId, uuid } = peek(element$)
    if (peek(props.list$)) withNewLabels$.setValue(await scope.service('TavrikStore').element({ listId, uuid }).load())
  }
  const pick = () => {
    const list = peek(props.list$)
    return dialogs.createDialog(
      'SelectCategoriesDialog',
      { ...(list && { list$: ObservableValue(list) }), listElement$: element$, initial: chosen() },
      { mode: 'dropdown' },
    )
  }
  return () => (
    <fieldset class="tavrik-field-input" aria-label={label$.getValue() ?? element$.getValue().name}>
      {chosen().map(({ id, uuid, name }) => (
        <Picked
          key={uuid}
          name={name}
          onRemove={() => set((peek(value$).categories ?? []).filter(other => other !== id))}
        />
      ))}
      {!props.isDisabled$.getValue() && (
        <DialogToggle opens={pick} onResult={categories => carryOut(take(categories))}>
          <Button size="s" icon="plus">
            {props.placeholder$.getValue() ?? text('CONTROLS.CATEGORIES.CHOOSE')}
          </Button>
        </DialogToggle>
      )}
    </fieldset>
  )
})
