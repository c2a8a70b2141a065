import { type Observable, ObservableValue, type Scope, text } from '#client/core'
import { type DialogHandle, isConfirmed } from '#client/ui'
import type { NextPane } from './panes'

interface Unsaved<Result> {
  hasChanges: () => boolean
  /** Calling neither keeps the dialog open. */
  save: (resolve: (result: Result) => void, reject: () => void) => unknown
  /** For a part of what the page before saves: once it is complete, going elsewhere takes it along. */
  isComplete?: () => boolean
  /** The page before lacks it until it is saved: then it is taken along as it was proposed, too. */
  isNew?: boolean
}

/**
 * What was set in a dialog is saved, or its loss is agreed to. Answers whether somebody has tried to save what is not
 * complete.
 */
export function keepChanges<Result>(
  scope: Scope,
  $dialog: DialogHandle<Result>,
  beside: NextPane,
  { hasChanges, save, isComplete, isNew }: Unsaved<Result>,
): Observable<boolean> {
  const reasons = $dialog.reasonsToClose
  const isRefused$ = ObservableValue(false)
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
    if (reasonToClose === reasons.inlineContainerDestroyed) {
      leave()
      return
    }
    // Nobody means to lose their changes by looking elsewhere.
    const isAccident = reasonToClose === reasons.clickOutside || reasonToClose === reasons.stateChange
    const isPassedBy = reasonToClose === reasons.backButtonClicked || reasonToClose === reasons.replacedDetailsDialogs
    const isWanted = hasChanges() || (isNew && reasonToClose === reasons.replacedDetailsDialogs)
    const isSaving = isPassedBy ? Boolean(isComplete?.() && isWanted) : isSubmit
    const next = { verb: 'cancel', reason: isAccident ? reasonToClose : reasons.replacedDetailsDialogs } as const
    const { verb, reason } = isSaving ? ({ verb: 'submit', reason: reasons.submitButtonClicked } as const) : next
    if (!(await beside.finishNext(verb, reason))) return
    if (isSaving) {
      isRefused$.setValue(isComplete?.() === false)
      await save(resolve, leave)
    } else if (!hasChanges() || (!isAccident && (await agreesToLoss()))) leave()
  })
  return isRefused$.readOnly()
}
