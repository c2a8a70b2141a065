/**
 * With which other sites people may sign in here. Whoever runs the server registers it there and writes down what they
 * get: TAVRIK_SIGN_IN_GOOGLE_CLIENT and TAVRIK_SIGN_IN_GOOGLE_SECRET, and the same for Apple, Microsoft, Facebook and Trello.
 * TAVRIK_SIGN_IN_GOOGLE_ISSUER names another server that speaks OpenID Connect, such as that of one tenant.
 */
import type { OrganizationPermissions } from '#contract/organizations'
import { defineService } from '../service'
import { defineSetup } from '../setup'

/** Each speaks OpenID Connect, or only OAuth 2.0 with an address of its own that tells who somebody is. */
type Protocol = { issuer: string } | { authorize: string; token: string; profile: string; idKey: string }
interface KnownProvider {
  permissionKey: keyof OrganizationPermissions
  protocol: Protocol
  /** What is asked for, beside what every provider is asked. */
  parameters: { scope: string; [name: string]: string }
}
export interface Provider extends KnownProvider {
  name: string
  clientId: string
  secret: string
}

const known: Readonly<Record<string, KnownProvider>> = {
  google: {
    permissionKey: 'canUsersLoginWithGoogle',
    protocol: { issuer: 'https://accounts.google.com' },
    parameters: { scope: 'openid email profile' },
  },
  apple: {
    permissionKey: 'canUsersLoginWithApple',
    protocol: { issuer: 'https://appleid.apple.com' },
    parameters: { scope: 'openid email name', response_mode: 'form_post' },
  },
  microsoft: {
    permissionKey: 'canUsersLoginWithMicrosoft',
    protocol: { issuer: 'https://login.microsoftonline.com/common/v2.0' },
    parameters: { scope: 'openid email profile' },
  },
  facebook: {
    permissionKey: 'canUsersLoginWithFacebook',
    protocol: {
      authorize: 'https://www.facebook.com/dialog/oauth',
      token: 'https://graph.facebook.com/oauth/access_token',
      profile: 'https://graph.facebook.com/me?fields=id,name,email',
      idKey: 'id',
    },
    parameters: { scope: 'email public_profile' },
  },
  // Its accounts are those of the house that it belongs to.
  trello: {
    permissionKey: 'canUsersLoginWithTrello',
    protocol: {
      authorize: 'https://auth.atlassian.com/authorize',
      token: 'https://auth.atlassian.com/oauth/token',
      profile: 'https://api.atlassian.com/me',
      idKey: 'account_id',
    },
    parameters: { scope: 'read:me', audience: 'api.atlassian.com', prompt: 'consent' },
  },
}

const settings = ['client', 'secret', 'issuer'] as const
const openSetup = defineSetup(...Object.keys(known).flatMap(name => settings.map(each => `sign_in_${name}_${each}`)))

export const providerSettings = defineService(({ folder }): ReadonlyMap<string, Provider> => {
  const read = openSetup(folder)
  const configured = Object.entries(known).flatMap(([name, provider]): [string, Provider][] => {
    const [clientId, secret, issuer] = settings.map(each => read(`sign_in_${name}_${each}`))
    if (!clientId || !secret) return []
    const own = issuer && { protocol: { issuer }, parameters: { scope: 'openid email profile' } }
    return [[name, { ...provider, ...own, name, clientId, secret }]]
  })
  return new Map(configured)
})
