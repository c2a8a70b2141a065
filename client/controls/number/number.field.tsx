import { defineFieldView } from '../field-view'
import { markFound } from '../text/marked-text'
import { getNumberDisplayString, numberLine } from './number-value'

export default defineFieldView('Number', {
  iconClassNames: 'ti ti-number',
  isNumber: true,
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {markFound(getNumberDisplayString(props), props)}
    </span>
  ),
  text: getNumberDisplayString,
  line: numberLine,
  Row: () => import('./number-row').then(file => file.NumberElementControlRows),
  Input: () => import('./number-input').then(file => file.NumberFieldInput),
  Settings: () => import('./number-settings').then(file => file.NumberElementSettings),
})
