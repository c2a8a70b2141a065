import type { DialogComponent } from '../dialog/dialog'

/** For a dialog that needs to know which parts of its input are there at all: it gets them together, as `given`. */
export const withWholeInput = <Input extends object, Result>(
  Dialog: DialogComponent<{ given: Input }, Result>,
): DialogComponent<Input, Result> =>
  Object.assign((given: Input) => <Dialog given={given} />, { options: Dialog.options })
