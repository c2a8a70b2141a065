import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { receiveMails } from '../mail/testing'
import { type AskAs, startServer } from '../testing'
import { accounts } from '.'
import { protectAccess } from './password-accesses'
import { hashPassword } from './passwords'
import { findCaller } from './sessions'
import { anja, openServer } from './testing'

test('guessing passwords comes to an end, for this name only', async () => {
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  const guesses = Array.from({ length: 11 }, () => enter('anja', 'wrong').catch(error => error.message))
  expect((await Promise.all(guesses)).sort()).toEqual([...Array(10).fill('A9'), 'D2'])
  await expect(enter(' ANJA')).rejects.toThrow('D2')
  await enter(anja.email)
})

test('an office signs in at the same moment, however few may mistype their passwords', async () => {
  vi.stubEnv('TAVRIK_PEOPLE_PER_NETWORK', '3')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { guest, enter } = await openServer()
  await guest('POST auth/register', anja)
  await Promise.all(Array.from({ length: 12 }, () => enter(anja.email)))
  const guesses = Array.from({ length: 5 }, (_, number) => enter(`person${number}`).catch(error => error.message))
  expect((await Promise.all(guesses)).sort()).toEqual(['A9', 'A9', 'A9', 'D2', 'D2'])
})

test('a page gets the token as a cookie, and an ended session is never taken for a guest', async () => {
  const { url, signIn, signInSample } = await openServer()
  const token = signInSample()
  const ask = (path: string, method = 'GET') =>
    fetch(`${url}/api/v1/auth/${path}`, { method, headers: { authorization: `Bearer ${token}` } })
  expect((await ask('currentuser')).headers.get('set-cookie')).toBeNull()
  expect((await ask('currentuser?setCookie=true')).headers.get('set-cookie')).toMatch(
    `access_token=${token}; Path=/; SameSite=Lax`,
  )
  expect((await ask('logout', 'POST')).headers.get('set-cookie')).toMatch(
    'access_token=; Path=/; SameSite=Lax; Max-Age=0',
  )
  expect((await signIn(token)('POST actions', { actions: [] })).error?.code).toBe('UNAUTHENTICATED')
  expect((await signIn(token)('POST auth/login', { emailOrUsername: 'mara', password: 'wrong' })).error?.code).toBe(
    'A9',
  )
})

test('whoever comes every day keeps the cookie, however long ago the sign-in was', async () => {
  const { url, database, signInSample } = await openServer()
  const token = signInSample()
  const renewed = async (cookie: string) => {
    const headers = { authorization: `Bearer ${token}`, cookie }
    return (await fetch(`${url}/api/v1/auth/currentuser`, { headers })).headers.get('set-cookie')
  }
  const cookie = `a=b; access_token=${token}`
  expect(await renewed(cookie)).toBeNull()
  database.prepare('UPDATE sessions SET created_at = created_at - ?').run(60 * 86_400_000)
  expect(await renewed(cookie)).toMatch(`access_token=${token}; Path=/; SameSite=Lax; Max-Age=7776000`)
  // That of somebody who has signed in meanwhile stays.
  expect(await renewed(`access_token=${token}x`)).toBeNull()
})

test('what the console prints lets in once, says so to whoever opens it again, and leaves in who is in', async () => {
  const { runtime, url, signIn } = await openServer()
  const people = accounts(runtime)
  const offer = await people.offerSample()
  const open = async (path = offer?.path, cookie = '') =>
    (await fetch(url + path, { redirect: 'manual', headers: { cookie } })).headers
  const [, token] = /access_token=([^;]+)/.exec((await open()).get('set-cookie') ?? '') ?? []
  expect(await signIn(token)('GET auth/currentuser')).toMatchObject({ username: 'mara' })
  expect([(await open()).get('location'), (await open()).get('set-cookie')]).toEqual(['/login?errorCode=E2', null])
  expect(
    (await signIn('')('POST auth/login', { emailOrUsername: 'mara', password: offer?.password as string })).user
      .username,
  ).toBe('mara')
  const unused = await people.offerSample()
  expect(unused?.password).toBeUndefined()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 3_600_000)
  const late = [await open(unused?.path), await open(unused?.path, `access_token=${token}`)]
  clock.mockRestore()
  expect(late.map(headers => headers.get('location'))).toEqual(['/login?errorCode=E1', '/'])

  const [userShortId = '', hash = ''] = people.resetPasswordLink('mara').split('/').slice(-2)
  const chosen = { newPassword: 'red7kettle', newPasswordConfirmation: 'red7kettle' }
  expect(await signIn('')('POST auth/passwordreset/finish', { userShortId, hash, ...chosen })).toBeUndefined()
  expect(await accounts((await startServer({ isOpen: true })).runtime).offerSample()).toBeUndefined()
})

test('a real person is never taken for the sample account of that name', async () => {
  const { runtime, guest, signIn, signInSample, enter } = await openServer()
  await guest('POST auth/register', { ...anja, email: 'mara@example.com' })
  expect((await enter('mara')).user.fullname).toBe('Anja Berg')
  expect(await accounts(runtime).offerSample()).toBeUndefined()
  expect(await signIn(signInSample())('GET auth/currentuser')).toMatchObject({
    fullname: 'Mara Lindqvist',
    username: 'mara-2',
  })
})

test('nothing that lets somebody in lies readable in the database', async () => {
  const post = await receiveMails()
  const { runtime, database, signIn, signInSample } = await openServer()
  await signIn('')('POST auth/register', anja)
  const secrets = [
    anja.password,
    signInSample().split('.')[1],
    (await post.next()).link.searchParams.get('hash')?.split('.')[1],
  ]
  const file = join(runtime.folder, 'all')
  database.prepare('VACUUM INTO ?').run(file)
  const all = readFileSync(file, 'latin1')
  expect(all).toContain(anja.email)
  for (const secret of secrets) expect(all).not.toContain(secret)
})

test('a shared password lets guests and people in, until it is changed', async () => {
  const { database, signIn, signInSample } = await openServer()
  const accessAllId = createUUID()
  const access = {
    uuid: accessAllId,
    name: 'Press',
    resourceType: 'List',
    resourceId: 5,
    roleId: 'listReader',
  } as const
  protectAccess(database, access, await hashPassword('kettle'))
  const unlock = (ask: AskAs, password: string) =>
    ask('PUT auth/accesses/:accessAllId/password', { password }, { accessAllId })

  expect((await unlock(signIn(''), 'wrong')).error?.code).toBe('A9')
  const guest = await unlock(signIn(''), 'kettle')
  expect(guest.access).toEqual(access)
  expect(findCaller(database, guest.token)).toMatchObject({ user: undefined, accessUuid: accessAllId })
  const before = signInSample()
  const mara = await unlock(signIn(before), 'kettle')
  expect(findCaller(database, mara.token)).toMatchObject({ user: { username: 'mara' }, accessUuid: accessAllId })
  // What they were reading as a guest stays open to whoever then signs in, and to nobody who comes after them.
  await signIn('')('POST auth/register', anja)
  const enter = async (token: string) =>
    (await signIn(token)('POST auth/login', { emailOrUsername: anja.email, password: anja.password })).token
  expect(findCaller(database, await enter(guest.token))?.accessUuid).toBe(accessAllId)
  expect(findCaller(database, await enter(mara.token))?.accessUuid).toBeUndefined()

  protectAccess(database, access, await hashPassword('teapot'))
  expect(findCaller(database, guest.token)).toMatchObject({ user: undefined, accessUuid: undefined })
  expect(findCaller(database, mara.token)).toMatchObject({ user: { username: 'mara' }, accessUuid: undefined })
  await signIn(mara.token)('POST auth/logout')
  expect([mara.token, before].map(token => findCaller(database, token))).toEqual([undefined, undefined])
})
