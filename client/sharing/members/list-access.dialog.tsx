/*
 * Shows who can reach a list, in a medium dialog without a form. The list is read when the dialog
 * opens and turned into one shared place, and the heading, the member rows and the link rows all
 * work from that place. The rows for links get the accesses that the member page has loaded, so
 * they make no reading of their own here.
 */
import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { LinkRows } from '../links/link-rows'
import type { PlaceMember } from './members'
import { MembersPage } from './members-page'
import { OwnViewNotice } from './own-view-notice'
import { openSharedPlace } from './shared-place'

/** Everybody who reaches the list. */
export const ListAccessDialog = defineDialog<{ list: List; workspace?: Workspace; isTab?: boolean }>(
  'ListAccessDialog',
  { size: 'medium', isForm: false, dialogClassNames: ['tavrik-members-dialog'] },
  ({ list$, isTab$ }, scope, $dialog) => {
    const place = openSharedPlace(scope, { list: peek(list$) })
    const dialogs = scope.service('TavrikUiDialogService')
    // Takes the record from the place at the moment of the press, not the list the dialog was
    // opened with. The answer of the second dialog is dropped on purpose: nothing here waits for
    // it.
    const restrict = ({ access, user, group }: PlaceMember) => {
      const given = { list: peek(place.record$) as List, access, user, group }
      void dialogs.show('ListAccessDetailsDialog', given, { containerKey: $dialog.containerKey })
    }
    return () => (
      <>
        <DialogHeader title={text(place.may('share') && !isTab$.getValue() ? 'BUTTONS.SHARE' : 'MEMBERS')} />
        <DialogContent>
          <MembersPage place={place} restrict={restrict} notice={<OwnViewNotice list={peek(list$)} />}>
            {accesses => <LinkRows place={place} accesses={accesses} />}
          </MembersPage>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListAccessDialog: typeof ListAccessDialog
  }
}
