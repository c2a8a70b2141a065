import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { ArchivedPlaces } from '../archive/archived-places'

/** What was archived in a workspace, and can be restored by this person. Without one it shows all lists and folders. */
export const WorkspaceArchiveDialog = defineDialog<{ workspace?: Workspace }>(
  'WorkspaceArchiveDialog',
  { size: 'medium', isForm: false },
  ({ workspace$ }) =>
    () => {
      const workspace = workspace$.getValue()
      return (
        <>
          <DialogHeader
            title={workspace ? text('PLACE_ARCHIVE.OF', { name: workspace.name }) : text('PLACE_ARCHIVE.TITLE')}
          />
          <DialogContent>
            <ArchivedPlaces within={workspace} />
          </DialogContent>
        </>
      )
    },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceArchiveDialog: typeof WorkspaceArchiveDialog
  }
}
