import { ignoreCancel, type Scope } from '#client/core'
import type { OAuthCredentials } from '#contract/oauth'

/** Settles when they were read. */
export const showCredentials = (scope: Scope, credentials: OAuthCredentials): Promise<unknown> =>
  scope
    .service('TavrikUiDialogService')
    .createDialog('OAuthClientCredentialsDialog', { credentials })
    .open()
    .catch(ignoreCancel)
