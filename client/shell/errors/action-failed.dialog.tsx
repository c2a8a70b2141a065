import './errors.css'
import { ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogFooter, defineDialog, Field, Form, makeForm, PasswordInput } from '#client/ui'
import type { ActionErrorDetails, QueuedAction } from '#contract/store'
import { getTranslatedErrorMessage } from './error-words'
import { findTyped, nameChange } from './queued-changes'

export type Decision = { is: 'drop' } | { is: 'retry'; secrets?: Record<string, string> }

interface ActionFailedInput {
  action: QueuedAction
  details: Partial<ActionErrorDetails>
}

/**
 * Closes by its two buttons alone: a key or a click that was meant for something else must not decide about somebody's
 * work.
 */
export const ActionFailedDialog = defineDialog<ActionFailedInput, Decision>(
  'ActionFailedDialog',
  { mode: 'alert', size: 'small', showHeader: false, swipeToDismiss: false, title: () => text('ACTION_FAILED.TITLE') },
  ({ action$, details$ }, scope, $dialog) => {
    const action = peek(action$)
    const names = action.missingSecrets ?? []
    // The answer to a captcha holds once, and only the form that showed it has another.
    const canRetry = !names.includes('captcha')
    const secrets = canRetry ? names.map(name => ({ name, value$: ObservableValue('') })) : []
    const form = makeForm(scope)

    $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
      const typed = Object.fromEntries(secrets.map(({ name, value$ }) => [name, peek(value$)]))
      if (reasonToClose === 'decided') reject()
      if (reasonToClose === 'drop') resolve({ is: 'drop' })
      if (reasonToClose === 'retry' && form.check()) resolve({ is: 'retry', ...(secrets.length && { secrets: typed }) })
    })
    const retry = () => void $dialog.submit('retry')

    return () => (
      <>
        <DialogContent class="tavrik-action-failed">
          <h2 class="tavrik-ui-dialog__question">{text('ACTION_FAILED.TITLE')}</h2>
          <p class="ui-secondary" dir="auto">
            {getTranslatedErrorMessage(details$.getValue())}
          </p>
          <p class="tavrik-action-failed__change" dir="auto">
            <span class="ui-muted">{nameChange(action)}</span> {findTyped(action)}
          </p>
          {secrets.length > 0 && (
            <Form of={form} onSubmit={retry}>
              {secrets.map(({ name, value$ }) => (
                <Field key={name} label={text('ACTION_FAILED.SECRET', { name })} isRequired>
                  <PasswordInput value$={value$} />
                </Field>
              ))}
            </Form>
          )}
        </DialogContent>
        <DialogFooter class="tavrik-action-failed__answers">
          {/* First, so that the focus is on what does no harm. */}
          {canRetry && (
            <Button size="l" kind="primary" onPress={retry}>
              {text('BUTTONS.TRY_AGAIN')}
            </Button>
          )}
          <Button size="l" kind="quiet-danger" onPress={() => void $dialog.submit('drop')}>
            {text('ACTION_FAILED.DROP')}
          </Button>
        </DialogFooter>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ActionFailedDialog: typeof ActionFailedDialog
  }
}
