import { carryOut, component, ObservableValue, peek, text } from '#client/core'
import { findLazyService } from '#client/shell'
import { ListSection, SwitchRow } from '#client/ui'
import type { ConnectorTokens } from '#contract/connectors'
import { makeFailureToast } from '../failure-toast'

/** Tools from which lists are imported. Those that this build can't ask are not offered. */
export const ConnectorRows = component('tavrikConnectorRows', (_, scope) => {
  const authentication = scope.service('AuthenticationService')
  const tellFailure = makeFailureToast(scope)
  const { services } = scope.service('globals')
  const openTrello = services.trello && findLazyService(scope, 'TrelloService')
  const openAsana = services.asana && findLazyService(scope, 'AsanaService')
  const connectors = [
    openTrello && {
      name: 'trello_token' as const,
      title: 'Trello',
      check: async () => (await openTrello()).checkTrelloToken(),
      connect: async () => (await openTrello()).openTrelloPopup(),
    },
    openAsana && {
      name: 'asana_token' as const,
      title: 'Asana',
      check: async () => (await openAsana()).checkAsanaToken(),
      connect: async () => (await openAsana()).openAsanaPopup(),
    },
  ].filter(connector => connector !== undefined)
  const connected$ = ObservableValue<Partial<Record<keyof ConnectorTokens, boolean>>>({})
  const note = (name: keyof ConnectorTokens, isConnected: boolean) =>
    connected$.setValue({ ...peek(connected$), [name]: isConnected })

  async function checkAll(): Promise<void> {
    const tokens = await authentication.loadConnectors()
    // One that the tool no longer takes counts as none.
    for (const { name, check } of connectors)
      if (tokens[name])
        check().then(
          isValid => note(name, isValid),
          () => {},
        )
  }
  if (connectors.length) carryOut(checkAll())

  async function toggle({ name, connect }: (typeof connectors)[number]): Promise<void> {
    if (!peek(connected$)[name])
      // Whoever closes the tool's window, or is refused there, sees that it stays off.
      return connect().then(
        () => note(name, true),
        () => {},
      )
    await authentication.changeConnectors({ [name]: null })
    note(name, false)
  }
  return () =>
    connectors.length > 0 && (
      <ListSection header={text('CONNECTORS.TITLE')} footer={text('CONNECTORS.HINT')}>
        {connectors.map(connector => (
          <SwitchRow
            key={connector.name}
            title={connector.title}
            value={connected$.getValue()[connector.name] === true}
            onChange={() => void toggle(connector).catch(tellFailure)}
          />
        ))}
      </ListSection>
    )
})
