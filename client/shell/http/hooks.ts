import type { Injector } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import type { Globals } from '../platform/globals'
import type { FailureHook, RequestHook } from './http-service'

const apiPath = /^\/?api\/(v1|internal)\//i

/** The page may come from elsewhere, in the phone app from the device itself. */
export const makeAddressesAbsolute =
  (serverUrl: string): RequestHook =>
  request => {
    if (apiPath.test(request.url)) request.url = `${serverUrl}/${request.url.replace(/^\//, '')}`
  }

/** The token goes to the server only, never to another host. */
export const addToken =
  (serverUrl: string, getToken: () => string | null): RequestHook =>
  ({ url, headers }) => {
    const token = getToken()
    const { origin } = new URL(url, location.href)
    if (token && !headers.has('Authorization') && origin === new URL(serverUrl).origin)
      headers.set('Authorization', `Bearer ${token}`)
  }

export const pretendToBeOffline: RequestHook = ({ url }) => {
  if (url.includes('/api/v1/')) throw new TavrikError('NOT_AVAILABLE_OFFLINE', 'Network request failed')
}

export const requestHooks = (
  { serverUrl, pretendToBeOffline: pretends }: Globals,
  getToken: () => string | null,
): RequestHook[] => [
  makeAddressesAbsolute(serverUrl),
  addToken(serverUrl, getToken),
  ...(pretends ? [pretendToBeOffline] : []),
]

/**
 * Some refusals concern the whole app, wherever they come up. The service is looked up then: it needs others that ask
 * too.
 */
export const showWhatConcernsAll =
  (injector: Injector): FailureHook =>
  (error, { method, url }) => {
    console.error('Caught http error:', method, url.split('?')[0], error)
    if (error.key === 'API_LIMIT_EXCEEDED') injector.get('ErrorDialogService').openApiLimitExceededDialog({ error })
    if (['DATABASE_IS_MIGRATING', 'LIST_IS_UPGRADING', 'NOT_ELIGIBLE'].includes(error.key))
      injector.get('ErrorDialogService').openErrorDialog({ error })
  }
