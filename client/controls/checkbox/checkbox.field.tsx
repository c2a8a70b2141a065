import { Checkbox } from '#client/ui'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { type CellProps, defineFieldView, readValue, valuesFor } from '../field-view'

const isChecked = ({ entry, element }: CellProps) => Boolean(readValue(entry, element, 'checked'))
const toggled = (props: CellProps) => valuesFor(props.element, { checked: !isChecked(props) })

export default defineFieldView('Checkbox', {
  iconClassNames: 'ti ti-box-main-checked',
  Cell: props => (
    <Checkbox
      // Rows are used again for other entries, whose boxes nobody has pressed.
      key={props.entry.uuid}
      label={props.element.name}
      value={isChecked(props)}
      isReadOnly={props.context.isReadOnly || isEntryValueReadOnlyForElement(props.element)}
      onChange={() => props.context.save(props.entry, toggled(props))}
    />
  ),
  Card: props => isChecked(props) && <span class="ui-meta">{props.element.name}</span>,
  toggle: toggled,
  Row: () => import('./checkbox-row').then(file => file.CheckboxElementControlRows),
  Input: () => import('./checkbox-input').then(file => file.CheckboxFieldInput),
  Settings: () => import('./checkbox-settings').then(file => file.CheckboxElementSettings),
})
