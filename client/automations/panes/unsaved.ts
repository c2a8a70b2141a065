import { type Scope, text } from '#client/core'
import { type DialogHandle, isConfirmed } from '#client/ui'
import type { Beside } from './panes'

interface Unsaved<Result> {
  hasChanges: () => boolean
  /** Calling neither keeps the dialog open. */
  save: (resolve: (result: Result) => void, reject: () => void) => unknown
  /** Its changes belong to the page before: the way back takes them along once they are complete. */
  isComplete?: () => boolean
}

/** What was set in a dialog is saved, or its loss is agreed to. */
export function keepChanges<Result>(
  scope: Scope,
  $dialog: DialogHandle<Result>,
  beside: Beside,
  { hasChanges, save, isComplete }: Unsaved<Result>,
): void {
  const { backButtonClicked, clickOutside, stateChange, inlineContainerDestroyed } = $dialog.reasonsToClose
  scope.own(scope.service('TavrikGlobalEventService').confirmUnsavedChangesBeforeUnload(hasChanges))
  const agreesToLoss = () =>
    isConfirmed(
      scope.service('TavrikConfirmService').confirmDelete({
        title: text('AUTOMATIONS.DISCARD.TITLE'),
        text: text('AUTOMATIONS.DISCARD.TEXT'),
        okButtonText: text('BUTTONS.DISCARD'),
        cancelButtonText: text('AUTOMATIONS.KEEP_EDITING'),
      }),
    )
  $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
    const leave = () => reject()
    if (reasonToClose === inlineContainerDestroyed) {
      leave()
      return
    }
    const isSaving = isSubmit && (reasonToClose !== backButtonClicked || (isComplete?.() && hasChanges()))
    if (!(await beside.finishNext(isSaving ? 'submit' : 'cancel', reasonToClose))) return
    // Nobody means to lose their changes by looking elsewhere.
    const isAccident = reasonToClose === clickOutside || reasonToClose === stateChange
    if (isSaving) await save(resolve, leave)
    else if (!hasChanges() || (!isAccident && (await agreesToLoss()))) leave()
  })
}
