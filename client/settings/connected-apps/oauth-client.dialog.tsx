import { makeAttempts, Problem } from '#client/account'
import { copyToClipboardWithToast, ignoreCancel, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  ListRow,
  ListSection,
  makeForm,
  Notice,
} from '#client/ui'
import type { OAuthClient, OAuthCredentials } from '#contract/oauth'
import { makeClientForm } from './client-form'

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

/** What is known of one's own application. Its secret can only be made anew. */
export const OAuthClientDetailsDialog = defineDialog<{ client: OAuthClient }, null>(
  'OAuthClientDetailsDialog',
  { size: 'small' },
  ({ client$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const confirming = scope.service('TavrikConfirmService')
    const client = peek(client$)
    const fields = makeClientForm(client)
    const form = makeForm(scope)
    const { attempt, failure$, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      if (!form.check()) return
      await attempt(() => store.updateOAuthClient({ clientId: client.id, ...fields.read() }))
      if (!peek(failure$)) resolve(null)
    })
    async function resetSecret(): Promise<void> {
      await confirming.confirm({
        title: text('OAUTH.RESET_CLIENT_SECRET_CONFIRM.TITLE'),
        text: text('OAUTH.RESET_CLIENT_SECRET_CONFIRM.TEXT'),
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

/** The only time that anybody sees the secret. */
export const OAuthClientCredentialsDialog = defineDialog<{ credentials: OAuthCredentials }, null>(
  'OAuthClientCredentialsDialog',
  { isForm: false, size: 'small' },
  ({ credentials$ }, scope) => {
    const { client_id, client_secret } = peek(credentials$)
    const row = (title: string, value: string) => (
      <ListRow
        superTitle={title}
        title={<code>{value}</code>}
        actions={
          <Button
            kind="quiet"
            icon="copy"
            label={text('OAUTH.COPY', { name: title })}
            onPress={() => void copyToClipboardWithToast(value, scope.service('ToastService'))}
          />
        }
      />
    )
    return () => (
      <>
        <DialogHeader title={text('OAUTH.CREDENTIALS.TITLE')} />
        <DialogContent>
          {client_secret && <Notice kind="warning">{text('OAUTH.CREDENTIALS.ONCE')}</Notice>}
          <ListSection>
            {row(text('OAUTH.CLIENT.ID'), client_id)}
            {client_secret && row(text('OAUTH.CLIENT.SECRET'), client_secret)}
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

const showCredentials = (scope: Parameters<typeof makeForm>[0], credentials: OAuthCredentials) =>
  scope
    .service('TavrikUiDialogService')
    .createDialog('OAuthClientCredentialsDialog', { credentials })
    .open()
    .catch(ignoreCancel)

declare module '#client/ui' {
  interface Dialogs {
    OAuthCreateClientDialog: typeof OAuthCreateClientDialog
    OAuthClientDetailsDialog: typeof OAuthClientDetailsDialog
    OAuthClientCredentialsDialog: typeof OAuthClientCredentialsDialog
  }
}
