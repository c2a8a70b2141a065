/**
 * The services with which whoever runs this server has registered it, in the environment or in `settings.json`. Those
 * without a key are not offered. The addresses are those of the public services unless the settings name others.
 */
import { TavrikError } from '#shared/errors/errors'
import type { GrantingService } from '../../connections/grant-window'
import { defineService } from '../../service'
import { defineSetup } from '../../setup'

interface Reached {
  /** Of its API. */
  address: string
  /** How users let this server in. */
  grant: GrantingService
}
export interface ImportServices {
  /** TAVRIK_TRELLO_KEY, TAVRIK_TRELLO_ADDRESS. Users are asked in a page of Trello itself, at `loginAddress`. */
  trello?: { address: string; loginAddress: string; key: string }
  /** TAVRIK_ASANA_CLIENT, TAVRIK_ASANA_SECRET, TAVRIK_ASANA_ADDRESS. */
  asana?: Reached
  /** TAVRIK_MSTODO_CLIENT, TAVRIK_MSTODO_SECRET, TAVRIK_MSTODO_ADDRESS, TAVRIK_MSTODO_LOGIN. */
  mstodo?: Reached
}

const openSetup = defineSetup(
  'trello_key',
  'trello_address',
  'asana_client',
  'asana_secret',
  'asana_address',
  'mstodo_client',
  'mstodo_secret',
  'mstodo_address',
  'mstodo_login',
)

export const importServices = defineService(({ folder }): ImportServices => {
  const read = openSetup(folder)
  const addressOf = (name: Parameters<typeof read>[0], usual: string) =>
    (read(name) ?? usual).replace(/(?<!\/)\/+$/, '')
  const clientOf = (service: 'asana' | 'mstodo') => {
    const clientId = read(`${service}_client`)
    const clientSecret = read(`${service}_secret`)
    return clientId && clientSecret ? { clientId, clientSecret } : undefined
  }
  const trelloKey = read('trello_key')
  const asanaClient = clientOf('asana')
  const mstodoClient = clientOf('mstodo')
  const asanaAddress = addressOf('asana_address', 'https://app.asana.com')
  const mstodoLogin = addressOf('mstodo_login', 'https://login.microsoftonline.com/common/oauth2/v2.0')
  return {
    trello: trelloKey
      ? {
          key: trelloKey,
          address: addressOf('trello_address', 'https://api.trello.com'),
          loginAddress: addressOf('trello_address', 'https://trello.com'),
        }
      : undefined,
    asana: asanaClient && {
      address: asanaAddress,
      grant: {
        ...asanaClient,
        name: 'Asana',
        authorizeUrl: `${asanaAddress}/-/oauth_authorize`,
        tokenUrl: `${asanaAddress}/-/oauth_token`,
      },
    },
    mstodo: mstodoClient && {
      address: addressOf('mstodo_address', 'https://graph.microsoft.com'),
      grant: {
        ...mstodoClient,
        name: 'Microsoft To Do',
        authorizeUrl: `${mstodoLogin}/authorize`,
        tokenUrl: `${mstodoLogin}/token`,
        scope: 'https://graph.microsoft.com/Tasks.Read',
        parameters: { prompt: 'select_account' },
      },
    },
  }
})

export function requireService<Service>(service: Service | undefined, name: string): Service {
  if (!service) throw new TavrikError('FEATURE_NOT_SUPPORTED_BY_APP', `This server is not registered with ${name}`)
  return service
}
