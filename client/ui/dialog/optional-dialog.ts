import type { Scope } from '#client/core'
import type { AnyDialog } from './dialog'
import { pathOfDialog } from './dialog-files'

/**
 * What opens a dialog of an area that the kit does not know, if this build has it: without it, what would lead there is
 * not offered.
 */
export function optionalDialog<Result>(scope: Scope, name: string): ((input?: object) => Promise<Result>) | undefined {
  if (!pathOfDialog(name)) return undefined
  const dialogs = scope.service('TavrikUiDialogService')
  return input => dialogs.createDialog(name as unknown as AnyDialog, input).open()
}
