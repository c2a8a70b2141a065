import { component, peek, text } from '#client/core'
import { Button, DialogToggle, Picked } from '#client/ui'
import type { FieldInputProps } from '../field-view'
import { findCategories } from './find-categories'

export const CategoriesFieldInput = component<FieldInputProps>('tavrikCategoriesFieldInput', (props, scope) => {
  const { element$, value$, onChange, label$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const chosen = () => findCategories(element$.getValue(), value$.getValue()?.categories)
  const set = (categories: number[]) => {
    const value = { ...peek(value$), categories }
    value$.setValue(value)
    onChange(value)
  }
  const pick = () =>
    dialogs.createDialog('SelectCategoriesDialog', { listElement$: element$, initial: chosen() }, { mode: 'dropdown' })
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
        <DialogToggle opens={pick} onResult={set}>
          <Button size="s" icon="plus">
            {props.placeholder$.getValue() ?? text('CONTROLS.CATEGORIES.CHOOSE')}
          </Button>
        </DialogToggle>
      )}
    </fieldset>
  )
})
