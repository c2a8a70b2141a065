import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Notice } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isWorkspaceViewContainer } from '#shared/lists/resource-types'
import { MembersPage } from './members-page'
import { openSharedPlace } from './shared-place'

/** Everybody who reaches the workspace, and with it the lists that are open to its members. */
export const WorkspaceAccessDialog = defineDialog<{ workspace: Workspace; isTab?: boolean }>(
  'WorkspaceAccessDialog',
  { size: 'medium', isForm: false, dialogClassNames: ['tavrik-members-dialog'] },
  ({ workspace$, isTab$ }, scope) => {
    const place = openSharedPlace(scope, { workspace: peek(workspace$) })
    return () => (
      <>
        <DialogHeader title={text(place.may('share') && !isTab$.getValue() ? 'BUTTONS.SHARE' : 'MEMBERS')} />
        <DialogContent>
          <MembersPage
            place={place}
            notice={isWorkspaceViewContainer(peek(workspace$)) && <Notice>{text('SHARING.VIEWS_LACK_LISTS')}</Notice>}
          />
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
