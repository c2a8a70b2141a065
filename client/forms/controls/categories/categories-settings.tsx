import { CategoriesEditor, Choice } from '#client/controls'
import { component, joinNames, peek, text } from '#client/core'
import { Field, FormErrorMessage, multiSelectDialog } from '#client/ui'
import type { Category } from '#contract/lists'
import { changeControl, changeField } from '../../settings/change'
import { CommonSettings } from '../../settings/common-settings'
import { FlagRows } from '../../settings/flag-rows'
import type { ControlSettingsProps } from '../control-view'

export const CategoriesControlSettings = component<ControlSettingsProps>(
  'tavrikFormViewCategoriesInputControlSettings',
  ({ control$, list$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const { appType } = scope.service('globals')
    /** Whoever may change forms need not be allowed to change the fields of the list. */
    const isFieldFixed = () =>
      control$.getValue().element?.id !== undefined &&
      !scope.service('UserAccessService').can('UPDATE_LIST_ELEMENT', { listId: list$.getValue().id })
    const whySingle = () =>
      isFieldFixed() && !control$.getValue().element?.elementData?.multiple
        ? text('FORM.SETTINGS.FIELD_IS_FIXED')
        : undefined
    const categoriesOf = () =>
      (control$.getValue().element?.elementData?.predefinedCategories ?? []).filter(
        ({ deprecated_at }) => !deprecated_at,
      )
    const chosen = () => {
      const { defaultValue } = control$.getValue()
      return categoriesOf().filter(({ uuid }) => Array.isArray(defaultValue) && defaultValue.includes(uuid))
    }
    /** Nobody could answer, and one that needs an answer would hold everybody up. */
    const error$ = scope.ComputedObservableValue(() =>
      categoriesOf().length || control$.getValue().allowCreation || isFieldFixed()
        ? undefined
        : text('FORM.SETTINGS.OPTIONS_MISSING'),
    )
    // A question that takes several needs a field that holds several.
    scope.own(
      control$.onChange(({ multiple, element }) => {
        if (multiple && element?.elementData?.multiple === false) changeField(control$, { multiple: true })
      }),
    )
    const pick = () =>
      multiSelectDialog<Category>(
        dialogs,
        {
          title: text('FORM.SETTINGS.CHOSEN_AT_FIRST'),
          options: categoriesOf(),
          initialOptions: chosen(),
          allowEmptySelection: true,
          key: 'uuid',
          displayKey: 'name',
        },
        { mode: 'dropdown' },
      )
    return () => (
      <>
        <CommonSettings
          control$={control$}
          settings={['title', 'description', 'required', 'multiple', 'readOnly', 'visibility']}
          fixed={{ multiple: whySingle() }}
        />
        {appType === 'recruiting' && (
          <FlagRows control$={control$} flags={{ allowCreation: 'FORM.SETTINGS.ALLOW_NEW_LABELS' }} />
        )}
        {control$.getValue().element && (
          <div class="ui-field">
            <span class="ui-field__label">{text('ELEMENTCATEGORIES.CATEGORIES')}</span>
            <CategoriesEditor
              key={control$.getValue().element?.uuid}
              initialCategories={peek(control$).element?.elementData?.predefinedCategories}
              isReadOnly={isFieldFixed()}
              showColors={false}
              onChange={predefinedCategories =>
                changeField(control$, { predefinedCategories: [...predefinedCategories] })
              }
            />
            {control$.getValue().element?.id !== undefined && !isFieldFixed() && (
              <span class="ui-field__hint">{text('FORM.SETTINGS.LABELS_OF_FIELD')}</span>
            )}
            <FormErrorMessage message$={error$} />
          </div>
        )}
        <Field label={text('FORM.SETTINGS.CHOSEN_AT_FIRST')}>
          <Choice
            opens={pick}
            isDisabled={!categoriesOf().length}
            onResult={picked => changeControl(control$, { defaultValue: picked.map(({ uuid }) => uuid) })}
          >
            {joinNames(chosen().map(({ name }) => name)) || text('NO_SELECTION')}
          </Choice>
        </Field>
      </>
    )
  },
)
