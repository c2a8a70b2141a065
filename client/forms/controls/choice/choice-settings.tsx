import { component, ObservableValue, peek, text } from '#client/core'
import { Button, DragHandle, FormErrorMessage, Input, Sortable } from '#client/ui'
import type { ChoiceOption } from '#shared/forms/controls'
import { createUUID } from '#shared/utils/random'
import { changeControl } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

export const ChoiceControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewMultipleChoiceTextInputControlSettings',
  ({ control$ }, scope) => {
    const typed$ = ObservableValue('')
    const optionsOf = () => control$.getValue().options ?? []
    const set = (options: readonly ChoiceOption[]) => changeControl(control$, { options })
    const add = () => {
      const title = peek(typed$).trim()
      if (!title) return
      typed$.setValue('')
      set([...(peek(control$).options ?? []), { key: createUUID(), title, value: title }])
    }
    const rename = (key: string, title: string) =>
      set(optionsOf().map(option => (option.key === key ? { key, title, value: title } : option)))
    const error$ = scope.ComputedObservableValue(() =>
      optionsOf().length || control$.getValue().allowCustomOption ? undefined : text('FORM.SETTINGS.OPTIONS_MISSING'),
    )
    // What is typed and not added yet is meant as an option too.
    scope.own(() => add())

    return () => (
      <>
        <CommonSettings control$={control$} settings={['title', 'description', 'required']} />
        <div class="ui-field">
          <span class="ui-field__label">{text('FORM.SETTINGS.OPTIONS')}</span>
          <Sortable items={optionsOf()} keyOf={({ key }) => key} axis="y" onDrop={({ target }) => set(target)}>
            {option => (
              <div class="tavrik-form-option">
                <DragHandle name={option.title} />
                <Input
                  label={text('FORM.SETTINGS.OPTION')}
                  value={option.title}
                  onChange={title => rename(option.key, title)}
                />
                <Button
                  kind="quiet"
                  icon="x"
                  label={text('FORM.REMOVE', { name: option.title })}
                  onPress={() => set(optionsOf().filter(({ key }) => key !== option.key))}
                />
              </div>
            )}
          </Sortable>
          <Input
            label={text('FORM.SETTINGS.ADD_OPTION')}
            placeholder={text('FORM.SETTINGS.ADD_OPTION')}
            icon="plus"
            value$={typed$}
            onEnter={add}
            onBlur={add}
          />
          <FormErrorMessage message$={error$} />
        </div>
        <FlagRows
          control$={control$}
          flags={{ multiple: 'FORM.SETTINGS.MULTIPLE', allowCustomOption: 'FORM.SETTINGS.CUSTOM_ANSWER' }}
        />
      </>
    )
  },
)
