/*
 * Runs the account routes against a started server, mostly as a client would: a test opens its
 * server, signs people in through enter or signInSample, and compares answers or error codes.
 * Where mails matter, receiveMails comes before the server starts, and post.next() then hands over
 * the mails whose links the test follows. Some tests also work beside the server on its database,
 * through a folder that both have open.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { EmailAddress } from '#contract/accounts'
import type { BodyOf } from '#contract/define'
import { openDatabase } from '../database'
import { receiveMails } from '../mail/testing'
import type { AnyCall } from '../routes'
import { type AskAs, startServer } from '../testing'
import { invite } from './invitations'
import { codeAt, stepAt } from './one-time-codes'
import { protectAccess } from './password-accesses'
import { findCaller } from './sessions'

/**
 * Valid in every field, so that a test can spread it and change only what it is about.
 */
const anja = { fullname: 'Anja Berg', email: 'anja@example.org', password: 'green7kettle' }

/** Asks without a token, or with that of somebody who signed in. */
async function openServer() {
  // An empty token makes the guest, who asks without being signed in.
  const server = await startServer()
  const guest = server.signIn('')
  return {
    ...server,
    guest,
    // Turns an error in the answer into a thrown one with the code as its message, so that tests
    // can write rejects.toThrow('A9'). The ask it returns carries the new session's token.
    async enter(emailOrUsername: string, password = anja.password) {
      const { token, user, error } = await guest('POST auth/login', { emailOrUsername, password })
      if (error) throw new Error(error.code)
      return { token, user, ask: server.signIn(token) }
    },
  }
}

test('whoever registers first runs the server, and everybody gets in by name or address', async () => {
  const { guest, enter } = await openServer()
  // No mails are received here, and the address counts as verified at once. With receiveMails the
  // same request answers isVerified: false.
  expect(await guest('POST auth/register', anja)).toMatchObject({ emails: [{ email: anja.email, isVerified: true }] })
  await guest('POST auth/register', { ...anja, fullname: 'Anja Second', email: 'ANJA@elsewhere.org' })
  // Differs from the first address only in its capitals, and is refused as taken.
  expect((await guest('POST auth/register', { ...anja, email: 'Anja@Example.org' })).error?.code).toBe('C14')

  // Both people are called Anja: the first becomes anja, the second anja-2. Only the first is a
  // super admin.
  expect((await enter('anja')).user).toMatchObject({ fullname: 'Anja Berg', isSuperAdmin: true, initials: 'AB', username: 'anja' })
  expect((await enter('ANJA@elsewhere.org')).user).toMatchObject({ isSuperAdmin: false, username: 'anja-2' })
  // A wrong password and an unknown name give the same code, so the answer doesn't tell which
  // names exist.
  await expect(enter('anja', 'green7kettles')).rejects.toThrow('A9')
  await expect(enter('nobody')).rejects.toThrow('A9')
})

// Each row spoils one field of a valid registration, so the expected code can only come from that
// field.
test.each([
  ['a short password', { password: 'green7' }, 'A3'],
  ['no digit', { password: 'greenkettle' }, 'A3'],
  ['a blank', { password: 'green 7 kettle' }, 'A3'],
  ['a password that everybody tries', { password: 'Password2031!' }, 'A8'],
  ['a name that is an address', { fullname: 'www.cheap-pills.com' }, 'C21'],
  ['no address', { email: undefined }, 'C5'],
  ['half an address', { email: 'anja@example' }, 'C21'],
] as [string, Partial<BodyOf<'POST auth/register'>>, string][])('%s is refused', async (_case, wrong, code) => {
  const { guest } = await openServer()
  // The row is spread last: even email: undefined wins over the valid address.
  expect((await guest('POST auth/register', { ...anja, ...wrong })).error?.code).toBe(code)
})

test('with mails, nobody learns whether an address has an account but its owner', async () => {
  const post = await receiveMails()
  const { guest, enter } = await openServer()
  // toEqual allows no further fields: neither an id nor a token may slip into this answer.
  expect(await guest('POST auth/register', { ...anja, language: 'de' })).toEqual({ fullname: 'Anja Berg', emails: [{ email: anja.email, isVerified: false }] })
  const { link } = await post.next()

  // Who can't wait for the mail gets it again, and only with the right password.
  await expect(enter(anja.email, 'blue7kettle')).rejects.toThrow('A9')
  // The right password for an unproven address still gives A5, but sends the mail again, in the
  // language given at registration.
  await expect(enter(anja.email)).rejects.toThrow('A5')
  expect((await post.next()).subject).toBe('Bestätige deine E-Mail-Adresse')

  // The short id is the last part of the link's path; the timestamp and the hash are in its query.
  const emailAllId = link.pathname.split('/').at(-1) as string
  const proof = { timestamp: link.searchParams.get('timestamp') as string, hash: link.searchParams.get('hash') as string }
  // A wrong hash must not use up the registration: the right proof still works on the next line.
  expect((await guest('PUT emails/:emailAllId/verify', { ...proof, hash: 'wrong' }, { emailAllId })).error?.code).toBe('E2')
  const { user, token } = await guest('PUT emails/:emailAllId/verify', proof, { emailAllId })
  expect(user).toMatchObject({ isSuperAdmin: true, settings: { language: 'de' }, emails: [{ shortId: emailAllId, isVerified: true }] })
  expect(token).toBeTruthy()
  // The proof counts once. A second use is refused and gives no new session.
  expect((await guest('PUT emails/:emailAllId/verify', proof, { emailAllId })).error?.code).toBe('E3')
  await enter(anja.email)

  // Word for word the answer that a new address got above. Only the mail, which the owner alone
  // reads, says that there is an account already.
  expect(await guest('POST auth/register', anja)).toEqual({ fullname: 'Anja Berg', emails: [{ email: anja.email, isVerified: false }] })
  expect(await post.next()).toMatchObject({ subject: 'You already have an account', link: { pathname: '/login' } })
})

test('a forgotten password is chosen anew, once, and ends every session', async () => {
  const post = await receiveMails()
  const { guest, enter, signInSample, signIn } = await openServer()
  // Opened before the reset, to show at the end that the new password closes it.
  const before = signIn(signInSample())
  expect(await guest('POST auth/passwordreset/init', { email: 'nobody@example.org' })).toBeUndefined()
  expect(await guest('POST auth/passwordreset/init', { email: 'mara@example.org' })).toBeUndefined()
  // Had the unknown address been sent a mail, it would have come before this one.
  const mail = await post.next()
  expect(mail.to).toBe('mara@example.org')

  // The link ends in the short id and the hash. The defaults are there for the types, as an
  // element of an array may be undefined.
  const [userShortId = '', hash = ''] = mail.link.pathname.split('/').slice(-2)
  // chosen comes last, so that a test can give a confirmation that differs from the password.
  const choose = (newPassword: string, chosen = {}) =>
    guest('POST auth/passwordreset/finish', { userShortId, hash, newPassword, newPasswordConfirmation: newPassword, ...chosen })
  // None of the refusals up to the expired one may use up the link, since the same hash has to
  // work once the clock is right again.
  expect((await choose('green7kettle', { newPasswordConfirmation: 'blue7kettle' })).error?.code).toBe('C21')
  expect((await choose('kettle')).error?.code).toBe('A3')
  // Three hours ahead, 3 * 3,600,000 ms, the link has expired. Only Date is faked: with the timers
  // faked too, requests waiting on one could hang.
  vi.useFakeTimers({ now: Date.now() + 3 * 3_600_000, toFake: ['Date'] })
  expect((await choose('green7kettle')).error?.code).toBe('E1')
  vi.useRealTimers()
  expect(await choose('green7kettle')).toBeUndefined()
  // The link was used on the line before, so even a valid password is refused now.
  expect((await choose('red7kettle')).error?.code).toBe('E2')
  expect((await before('GET auth/currentuser')).error?.code).toBe('UNAUTHENTICATED')
  await enter('mara')
})

test('a changed password and a sign-out end the sessions that they should', async () => {
  const { guest, enter, signIn } = await openServer()
  await guest('POST auth/register', anja)
  // Two sessions of the same person, so that one can change the password and the other feel it.
  const [phone, laptop] = [await enter('anja'), await enter('anja')]
  const isIn = async (ask: typeof guest) => (await ask('GET auth/currentuser')).error === undefined

  const chosen = { newPassword: 'red7kettle', newPasswordConfirmation: 'red7kettle' }
  expect((await laptop.ask('PUT users/me/password', { oldPassword: 'wrong', ...chosen })).error?.code).toBe('A9')
  // The change answers with a new token. The laptop's old one ends with the phone's, though it was
  // the laptop that asked.
  const renewed = signIn((await laptop.ask('PUT users/me/password', { oldPassword: anja.password, ...chosen })).token)
  expect(await Promise.all([phone.ask, laptop.ask, renewed].map(isIn))).toEqual([false, false, true])

  const other = await enter('anja', 'red7kettle')
  // Unlike a new password, this spares the session that asks.
  await renewed('POST auth/logout/others')
  expect(await Promise.all([other.ask, renewed].map(isIn))).toEqual([false, true])
  await renewed('POST auth/logout')
  expect(await isIn(renewed)).toBe(false)
})

test('the second factor asks for a code, and takes each one once', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  const { ask } = await enter('anja')
  const password = anja.password
  // Gives 'in' or the error code, so that each sign-in below reads as one word.
  const signIn = async (token?: string) => (await guest('POST auth/login', { emailOrUsername: 'anja', password, token })).error?.code ?? 'in'

  const { secret, qrcode } = await ask('GET users/me/twofactor/setup')
  expect(decodeURIComponent(qrcode)).toMatch(/^data:image\/svg\+xml,<svg/)
  // Codes are reckoned from one fixed step, so the test stays clear about which code it has used,
  // even if the clock moves on meanwhile.
  const now = stepAt(Date.now())
  // A wrong code leaves the offered secret as it was: the next line sets up the factor with it.
  expect((await ask('PUT users/me/twofactor/setup', { token: '000000', password })).error?.code).toBe('2FA2')
  const { user, backupCodes } = await ask('PUT users/me/twofactor/setup', { token: codeAt(secret, now), password })
  // The set shows that the ten backup codes all differ.
  expect([user.isTwoFactorAuthenticationEnabled, new Set(backupCodes).size]).toEqual([true, 10])

  expect(await signIn()).toBe('2FA3')
  // This code was spent on the setup, so it no longer signs in. The one of the following step
  // does, a little before its time, and then it is spent as well.
  expect(await signIn(codeAt(secret, now))).toBe('2FA2')
  expect(await signIn(codeAt(secret, now + 1))).toBe('in')
  expect(await signIn(codeAt(secret, now + 1))).toBe('2FA2')
  // The awaits inside the array run one after the other, so the second use surely follows the
  // first.
  expect([await signIn(backupCodes[0]), await signIn(backupCodes[0])]).toEqual(['in', '2FA2'])

  // Typed as people type: small letters, and blanks for the hyphens. It must count as the same
  // code.
  const token = backupCodes[1]?.toLowerCase().replaceAll('-', ' ') as string
  // The password is checked before the code, so this failure doesn't spend the backup code that
  // the next line needs.
  expect((await ask('DELETE users/me/twofactor/setup', { token, password: 'wrong' })).error?.code).toBe('A9')
  expect(await ask('DELETE users/me/twofactor/setup', { token, password })).toMatchObject({ isTwoFactorAuthenticationEnabled: false })
  expect(await signIn()).toBe('in')
})

test('an added address counts once its owner has shown it, and never takes that of somebody else', async () => {
  const post = await receiveMails()
  const { signIn, signInSample } = await openServer()
  const ask = signIn(signInSample())
  const { emails } = await ask('POST users/me/emails', { email: 'mara@work.example.org', password: '' })
  // The new address stands behind the one that the person had before.
  const added = emails?.[1] as EmailAddress
  expect(added).toMatchObject({ isPrimary: false, isVerified: false })
  const emailAllId = added.id
  // An address has to be proven before it can become the primary one.
  expect((await ask('PUT emails/:emailAllId/setToPrimary', { password: '' }, { emailAllId })).error?.code).toBe('E3')

  const { searchParams } = (await post.next()).link
  const proof = { timestamp: '', hash: searchParams.get('hash') as string }
  // The proof works without being signed in, as the link may be opened on another device.
  expect(await signIn('')('PUT emails/:emailAllId/verify', proof, { emailAllId })).toMatchObject({ user: { username: 'mara' } })
  const { user } = await ask('PUT emails/:emailAllId/setToPrimary', { password: '' }, { emailAllId })
  // The order stays and only the mark moves, from the first address to the second.
  expect(user.emails?.map(({ isPrimary }) => isPrimary)).toEqual([false, true])
  // The new primary address can't be removed, while the former one, no longer primary, can.
  expect((await ask('DELETE users/me/emails/:emailAllId', { emailAllId })).error?.code).toBe('E3')
  expect((await ask('DELETE users/me/emails/:emailAllId', { emailAllId: emails?.[0]?.id as number })).emails).toHaveLength(1)

  const other = signIn(signInSample())
  expect((await other('DELETE users/me/emails/:emailAllId', { emailAllId })).error?.code).toBe('E3')
})

test('guessing passwords comes to an end, for this name only', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  // All eleven start without waiting for each other, so guesses sent at once must be counted too.
  // Ten are answered as wrong and the last is held back.
  const guesses = Array.from({ length: 11 }, () => enter('anja', 'wrong').catch(error => error.message))
  expect(await Promise.all(guesses)).toEqual([...Array(10).fill('A9'), 'D2'])
  // Here the password is right, but the name is blocked. The blank and the capitals don't make it
  // another name.
  await expect(enter(' ANJA')).rejects.toThrow('D2')
  // The address is counted apart from the username, so the owner still gets in by it.
  await enter(anja.email)
})

/** A server whose data others can open beside it. */
async function openFolder() {
  // The data lies in a real folder, so that a second connection can open the same database as the
  // server.
  const data = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const server = await startServer({ data })
  const database = openDatabase(join(data, 'tavrik.sqlite'))
  // Vitest runs these hooks in reverse order: the connection closes before the folder is deleted.
  onTestFinished(() => database.close())
  return { ...server, data, database }
}

test('nothing that lets somebody in lies readable in the database', async () => {
  const post = await receiveMails()
  const { data, signIn, signInSample } = await openFolder()
  await signIn('')('POST auth/register', anja)
  // Of the session token and the mailed hash, only the part behind the dot is looked for.
  const secrets = [anja.password, signInSample().split('.')[1], (await post.next()).link.searchParams.get('hash')?.split('.')[1]]
  // Reads every file in the folder, not just the database itself. As latin1 each byte becomes one
  // character, so no text is lost in decoding.
  const files = readdirSync(data).map(name => readFileSync(join(data, name), 'latin1'))
  // Shows that the search does find what was stored; without it the checks below would pass on
  // empty files too.
  expect(files.join()).toContain(anja.email)
  for (const secret of secrets) expect(files.join()).not.toContain(secret)
})

test('a shared password lets guests and people in, until it is changed', async () => {
  const { database, signIn, signInSample } = await openFolder()
  const access = { uuid: 'a1', name: 'Press', resourceType: 'List', resourceId: 5, roleId: 'listReader' } as const
  // Written through the test's own connection; the server sees it because both have the same file
  // open.
  await protectAccess(database, access, 'kettle')
  const unlock = (ask: AskAs, password: string) => ask('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId: 'a1' })

  expect((await unlock(signIn(''), 'wrong')).error?.code).toBe('A9')
  const guest = await unlock(signIn(''), 'kettle')
  expect(guest.access).toEqual(access)
  // A guest's token stands for the access alone, with no person behind it.
  expect(findCaller(database, guest.token)).toMatchObject({ user: undefined, accessUuid: 'a1' })
  const mara = await unlock(signIn(signInSample()), 'kettle')
  // Somebody signed in stays who they are and gains the access on top.
  expect(findCaller(database, mara.token)).toMatchObject({ user: { username: 'mara' }, accessUuid: 'a1' })

  await protectAccess(database, access, 'teapot')
  // A new password takes the access from both. The guest's token is then worth nothing, while
  // Mara's still names her.
  expect(findCaller(database, guest.token)).toBeUndefined()
  expect(findCaller(database, mara.token)).toMatchObject({ user: { username: 'mara' }, accessUuid: undefined })
})

test('an invited person comes in with what was shared with him, once', async () => {
  const post = await receiveMails()
  const { database, data, signIn, signInSample } = await openFolder()
  // invite is called directly, so the call is put together by hand. write runs the change at once
  // with the present time and hands back its result, and the caller is Mara, whose name the
  // subject carries.
  const call = {
    runtime: { database, folder: data, settings: {}, own: () => {} },
    database,
    caller: findCaller(database, signInSample()),
    write: async (change: (step: { now: string }) => { result: unknown }) => change({ now: new Date().toISOString() }).result,
  } as unknown as AnyCall
  const { id } = await invite(call, { fullname: 'Anja from sales', email: anja.email })
  const { subject, link } = await post.next()
  expect([subject, link.pathname]).toEqual(['Mara Lindqvist invites you to Tavrik', '/register'])

  const { hash, verify } = Object.fromEntries(link.searchParams)
  // Sends no address: it comes from the invitation. The name chosen here replaces the one that
  // Mara typed.
  const accept = () => signIn('')('POST auth/register', { fullname: anja.fullname, password: anja.password, hash, verify })
  // The id is that of the invited person, so no second account arises, and the address needs no
  // further proof.
  expect(await accept()).toMatchObject({ id, fullname: 'Anja Berg', emails: [{ email: anja.email, isVerified: true }] })
  expect((await accept()).error?.code).toBe('E2')
  expect((await signIn('')('POST auth/login', { emailOrUsername: anja.email, password: anja.password })).user.id).toBe(id)
})

test('settings merge by key, apps come and go, and a deleted account lets nobody in', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', { ...anja, language: 'de' })
  const { ask } = await enter('anja')
  // Each request sends a single key; the answer to the second must still hold the first, and the
  // language from registration.
  await ask('PUT users/me/settings', { startOfTheWeek: 'Sun' })
  const { settings } = await ask('PUT users/me/settings', { soundEnabled: false })
  expect(settings).toMatchObject({ language: 'de', startOfTheWeek: 'Sun', soundEnabled: false })
  expect((await ask('PUT users/me/timezone', { timezone: 'Mars/Olympus' })).error?.code).toBe('C21')
  expect((await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })).timezone).toBe('Europe/Berlin')

  await ask('POST users/me/apps', { appType: 'chat' })
  // What is left is exactly the app installed above.
  expect((await ask('DELETE users/me/apps/:appType', { password: anja.password }, { appType: 'base' })).appInstances).toEqual([{ appType: 'chat' }])

  expect((await ask('DELETE users/me', { password: 'wrong' })).error?.code).toBe('A9')
  expect(await ask('DELETE users/me', { password: anja.password })).toBeUndefined()
  expect((await ask('GET auth/currentuser')).error?.code).toBe('UNAUTHENTICATED')
  await expect(enter('anja')).rejects.toThrow('A9')
  // With the account gone its address is free again, so the same person can register anew.
  expect(await guest('POST auth/register', anja)).toMatchObject({ emails: [{ isVerified: true }] })
})

test('a page gets the token as a cookie, and an ended session is never taken for a guest', async () => {
  const { url, signIn, signInSample } = await openServer()
  const token = signInSample()
  // Asks with fetch, because the cookie can only be seen in the headers.
  const ask = (path: string, method = 'GET') => fetch(`${url}/api/v1/auth/${path}`, { method, headers: { authorization: `Bearer ${token}` } })
  expect((await ask('currentuser')).headers.get('set-cookie')).toBeNull()
  expect((await ask('currentuser?setCookie=true')).headers.get('set-cookie')).toMatch(`access_token=${token}; Path=/; SameSite=Lax`)
  // The request carries an authorization header, without which logout would leave the cookie
  // alone.
  expect((await ask('logout', 'POST')).headers.get('set-cookie')).toMatch('access_token=; Path=/; SameSite=Lax; Max-Age=0')
  // An ended token gives an error instead of a guest's answer, so that the page notices that it
  // was signed out.
  expect((await signIn(token)('POST actions', { actions: [] })).error?.code).toBe('UNAUTHENTICATED')
  // Signing in must still be possible with an ended token: A9 shows that the password was looked
  // at.
  expect((await signIn(token)('POST auth/login', { emailOrUsername: 'mara', password: 'wrong' })).error?.code).toBe('A9')
})

test('what the console prints lets in once', async () => {
  const { people, url, signIn } = await openServer()
  const offer = await people.offerSample()
  // With redirect: 'manual' fetch doesn't follow, and the location with the token in it can be
  // read.
  const open = async () => (await fetch(url + offer?.path, { redirect: 'manual' })).headers.get('location')
  const [, token] = (await open())?.split('#token=') ?? []
  expect(await signIn(token)('GET auth/currentuser')).toMatchObject({ username: 'mara' })
  // Opened a second time, the link leads to the start page without a token.
  expect(await open()).toBe('/')
  expect((await signIn('')('POST auth/login', { emailOrUsername: 'mara', password: offer?.password as string })).user.username).toBe('mara')
  expect((await people.offerSample())?.password).toBeUndefined()

  // Ends in the short id and the hash, like the mailed link, and is redeemed through the same
  // route.
  const [userShortId = '', hash = ''] = people.resetPasswordLink('mara').split('/').slice(-2)
  const chosen = { newPassword: 'red7kettle', newPasswordConfirmation: 'red7kettle' }
  expect(await signIn('')('POST auth/passwordreset/finish', { userShortId, hash, ...chosen })).toBeUndefined()
  // A server started with isOpen makes no such offer.
  expect(await (await startServer({ isOpen: true })).people.offerSample()).toBeUndefined()
})
