/*
 * Builds the object through which a page's code closes, docks and adjusts the dialog around it.
 * Finishing, submitting and cancelling go on to the container's pages, while the ways to answer a
 * close request all end in the single close handler kept on the dialog, so the last one set
 * counts.
 */
import { peek } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { DockMode } from '../dock/dock-settings'
import type { FormController } from '../field/form'
import type { DialogContainer } from './container'
import type { DialogHandle } from './dialog'
import type { OpenDialog } from './open-dialog'

/** What a page gets to deal with the dialog around it. */
export function makeHandle(container: DialogContainer, dialog: OpenDialog): DialogHandle<unknown> {
  const { options } = dialog
  const { pages, scope, base, dockableAs } = container
  const dialogs = scope.service('TavrikUiDialogService')
  const standIn = (dockMode: DockMode) => {
    // Docking belongs to the container, so without its key nothing happens. The update waits for a
    // timer, after the calling code has run.
    if (dockableAs) scope.after(0, () => dialogs.updateDockSettings({ key: dockableAs, dockMode }))
  }
  const setCloseHandler: DialogHandle<unknown>['setCloseHandler'] = handler => {
    dialog.closeHandler = handler
  }
  // Read only when a close request comes, so a form may register after the handler was set. Until
  // then each check passes.
  let form: Pick<FormController, 'check'> = { check: () => true }
  return {
    id: dialog.id,
    mode: options.mode,
    containerKey: base.options.containerKey,
    isMaster: peek(pages.masterDialog$) === dialog,
    docked$: container.docked$,
    dockableAs: options.dockableAs,
    windowClassNames: options.windowClassNames,
    dialogClassNames: options.dialogClassNames,
    reasonsToClose: reasonsToCloseDialog,

    setCloseHandler,
    // When the check fails, neither resolve nor reject is called here.
    onSubmit: answer =>
      setCloseHandler(({ isSubmit, resolve, reject, reasonToClose }) =>
        isSubmit ? form.check() && answer(resolve, reasonToClose) : reject(),
      ),
    // Unlike with onSubmit, the back button rejects even when the request is a submit.
    onConfirm: answer =>
      setCloseHandler(({ isSubmit, resolve, reject, reasonToClose }) =>
        isSubmit && reasonToClose !== reasonsToCloseDialog.backButtonClicked
          ? form.check() && answer(resolve)
          : reject(),
      ),
    checkFirst(own) {
      form = own
    },
    finish: result => pages.finish(dialog, result),
    submit: reasonToClose => pages.submit(dialog, reasonToClose),
    cancel: reasonToClose => pages.cancel(dialog, reasonToClose),

    setHeaderVisibility: isVisible => dialog.isHeaderVisible$.setValue(isVisible),
    dock: () => standIn(base.options.preferredDockMode),
    undock: () => standIn('none'),
    updateScrollbar: () => {
      for (const pane of container.element.querySelectorAll('[tavrik-ui-scrollpane]'))
        pane.dispatchEvent(new Event('tavrik-ui-scrollpane-update'))
    },
  }
}
