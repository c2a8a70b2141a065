import { component, getReadableFormulaString, text } from '#client/core'
import { Field } from '#client/ui'
import type { FieldSettingsProps } from '../field-view'

/** Formulas of older lists can be read here, and no longer changed. */
export const LegacyFormulaElementSettings = component<FieldSettingsProps>(
  'tavrikLegacyFormulaElementSettings',
  ({ element$ }, scope) => {
    const store = scope.service('TavrikStore')
    const loadElements = (listId: number) => store.elements({ listId }).load()
    const formula$ = scope.AsyncComputedObservableValue(
      [element$],
      async ({ listId, elementData }) => {
        const formulaWithIds = String(elementData?.formulaWithIds ?? '')
        if (!formulaWithIds) return ''
        return getReadableFormulaString({ formulaWithIds, listElements: await loadElements(listId), loadElements })
      },
      '',
    )
    return () => (
      <Field label={text('ELEMENTCATEGORIES.FORMULA')}>
        <code dir="ltr">{formula$.getValue()}</code>
      </Field>
    )
  },
)
