import { explainFormulaGap } from '#client/controls'
import type { ListElement } from '#contract/lists'

/** In the settings of a formula whose values are missing: why. */
export function FormulaGap({ element }: { element: ListElement }) {
  const reason = explainFormulaGap(element)
  return reason ? <p class="ui-muted">{reason}</p> : null
}
