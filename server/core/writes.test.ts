import { expect, test, vi } from 'vitest'
import { startServer } from '../testing'

const rename = (uuid: string, fullname: string) => ({
  uuid,
  action: 'UPDATE_CURRENT_USER',
  identifiers: {},
  payload: { fullname },
})

test('a write whose answer was lost is not done again, and answers with the record as it is by then', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const first = server.signIn(token, { actionUuid: 'first' })
  const second = server.signIn(token, { actionUuid: 'second' })

  server.faults.loseNextAnswer('PUT users/me')
  await expect(first('PUT users/me', { fullname: 'Mara Holm' })).rejects.toThrow()
  await second('PUT users/me', { fullname: 'Mara Berg' })
  expect(await first('PUT users/me', { fullname: 'Mara Holm' })).toMatchObject({ fullname: 'Mara Berg' })

  // The same uuid of somebody else, and a further step of the same save, are other writes.
  expect(
    await server.signIn(server.signInSample('jonas'), { actionUuid: 'first' })('PUT users/me', { fullname: 'Jo' }),
  ).toMatchObject({ fullname: 'Jo' })
  const nextStep = server.signIn(token, { actionUuid: 'first', actionStep: '1' })
  expect(await nextStep('PUT users/me', { fullname: 'Mara Lund' })).toMatchObject({ fullname: 'Mara Lund' })
})

test('a command that comes again is carried out once, and answered as the first time', async () => {
  const server = await startServer()
  const token = server.signInSample()
  const ask = server.signIn(token, { commandUuid: 'one' })
  const client = { clientName: 'Planner', redirectUri: 'https://example.org/back', isPublic: false }
  const first = await ask('POST oauth/clients', client)
  const second = await ask('POST oauth/clients', client)
  expect([second, second.error]).toEqual([first, undefined])
  expect(await server.signIn(token)('GET oauth/clients')).toHaveLength(1)
})

test('two equal writes at the same moment are carried out once', async () => {
  const server = await startServer()
  const ask = server.signIn(undefined, { actionUuid: 'one' })
  const answers = await Promise.all(Array.from({ length: 8 }, () => ask('PUT users/me', { fullname: 'Mara Holm' })))
  expect(new Set(answers.map(answer => answer.updated_at)).size).toBe(1)
})

test('of several actions all are done or none, and of a batch that comes again only what is new', async () => {
  const server = await startServer()
  const ask = server.signIn()
  const batch = (...actions: object[]) => ask('POST actions', { actions })

  expect((await batch(rename('a', 'Mara Holm'), rename('b', ''))).error?.code).toBe('C21')
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Lindqvist' })

  expect(await batch(rename('a', 'Mara Holm'))).toMatchObject({ currentUser: { fullname: 'Mara Holm' } })
  await ask('PUT users/me', { fullname: 'Mara Berg' })
  expect(await batch(rename('a', 'Mara Holm'))).toMatchObject({ currentUser: { fullname: 'Mara Berg' } })
  expect(await batch(rename('a', 'Mara Holm'), rename('b', 'Mara Lund'))).toMatchObject({
    currentUser: { fullname: 'Mara Lund' },
  })
})

test('a write that fails takes none of those along that share its commit', async () => {
  const server = await startServer()
  const mara = server.signIn()
  const jonas = server.signIn(server.signInSample('jonas'))
  const [saved, refused] = await Promise.all([
    mara('PUT users/me', { fullname: 'Mara Holm' }),
    jonas('PUT users/me', { fullname: ' ' }),
  ])
  expect([saved.fullname, refused.error?.code]).toEqual(['Mara Holm', 'C21'])
  expect(await mara('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Holm' })
})

test('who somebody is follows every change at once, and every change that was taken back', async () => {
  const { runtime, people, signInSample, faults } = await startServer()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const token = signInSample()
  const find = () => people.findCaller(token)?.user
  const write = runtime.writeAs({ user: find() })
  const change = (text: string, then = () => {}) =>
    write(() => {
      runtime.database.exec(text)
      find()
      then()
      return { result: null }
    }).catch(() => {})

  await change("UPDATE users SET fullname = 'Refused'", () => {
    throw new Error('Refused')
  })
  expect(find()?.fullname).toBe('Mara Lindqvist')
  await change("UPDATE users SET fullname = 'Not saved'", faults.failNextCommit)
  expect(find()?.fullname).toBe('Mara Lindqvist')
  await change("UPDATE emails SET email = 'holm@example.org'")
  expect(find()).toMatchObject({ emails: [{ email: 'holm@example.org' }] })
  await change('DELETE FROM sessions')
  expect(find()).toBeUndefined()
})

test('what could not be saved is told as a failure, to readers too, and can be sent again', async () => {
  const server = await startServer()
  const ask = server.signIn(undefined, { actionUuid: 'one' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const forget = vi.fn()
  server.runtime.onLoss(forget)
  server.faults.fillDisk(true)
  const answers = await Promise.all([
    ask('PUT users/me', { fullname: 'Mara Holm' }),
    ask('PUT users/me', { fullname: 'Mara Holm' }),
  ])
  const refusal = { error: { code: 'S1', details: [{ reason: 'diskFull' }] } }
  expect(answers).toMatchObject([refusal, refusal])
  expect(await ask('GET auth/currentuser')).toMatchObject({ fullname: 'Mara Lindqvist' })
  expect(forget).toHaveBeenCalled()
  server.faults.fillDisk(false)
  expect(await ask('PUT users/me', { fullname: 'Mara Holm' })).toMatchObject({ fullname: 'Mara Holm' })
})
