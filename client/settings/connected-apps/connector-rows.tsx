import { component, findService, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { ListSection, SwitchRow } from '#client/ui'
import type { ConnectorTokens } from '#contract/connectors'

/** Tools from which lists are imported. Those that this build can't ask are not offered. */
export const ConnectorRows = component('tavrikConnectorRows', (_, scope) => {
  const services = scope.service('Injector')
  const authentication = scope.service('AuthenticationService')
  const [trello, asana] = [findService(services, 'TrelloService'), findService(services, 'AsanaService')]
  const connectors = [
    trello && {
      name: 'trello_token' as const,
      title: 'Trello',
      check: trello.checkTrelloToken,
      connect: trello.openTrelloPopup,
    },
    asana && {
      name: 'asana_token' as const,
      title: 'Asana',
      check: asana.checkAsanaToken,
      connect: asana.openAsanaPopup,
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
  if (connectors.length) void checkAll().catch(() => {})

  async function toggle({ name, connect }: (typeof connectors)[number]): Promise<void> {
    if (!peek(connected$)[name]) {
      await connect()
      return note(name, true)
    }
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
            onChange={() => void toggle(connector).catch(ignoreCancel)}
          />
        ))}
      </ListSection>
    )
})
