import { ObservableValue, peek, text } from '#client/core'
import { DialogForm, DialogHeader, defineDialog, NameField } from '#client/ui'

/** Answers with a name that is not empty, without blanks around it. */
export const RenameDialog = defineDialog<{ title: string; name: string }, string>(
  'RenameDialog',
  { size: 'small' },
  ({ title$, name$ }, _, $dialog) => {
    const typed$ = ObservableValue(peek(name$))
    $dialog.onSubmit(resolve => resolve(peek(typed$).trim()))
    return () => (
      <>
        <DialogHeader title={title$.getValue()} submit={text('BUTTONS.SAVE')} />
        <DialogForm>
          <NameField value$={typed$} autofocus={{ onMobile: true, selectText: true }} />
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RenameDialog: typeof RenameDialog
  }
}
