import { generateKeyPairSync } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { errorKeyOf } from '#shared/errors/errors'
import { anja, openServer } from '../accounts/testing'
import { makeIdentityProvider } from './testing'

const lea = { email: 'lea@example.org', name: 'Lea Braun' }
const foreignKey = () =>
  generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()

/** Mara's organization trusts an identity provider. `browser` is one in which nobody is signed in. */
async function openOrganization() {
  const server = await openServer()
  const ask = server.signIn()
  const mara = await ask('GET auth/currentuser')
  const organization = { organizationId: mara.organizationId as number }
  const provider = makeIdentityProvider('https://idp.example/metadata', 'https://idp.example/sign-in')
  await ask(
    'PUT organizations/:organizationId/saml',
    { ...provider.settings, samlIsEnabled: true, samlProvisionUsers: true },
    organization,
  )

  const metadataOf = async ({ organizationId } = organization) =>
    (await fetch(`${server.url}/api/v1/organizations/${organizationId}/saml/metadata`)).text()
  const start = `${server.url}/api/v1/auth/saml/organizations/${organization.organizationId}`
  function openBrowser() {
    let cookie = ''
    const go = async (url: string, form?: Record<string, string>) => {
      const response = await fetch(url, {
        redirect: 'manual',
        // Browsers send no cookies with what another site posts.
        ...(form ? { method: 'POST', body: new URLSearchParams(form) } : { headers: { cookie } }),
      })
      cookie = response.headers.get('set-cookie')?.split(';')[0] ?? cookie
      return response.headers.get('location') ?? `${response.status}`
    }
    /** What the sign-in screen is told. */
    const send = async (request: string, SAMLResponse: string) => {
      const RelayState = new URL(request).searchParams.get('RelayState') ?? ''
      const back = new URL(await go(`${start}/acs`, { SAMLResponse, RelayState }))
      const errorCode = back.searchParams.get('errorCode')
      return {
        error: errorCode && errorKeyOf(errorCode),
        code: back.searchParams.get('code') ?? '',
        path: back.pathname,
      }
    }
    const enter = async (code: string) =>
      (
        await fetch(`${server.url}/api/v1/auth/login/code`, {
          method: 'POST',
          headers: { 'content-type': 'application/json', cookie },
          body: JSON.stringify({ code }),
        })
      ).json()
    return { go, send, enter }
  }
  return { ...server, ask, mara, organization, provider, metadataOf, start, openBrowser }
}

test('an identity provider signs somebody in, whose account nobody else can share with before its address is confirmed', async () => {
  const { openBrowser, start, provider, metadataOf, guest, signIn, signInSample, organization, ask } =
    await openOrganization()
  const browser = openBrowser()
  const request = await browser.go(start)
  const { code } = await browser.send(request, await provider.answer(await metadataOf(), request, lea))
  // A link with somebody else's code would sign people in as that one.
  expect((await openBrowser().enter(code)).error.code).toBe('E2')
  const again = await browser.go(start)
  const second = await browser.send(again, await provider.answer(await metadataOf(), again, lea))
  const { user, token } = await browser.enter(second.code)
  expect(user).toMatchObject({ fullname: lea.name, organizationId: organization.organizationId })
  expect((await browser.enter(second.code)).error.code).toBe('E2')

  // An outsider means whoever reads the mails.
  const jonas = signIn(signInSample('jonas'))
  const { id, organizationId } = await jonas('POST workspaces', { name: 'Letters to Lea' })
  const invited = await jonas('POST organizations/:organizationId/members/invites', lea, {
    organizationId: organizationId as number,
  })
  await jonas(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: crypto.randomUUID(), userUUID: invited.user.uuid },
    { workspaceAllId: id },
  )
  const seen = await signIn(token)('GET users/me/workspacesWithLists')
  expect(JSON.stringify(seen)).not.toContain('Letters')

  expect(await guest('POST auth/login', { emailOrUsername: lea.email, password: 'anything7' })).toMatchObject({
    error: { code: 'A10' },
  })
  expect(await guest('POST auth/saml/urls', { emailOrUsername: lea.email })).toEqual([start])
  await ask('PUT organizations/:organizationId/saml', { samlIsEnabled: false }, organization)
  expect(await guest('POST auth/saml/urls', { emailOrUsername: lea.email })).toMatchObject({ error: { code: 'A5' } })
})

test('an answer that is not a fresh one of this identity provider for this organization lets nobody in', async () => {
  const { openBrowser, start, provider, metadataOf, signIn, signInSample, database } = await openOrganization()
  // The administrator reads there what is set up wrong.
  const said = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => said.mockRestore())
  const jonas = await signIn(signInSample('jonas'))('GET auth/currentuser')
  // By it nobody counts the organizations.
  expect(await metadataOf({ organizationId: 987654321 })).toContain('organizations/987654321/saml')
  const [own, other] = await Promise.all([metadataOf(), metadataOf({ organizationId: jonas.organizationId as number })])
  const browser = openBrowser()
  const change = (answer: string, edit: (xml: string) => string) =>
    Buffer.from(edit(Buffer.from(answer, 'base64').toString())).toString('base64')
  const past = new Date(Date.now() - 3_600_000).toISOString()
  const stranger = makeIdentityProvider(provider.settings.samlEntityId, provider.settings.samlLoginUrl, {
    key: foreignKey(),
  })
  const answer = (request: string, tags?: Record<string, string>) => provider.answer(own, request, lea, tags)
  const used = await browser.go(start)
  const usedAnswer = await answer(used)
  expect((await browser.send(used, usedAnswer)).error).toBeNull()

  const signature = /<ds:Signature.*?<\/ds:Signature>/gs
  const evil = (xml: string) => xml.replaceAll(lea.email, 'mara@example.org')
  const assertion = (xml: string) => /<saml:Assertion.*<\/saml:Assertion>/s.exec(xml)?.[0] ?? ''
  const forged: Record<string, (request: string) => Promise<string>> = {
    unsigned: async request => change(await answer(request), xml => xml.replace(signature, '')),
    altered: async request => change(await answer(request), evil),
    'wrapped: the signed one lies inside another': async request =>
      change(await answer(request), xml => {
        const signed = assertion(xml)
        const outer = evil(signed)
          .replace(signature, '')
          .replace(/ ID="[^"]*"/, ' ID="_other"')
        return xml.replace(
          signed,
          outer.replace('</saml:Assertion>', `<saml:Advice>${signed}</saml:Advice></saml:Assertion>`),
        )
      }),
    'wrapped: another one stands before it': async request =>
      change(await answer(request), xml => {
        const signed = assertion(xml)
        return xml.replace(
          signed,
          evil(signed)
            .replace(signature, '')
            .replace(/ ID="[^"]*"/, ' ID="_other"') + signed,
        )
      }),
    'signed by somebody else': request => stranger.answer(own, request, lea),
    'of another identity provider': request => answer(request, { Issuer: 'https://other.example/metadata' }),
    'for another organization': request => provider.answer(other, request, lea),
    expired: request => answer(request, { ConditionsNotOnOrAfter: past, SubjectConfirmationDataNotOnOrAfter: past }),
    used: async () => usedAnswer,
    'to a request of nobody': request => answer(request, { InResponseTo: '_unknown' }),
    'without an answer': async () => '',
    'of thousands of tags': async () =>
      Buffer.from(`<a>${Array.from({ length: 25_000 }, (_, number) => `<t${number}>`).join('')}</a>`).toString(
        'base64',
      ),
  }
  const count = () => database.prepare('SELECT count(*) AS count FROM users').get()
  const before = count()
  for (const [name, forge] of Object.entries(forged)) {
    const request = await browser.go(start)
    expect(await browser.send(request, await forge(request)), name).toMatchObject({
      error: 'SAML_INVALID_SIGNATURE',
      code: '',
    })
  }
  expect(count()).toEqual(before)
  // Begun there: the way begins anew here.
  expect(await browser.go(`${start}/acs`, { SAMLResponse: usedAnswer })).toBe(`${start}?again`)
  const comesBackTo = async (url: string) =>
    (await browser.go(`${start}?appSecretHash=${'a'.repeat(43)}&redirectUrl=${encodeURIComponent(url)}`)) !== '400'
  const allowed = [
    `${new URL(start).origin}/login?nextState=list`,
    'http://127.0.0.1:4321/done',
    'tavrik-base:///login',
  ]
  const foreign = [
    'https://elsewhere.example/login',
    `${new URL(start).origin}/files`,
    `http://${new URL(start).host}@elsewhere.example/login`,
    'http://localhost.elsewhere.example/login',
    'javascript:///login',
    'tavrik-base://elsewhere.example/login',
    '//elsewhere.example/login',
  ]
  expect(await Promise.all([...allowed, ...foreign].map(comesBackTo))).toEqual([
    ...allowed.map(() => true),
    ...foreign.map(() => false),
  ])
})

test('it reaches only accounts that the organization manages, and its owner only by their own decision', async () => {
  const { openBrowser, start, provider, metadataOf, ask, guest, organization, mara, signIn, signInSample } =
    await openOrganization()
  const own = await metadataOf()
  const signInAs = async (email: string) => {
    const browser = openBrowser()
    const request = await browser.go(start)
    return (await browser.send(request, await provider.answer(own, request, { email, name: 'Somebody' }))).error
  }
  await guest('POST auth/register', anja)
  expect(await signInAs(anja.email)).toBe('NOT_ELIGIBLE')
  const address = mara.emails?.[0]?.email as string
  expect(await signInAs(address)).toBeNull()

  const jonas = signIn(signInSample('jonas'))
  const { uuid: userUUID } = await jonas('GET auth/currentuser')
  await ask('POST organizations/:organizationId/members', { userUUID, roleId: 'organizationAdmin' }, organization)
  await jonas('PUT organizations/:organizationId/saml', { samlLoginUrl: 'https://jonas.example/' }, organization)
  expect(await signInAs(address)).toBe('FORBIDDEN')
  // Whoever looks for the reason answers for no address but their own.
  for (const samlIsEnabled of [false, true])
    await ask('PUT organizations/:organizationId/saml', { samlIsEnabled }, organization)
  expect(await signInAs(address)).toBe('FORBIDDEN')

  await ask('PUT organizations/:organizationId/saml', { samlProvisionUsers: false }, organization)
  expect(await signInAs(lea.email)).toBe('NOT_FOUND')
  const refused = await ask(
    'PUT organizations/:organizationId/saml',
    { samlCertificate: 'no certificate' },
    organization,
  )
  expect(refused.error?.code).toBe('C21')
})
