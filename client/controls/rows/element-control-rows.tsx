import { component } from '#client/core'
import type { ListElement } from '#contract/lists'
import { findFormulaGap } from '#shared/expressions/gaps'
import type { RowProps } from '../field-view'
import { fieldViewOf } from '../field-views'
import { openTogether, ShownLater } from '../later'

/** Before many of them are shown at once. */
export const loadElementControlRows = (elements: readonly ListElement[]): Promise<unknown> =>
  openTogether(elements.flatMap(element => fieldViewOf(element).Row ?? []))

/** The value of one field, shown and edited as its type wants it. Types that have nothing to change show nothing. */
export const ElementControlRows = component<RowProps>('tavrikElementControlRows', props => {
  const { list$, element$, entry$, isReadOnly$ } = props
  return () => {
    const element = element$.getValue()
    const { Row } = fieldViewOf(element)
    if (!Row) return null
    const attributes = {
      list$,
      element$,
      entry$,
      isReadOnly$,
      showElementName: props.showElementName$.getValue(),
      showElementIcon: props.showElementIcon$.getValue(),
      opensPicker: props.opensPicker$.getValue(),
      dialogContainerKey: props.dialogContainerKey$.getValue(),
      onPicked: props.onPicked,
      onTab: props.onTab,
    }
    const key = `${element.elementcategory} ${findFormulaGap(element) !== undefined}`
    return <ShownLater key={key} of={{ open: Row }} attributes={attributes} />
  }
})
