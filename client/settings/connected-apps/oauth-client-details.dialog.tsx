import { isEqual } from 'es-toolkit'
import { makeAttempts, Problem } from '#client/account'
import { ignoreCancel, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
} from '#client/ui'
import type { OAuthClient } from '#contract/oauth'
import { makeClientForm } from './client-form'
import { showCredentials } from './show-credentials'

/** What is known of one's own application. Its secret can only be made anew. */
export const OAuthClientDetailsDialog = defineDialog<{ client: OAuthClient }, null>(
  'OAuthClientDetailsDialog',
  { size: 'small' },
  ({ client$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const confirming = scope.service('TavrikConfirmService')
    const client = peek(client$)
    const fields = makeClientForm(client)
    const stored = fields.read()
    const form = makeForm(scope)
    const { attempt, failure$, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel && isEqual(fields.read(), stored)) return reject()
      // What was typed is saved or given up, never lost by the way.
      if (isCancel && !(await isConfirmed(confirming.confirmUnsavedChanges()))) return reject()
      if (!form.check()) return
      await attempt(() => store.updateOAuthClient({ clientId: client.id, ...fields.read() }))
      if (!peek(failure$)) resolve(null)
    })
    async function resetSecret(): Promise<void> {
      await confirming.confirm({
        title: text('OAUTH.RESET_CLIENT_SECRET_CONFIRM.TITLE'),
        text: text('OAUTH.RESET_CLIENT_SECRET_CONFIRM.TEXT'),
        okButtonText: text('OAUTH.CLIENT.RESET_SECRET'),
      })
      await attempt(async () => showCredentials(scope, await store.resetOAuthClientSecret({ clientId: client.id })))
    }
    async function remove(): Promise<void> {
      await confirming.confirmDelete({
        title: text('OAUTH.CLIENT_DETAILS.DELETE_CONFIRMATION_TITLE', { name: client.name }),
        text: text('OAUTH.CLIENT_DETAILS.DELETE_CONFIRMATION_TEXT'),
      })
      await attempt(async () => {
        await store.deleteOAuthClient({ clientId: client.id })
        void $dialog.finish(null)
      })
    }
    return () => (
      <>
        <DialogHeader title={text('OAUTH.CLIENT_DETAILS.DIALOG_TITLE')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            {fields.draw()}
          </Form>
          <Problem>{sayProblem()}</Problem>
          <ListSection header={text('OAUTH.CLIENT.ID')}>
            <ListRow title={<code>{client.uuid}</code>} />
            {!client.isPublic && (
              <ListRow
                kind="action"
                icon="key"
                title={text('OAUTH.CLIENT.RESET_SECRET')}
                onPress={() => void resetSecret().catch(ignoreCancel)}
              />
            )}
            <ListRow
              kind="destructive"
              icon="trash"
              title={text('BUTTONS.DELETE')}
              onPress={() => void remove().catch(ignoreCancel)}
            />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OAuthClientDetailsDialog: typeof OAuthClientDetailsDialog
  }
}
