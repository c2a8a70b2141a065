import './place-row.css'
import type { ComponentProps } from 'preact'
import { type DialogOptions, ListRow } from '#client/ui'

/** For the choice that such a row opens: it leaves the fields above in sight. */
export const belowItsRow: DialogOptions = { mode: 'dropdown', preferredDropdownPositionY: 'bottom' }

/** A row that names where something lies. A long name is cut, not the row's own title. */
export const PlaceRow = ({ place, ...row }: ComponentProps<typeof ListRow> & { place: string | undefined }) => (
  <ListRow
    {...row}
    class="tavrik-place-row"
    right={
      <span class="tavrik-place-row__name ui-truncate" dir="auto">
        {place}
      </span>
    }
  />
)
