import { defineFieldView } from '../field-view'
import { markFound } from './marked-text'
import { getTextfieldDisplayString, textLine } from './text-value'

export default defineFieldView('Textfield', {
  iconClassNames: 'ti ti-alignment-left',
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {markFound(getTextfieldDisplayString(props), props)}
    </span>
  ),
  text: getTextfieldDisplayString,
  line: textLine,
  dialog: 'text',
  Row: () => import('./text-row').then(file => file.TextfieldElementControlRows),
  Input: () => import('./text-input').then(file => file.TextFieldInput),
  Settings: () => import('./text-settings').then(file => file.TextfieldElementSettings),
})
