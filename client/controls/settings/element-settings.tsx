import { component } from '#client/core'
import type { FieldSettingsProps } from '../field-view'
import { fieldViewOf } from '../field-views'
import { ShownLater } from '../later'

/** What a field of its type can be set to. Types without settings show nothing. */
export const ElementSettings = component<FieldSettingsProps>('tavrikElementSettings', props => {
  const { list$, element$ } = props
  return () => {
    const { elementcategory } = element$.getValue()
    const { Settings } = fieldViewOf({ elementcategory })
    if (!Settings) return null
    const attributes = {
      list$,
      element$,
      occasion: props.occasion$.getValue(),
      isReadOnly: props.isReadOnly$.getValue(),
    }
    return <ShownLater key={elementcategory} of={{ open: Settings }} attributes={attributes} />
  }
})
