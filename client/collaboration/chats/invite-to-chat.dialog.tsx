/*
 * Asks for a name and an email address and, on confirmation, has ChatService invite that person to
 * a private chat. Three observables made in the setup carry the state: the fields are bound to
 * name$ and email$, the confirm handler peeks at both, and failure$ brings an error back into the
 * form.
 */
import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { DialogForm, DialogHeader, defineDialog, Notice, TextField } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'

/** A private chat with somebody who may have no account yet: they get a mail with the way in. */
export const InviteToChatDialog = defineDialog<object>(
  'InviteToChatDialog',
  { size: 'small', isWizard: true },
  (_, scope, $dialog) => {
    const name$ = ObservableValue('')
    const email$ = ObservableValue('')
    const failure$ = ObservableValue<TavrikError | undefined>(undefined)
    $dialog.onConfirm(async resolve => {
      // Takes away the message of the last attempt, so that it doesn't stand there while a new one
      // runs.
      failure$.setValue(undefined)
      try {
        await scope
          .service('ChatService')
          .inviteUserToPrivateChat({ name: peek(name$).trim(), email: peek(email$).trim() })
        // Reached only when the invitation went through. After a failure resolve isn't called, and
        // what was typed stays in the observables for another try.
        resolve(null)
      } catch (error) {
        failure$.setValue(TavrikError.from(error))
      }
    })
    return () => {
      const failure = failure$.getValue()
      return (
        <>
          <DialogHeader title={text('CHATS.INVITE')} submit={text('CHATS.SEND_INVITATION')} />
          <DialogForm>
            <TextField
              label={text('CHATS.THEIR_NAME')}
              value$={name$}
              autofocus
              error={name$.getValue().trim() ? undefined : text('CHATS.NAME_MISSING')}
            />
            <TextField
              label={text('CHATS.THEIR_EMAIL')}
              type="email"
              value$={email$}
              error={isEmailAddress(email$.getValue().trim()) ? undefined : text('CHATS.EMAIL_MISSING')}
            />
            {failure && <Notice kind="error">{describeError(failure)}</Notice>}
          </DialogForm>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    InviteToChatDialog: typeof InviteToChatDialog
  }
}
