import type { Dialog, DialogOptions } from '../dialog/dialog'
import type { DialogService } from '../dialog/dialog-service'
import type { MultiSelectInput } from './tavrik-ui-multi-select.dialog'
import type { SelectInput } from './tavrik-ui-select.dialog'

/**
 * One out of several, with the type of what is chosen:
 *
 *     <DialogToggle opens={() => selectDialog(dialogs, { options: units, key: 'value', displayKey: 'name' }, { mode: 'dropdown' })} onResult={setUnit}>
 */
export function selectDialog<T>(
  dialogs: DialogService,
  given: SelectInput<T> & { nullable: true },
  how?: DialogOptions,
): Dialog<T | null>
export function selectDialog<T>(dialogs: DialogService, given: SelectInput<T>, how?: DialogOptions): Dialog<T>
export function selectDialog<T>(dialogs: DialogService, given: SelectInput<T>, how?: DialogOptions): Dialog<T | null> {
  return dialogs.createDialog('TavrikUiSelectDialog', given, how)
}

/** Any number out of several. */
export const multiSelectDialog = <T>(
  dialogs: DialogService,
  given: MultiSelectInput<T>,
  how?: DialogOptions,
): Dialog<T[]> => dialogs.createDialog('TavrikUiMultiSelectDialog', given, how)
