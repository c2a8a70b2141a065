/** What the pages of dialogs are made of: a head, a part that scrolls, and a foot. */
import type { ComponentChildren } from 'preact'
import { component, type Observable, TavPortal } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { Button } from '../button/button'
import { ScrollPane } from '../scroll/scroll-pane'
import { classes } from '../styles/classes'
import { DialogContainerContext } from './container'
import { dialogAround } from './dialog'
import { type HeaderSlot, placeOf } from './window-header'

interface DialogHeaderProps {
  title?: ComponentChildren
  /** A word makes the usual button, which submits. Anything else stands there as it is. */
  submit?: ComponentChildren
  /** Without it there is "Cancel" beside a submit button, and a cross elsewhere. */
  cancel?: ComponentChildren
  back?: ComponentChildren
}

/** Stands anywhere in a page. The dialog shows it above all pages, while this one is on show. */
export const DialogHeader = component<DialogHeaderProps>(
  'tavrikUiDialogHeader',
  ({ title$, submit$, cancel$, back$ }, scope) => {
    const container = scope.find(DialogContainerContext)
    const $dialog = dialogAround(scope)
    if (!container || !$dialog) throw new Error('A DialogHeader stands outside of a dialog')
    const { currentDialog$, masterDialog$, inProgress$ } = container.pages
    const isMaster$ = scope.ComputedObservableValue(() => masterDialog$.getValue()?.id === $dialog.id)
    const isOnShow$ = scope.ComputedObservableValue(
      () => isMaster$.getValue() || currentDialog$.getValue()?.id === $dialog.id,
    )

    const submit = (word: string) => (
      <Button
        kind="primary"
        isBusy={inProgress$.getValue() === 'submit'}
        onPress={() => void $dialog.submit(reasonsToCloseDialog.submitButtonClicked)}
      >
        {word}
      </Button>
    )
    const cancel = (word: string) => (
      <Button kind="quiet" onPress={() => void $dialog.cancel(reasonsToCloseDialog.cancelButtonClicked)}>
        {word}
      </Button>
    )
    const fill = (
      slot: HeaderSlot,
      content$: Observable<ComponentChildren>,
      button?: (word: string) => ComponentChildren,
    ) => {
      const content = content$.getValue()
      return (
        content && (
          <TavPortal to={placeOf(slot)}>
            {() => (button && typeof content === 'string' ? button(content) : content)}
          </TavPortal>
        )
      )
    }
    return () =>
      isOnShow$.getValue() && (
        <>
          {fill(isMaster$.getValue() ? 'title--master' : 'title--details', title$)}
          {fill('submit-button', submit$, submit)}
          {fill('cancel-button', cancel$, cancel)}
          {fill('back-button', back$)}
        </>
      )
  },
)

interface PartProps {
  children: ComponentChildren
  class?: string
}

/** Scrolls when there is more than the window holds. */
export const DialogContent = ({ children, class: added }: PartProps) => (
  <ScrollPane axis="y" class={classes('tavrik-ui-dialog__content', added)}>
    {children}
  </ScrollPane>
)

/** Buttons that belong to what stands above them, not to the whole dialog: those are in its head. */
export const DialogFooter = ({ children, class: added }: PartProps) => (
  <footer class={classes('tavrik-ui-dialog__footer', added)}>{children}</footer>
)
