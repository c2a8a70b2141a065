import { type ObservableValue, peek } from '#client/core'
import type { ElementData, ListElement } from '#contract/lists'
import type { FormControl } from '#shared/forms/controls'

export const changeControl = (control$: ObservableValue<FormControl>, changes: Partial<FormControl>): void =>
  control$.setValue({ ...peek(control$), ...changes })

/** Of the control's field. The dialog saves it with the control. */
export function changeField(control$: ObservableValue<FormControl>, elementData: Partial<ElementData>): void {
  const { element } = peek(control$)
  if (!element) return
  const changed: ListElement = { ...element, elementData: { ...element.elementData, ...elementData } }
  changeControl(control$, { element: changed })
}
