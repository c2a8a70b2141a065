import { expect, test, vi } from 'vitest'
import type { EmailAddress } from '#contract/accounts'
import type { BodyOf } from '#contract/define'
import { receiveMails } from '../mail/testing'
import { findByAddress } from './people'
import { anja, openServer } from './testing'

test.each([
  [
    'a name is taken over as typed, but for blanks around it',
    { fullname: ' Ada Łuk ' },
    { fullname: 'Ada Łuk', displayname: 'Ada Łuk', initials: 'AŁ' },
  ],
  ['chosen initials stay', { initials: 'ml', fullname: 'Ada Luk' }, { initials: 'ml' }],
  ['user names are written in plain letters', { username: 'Çelik_Ö' }, { username: 'Celik_O' }],
  ['one that somebody has', { username: 'JONAS' }, { error: { code: 'C14' } }],
  ['one that is too short', { username: 'ada' }, { error: { code: 'C21' } }],
  ['a file that is no picture of the person', { imageLink: 'abc' }, { error: { code: 'C21' } }],
] as [string, BodyOf<'PUT users/me/profile'>, object][])('profile: %s', async (_case, changes, expected) => {
  const { signIn, signInSample } = await openServer()
  signInSample('jonas')
  expect(await signIn(signInSample())('PUT users/me/profile', changes)).toMatchObject(expected)
})

test('settings merge by key, apps come and go, and a deleted account lets nobody in', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', { ...anja, language: 'de' })
  const { ask } = await enter('anja')
  await ask('PUT users/me/settings', { startOfTheWeek: 'Sun' })
  const { settings } = await ask('PUT users/me/settings', { soundEnabled: false })
  expect(settings).toMatchObject({ language: 'de', startOfTheWeek: 'Sun', soundEnabled: false })
  // Screens and other clients store what nobody else reads, and some write numbers as texts.
  const own = { decimalFormat: '1', ofSomeScreen: [{ any: 'thing' }], notificationSettings: null }
  expect((await ask('PUT users/me/settings', own as never)).settings).toMatchObject(own)
  for (const wrong of [{ language: {} }, { dateFormat: 'Y'.repeat(1000) }, { notificationSettings: { comments: 5 } }])
    expect((await ask('PUT users/me/settings', wrong as never)).error?.code).toBe('C21')
  expect((await ask('PUT users/me/timezone', { timezone: 'Mars/Olympus' })).error?.code).toBe('C21')
  expect((await ask('PUT users/me/timezone', { timezone: 'Europe/Berlin' })).timezone).toBe('Europe/Berlin')

  // None is there before its first use.
  await ask('POST users/me/apps', { appType: 'base' })
  await ask('POST users/me/apps', { appType: 'chat' })
  expect((await ask('POST users/me/apps', { appType: 'any text, however long' })).error?.statusCode).toBe(404)
  expect(
    (await ask('DELETE users/me/apps/:appType', { password: anja.password }, { appType: 'base' })).appInstances,
  ).toEqual([{ appType: 'chat' }])

  expect((await ask('DELETE users/me', { password: 'wrong' })).error?.code).toBe('A9')
  expect(await ask('DELETE users/me', { password: anja.password })).toBeUndefined()
  expect((await ask('GET auth/currentuser')).error?.code).toBe('UNAUTHENTICATED')
  await expect(enter('anja')).rejects.toThrow('A9')
  expect(await guest('POST auth/register', anja)).toMatchObject({ emails: [{ isVerified: true }] })
})

test('an added address counts once its owner has shown it, and never takes that of somebody else', async () => {
  const post = await receiveMails()
  const { signIn, signInSample } = await openServer()
  const ask = signIn(signInSample())
  const { emails } = await ask('POST users/me/emails', { email: 'mara@work.example.org', password: '' })
  const added = emails?.[1] as EmailAddress
  expect(added).toMatchObject({ isPrimary: false, isVerified: false })
  const emailAllId = added.id
  expect((await ask('PUT emails/:emailAllId/setToPrimary', { password: '' }, { emailAllId })).error?.code).toBe('E3')

  const { searchParams } = (await post.next()).link
  const proof = { timestamp: '', hash: searchParams.get('hash') as string }
  expect(await signIn('')('PUT emails/:emailAllId/verify', proof, { emailAllId })).toMatchObject({
    user: { username: 'mara' },
  })
  const { user } = await ask('PUT emails/:emailAllId/setToPrimary', { password: '' }, { emailAllId })
  expect(user.emails?.map(({ isPrimary }) => isPrimary)).toEqual([false, true])
  expect((await ask('DELETE users/me/emails/:emailAllId', { emailAllId })).error?.code).toBe('E3')
  expect(
    (await ask('DELETE users/me/emails/:emailAllId', { emailAllId: emails?.[0]?.id as number })).emails,
  ).toHaveLength(1)

  const jonas = signIn(signInSample('jonas'))
  expect((await jonas('DELETE users/me/emails/:emailAllId', { emailAllId })).error?.code).toBe('C2')
  await jonas('POST users/me/emails', { email: 'mara@work.example.org', password: '' })
  const stolen = { timestamp: '', hash: (await post.next()).link.searchParams.get('hash') as string }
  const claimed = (await jonas('GET auth/currentuser')).emails?.[1]?.id as number
  expect((await jonas('PUT emails/:emailAllId/verify', stolen, { emailAllId: claimed })).error?.code).toBe('C14')
})

test('the link for an address that was taken back, or a second one for a registration, proves no other address', async () => {
  const post = await receiveMails()
  const { signIn, signInSample, database, openBrowser } = await openServer()
  const ask = signIn(signInSample())
  const readProof = async () => {
    const { link } = await post.next()
    const proof = { timestamp: '', hash: link.searchParams.get('hash') as string }
    return { proof, emailAllId: link.pathname.split('/').at(-1) as string }
  }
  const add = async (email: string) =>
    (await ask('POST users/me/emails', { email, password: '' })).emails?.at(-1) as EmailAddress

  const own = await add('mara@own.example.org')
  const { proof } = await readProof()
  await ask('DELETE users/me/emails/:emailAllId', { emailAllId: own.id })
  const claimed = await add('boss@example.org')
  await post.next()
  expect((await ask('PUT emails/:emailAllId/verify', proof, { emailAllId: claimed.id })).error?.code).toBe('E2')

  const stranger = openBrowser()
  await stranger('POST auth/register', anja)
  const first = await readProof()
  await stranger('POST auth/login', { emailOrUsername: anja.email, password: anja.password })
  const second = await readProof()
  await stranger('PUT emails/:emailAllId/verify', first.proof, { emailAllId: first.emailAllId })
  await stranger('POST auth/register', { ...anja, email: 'boss@example.org' })
  const { emailAllId } = await readProof()
  expect((await stranger('PUT emails/:emailAllId/verify', second.proof, { emailAllId })).error).toBeDefined()
  expect(findByAddress(database, 'boss@example.org')).toBeUndefined()
})

test('newcomers get a user name that reads like one, however short their address begins', async () => {
  const { guest, enter } = await openServer()
  const nameOf = async (fullname: string, email: string) => {
    await guest('POST auth/register', { ...anja, fullname, email })
    return (await enter(email)).user?.username
  }
  expect(await nameOf('Zoë Braun', 'zoe@example.org')).toBe('zoe-braun')
  expect(await nameOf('J', 'j@example.org')).toBe('j-example')
})

test('people read on where it can not be written down that they were here, as on a full disk', async () => {
  const { database, signIn } = await openServer()
  database.exec("CREATE TRIGGER full BEFORE INSERT ON activeDays BEGIN SELECT RAISE(FAIL, 'full'); END")
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await signIn()('GET auth/currentuser')).toMatchObject({ username: 'mara' })
  expect(told).toHaveBeenCalled()
})
