/** What stands in the place of values that nobody knows, or that are not right yet. */
import { memoize } from 'es-toolkit'
import { component, type TextKey, text } from '#client/core'
import { tip } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { type FormulaGap, findFormulaGap } from '#shared/expressions/gaps'
import type { CellProps, FieldView, RowProps } from './field-view'
import { PropertyValue } from './rows/property'

const reasons = {
  noRight: 'CONTROLS.FORMULA_GAPS.NO_RIGHT',
  deleted: 'CONTROLS.FORMULA_GAPS.DELETED',
  lacksField: 'CONTROLS.FORMULA_GAPS.LACKS_FIELD',
  waiting: 'CONTROLS.FORMULA_GAPS.WAITING',
  tooHeavy: 'CONTROLS.FORMULA_GAPS.TOO_HEAVY',
} as const satisfies Record<FormulaGap, TextKey>

/** Why the field has no values, or only those of before. */
export function explainFormulaGap(element: Pick<ListElement, 'formulaData'>): string | undefined {
  const gap = findFormulaGap(element)
  return gap && text(reasons[gap])
}

const GapCell = ({ element }: CellProps) => (
  <span class="ui-muted" {...tip(explainFormulaGap(element))}>
    …
  </span>
)
const GapRow = component<RowProps>('tavrikFormulaGapRow', ({ element$ }) => () => (
  <PropertyValue isFixed kind="text">
    <span class="ui-muted">{explainFormulaGap(element$.getValue())}</span>
  </PropertyValue>
))

export const withGap = memoize(
  ({ iconClassNames, isNumber, Input, Settings }: FieldView): FieldView => ({
    iconClassNames,
    isNumber,
    Input,
    Settings,
    Cell: GapCell,
    Row: async () => GapRow,
  }),
)
