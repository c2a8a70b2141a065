import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { MembersPage } from './members-page'
import { openSharedPlace } from './shared-place'

/** Everybody who reaches the list. */
export const ListAccessDialog = defineDialog<{ list: List; workspace?: Workspace }>(
  'ListAccessDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope) => {
    const place = openSharedPlace(scope, { list: peek(list$) })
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
    ListAccessDialog: typeof ListAccessDialog
  }
}
