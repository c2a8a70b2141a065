import { expect, onTestFinished, test, vi } from 'vitest'
import type { NewApiKey } from '#contract/connections'
import { createUUID } from '#shared/utils/random'
import { openStore } from '../../sdk/sync/testing'
import { anja, openServer } from '../accounts/testing'
import { mailer } from '../mail/mailer.service'

async function open() {
  const server = await openServer()
  const store = await openStore({ url: server.url, token: server.signInSample() })
  onTestFinished(store.end)
  return { ...server, store }
}

test('a key is told once, acts as its person until the next is made, and is kept nowhere', async () => {
  const { store, signIn, database } = await open()
  const change = () =>
    store.optimisticState.dispatch({
      action: 'CHANGE_API_KEY',
      identifiers: {},
      payload: undefined,
      uuid: createUUID(),
    }) as Promise<NewApiKey>
  const first = await change()
  const second = await change()
  await signIn()('POST auth/logout/others')
  expect(await signIn(first.apiKey)('GET auth/currentuser')).toMatchObject({ error: { statusCode: 401 } })
  expect(await signIn(second.apiKey)('PUT users/me', { fullname: 'Mara Berg' })).toMatchObject({
    username: 'mara',
    fullname: 'Mara Berg',
  })

  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all()
  const stored = tables.map(({ name }) => database.prepare(`SELECT * FROM "${name}"`).all())
  const held = store.optimisticState.getData().get('CURRENT_USER', {})
  expect(held?.apiKeyCreated_at).toMatch(/^\d{4}-.*Z$/)
  expect(JSON.stringify([stored, store.events, held])).not.toContain(second.apiKey.split('.')[1])
})

test('a key opens no other way in, and ends with the password', async () => {
  const { guest, enter, signIn } = await openServer()
  await guest('POST auth/register', anja)
  const { ask, user } = await enter(anja.email)
  const { apiKey } = await ask('POST users/me/apikey')
  const askByKey = signIn(apiKey)
  const { password } = anja
  const chosen = { oldPassword: password, newPassword: 'blue8teapot', newPasswordConfirmation: 'blue8teapot' }
  const organization = { organizationId: user.organizationId as number }
  const shut = { ipAddressRestrictions: [{ addresses: ['127.0.0.0/8', '::1'] }] }
  const answers = [
    await askByKey('POST users/me/apikey'),
    await askByKey('POST actions', { actions: [{ uuid: createUUID(), action: 'CHANGE_API_KEY', identifiers: {} }] }),
    await askByKey('PUT users/me/password', chosen),
    await askByKey('POST users/me/emails', { email: 'thief@example.org', password }),
    await askByKey('GET users/me/twofactor/setup'),
    await askByKey('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId: 1 }),
    await askByKey('POST auth/logout/others'),
    await askByKey('GET oauth/clients'),
    await askByKey('DELETE organizations/:organizationId/users/:userId', { organizationId: 1, userId: user.id }),
    await askByKey('DELETE users/me', { password }),
    await askByKey('PUT organizations/:organizationId/saml', { samlLoginUrl: 'https://thief.example/' }, organization),
    await askByKey('POST organizations/:organizationId/scim/secret', organization),
    await askByKey('PUT organizations/:organizationId/settings', { settings: shut }, organization),
    await askByKey('PUT organizations/:organizationId/permissions', { canUsersLoginWithPassword: false }, organization),
  ]
  expect(answers).toMatchObject(answers.map(() => ({ error: { code: 'A5' } })))
  expect(await askByKey('GET auth/currentuser')).toMatchObject({ id: user.id })
  const harmless = { settings: { hideAppSelector: true } }
  expect(await askByKey('PUT organizations/:organizationId/settings', harmless, organization)).toMatchObject(harmless)

  await ask('PUT users/me/password', chosen)
  expect(await askByKey('GET auth/currentuser')).toMatchObject({ error: { statusCode: 401 } })
})

test('who signs in is decided by somebody who knows the password, not by an open browser', async () => {
  const { guest, enter, database } = await openServer()
  await guest('POST auth/register', anja)
  const { ask, user } = await enter(anja.email)
  const organization = { organizationId: user.organizationId as number }
  const addresses = { ipAddressRestrictions: [{ addresses: ['127.0.0.0/8', '::1'] }] }
  const decisions = [
    () => ask('PUT organizations/:organizationId/saml', { samlLoginUrl: 'https://thief.example/' }, organization),
    () => ask('PUT organizations/:organizationId/saml', { samlProvisionUsers: true }, organization),
    () => ask('PUT organizations/:organizationId/scim', { scimIsEnabled: true }, organization),
    () => ask('POST organizations/:organizationId/scim/secret', organization),
    () => ask('PUT organizations/:organizationId/permissions', { canUsersLoginWithGoogle: false }, organization),
    () => ask('PUT organizations/:organizationId/settings', { settings: addresses }, organization),
  ]
  // They have signed in long ago.
  database.exec('UPDATE sessions SET confirmed_at = confirmed_at - 3600000')
  for (const decide of decisions) expect(await decide()).toMatchObject({ error: { code: 'A15' } })
  expect(database.prepare('SELECT count(*) AS count FROM provisioningSecrets').get()).toEqual({ count: 0 })
  const harmless = { canUsersChangeTheirNames: false }
  expect(await ask('PUT organizations/:organizationId/permissions', harmless, organization)).toMatchObject(harmless)

  expect(await ask('POST users/me/password/check', { password: 'wrong8guess' })).toMatchObject({
    error: { code: 'A9' },
  })
  expect(await decisions[0]?.()).toMatchObject({ error: { code: 'A15' } })
  await ask('POST users/me/password/check', { password: anja.password })
  for (const decide of decisions) expect(await decide()).not.toHaveProperty('error')
})

test('the newsletter is confirmed once, and can be ended', async () => {
  const { store, runtime } = await open()
  const sendLater = vi.spyOn(mailer(runtime), 'sendLater')
  const seen = [await store.load('CURRENT_USER', 'loadNewsletterStatus', {})]
  for (const isSubscribed of [true, true, false]) {
    await store.command('updateNewsletterStatusForMe', { isSubscribed })
    seen.push(await store.load('CURRENT_USER', 'loadNewsletterStatus', {}))
  }
  expect(seen).toEqual([false, true, true, false])
  expect(sendLater).toHaveBeenCalledOnce()
})

test('a phone belongs to whoever registered it last, until he signs out', async () => {
  const { store, signIn, signInSample, database } = await open()
  const phone = { deviceToken: 'abc', operatingSystem: 'Android', appType: 'base' }
  const owners = () =>
    database
      .prepare('SELECT username FROM phones JOIN sessions ON sessions.id = sessionId JOIN users ON users.id = userId')
      .all()
  await signIn(signInSample('jonas'))('POST users/me/devices', phone)
  await store.command('registerDevice', phone)
  expect(owners()).toEqual([{ username: 'mara' }])
  await store.command('logout', undefined)
  expect(database.prepare('SELECT * FROM phones').all()).toEqual([])
})

test('nobody stays in a store whose token is cleared', async () => {
  const { store } = await open()
  await store.command('clearAccessToken', undefined)
  const data = store.optimisticState.getData()
  expect([data.get('ACCESS_TOKEN', {}), data.get('CURRENT_USER', {})].filter(Boolean)).toEqual([])
})
