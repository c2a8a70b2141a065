/**
 * `ThirdPartyAuthenticationService`: signing in with an account elsewhere. The answer comes back as a visit of the
 * sign-in screen.
 */
import { findService, getLanguage, type Needs, stringifyQuery } from '#client/core'
import { createUUID } from '#shared/utils/random'

export const providers = {
  GOOGLE: { name: 'google', displayName: 'Google', icon: 'brand-google', sortOrder: 1 },
  APPLE: { name: 'apple', displayName: 'Apple', icon: 'brand-apple', sortOrder: 2 },
  MICROSOFT: { name: 'microsoft', displayName: 'Microsoft', icon: 'brand-windows', sortOrder: 3 },
  FACEBOOK: { name: 'facebook', displayName: 'Facebook', icon: 'brand-facebook', sortOrder: 4 },
  TRELLO: { name: 'trello', displayName: 'Trello', icon: 'brand-trello', sortOrder: 5 },
} as const
export type SignInProvider = (typeof providers)[keyof typeof providers]

interface Leaving {
  nextState?: string | null
}
export interface ThirdPartyAuthenticationService {
  providers: typeof providers
  authenticate(given: { provider: SignInProvider; isLogin: boolean } & Leaving): Promise<void>
  /** Where the organizations of this person sign them in. */
  findSignOnUrls(emailOrUsername: string): Promise<string[]>
  /** `url`: one of those. */
  signOn(url: string, given?: Leaving): Promise<void>
}

declare module '#client/core' {
  interface Services {
    ThirdPartyAuthenticationService: ThirdPartyAuthenticationService
  }
}

export function makeThirdPartyAuthenticationService({
  TavrikUrlService: { getAbsolutePath },
  HttpService,
  Injector,
  LocalStorageService,
}: Needs<'TavrikUrlService' | 'HttpService' | 'Injector' | 'LocalStorageService'>): ThirdPartyAuthenticationService {
  let appSecret: string | undefined
  /**
   * The code with which the system's browser comes back lets in only whoever has this secret. The phone may end the app
   * meanwhile, so the secret is stored.
   */
  async function keepAppSecret() {
    appSecret ??= createUUID() + createUUID()
    LocalStorageService.setItem('appSecret', appSecret)
    if (!globalThis.crypto.subtle) return { appSecret }
    const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(appSecret)))
    const base64 = btoa(String.fromCharCode(...hash))
    return { appSecretHash: base64.replaceAll('+', '-').replaceAll('/', '_').replace('=', '') }
  }

  async function leaveFor(path: string, { nextState }: Leaving): Promise<void> {
    const url = getAbsolutePath(path)
    const query = { language: getLanguage() }
    const desktop = findService(Injector, 'TavrikDesktopService')
    if (desktop?.oAuthSupported()) {
      await desktop.authenticateThirdParty({ url, query: { ...query, ...(await keepAppSecret()) }, nextState })
      return
    }
    const phone = findService(Injector, 'TavrikMobileService')
    if (phone) return phone.authenticateThirdParty({ url, query: { ...query, ...(await keepAppSecret()) }, nextState })
    const redirectUrl = getAbsolutePath('/login') + stringifyQuery({ nextState })
    location.assign(url + stringifyQuery({ ...query, redirectUrl }))
  }
  return {
    providers,
    authenticate: ({ provider, nextState }) => leaveFor(`/api/v1/auth/${provider.name}`, { nextState }),
    findSignOnUrls: emailOrUsername => HttpService.ask('POST auth/saml/urls', { emailOrUsername }),
    // Under the address that people use: there the browser has its cookies.
    signOn: (url, given = {}) => leaveFor(new URL(url).pathname, given),
  }
}
