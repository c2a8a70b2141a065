import { component } from '#client/core'
import { getDisplayStringForHierarchyValue } from '../control-service'
import { type RowProps, readValue } from '../field-view'
import { PropertyValue } from '../rows/property'

export const HierarchyElementControlRows = component<RowProps>(
  'tavrikHierarchyElementControlRows',
  ({ element$, entry$ }) =>
    () => (
      <PropertyValue isFixed>
        <span class="ui-secondary" dir="auto">
          {getDisplayStringForHierarchyValue(readValue(entry$.getValue(), element$.getValue(), 'value'))}
        </span>
      </PropertyValue>
    ),
)
