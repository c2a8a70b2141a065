import { findService, type Injector, type PendingDialogs, type Scope } from '#client/core'
import type { Dialog, DialogComponent, DialogName, Dialogs, Given, ResultOf } from './dialog'
import { isDialogThere } from './dialog-files'
import type { DialogService } from './dialog-service'

export type OptionalDialogName = DialogName | (keyof PendingDialogs & string)
type Definition<Name extends OptionalDialogName> = Name extends DialogName
  ? Dialogs[Name]
  : Name extends keyof PendingDialogs
    ? DialogComponent<PendingDialogs[Name][0], PendingDialogs[Name][1]>
    : never

export const hasDialog = (name: OptionalDialogName): boolean => isDialogThere(name)

/** Prepares the dialog, like `createDialog`. */
export type DialogMaker<Name extends OptionalDialogName> = (
  ...given: Given<Definition<Name>>
) => Dialog<ResultOf<Definition<Name>>>

/**
 * For a dialog of an area above, which this build may lack: undefined then, and whatever would open it is not offered.
 *
 *     const draw = findDialog(scope, 'TavrikUiDrawDialog')
 *     return () => draw && <DialogToggle opens={() => draw({})} onResult={add}>…</DialogToggle>
 */
export function findDialog<const Name extends OptionalDialogName>(
  from: Scope | Injector,
  name: Name,
): DialogMaker<Name> | undefined {
  if (!hasDialog(name)) return undefined
  // Taken late: a service that offers dialogs may be made before the dialog service is.
  return (...given) => {
    const { createDialog } = findService(from, 'TavrikUiDialogService') as DialogService
    return createDialog(name as DialogName, ...(given as never as [never])) as never
  }
}
