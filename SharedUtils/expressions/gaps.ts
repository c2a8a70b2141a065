import type { ListElement } from '#contract/lists'

/**
 * Why values of a formula are missing: whoever gave it to the field may no longer read what it rests on, or that was deleted.
 * Or why they are those of before: they are being worked out, or take too long. Only the server writes it.
 */
export type FormulaGap = 'noRight' | 'deleted' | 'lacksField' | 'waiting' | 'tooHeavy'

export const findFormulaGap = ({ formulaData }: Pick<ListElement, 'formulaData'>): FormulaGap | undefined =>
  (formulaData as { gap?: FormulaGap } | null | undefined)?.gap
/** Nobody knows these values: that they are empty says nothing. */
export const isUnknown = (element: Pick<ListElement, 'formulaData'>): boolean =>
  ['noRight', 'deleted', 'lacksField'].includes(findFormulaGap(element) ?? '')
