import { ReminderOffsetControl, type ReminderTemplateDialogInput } from '#client/controls'
import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, Checkbox, DialogContent, DialogHeader, defineDialog, withWholeInput } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'

/** The user's default reminder for a date field. */
export const ReminderTemplateModal = withWholeInput(
  defineDialog<{ given: ReminderTemplateDialogInput }, null>(
    'ReminderTemplateModal',
    { size: 'small', isForm: true, submitOnEnter: true, maxHeightInDropdownMode: null },
    ({ given$ }, scope, $dialog) => {
      const { mode, listElement, listId, reminderTemplate } = peek(given$)
      const model = scope.service('ReminderModelService')
      const { loadReminderTemplates } = scope.service('ReminderTemplateService')
      const confirm = scope.service('TavrikConfirmService')
      const toasts = scope.service('ToastService')
      const userId = scope.service('AuthenticationService').getCurrentUserId() as number
      const elementId = listElement.id
      const offset$ = ObservableValue<string | null>(reminderTemplate?.offset ?? '1 day')
      const createReminderForExisting$ = ObservableValue(false)
      const isBusy$ = ObservableValue(false)

      const say = (error: unknown, title: 'SAVE_ERROR' | 'DELETE_ERROR') =>
        toasts.error(text(`REMINDERS.REMINDER_TEMPLATE_MODAL.${title}`), {
          message: describeError(TavrikError.from(error)) || text('REMINDERS.TRY_AGAIN_HINT'),
        })

      $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
        if (isCancel) return reject()
        if (reasonToClose === 'deleted') return resolve(null)
        const offset = peek(offset$)
        if (!offset || peek(isBusy$)) return undefined
        if (offset === reminderTemplate?.offset) return resolve(null)
        const record = { uuid: reminderTemplate?.uuid ?? createUUID(), offset, listId, elementId, userId }
        try {
          if (mode === 'change') await model.updateReminderTemplate(record)
          else {
            await model.addReminderTemplateForMe(record, {
              createReminderForExisting: peek(createReminderForExisting$),
            })
          }
          await loadReminderTemplates()
          return resolve(null)
        } catch (error) {
          // What was chosen stays, to be sent once more.
          say(error, 'SAVE_ERROR')
          return undefined
        }
      })

      const ask = (about: 'CONFIRMATION' | 'EXISTING') =>
        confirm.confirmAsBoolean({
          title: text(`REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_${about}_TITLE`),
          text: text(`REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE_${about}_MESSAGE`),
          okButtonText: text('BUTTONS.DELETE'),
          okButtonClass: 'tavrik-button--danger',
          cancelButtonText: text('REMINDERS.NO'),
        })
      /** Two questions: the default for what is to come, and the reminders that it has made. */
      async function remove(): Promise<void> {
        if (peek(isBusy$) || !reminderTemplate) return
        isBusy$.setValue(true)
        try {
          if (await ask('CONFIRMATION')) {
            await model.removeReminderTemplate(reminderTemplate.uuid)
            await loadReminderTemplates()
          }
          if (await ask('EXISTING')) await model.deleteRemindersForMe({ elementId })
          void $dialog.submit('deleted')
        } catch (error) {
          say(error, 'DELETE_ERROR')
        } finally {
          isBusy$.setValue(false)
        }
      }
      const kind = mode === 'add' ? 'ADD_DEFAULT_REMINDER' : 'CHANGE_DEFAULT_REMINDER'
      return () => (
        <>
          <DialogHeader title={text(`REMINDERS.REMINDER_TEMPLATE_MODAL.${kind}`)} submit={text('BUTTONS.SAVE')} />
          <DialogContent class="tavrik-reminder-modal">
            <p class="ui-secondary">{text(`REMINDERS.REMINDER_TEMPLATE_MODAL.${kind}_INFO`)}</p>
            <ReminderOffsetControl offset$={offset$} />
            {mode === 'add' ? (
              <Checkbox value$={createReminderForExisting$}>
                {text('REMINDERS.REMINDER_TEMPLATE_MODAL.FOR_EXISTING')}
              </Checkbox>
            ) : (
              <Button kind="quiet-danger" icon="trash" isBusy={isBusy$.getValue()} onPress={() => void remove()}>
                {text('REMINDERS.REMINDER_TEMPLATE_MODAL.DELETE')}
              </Button>
            )}
          </DialogContent>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    ReminderTemplateModal: typeof ReminderTemplateModal
  }
}
