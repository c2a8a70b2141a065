import { component, ignoreCancel, tavrikIsOnMobilePhone, text } from '#client/core'
import { Button, Empty, ListRow, ListSection, Loaded, load, List as Rows, SkeletonRows } from '#client/ui'

/** Phones have room for icons only. */
const named = (name: string) => (tavrikIsOnMobilePhone ? { label: name } : { children: name })

/** The applications that this person has registered. */
export const ClientsPage = component('tavrikClientsPage', (_, scope) => {
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const urls = scope.service('TavrikUrlService')
  const clients = load(scope, () => store.getOAuthClientsForSelf())
  const create = () =>
    void dialogs.createDialog('OAuthCreateClientDialog', {}).open().then(clients.reload, ignoreCancel)
  return () => (
    <main class="ui-sheet">
      <header class="ui-bar ui-bar--line">
        <h1 class="ui-bar__title">{text('OAUTH.CLIENT_OVERVIEW.DIALOG_TITLE')}</h1>
        <span class="ui-push" />
        <Button
          kind="quiet"
          icon="book"
          {...named(text('HELP.API'))}
          onPress={() =>
            void urls.openInNewTab(urls.getAbsolutePathOfState('apiDocumentation.overview', { page: 'authentication' }))
          }
        />
        <Button kind="primary" icon="plus" {...named(text('OAUTH.CLIENT_CREATE.DIALOG_TITLE'))} onPress={create} />
      </header>
      <div class="tavrik-profile-page ui-scroll">
        <Loaded of={clients} skeleton={<SkeletonRows count={2} />}>
          {all =>
            all.length ? (
              <Rows>
                <ListSection>
                  {all.map(client => (
                    <ListRow
                      key={client.id}
                      icon="app-window"
                      title={client.name}
                      subTitle={client.redirectUri}
                      opens="page"
                      onPress={() =>
                        void dialogs
                          .createDialog('OAuthClientDetailsDialog', { client })
                          .open()
                          .catch(ignoreCancel)
                          .finally(clients.reload)
                      }
                    />
                  ))}
                </ListSection>
              </Rows>
            ) : (
              <Empty
                icon="app-window"
                title={text('OAUTH.CLIENT_OVERVIEW.EMPTY')}
                text={text('OAUTH.CLIENT_OVERVIEW.EMPTY_TEXT')}
              />
            )
          }
        </Loaded>
      </div>
    </main>
  )
})
