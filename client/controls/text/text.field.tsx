/*
 * Ties together the views of a text field: the cell shows the value as marked text, `textLine`
 * edits short plain texts, and the larger parts are imported on demand.
 */
import { defineFieldView } from '../field-view'
import { getValueText } from '../value-text'
import { markFound } from './marked-text'
import { textLine } from './text-value'

export default defineFieldView('Textfield', {
  iconClassNames: 'ti ti-alignment-left',
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {markFound(getValueText(props), props)}
    </span>
  ),
  line: textLine,
  dialog: 'text',
  // Loaded separately, since the row brings the rich text editor with it.
  Row: () => import('./text-row').then(file => file.TextfieldElementControlRows),
  Input: () => import('./text-input').then(file => file.TextFieldInput),
  Settings: () => import('./text-settings').then(file => file.TextfieldElementSettings),
})
