import { component, ignoreCancel, ObservableValue } from '#client/core'
import { Button, Chip, Empty, ListRow, ListSection, SkeletonRows } from '#client/ui'
import type { OAuthClient } from '#contract/oauth'

/** People see these before they trust an application. An empty address counts as one. */
const isTrusted = ({ url, privacyPolicyUrl, termsOfServiceUrl }: OAuthClient) =>
  [url, privacyPolicyUrl, termsOfServiceUrl].every(page => page !== null && page !== undefined)

/** The applications that belong to the platform, and ask nobody for leave. */
export const OAuthPage = component('adminOAuth', (_, scope) => {
  const http = scope.service('HttpService')
  const toasts = scope.service('ToastService')
  const dialogs = scope.service('TavrikUiDialogService')
  const firstPartyClients$ = ObservableValue<readonly (OAuthClient & { trusted: boolean })[]>([])
  const clientsAreLoading$ = ObservableValue(false)

  async function load(): Promise<void> {
    clientsAreLoading$.setValue(true)
    try {
      const clients = await http.ask('GET admin/oauth/first-party-clients')
      firstPartyClients$.setValue(clients.map(client => ({ ...client, trusted: isTrusted(client) })))
    } catch (error) {
      console.error('The first-party clients could not be loaded', error)
      toasts.create({
        type: 'error',
        title: 'Something went wrong while loading the clients.',
        showOkayButton: true,
      })
      firstPartyClients$.setValue([])
    } finally {
      clientsAreLoading$.setValue(false)
    }
  }
  void load()
  const openClientDetailsDialog = (client: OAuthClient) =>
    void dialogs.createDialog('OAuthClientDetailsDialog', { client }).open().then(load, ignoreCancel)
  const openCreateClientDialog = () =>
    void dialogs.createDialog('OAuthCreateClientDialog', { isFirstParty: true }).open().then(load, ignoreCancel)

  return () => {
    const clients = firstPartyClients$.getValue()
    return (
      <section class="tavrik-staff__column ui-scroll">
        <div class="tavrik-staff__search">
          <span class="ui-secondary">First-party clients</span>
          <Button kind="primary" icon="plus" onPress={openCreateClientDialog}>
            New client
          </Button>
        </div>
        {clientsAreLoading$.getValue() && !clients.length && <SkeletonRows count={3} />}
        {clients.length > 0 && (
          <ListSection>
            {clients.map(client => (
              <ListRow
                key={client.id}
                icon="app-window"
                title={client.name}
                subTitle={client.redirectUri}
                right={client.trusted ? <Chip color="green">Trusted</Chip> : undefined}
                opens="page"
                onPress={() => openClientDetailsDialog(client)}
              />
            ))}
          </ListSection>
        )}
        {!clients.length && !clientsAreLoading$.getValue() && (
          <Empty
            icon="app-window"
            title="No first-party clients"
            text="Applications of the platform that sign people in without asking."
          />
        )}
      </section>
    )
  }
})
