import { defineFieldView } from '../field-view'
import { getValueText } from '../value-text'

/** Of older lists. Nobody changes it any more. */
export default defineFieldView('Hierarchy', {
  iconClassNames: 'ti ti-mode-mindmap',
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {getValueText(props)}
    </span>
  ),
  Row: () => import('./hierarchy-row').then(file => file.HierarchyElementControlRows),
})
