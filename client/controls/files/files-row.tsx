/*
 * Shows the files of an entry as rows within a property value, which is fixed while the row state
 * says read only.
 */
import { component } from '#client/core'
import { FilesRows } from '#client/files'
import type { RowProps } from '../field-view'
import { PropertyValue } from '../rows/property'
import { makeRowState } from '../rows/row-state'

/** The files of an entry, and those on their way there. */
export const FilesElementControlRows = component<RowProps>('tavrikFilesElementControlRows', (props, scope) => {
  const { readOnly$ } = makeRowState(props, scope)
  // Whatever opensPicker$ holds other than undefined, even an empty string, turns
  // openFileUploadIfEmpty on.
  const { element$, entry$, opensPicker$ } = props
  return () => (
    <PropertyValue kind="rows" isFixed={readOnly$.getValue()}>
      <FilesRows
        element$={element$}
        entry$={entry$}
        readOnly$={readOnly$}
        openFileUploadIfEmpty={opensPicker$.getValue() !== undefined}
      />
    </PropertyValue>
  )
})
