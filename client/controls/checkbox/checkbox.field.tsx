import { Checkbox } from '#client/ui'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { type CellProps, defineFieldView, readValue, valuesFor } from '../field-view'

const toggled = ({ entry, element }: CellProps) =>
  valuesFor(element, { checked: !readValue(entry, element, 'checked') })

export default defineFieldView('Checkbox', {
  iconClassNames: 'ti ti-box-main-checked',
  Cell: props => (
    <Checkbox
      label={props.element.name}
      value={Boolean(readValue(props.entry, props.element, 'checked'))}
      isReadOnly={props.reader.isReadOnly || isEntryValueReadOnlyForElement(props.element)}
      onChange={() => props.reader.save(props.entry, toggled(props))}
    />
  ),
  text: ({ entry, element }) => (readValue(entry, element, 'checked') ? '✓' : ''),
  toggle: toggled,
})
