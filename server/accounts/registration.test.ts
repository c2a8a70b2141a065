import { expect, test, vi } from 'vitest'
import type { BodyOf } from '#contract/define'
import type { ErrorRecord } from '#shared/errors/errors'
import { limits } from '../limits/limits'
import { receiveMails } from '../mail/testing'
import { findWaiting } from '../notifications/mails'
import type { AnyCall } from '../routes'
import { invite } from './invitations'
import { findCaller } from './sessions'
import { anja, openServer } from './testing'

test('whoever registers first runs the server, and everybody gets in by name or address', async () => {
  const { guest, enter } = await openServer()
  expect(await guest('POST auth/register', anja)).toMatchObject({ emails: [{ email: anja.email, isVerified: true }] })
  await guest('POST auth/register', { ...anja, fullname: 'Anja Second', email: 'ANJA@elsewhere.org' })
  expect((await guest('POST auth/register', { ...anja, email: 'Anja@Example.org' })).error?.code).toBe('C14')

  expect((await enter('anja')).user).toMatchObject({
    fullname: 'Anja Berg',
    isSuperAdmin: true,
    initials: 'AB',
    username: 'anja',
  })
  expect((await enter('ANJA@elsewhere.org')).user).toMatchObject({ isSuperAdmin: false, username: 'anja-2' })
  await expect(enter('anja', 'green7kettles')).rejects.toThrow('A9')
  await expect(enter('nobody')).rejects.toThrow('A9')
})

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
  expect((await guest('POST auth/register', { ...anja, ...wrong })).error?.code).toBe(code)
})

test('with mails, nobody learns whether an address has an account but its owner', async () => {
  const post = await receiveMails()
  const { guest, enter, openBrowser } = await openServer()
  const hers = openBrowser()
  expect(await hers('POST auth/register', { ...anja, language: 'de' })).toEqual({
    fullname: 'Anja Berg',
    emails: [{ email: anja.email, isVerified: false }],
  })
  const { link } = await post.next()

  // Who can't wait for the mail gets it again, and only with the right password.
  await expect(enter(anja.email, 'blue7kettle')).rejects.toThrow('A9')
  await expect(enter(anja.email)).rejects.toThrow('A5')
  expect((await post.next()).subject).toBe('Bestätige deine E-Mail-Adresse')

  const emailAllId = link.pathname.split('/').at(-1) as string
  const proof = {
    timestamp: link.searchParams.get('timestamp') as string,
    hash: link.searchParams.get('hash') as string,
  }
  expect((await hers('PUT emails/:emailAllId/verify', { ...proof, hash: 'wrong' }, { emailAllId })).error?.code).toBe(
    'E2',
  )
  const { user, token } = await hers('PUT emails/:emailAllId/verify', proof, { emailAllId })
  expect(user).toMatchObject({
    isSuperAdmin: true,
    settings: { language: 'de' },
    emails: [{ shortId: emailAllId, isVerified: true }],
  })
  expect(token).toBeTruthy()
  expect((await guest('PUT emails/:emailAllId/verify', proof, { emailAllId })).error?.code).toBe('E3')
  await enter(anja.email)

  expect(await guest('POST auth/register', anja)).toEqual({
    fullname: 'Anja Berg',
    emails: [{ email: anja.email, isVerified: false }],
  })
  expect(await post.next()).toMatchObject({ subject: 'You already have an account', link: { pathname: '/login' } })
})

test('a password that a stranger chose for somebody’s address opens nothing when its owner confirms it', async () => {
  const post = await receiveMails()
  const { openBrowser, enter } = await openServer()
  const hers = openBrowser()
  const his = openBrowser()
  await his('POST auth/register', { ...anja, password: 'his7kettle' })
  const { link } = await post.next()
  const emailAllId = link.pathname.split('/').at(-1) as string
  const hash = link.searchParams.get('hash') as string
  const { token, user } = await hers('PUT emails/:emailAllId/verify', { timestamp: 0, hash }, { emailAllId })
  expect([Boolean(token), user.isPasswordGenerated]).toEqual([true, true])
  await expect(enter(anja.email, 'his7kettle')).rejects.toThrow('A9')
  expect((await post.next()).subject).toBe('Choose a new password')
})

test('without mails, nobody comes into what was shared with an address by naming it', async () => {
  const { guest, signIn, signInSample, enter } = await openServer()
  const mara = signIn(signInSample())
  const { id } = await mara('POST workspaces', { name: 'Team' })
  await mara(
    'POST workspaces/:workspaceAllId/invites',
    { name: 'Anja', email: anja.email },
    { workspaceAllId: id ?? 0 },
  )
  await guest('POST auth/register', anja)
  const { ask } = await enter(anja.email)
  expect(await ask('GET users/me/workspacesWithLists')).toEqual([])
})

test('an invited person comes in with what was shared with him, once', async () => {
  const post = await receiveMails()
  const { runtime, database, signIn, signInSample } = await openServer()
  const call = {
    runtime,
    database,
    caller: findCaller(database, signInSample()),
    write: async (change: (step: { now: string }) => { result: unknown }) =>
      change({ now: new Date().toISOString() }).result,
  } as unknown as AnyCall
  const { id } = await invite(call, { fullname: 'Anja from sales', email: anja.email }, async () => undefined)
  const { subject, link } = await post.next()
  expect([subject, link.pathname]).toEqual(['Mara Lindqvist invites you to Tavrik', '/register'])

  const { fullname, hash, verify } = Object.fromEntries(link.searchParams)
  expect(fullname).toBe('Anja from sales')
  const accept = () =>
    signIn('')('POST auth/register', { fullname: anja.fullname, password: anja.password, hash, verify })
  expect(await accept()).toMatchObject({ id, fullname: 'Anja Berg', emails: [{ email: anja.email, isVerified: true }] })
  expect((await accept()).error?.code).toBe('E2')
  expect((await signIn('')('POST auth/login', { emailOrUsername: anja.email, password: anja.password })).user.id).toBe(
    id,
  )
})

test('all who were invited come in from one address, while strangers there are counted and told when to come back', async () => {
  const post = await receiveMails()
  vi.stubEnv('TAVRIK_PEOPLE_PER_NETWORK', '2')
  const { guest, signIn, signInSample } = await openServer()
  const mara = signIn(signInSample())
  const { id: workspaceAllId = 0 } = await mara('POST workspaces', { name: 'Team' })
  const names = ['Anja Berg', 'Lena Graf', 'Tom Falk', 'Ida Moser']
  for (const name of names)
    await mara(
      'POST workspaces/:workspaceAllId/invites',
      { name, email: `${name.slice(0, 3)}@example.org` },
      { workspaceAllId },
    )
  const register = (more: object) =>
    guest('POST auth/register', { fullname: 'Someone', password: anja.password, ...more })
  for (const _ of names) {
    const { hash, verify } = Object.fromEntries((await post.next()).link.searchParams)
    expect(await register({ hash, verify })).toMatchObject({ id: expect.any(Number) })
  }
  for (const email of ['a@example.org', 'b@example.org']) expect((await register({ email })).error).toBeUndefined()
  for (const hash of ['none', 'some']) expect((await register({ hash })).error?.code).toBe('E2')
  for (const [more, retryAfter] of [
    [{ email: 'c@example.org' }, /^1[78]\d\d$/],
    [{ hash: 'other' }, /^4[45]\d$/],
  ] as const)
    expect((await register(more)).error).toMatchObject({
      code: 'D2',
      details: [{ retryAfter: expect.stringMatching(retryAfter) }],
    })
})

test('an invitation arrives whatever strangers have sent to its address, and only who has to do with it sends it again', async () => {
  const post = await receiveMails()
  const { guest, signIn, signInSample } = await openServer()
  const email = 'lena@example.org'
  for (let count = 0; count < 6; count++) await guest('POST auth/passwordreset/init', { email })
  for (let count = 0; count < 6; count++) await guest('POST auth/register', { ...anja, email })
  const mara = signIn(signInSample())
  const { id: workspaceId } = await mara('POST workspaces', { name: 'Team' })
  const share = (ask = mara) =>
    ask('POST workspaces/:workspaceAllId/invites', { name: 'Lena', email }, { workspaceAllId: workspaceId })
  const { id } = await share()
  const subject = 'Mara Lindqvist invites you to Tavrik'
  const countInvitations = () => post.mails.filter(mail => mail.subject === subject).length
  await expect.poll(countInvitations).toBe(1)

  const again = async (ask: typeof mara) => {
    const answer: unknown = await ask('POST users/:userAllId/invitation', { userAllId: id })
    return (answer as { error?: ErrorRecord } | undefined)?.error?.code
  }
  expect(await again(signIn(signInSample('jonas')))).toBe('A5')
  const answers = []
  for (let count = 0; count < 5; count++) answers.push(await again(mara))
  expect(answers).toEqual([undefined, undefined, undefined, undefined, 'D2'])
  await expect.poll(countInvitations).toBe(5)
})

test('an invitation names the place that it is for, and none that is not for them or advertises', async () => {
  const post = await receiveMails()
  const { database, signIn, signInSample } = await openServer()
  const [mara, jonas] = [signIn(signInSample()), signIn(signInSample('jonas'))]
  const share = async (ask: typeof mara, name: string, email: string) => {
    const { id: workspaceAllId = 0 } = await ask('POST workspaces', { name })
    return ask('POST workspaces/:workspaceAllId/invites', { name: 'Lena', email }, { workspaceAllId })
  }
  const line = async () => /^The invitation.*/m.exec((await post.next()).text)?.[0]?.trim()
  const { id: userAllId } = await share(mara, 'Fair <2031>: stand & stage', 'lena@example.org')
  expect(await line()).toBe('The invitation is for “Fair <2031>: stand & stage”.')
  // No second mail about the same goes to whoever registers at once.
  expect(findWaiting(database)).toEqual([])
  await share(jonas, 'Secret garden', 'lena@example.org')
  expect(await line()).toBe('The invitation is for “Secret garden”.')
  // Mara is not in what another has shared since.
  await mara('POST users/:userAllId/invitation', { userAllId })
  expect(await line()).toBe('The invitation is for “Fair <2031>: stand & stage”.')
  await share(mara, 'Cheap pills: pills.example', 'tom@example.org')
  expect(await line()).toBeUndefined()
  await mara('POST users/me/chats/invite', { name: 'Ida', email: 'ida@example.org' })
  expect(await line()).toBeUndefined()
})

test('who may not write now is told so each time, until there is a mail', async () => {
  const { runtime, signIn, signInSample } = await openServer()
  const ask = signIn(signInSample('jonas'))
  const { id } = await ask('GET auth/currentuser')
  const { id: workspaceAllId = 0 } = await ask('POST workspaces', { name: 'Team' })
  for (let count = 0; count < 200; count++) limits(runtime).count('mailFromPerson', `#${id}`)
  const invitation = { name: 'Lena', email: 'lena@example.org' }
  const share = async () =>
    (await ask('POST workspaces/:workspaceAllId/invites', invitation, { workspaceAllId })).error?.code
  expect([await share(), await share()]).toEqual(['D2', 'D2'])
  for (let count = 0; count < 10; count++) limits(runtime).giveBack('mailFromPerson', `#${id}`)
  expect(await share()).toBeUndefined()
})

test('a form of another site signs nobody out', async () => {
  const { url, signInSample } = await openServer()
  const logOut = async (headers: Record<string, string>) =>
    (await fetch(`${url}/api/v1/auth/logout`, { method: 'POST', headers })).headers.get('set-cookie')
  const token = signInSample()
  expect(await logOut({ cookie: `access_token=${token}`, 'content-type': 'text/plain' })).toBeNull()
  expect(await logOut({ authorization: `Bearer ${token}` })).toContain('access_token=;')
})
