import type { AnyDialog, Dialog, DialogName, Given, ResultOf } from './dialog'

export interface DialogService {
  /** Opens a dialog and answers with its result, or with nothing when people left it. */
  show<D extends DialogName | AnyDialog>(dialog: D, ...given: Given<D>): Promise<ResultOf<D> | undefined>
  /** Prepares a dialog for somebody else to open, such as a toggle. */
  createDialog<D extends DialogName | AnyDialog>(dialog: D, ...given: Given<D>): Dialog<ResultOf<D>>
}

declare module '#client/core' {
  interface Services {
    TavrikUiDialogService: DialogService
  }
}
