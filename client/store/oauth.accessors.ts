/*
 * Turns a fixed list of names into commands for OAuth clients, their secrets and the access they
 * were given; it keeps no state of its own.
 */
import type { Blocks } from './building-blocks'

const makeOAuthAccessors = ({ makeCommands }: Blocks) =>
  makeCommands(
    'getOAuthClientsForSelf',
    'registerOAuthClient',
    'updateOAuthClient',
    'resetOAuthClientSecret',
    'deleteOAuthClient',
    'getOAuthClientsWithAccessToSelf',
    'disconnectOAuthClientAccess',
    'getOAuthAuthorizationRequestData',
    'authorizeOAuthRequest',
  )
export default makeOAuthAccessors

declare module '#client/store' {
  interface AccessorAreas {
    oauth: ReturnType<typeof makeOAuthAccessors>
  }
}
