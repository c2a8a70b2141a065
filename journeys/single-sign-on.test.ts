/** An organization is connected with an identity provider that is another program, and its members come in by that. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { hashPasswordAtOnce } from '../server/accounts/passwords'
import { makeSample } from '../server/accounts/samples'
import { startIdentityProvider } from '../server/identity/testing'
import { startProvider } from '../server/identity/testing-provider'
import { accountMenu, fill, press, reads, useMenu } from './account-steps'
import { openApp } from './testing'

/**
 * The same person for both tests: one of the two whom the identity provider knows in the first,
 * and the visitor of the provider of accounts in the second.
 */
const lea = { email: 'lea@example.org', name: 'Lea Braun' }

/**
 * The name is matched as a part, so more than one switch may fit, and clicking would then throw.
 * The last one is taken.
 */
const switchOf = (page: Page, name: string) => page.getByRole('switch', { name }).last()

test('an administrator sets up single sign-on; a member comes in by it, and the password leads there from then on', async () => {
  const app = await openApp()
  const provider = await startIdentityProvider([lea, { email: 'otto@example.org', name: 'Otto Berg' }])
  const { samlLoginUrl, samlEntityId, samlCertificate } = provider.settings

  const { database } = app.runtime
  const password = 'green7kettle'
  const keep =
    'INSERT INTO credentials (userId, password) VALUES (?, ?) ON CONFLICT DO UPDATE SET password = excluded.password'
  // Whether or not the sample already has a password, this is the one that counts afterwards. It
  // is needed when single sign-on is switched on.
  database.prepare(keep).run(makeSample(database, 'mara'), hashPasswordAtOnce(password))
  const mara = await app.visit('/')
  // It was left open, and anybody could sit there.
  database.exec('UPDATE sessions SET confirmed_at = 0')
  await useMenu(mara, 'Settings')
  await press(mara, 'Accounts')
  await press(mara, /^Single sign-on/)
  // Each side has to know the other before anybody can come in: the provider gets the address of
  // the app's metadata, and the app gets the provider's address, entity ID and certificate.
  const address = await mara.getByText(/\/saml\/metadata$/).textContent()
  await provider.trust(address ?? '')
  await mara.getByLabel('Sign-in address').fill(samlLoginUrl)
  await mara.getByLabel('Entity ID', { exact: true }).fill(samlEntityId)
  await mara.getByLabel('Signing certificate').fill(samlCertificate)
  await press(mara, 'Switch on single sign-on')
  // The session exists since the visit, and its confirmation was set back after that. So switching
  // on has to ask for the password again before it goes through.
  await fill(mara, { Password: password })
  const link = (await mara.getByText(/\/api\/v1\/auth\/saml\/organizations\/\d+$/).textContent()) ?? ''
  await mara.getByRole('dialog').getByRole('button', { name: 'Back' }).click()
  // Lea has no account yet. She can come in by the link only if accounts are created for those
  // whom the provider vouches for.
  await switchOf(mara, 'Single sign-on creates accounts').click()
  await expect.poll(() => switchOf(mara, 'Single sign-on creates accounts').isChecked()).toBe(true)

  const page = await app.visitAs(undefined, '/login')
  await page.goto(link)
  await page.getByRole('link', { name: lea.name }).click()
  await accountMenu(page).waitFor()
  expect(await accountMenu(page).textContent()).toContain(lea.name)
  await useMenu(page, 'Sign out')

  // She never set a password, and the one typed here is Mara's. It is her address that has to lead
  // to the provider, whatever stands in the other field.
  await fill(page, { 'E-mail or user name': lea.email, Password: password })
  await reads(page, 'Sign in with single sign-on')
  await press(page, 'Continue')
  await page.getByRole('link', { name: lea.name }).click()
  await accountMenu(page).waitFor()
})

test('a provider of accounts is offered where it is set up: newcomers begin, and the others get to where they were going', async () => {
  const app = await openApp()
  const site = await startProvider(app.url)
  site.visitor = { id: 'lea', ...lea }
  // Each call is a new visitor without a session who wants to go to the profile. The first has no
  // account and is shown how to begin. For the second, the account exists and has an app type, so
  // nothing stands between signing in and the profile.
  const comeIn = async () => {
    const page = await app.visitAs(undefined, '/profile')
    await press(page, 'Continue with Google')
    return page
  }
  await reads(await comeIn(), 'Create your first project')
  app.runtime.database.exec(`UPDATE users SET appTypes = '["base"]'`)
  const page = await comeIn()
  expect(await page.getByLabel('Full name').inputValue()).toBe(lea.name)
  await expect.poll(() => page.url()).toBe(`${app.url}/profile`)
})
