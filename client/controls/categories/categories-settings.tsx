import { component, nameInSentence, peek, text } from '#client/core'
import { Field, selectDialog } from '#client/ui'
import type { Category } from '#contract/lists'
import { getTaskData } from '#shared/tasks/tasks'
import type { FieldSettingsProps } from '../field-view'
import { Choice } from '../settings/choice'
import { changeSettings, SettingCheckbox, SettingOptions } from '../settings/working-copy'
import { CategoriesEditor } from './categories-editor'
import { drawCategory } from './category-chip'
import { findOfferedCategories } from './find-categories'
import { explainDone } from './only-done'

/** The categories of a field, and how entries use them. A conversion makes the categories from the old values. */
export const CategoriesElementSettings = component<FieldSettingsProps>(
  'tavrikCategoriesElementSettings',
  (props, scope) => {
    const { list$, element$ } = props
    const dialogs = scope.service('TavrikUiDialogService')
    const taskData$ = scope.ComputedObservableValue(() =>
      getTaskData({ list: list$.getValue(), listElements: [element$.getValue()] }),
    )
    // Saved categories have an id, those of this dialog only a uuid.
    const findDefault = () => {
      const [first] = (element$.getValue().businessData?.categories as unknown[] | null) ?? []
      return findOfferedCategories(element$.getValue()).find(({ id, uuid }) => first === (id ?? uuid) || first === uuid)
    }
    const setDefault = (category: Category | null) =>
      changeSettings(element$, 'businessData', { categories: category ? [category.id ?? category.uuid] : [] })
    function setCategories(predefinedCategories: readonly Category[]): void {
      changeSettings(element$, 'elementData', { predefinedCategories })
      // New entries can't begin with a label that is gone.
      if (!findDefault()) setDefault(null)
    }
    const pickDefault = () =>
      selectDialog(
        dialogs,
        {
          titleTranslateId: 'ELEMENTCATEGORIES.CATEGORIES',
          options: findOfferedCategories(peek(element$)),
          initialOption: findDefault(),
          key: 'uuid',
          displayKey: 'name',
          nullable: true,
        },
        { mode: 'dropdown' },
      )

    return () => {
      const isReadOnly = props.isReadOnly$.getValue()
      const list = list$.getValue()
      const named = { entryName: nameInSentence(list), entryNamePlural: nameInSentence(list, 2) }
      const chosen = findDefault()
      const whatIsDone = explainDone(list, element$.getValue())
      return (
        <>
          {props.occasion$.getValue() !== 'converting' && (
            <>
              <div class="ui-field">
                <span class="ui-field__label">{text('ELEMENTCATEGORIES.CATEGORIES')}</span>
                <CategoriesEditor
                  initialCategories={peek(element$).elementData?.predefinedCategories}
                  taskData$={taskData$}
                  isReadOnly={isReadOnly}
                  onChange={setCategories}
                />
                {!isReadOnly && <span class="ui-field__hint">{text('ELEMENT_SETTINGS.PASTE_CATEGORIES')}</span>}
                {whatIsDone && <span class="ui-field__hint">{whatIsDone}</span>}
              </div>
              <Field label={text('CONTROLS.CATEGORIES.DEFAULT_CATEGORY', named)}>
                <Choice
                  opens={pickDefault}
                  onResult={setDefault}
                  isDisabled={isReadOnly || !findOfferedCategories(element$.getValue()).length}
                >
                  {chosen ? drawCategory(chosen) : text('NO_SELECTION')}
                </Choice>
              </Field>
            </>
          )}
          <SettingOptions>
            <SettingCheckbox element$={element$} part="elementData" name="multiple" isReadOnly={isReadOnly}>
              {text('ELEMENT_SETTINGS.SEVERAL_CATEGORIES', named)}
            </SettingCheckbox>
            <SettingCheckbox element$={element$} part="elementData" name="allowInlineCreation" isReadOnly={isReadOnly}>
              {text('ELEMENT_SETTINGS.INLINE_CATEGORIES', named)}
            </SettingCheckbox>
          </SettingOptions>
        </>
      )
    }
  },
)
