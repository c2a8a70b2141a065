import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Empty } from '#client/ui'
import { apps } from '#shared/apps/apps'

/** Tells those who come with lists of tasks that there is an app for those alone. */
export const PitchTodoAppDialog = defineDialog<object, true>(
  'PitchTodoAppDialog',
  { size: 'small', isForm: false },
  (_, _scope, $dialog) => {
    const { name } = apps.todos
    $dialog.onSubmit(resolve => resolve(true))
    return () => (
      <>
        <DialogHeader title={name} submit={text('BUTTONS.CONTINUE')} />
        <DialogContent>
          <Empty icon="checklist" title={text('PITCH_TODO_APP.TITLE')} text={text('PITCH_TODO_APP.TEXT', { name })} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    PitchTodoAppDialog: typeof PitchTodoAppDialog
  }
}
