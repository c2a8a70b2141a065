import { copyToClipboardWithToast, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, ListRow, ListSection, Notice } from '#client/ui'
import type { OAuthCredentials } from '#contract/oauth'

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

declare module '#client/ui' {
  interface Dialogs {
    OAuthClientCredentialsDialog: typeof OAuthClientCredentialsDialog
  }
}
