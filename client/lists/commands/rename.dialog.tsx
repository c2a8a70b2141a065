import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm, TextField } from '#client/ui'

/** Answers with a name that is not empty, without blanks around it. */
export const RenameDialog = defineDialog<{ title: string; name: string }, string>(
  'RenameDialog',
  { size: 'small' },
  ({ title$, name$ }, scope, $dialog) => {
    const typed$ = ObservableValue(peek(name$))
    const form = makeForm(scope)
    $dialog.onSubmit(resolve => form.check() && resolve(peek(typed$).trim()))
    return () => (
      <>
        <DialogHeader title={title$.getValue()} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField
              label={text('PLACES.NAME')}
              value$={typed$}
              error={typed$.getValue().trim() ? undefined : text('PLACES.NAME_MISSING')}
              autofocus={{ onMobile: true, selectText: true }}
            />
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RenameDialog: typeof RenameDialog
  }
}
