import { getDisplayStringForHierarchyValue } from '../control-service'
import { type CellProps, defineFieldView, readValue } from '../field-view'

const getPlace = ({ entry, element }: CellProps) =>
  getDisplayStringForHierarchyValue(readValue(entry, element, 'value'))

/** Of older lists. Nobody changes it any more. */
export default defineFieldView('Hierarchy', {
  iconClassNames: 'ti ti-mode-mindmap',
  Cell: props => (
    <span class="ui-truncate" dir="auto">
      {getPlace(props)}
    </span>
  ),
  text: getPlace,
  Row: () => import('./hierarchy-row').then(file => file.HierarchyElementControlRows),
})
