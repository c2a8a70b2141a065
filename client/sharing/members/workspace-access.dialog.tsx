import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { MembersPage } from './members-page'
import { openSharedPlace } from './shared-place'

/** Everybody who reaches the workspace, and with it the lists that are open to its members. */
export const WorkspaceAccessDialog = defineDialog<{ workspace: Workspace }>(
  'WorkspaceAccessDialog',
  { size: 'medium', isForm: false, dialogClassNames: ['tavrik-members-dialog'] },
  ({ workspace$ }, scope) => {
    const place = openSharedPlace(scope, { workspace: peek(workspace$) })
    return () => (
      <>
        <DialogHeader title={text('MEMBERS')} />
        <DialogContent>
          <MembersPage place={place} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceAccessDialog: typeof WorkspaceAccessDialog
  }
}
