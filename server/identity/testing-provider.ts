/** A site whose accounts people sign in with, for tests: a complete server of OpenID Connect. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import Provider from 'oidc-provider'
import { onTestFinished, vi } from 'vitest'

export interface Visitor {
  /** Who they are there, whatever their address is. */
  id: string
  email: string
  name: string
  isEmailProved?: boolean
}

/**
 * The server of this address offers it as if it were Google. `visitor` is signed in there, and agrees to everything.
 */
export async function startProvider(serverUrl: string) {
  const present: { visitor?: Visitor } = {}
  const site = createServer((request, response) => {
    if (!request.url?.startsWith('/choose')) {
      answer(request, response)
      return
    }
    const login = present.visitor && { accountId: present.visitor.id }
    const result = login ? { login } : { error: 'access_denied' }
    void provider.interactionFinished(request, response, result, { mergeWithLastSubmission: false })
  })
  await once(site.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void site.close())
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  // It says that its keys are for tests only.
  const said = (['info', 'warn'] as const).map(name => vi.spyOn(console, name).mockImplementation(() => {}))
  onTestFinished(() => {
    for (const spy of said) spy.mockRestore()
  })
  const client = { client_id: 'tavrik', client_secret: 'known to both' }
  const provider = new Provider(url, {
    clients: [
      {
        ...client,
        redirect_uris: [`${serverUrl}/api/v1/auth/google/callback`],
        token_endpoint_auth_method: 'client_secret_post',
      },
    ],
    claims: { openid: ['sub'], email: ['email', 'email_verified'], profile: ['name'] },
    cookies: { keys: ['for tests'] },
    features: { devInteractions: { enabled: false } },
    interactions: { url: (_context, { uid }) => `/choose/${uid}` },
    async findAccount(_context, accountId) {
      const { email, name, isEmailProved = true } = present.visitor as Visitor
      return { accountId, claims: async () => ({ sub: accountId, email, name, email_verified: isEmailProved }) }
    },
    async loadExistingGrant({ oidc }) {
      const grant = new oidc.provider.Grant({ clientId: oidc.client?.clientId, accountId: oidc.session?.accountId })
      grant.addOIDCScope('openid email profile')
      await grant.save()
      return grant
    },
  })
  const answer = provider.callback()
  vi.stubEnv('TAVRIK_SIGN_IN_GOOGLE_CLIENT', client.client_id)
  vi.stubEnv('TAVRIK_SIGN_IN_GOOGLE_SECRET', client.client_secret)
  vi.stubEnv('TAVRIK_SIGN_IN_GOOGLE_ISSUER', url)
  onTestFinished(() => void vi.unstubAllEnvs())
  return present
}
