import { findService, type Injector, type Scope } from '#client/core'
import type { Dialog, DialogArguments, DialogName, DialogResultOf, Dialogs } from './dialog'
import { isDialogThere } from './dialog-files'
import type { DialogService } from './dialog-service'

export const hasDialog = (name: DialogName): boolean => isDialogThere(name)

/** Prepares the dialog, like `createDialog`. */
export type DialogMaker<Name extends DialogName> = (
  ...given: DialogArguments<Dialogs[Name]>
) => Dialog<DialogResultOf<Dialogs[Name]>>

/**
 * For a dialog of an area above, which this build may lack: undefined then, and whatever would open it is not offered.
 *
 *     const draw = findDialog(scope, 'TavrikUiDrawDialog')
 *     return () => draw && <DialogToggle opens={() => draw({})} onResult={add}>…</DialogToggle>
 */
export function findDialog<const Name extends DialogName>(
  from: Scope | Injector,
  name: Name,
): DialogMaker<Name> | undefined {
  if (!hasDialog(name)) return undefined
  // Taken late: a service that offers dialogs may be made before the dialog service is.
  return (...given) => {
    const { createDialog } = findService(from, 'TavrikUiDialogService') as DialogService
    return createDialog(name, ...(given as never as [never])) as never
  }
}
