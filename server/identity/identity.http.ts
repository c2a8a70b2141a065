/** Where browsers set out to another site that signs them in, and where they come back. */
import type { Organization } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { readBytes } from '../core/read-bytes'
import { log } from '../log'
import { organizations } from '../organizations/records'
import { type AnyCall, defineHttp, type HttpCall } from '../routes'
import { enterOrganization } from './entering'
import { beginSignIn, endSignIn, goTo, type SignInReturn, sayAtSignIn } from './outside-sign-ins'
import { beginAtProvider, finishAtProvider } from './providers'
import { makeLoginUrl, readAnswer, samlAddressOf, writeMetadata } from './saml'

type OfOrganization = HttpCall<'GET organizations/:organizationId'>

/** Answers hold certificates and a signature, and some all groups of a person. */
const maxFormBytes = 500_000

async function readForm({ request }: AnyCall): Promise<URLSearchParams> {
  const makeError = () => new TavrikError('BAD_REQUEST', 'The body is too long')
  return new URLSearchParams((await readBytes(request.body, maxFormBytes, makeError)).toString())
}

function findOrganization({ database, path }: OfOrganization): Organization | undefined {
  const organization = organizations.find(database, Number(path.organizationId))
  return organization?.samlIsEnabled ? organization : undefined
}
const sourceOf = ({ id }: Organization) => `saml ${id}`

/** An identity provider that never gives back what it was given would send the browser to and fro for ever. */
function isGoingRound({ request, headers }: AnyCall): boolean {
  if (!new URL(request.url).searchParams.has('again')) return false
  headers.append('set-cookie', 'sign_in_again=1; Path=/api; HttpOnly; SameSite=Lax; Max-Age=20')
  return /(?:^|; )sign_in_again=1/.test(request.headers.get('cookie') ?? '')
}

/** People read on the sign-in screen what went wrong, since nobody else is there to show it. */
async function sayingFailure(
  from: Pick<SignInReturn<object>, 'refuse'>,
  run: () => Promise<Response>,
): Promise<Response> {
  try {
    return await run()
  } catch (error) {
    if (!(error instanceof TavrikError)) log('Signing in from outside', error)
    return from.refuse(TavrikError.from(error))
  }
}

export default defineHttp({
  async 'GET organizations/:organizationId/saml/metadata'(call) {
    const id = Number(call.path.organizationId)
    if (!Number.isSafeInteger(id) || id < 1) throw new TavrikError('NOT_FOUND')
    // Follows from the number alone. Organizations are counted, so nobody is told here which ones exist.
    return new Response(await writeMetadata(call, { id }), {
      headers: { 'content-type': 'application/samlmetadata+xml' },
    })
  },

  async 'GET auth/saml/organizations/:organizationId'(call) {
    const organization = findOrganization(call)
    if (!organization) return sayAtSignIn(call, new TavrikError('FORBIDDEN'))
    if (isGoingRound(call)) return sayAtSignIn(call, new TavrikError('OAUTH_REQUEST_EXPIRED'))
    const state = beginSignIn(call, { source: sourceOf(organization) })
    return goTo(await makeLoginUrl(call, organization, state))
  },

  async 'POST auth/saml/organizations/:organizationId/acs'(call) {
    const form = await readForm(call)
    const organization = findOrganization(call)
    if (!organization) return sayAtSignIn(call, new TavrikError('FORBIDDEN'))
    const state = form.get('RelayState') ?? ''
    const returned = endSignIn<object>(call, state, sourceOf(organization))
    // Begun at the identity provider, or long ago: the answer counts for nothing, but a new way ends soon, since they
    // are signed in there.
    if (!returned) return goTo(`${samlAddressOf(call, organization)}?again`)
    return sayingFailure(returned, async () => {
      const person = await readAnswer(call, organization, form.get('SAMLResponse') ?? '')
      return returned.letIn(await enterOrganization(call, organization, person, returned.secrets.language))
    })
  },

  'GET auth/:provider': beginAtProvider,
  'GET auth/:provider/callback': call => finishAtProvider(call, new URL(call.request.url).searchParams, sayingFailure),
  /** Some providers answer with a form, to which browsers add no cookies. */
  async 'POST auth/:provider/callback'(call) {
    const form = await readForm(call)
    return goTo(`/api/v1/auth/${encodeURIComponent(call.path.provider)}/callback?${form}`)
  },
})
