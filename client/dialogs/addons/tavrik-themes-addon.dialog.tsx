import { text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { List } from '#contract/lists'
import { listAddons } from '#shared/formats/addons'
import { followList } from './follow-list'
import { RemoveAddonRow } from './remove-row'

/** The picture or colour behind a list. It shows at once. */
export const TavrikThemesAddonDialog = defineDialog<{ list: List }>(
  'TavrikThemesAddonDialog',
  { size: 'medium', isForm: false },
  (props, scope) => {
    const list$ = followList(scope, props.list$)
    return () => (
      <>
        <DialogHeader title={text('LIST_ADD_ONS.THEMES.NAME')} />
        <DialogContent>
          <DynamicComponent component="tavrik-select-theme" attributes={{ list: list$.getValue() }} />
          <RemoveAddonRow list$={list$} id={listAddons.THEMES.id} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikThemesAddonDialog: typeof TavrikThemesAddonDialog
  }
}
