import { makeAttempts, Problem } from '#client/account'
import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm } from '#client/ui'
import type { OAuthClient } from '#contract/oauth'
import { makeClientForm } from './client-form'
import { showCredentials } from './show-credentials'

/** Registers an application that wants to act for people. */
export const OAuthCreateClientDialog = defineDialog<object, OAuthClient>(
  'OAuthCreateClientDialog',
  { size: 'small' },
  (_, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const fields = makeClientForm()
    const form = makeForm(scope)
    const { attempt, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      if (!form.check()) return
      if (!fields.isTrusted() && !(await isUntrustedWanted())) return
      await attempt(async () => {
        const credentials = await store.registerOAuthClient(fields.read())
        await showCredentials(scope, credentials)
        resolve(credentials)
      })
    })
    const isUntrustedWanted = () =>
      scope.service('TavrikConfirmService').confirmAsBoolean({
        title: text('OAUTH.CLIENT_TRUSTED_CONFIRM.TITLE'),
        text: text('OAUTH.CLIENT_TRUSTED_CONFIRM.TEXT'),
        okButtonText: text('OAUTH.CLIENT_CREATE.DIALOG_TITLE'),
      })
    return () => (
      <>
        <DialogHeader title={text('OAUTH.CLIENT_CREATE.DIALOG_TITLE')} submit={text('BUTTONS.CREATE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            {fields.draw()}
          </Form>
          <Problem>{sayProblem()}</Problem>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OAuthCreateClientDialog: typeof OAuthCreateClientDialog
  }
}
