import { makeAttempts, Problem } from '#client/account'
import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm } from '#client/ui'
import type { OAuthClient } from '#contract/oauth'
import { makeClientForm } from './client-form'
import { showCredentials } from './show-credentials'

/** Registers an application that wants to act for people. One of the first party belongs to the platform itself. */
export const OAuthCreateClientDialog = defineDialog<{ isFirstParty?: boolean }, OAuthClient>(
  'OAuthCreateClientDialog',
  { size: 'small' },
  ({ isFirstParty$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const fields = makeClientForm()
    const form = makeForm(scope)
    const { attempt, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      if (!form.check()) return
      if (!fields.isTrusted() && !(await isUntrustedWanted())) return
      await attempt(async () => {
        const credentials = await register()
        await showCredentials(scope, credentials)
        resolve(credentials)
      })
    })
    function register() {
      const { name, url, ...client } = fields.read()
      if (!peek(isFirstParty$)) return store.registerOAuthClient({ name, url, ...client })
      const given = { clientName: name, clientUrl: url, ...client }
      return scope.service('HttpService').ask('POST admin/oauth/first-party-clients', given)
    }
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
