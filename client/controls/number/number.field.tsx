import { defineFieldView } from '../field-view'
import { markFound } from '../text/marked-text'
import { getValueText } from '../value-text'
import { numberLine } from './number-value'

export default defineFieldView('Number', {
  iconClassNames: 'ti ti-number',
  isNumber: true,
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {markFound(getValueText(props), props)}
    </span>
  ),
  line: numberLine,
  Row: () => import('./number-row').then(file => file.NumberElementControlRows),
  Input: () => import('./number-input').then(file => file.NumberFieldInput),
  Settings: () => import('./number-settings').then(file => file.NumberElementSettings),
})
