/** Dialogs of other areas that the navigation leads to. Where a build lacks one, what would open it is not offered. */
import type { Observable, Scope } from '#client/core'
import { type Dialog, type DialogName, type MenuItems, pathOfDialog } from '#client/ui'
import type { List, Workspace } from '#contract/lists'

interface Inputs {
  CreateResourceDialog: { workspace?: Workspace }
  ListContextMenuDialog: { list$: Observable<List>; moreItems?: () => MenuItems }
  ListImportInProgressDialog: { list: List }
  WorkspaceContextMenuDialog: { workspace$: Observable<Workspace>; moreItems?: () => MenuItems }
}

export function findDialog<Name extends keyof Inputs>(
  scope: Scope,
  name: Name,
): ((input: Inputs[Name]) => Dialog<unknown>) | undefined {
  if (!pathOfDialog(name)) return undefined
  return input => scope.service('TavrikUiDialogService').createDialog(name as DialogName, input as never)
}
