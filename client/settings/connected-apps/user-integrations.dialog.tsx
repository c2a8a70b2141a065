import { copyToClipboardWithToast, ignoreCancel, ObservableValue, text } from '#client/core'
import { Button, DialogContent, defineDialog, ListRow, ListSection, Loaded, load, List as Rows } from '#client/ui'
import type { OAuthClient } from '#contract/oauth'
import { makeFailureToast } from '../failure-toast'
import { ConnectorRows } from './connector-rows'

/** What acts for this person from outside: a key for programs, and applications that got leave. */
export const UserIntegrationsDialog = defineDialog(
  'UserIntegrationsDialog',
  { isForm: false, title: () => text('PROFILE.TABS.INTEGRATIONS') },
  (_, scope) => {
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const confirming = scope.service('TavrikConfirmService')
    const apps = load(scope, () => store.getOAuthClientsWithAccessToSelf())
    const tellFailure = makeFailureToast(scope)
    const newKey$ = ObservableValue<string | null>(null)
    const isMakingKey$ = ObservableValue(false)

    async function makeKey(): Promise<void> {
      await confirming.confirm({
        title: text('API_KEY.CONFIRM_TITLE'),
        text: text('API_KEY.CONFIRM_TEXT'),
        okButtonText: text('API_KEY.NEW'),
      })
      isMakingKey$.setValue(true)
      try {
        const { apiKey } = await store.dispatch(store.currentUser().changeApiKey(), { waitForServerResponse: true })
        newKey$.setValue(apiKey)
      } finally {
        isMakingKey$.setValue(false)
      }
    }
    async function disconnect({ id, name }: OAuthClient): Promise<void> {
      await confirming.confirmDelete({
        title: text('OAUTH.DISCONNECT_TITLE', { name }),
        text: text('OAUTH.DISCONNECT_TEXT'),
        okButtonText: text('OAUTH.DISCONNECT'),
      })
      await store.disconnectOAuthClientAccess({ clientId: id })
      apps.reload()
    }
    return () => {
      const key = newKey$.getValue()
      return (
        <DialogContent>
          <Rows>
            <ListSection header={text('API_KEY.TITLE')} footer={text('API_KEY.HINT')}>
              {key && (
                <ListRow
                  title={<code>{key}</code>}
                  subTitle={text('API_KEY.ONCE')}
                  actions={
                    <Button
                      kind="quiet"
                      icon="copy"
                      label={text('API_KEY.COPY')}
                      onPress={() => void copyToClipboardWithToast(key, scope.service('ToastService'))}
                    />
                  }
                />
              )}
              <ListRow
                kind="action"
                icon="key"
                title={text('API_KEY.NEW')}
                isDisabled={isMakingKey$.getValue()}
                onPress={() => void makeKey().catch(ignoreCancel)}
              />
            </ListSection>
            <Loaded of={apps}>
              {all => (
                <ListSection header={text('OAUTH.CONNECTED_APPS')}>
                  {all.map(app => (
                    <ListRow
                      key={app.id}
                      icon="app-window"
                      title={app.name}
                      subTitle={app.url}
                      actions={
                        <Button size="s" onPress={() => void disconnect(app).catch(tellFailure)}>
                          {text('OAUTH.DISCONNECT')}
                        </Button>
                      }
                    />
                  ))}
                  {!all.length && <ListRow title={text('OAUTH.NO_CONNECTED_APPS')} />}
                </ListSection>
              )}
            </Loaded>
            <ConnectorRows />
            <ListSection>
              <ListRow
                icon="code"
                title={text('OAUTH.CLIENT_OVERVIEW.DIALOG_TITLE')}
                opens="page"
                onPress={() => void urls.openInNewTab(urls.getAbsolutePathOfState('oauthClients'))}
              />
              <ListRow
                icon="book"
                title={text('HELP.API')}
                opens="page"
                onPress={() =>
                  void urls.openInNewTab(
                    urls.getAbsolutePathOfState('apiDocumentation.overview', { page: 'developer-portal' }),
                  )
                }
              />
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserIntegrationsDialog: typeof UserIntegrationsDialog
  }
}
