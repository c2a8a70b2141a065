import type { ComponentChildren, VNode } from 'preact'
import { component, device, directive } from '#client/core'
import { defineDialog } from '../dialog/dialog'
import { DialogContent } from '../dialog/page-parts'
import { DialogToggle } from '../dialog/toggle'
import { CancelItem, MenuDialog } from './menu'

type Rows = () => ComponentChildren

const ActionSheetDialog = defineDialog<{ rows: Rows }>(
  'tavrikUiActionSheet',
  MenuDialog.options,
  ({ rows }, scope, $dialog) => {
    const closesByRow = directive((sheet: HTMLElement) =>
      scope.listen(sheet, 'click', ({ target }) => {
        const row = (target as Element).closest('.tavrik-ui-list__row')
        if (row && !row.hasAttribute('tavrik-ui-action-sheet-keep-open-on-click')) void $dialog.cancel()
      }),
    )
    return () => (
      <div class="tavrik-ui-action-sheet" ref={closesByRow}>
        <DialogContent>{rows()}</DialogContent>
        {device.isPhone && <CancelItem onPress={() => void $dialog.cancel()} />}
      </div>
    )
  },
)

/**
 * A menu of the rows that lists are made of, for more than a word and an icon. A row closes it, unless it is marked to
 * keep it open.
 */
export const ActionSheet = component<{ rows: Rows; children: VNode }>(
  'tavrikUiActionSheetToggle',
  ({ rows, children$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    return () => (
      <DialogToggle opens={() => dialogs.createDialog(ActionSheetDialog, { rows })}>
        {children$.getValue()}
      </DialogToggle>
    )
  },
)
