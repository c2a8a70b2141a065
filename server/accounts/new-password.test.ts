import { expect, test, vi } from 'vitest'
import { receiveMails } from '../mail/testing'
import { anja, openServer } from './testing'

test('a forgotten password is chosen anew, once, and ends every session', async () => {
  const post = await receiveMails()
  const { guest, enter, signInSample, signIn } = await openServer()
  const before = signIn(signInSample())
  expect(await guest('POST auth/passwordreset/init', { email: 'nobody@example.org' })).toBeUndefined()
  expect(await guest('POST auth/passwordreset/init', { email: 'mara@example.org' })).toBeUndefined()
  const mail = await post.next()
  expect(mail.to).toBe('mara@example.org')

  const [userShortId = '', hash = ''] = mail.link.pathname.split('/').slice(-2)
  const choose = (newPassword: string, chosen = {}) =>
    guest('POST auth/passwordreset/finish', {
      userShortId,
      hash,
      newPassword,
      newPasswordConfirmation: newPassword,
      ...chosen,
    })
  expect((await choose('green7kettle', { newPasswordConfirmation: 'blue7kettle' })).error?.code).toBe('C21')
  expect((await choose('kettle')).error?.code).toBe('A3')
  vi.useFakeTimers({ now: Date.now() + 3 * 3_600_000, toFake: ['Date'] })
  expect((await choose('green7kettle')).error?.code).toBe('E1')
  vi.useRealTimers()
  expect(await choose('green7kettle')).toBeUndefined()
  expect((await choose('red7kettle')).error?.code).toBe('E2')
  expect((await before('GET auth/currentuser')).error?.code).toBe('UNAUTHENTICATED')
  await enter('mara')
})

test('whoever reads at an address that was taken out of an account gets in by it no more', async () => {
  const post = await receiveMails()
  const { guest, signIn, signInSample } = await openServer()
  const ask = signIn(signInSample())
  const email = 'mara@work.example.org'
  const { emails = [] } = await ask('POST users/me/emails', { email, password: '' })
  const [former, added] = emails.map(({ id }) => id)
  const hash = (await post.next()).link.searchParams.get('hash') as string
  await guest('PUT emails/:emailAllId/verify', { timestamp: '', hash }, { emailAllId: added as number })
  await guest('POST auth/passwordreset/init', { email: 'mara@example.org' })
  const [userShortId = '', key = ''] = (await post.next()).link.pathname.split('/').slice(-2)
  await ask('PUT emails/:emailAllId/setToPrimary', { password: '' }, { emailAllId: added as number })
  await ask('DELETE users/me/emails/:emailAllId', { emailAllId: former as number })
  const newPassword = 'green7kettle'
  const chosen = { userShortId, hash: key, newPassword, newPasswordConfirmation: newPassword }
  expect((await guest('POST auth/passwordreset/finish', chosen)).error?.code).toBe('E2')
})

test('a changed password and a sign-out end the sessions that they should', async () => {
  const { guest, enter, signIn } = await openServer()
  await guest('POST auth/register', anja)
  const phone = await enter('anja')
  const laptop = await enter('anja')
  const isIn = async (ask: typeof guest) => (await ask('GET auth/currentuser')).error === undefined

  const chosen = { newPassword: 'red7kettle', newPasswordConfirmation: 'red7kettle' }
  expect((await laptop.ask('PUT users/me/password', { oldPassword: 'wrong', ...chosen })).error?.code).toBe('A9')
  const change = () =>
    signIn(laptop.token, { commandUuid: 'one' })('PUT users/me/password', { oldPassword: anja.password, ...chosen })
  const renewed = signIn((await change()).token)
  // The store that has taken over asks with the old token, and has not heard the new one.
  expect(await isIn(signIn((await change()).token))).toBe(true)
  expect(await Promise.all([phone.ask, laptop.ask, renewed].map(isIn))).toEqual([false, false, true])

  const other = await enter('anja', 'red7kettle')
  await renewed('POST auth/logout/others')
  expect(await Promise.all([other.ask, renewed].map(isIn))).toEqual([false, true])
  await renewed('POST auth/logout')
  expect(await isIn(renewed)).toBe(false)
})

test('made-up links are refused before the password that comes with them is hashed, and a network has so many tries', async () => {
  const { guest } = await openServer()
  const password = 'green7kettle'
  const chosen = { newPassword: password, newPasswordConfirmation: password }
  const ways = [
    (hash: string) => guest('POST auth/passwordreset/finish', { userShortId: 'mara', hash, ...chosen }),
    (hash: string) => guest('POST auth/organization-invite', { hash, password }),
    (hash: string) => guest('POST auth/register', { hash, fullname: anja.fullname, password }),
  ]
  const { user, system } = process.cpuUsage()
  const asked = Array.from({ length: 120 }, (_, number) => ways[number % 3]?.(`made${number}.up`))
  const codes = (await Promise.all(asked)).map(answer => answer?.error?.code)
  const spent = process.cpuUsage()
  expect([codes.filter(code => code === 'E2').length, codes.filter(code => code === 'D2').length]).toEqual([100, 20])
  // In milliseconds. Hashing takes 100 and more for each.
  expect((spent.user + spent.system - user - system) / 1000).toBeLessThan(4000)
})
