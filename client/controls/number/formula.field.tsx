import { tip } from '#client/ui'
import { defineFieldView, readValue } from '../field-view'
import { markFound } from '../text/marked-text'
import { getValueText } from '../value-text'

export default defineFieldView('Formula', {
  iconClassNames: 'ti ti-formula',
  isNumber: true,
  Cell: props => (
    <span
      class="ui-truncate"
      dir="auto"
      {...tip(readValue(props.entry, props.element, 'valueErrorMessage') || undefined)}
    >
      {markFound(getValueText(props), props)}
    </span>
  ),
  Row: () => import('./formula-row').then(file => file.LegacyFormulaElementControlRows),
  Settings: () => import('./formula-settings').then(file => file.LegacyFormulaElementSettings),
})
