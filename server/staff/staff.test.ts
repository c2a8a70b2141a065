import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sum } from 'es-toolkit'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type PeriodUnit, type RetentionRow, staffRequests } from '#contract/staff'
import { createUUID } from '#shared/utils/random'
import { heldLists } from '../entries/held-lists'
import { openList } from '../lists/testing'
import { startServer } from '../testing'
import { keyOf, periodOf } from './periods'

const dayLength = 86_400_000
const daysAgo = (days: number) => new Date(Date.now() - days * dayLength).toISOString()

interface Seeded {
  id: number
  registered: number
  active: number[]
  language: string
  app: string
  origin: string
  isDeleted: boolean
}

/** People who came in the last two months, and whether they came back. The same ones each time. */
function seed(database: Awaited<ReturnType<typeof startServer>>['runtime']['database']): Seeded[] {
  let state = 7
  const random = (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  return Array.from({ length: 300 }, (_, index) => {
    const registered = random(61)
    const user: Seeded = {
      id: 900_000 + index,
      registered,
      active: Array.from({ length: registered + 1 }, (_, day) => day).filter(day => day === registered || !random(4)),
      language: ['en', 'de'][random(2)] as string,
      app: ['base', 'todos'][random(2)] as string,
      origin: ['none', 'none', 'invitation', 'scim'][random(4)] as string,
      isDeleted: !random(12),
    }
    database
      .prepare(
        `INSERT INTO users (id, uuid, shortId, username, fullname, settings, appTypes, created_at, updated_at, registered_at, deprecated_at)
        VALUES (?1, ?2, ?3, ?3, ?3, ?4, ?5, ?6, ?6, ?6, ?7)`,
      )
      .run(
        user.id,
        createUUID(),
        `seeded-${index}`,
        JSON.stringify({ language: user.language }),
        JSON.stringify([user.app]),
        daysAgo(registered),
        user.isDeleted ? daysAgo(0) : null,
      )
    for (const day of user.active)
      database
        .prepare('INSERT INTO activeDays (userId, day, last_at) VALUES (?, ?, ?)')
        .run(user.id, daysAgo(day).slice(0, 10), daysAgo(day))
    if (user.origin !== 'none')
      database.prepare('INSERT INTO accountOrigins (userId, provider) VALUES (?, ?)').run(user.id, user.origin)
    return user
  })
}

// The seeded days must not move on in the middle.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2031-03-20T11:00:00Z'), toFake: ['Date'] }))

const all = ['none', 'scim', 'saml', 'invitation']
test.each<[PeriodUnit, object, (user: Seeded) => boolean]>([
  ['day', {}, () => true],
  ['week', {}, () => true],
  ['month', {}, () => true],
  ['year', {}, () => true],
  ['week', { language: 'de' }, user => user.language === 'de' && !user.isDeleted],
  [
    'week',
    { appType: 'todos', originProviders: ['scim', 'none'] },
    user => user.app === 'todos' && ['scim', 'none'].includes(user.origin),
  ],
])('retention by %s with %o equals a plain count', async (periodUnit, filters, isWanted) => {
  const { signIn, runtime } = await startServer()
  const ask = signIn()
  const people = seed(runtime.database).filter(isWanted)
  // The sample account, which asks.
  runtime.database.exec('UPDATE users SET isSample = -1 WHERE isSample > 0')
  const periodX = 10
  const periodY = 70
  const now = daysAgo(0)
  const { retention } = await ask('POST admin/retention', {
    periodUnit,
    periodX,
    periodY,
    periodEnd: now.slice(0, 10),
    originProviders: all,
    ...filters,
  })

  const at = (days: number) => periodOf(daysAgo(days), periodUnit)
  const present = at(0)
  const counted = Array.from({ length: periodY }, (_, index): RetentionRow => {
    const period = present - periodY + 1 + index
    const cohort = people.filter(({ registered }) => at(registered) === period)
    const cells = Array.from({ length: Math.min(periodX, present - period) + 1 }, (_, offset) => ({
      date: keyOf(period + offset, periodUnit),
      count: cohort.filter(({ active }) => active.some(day => at(day) === period + offset)).length,
    }))
    return { date: keyOf(period, periodUnit), total: cohort.length, values: cells }
  })
  expect(retention).toEqual(counted)
  expect(counted.reduce((sum, { total }) => sum + total, 0)).toBe(people.length)
})

const makeFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-staff-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}
test.each([
  ['in memory', () => ':memory:'],
  // There a thread of its own counts.
  ['in a file', makeFolder],
])('with the data %s registrations, active users and counts equal a plain count', async (_, makeData) => {
  const { signIn, runtime } = await startServer({ data: makeData() })
  const ask = signIn()
  // Whoever asks, and in a file the people of the sample workspace.
  const { users: others } = await ask('GET admin/summary')
  const everybody = seed(runtime.database)
  const people = everybody.filter(({ isDeleted }) => !isDeleted)
  const { users } = await ask('GET admin/registrations', { sinceDays: 20 })
  const recent = people.filter(({ registered }) => registered <= 20)
  const isSeeded = ({ id }: { id: number }) => people.some(each => each.id === id)
  expect(users.filter(isSeeded).map(({ id }) => id)).toEqual(
    recent.toSorted((a, b) => a.registered - b.registered || a.id - b.id).map(({ id }) => id),
  )
  expect(users.find(({ id }) => id === recent.find(({ origin }) => origin === 'scim')?.id)?.origin).toEqual({
    provider: 'scim',
  })

  const date = daysAgo(5)
  const { users: active, hotTableCount } = await ask('GET admin/active-user-data', {
    activeAfter: date,
    includeHotTableCount: true,
  })
  const wasActive = people.filter(({ active }) => active.some(day => day <= 5))
  expect(active.length).toBe(wasActive.length + 1)
  expect(hotTableCount).toBe(heldLists(runtime.database).count)
  expect(await ask('GET admin/user-activity-info-from-date', { date })).toEqual({
    active: wasActive.length + 1,
    inactive: people.length - wasActive.length + others - 1,
    deprecated: everybody.length - people.length,
  })
  expect(await ask('GET admin/summary')).toEqual({ users: people.length + others })
})

test('why people leave is counted without them', async () => {
  const { signIn, signInSample, runtime } = await startServer()
  const reasons = ['Another tool', ' Another tool ', '', undefined]
  const people = (['jonas', 'amira', 'tomasz', 'chiara'] as const).slice(0, reasons.length)
  for (const [index, reason] of reasons.entries())
    await signIn(signInSample(people[index]))('DELETE users/me', { password: '', reason })
  const lastMonth = new Date().toISOString().slice(0, 7)
  expect(await signIn()('GET admin/leaving-reasons')).toEqual([{ reason: 'Another tool', count: 2, lastMonth }])
  expect(runtime.database.prepare('SELECT * FROM leavingReasons').all()).toEqual([
    { reason: 'Another tool', month: lastMonth, count: 2 },
  ])
})

test('every staff request is refused to members, to guests, and to whatever acts in an administrator’s place', async () => {
  const { url, signInSample, signIn } = await startServer()
  const { apiKey } = await signIn()('POST users/me/apikey')
  const askers = { member: signInSample('jonas'), guest: '', key: apiKey, administrator: signInSample() }
  const answers = Object.keys(staffRequests).flatMap(name =>
    Object.entries(askers).map(async ([who, token]) => {
      const [method, path = ''] = name.split(' ')
      const isHarmless = method === 'GET'
      if (who === 'administrator' && !isHarmless) return undefined
      const response = await fetch(`${url}/api/v1/${path.replace(/:\w+/g, '1')}`, {
        method,
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        body: isHarmless ? undefined : '{}',
      })
      return [who, name, response.status === 403 || response.status === 401]
    }),
  )
  const found = (await Promise.all(answers)).filter(answer => answer !== undefined)
  expect(found.filter(([who, , isRefused]) => isRefused !== (who !== 'administrator'))).toEqual([])
  expect(found.length).toBeGreaterThan(100)
})

test('staff find an organization by an address, move a workspace and people into it, and never everybody', async () => {
  const { ask, signInSample, signIn, workspaceId, runtime } = await openList()
  const jonas = signIn(signInSample('jonas'))
  const [mara, { id: userId, organizationId = 0 }] = [
    await ask('GET auth/currentuser'),
    await jonas('GET auth/currentuser'),
  ]
  const found = await ask('GET admin/organizations', { email: 'JONAS@example.org' })
  expect(found.organizations.map(({ id }) => id)).toEqual([organizationId])
  expect((await ask('GET admin/organizations', { email: 'example.org' })).total).toBe(2)

  const moved = await ask('PUT workspaces/:workspaceId/organizations/:organizationId', { workspaceId, organizationId })
  expect(moved).toMatchObject({ organizationId, created_by: mara.id })
  const guest = { id: mara.id, emails: [{ email: 'mara@example.org' }] }
  expect((await ask('GET admin/organizations/:organizationId', { organizationId })).externalUsers).toMatchObject([
    guest,
  ])

  const target = { organizationId: mara.organizationId as number }
  const domain = (given: string) =>
    ask('PUT admin/organizations/:organizationId/add-from-email-domain', { domain: given }, target)
  for (const given of ['', '@', '  ', 'example'])
    expect(await domain(given)).toMatchObject({ error: { code: expect.any(String) } })
  expect((await jonas('GET auth/currentuser')).organizationId).toBe(organizationId)
  const { users } = await domain('@@example.org')
  expect(users.map(user => [user.id, user.organizationId, user.roleId])).toEqual(
    [
      [mara.id, target.organizationId, 'organizationOwner'],
      [userId, target.organizationId, 'organizationUser'],
    ].sort(([a], [b]) => Number(a) - Number(b)),
  )
  expect(runtime.database.prepare('SELECT organizationId FROM workspaces WHERE id = ?').get(workspaceId)).toEqual({
    organizationId,
  })
})

test('the last administrator stays, and whoever goes leaves nothing without an owner', async () => {
  const { ask, signInSample, signIn, workspaceId } = await openList()
  const jonas = signIn(signInSample('jonas'))
  const amira = signIn(signInSample('amira'))
  const [{ id: mara }, { id: userId, organizationId = 0 }, other] = [
    await ask('GET auth/currentuser'),
    await jonas('GET auth/currentuser'),
    await amira('GET auth/currentuser'),
  ]
  expect(await ask('DELETE users/:userId', { userId: mara })).toMatchObject({ error: { code: 'E3' } })
  expect(await ask('DELETE users/:userId', { userId })).toBeUndefined()
  expect(await jonas('GET auth/currentuser')).toMatchObject({ error: { code: expect.any(String) } })
  expect(await ask('GET users/find-user-by-email', { email: 'jonas@example.org' })).toBeUndefined()

  // Nor does anything go to them afterwards.
  expect((await ask('GET admin/organizations/:organizationId', { organizationId })).users).toEqual([])
  const place = { workspaceId, organizationId: other.organizationId as number }
  await ask('PUT workspaces/:workspaceId/organizations/:organizationId', place)
  await ask('PUT workspaces/:workspaceAllId/owner', { userId: other.id }, { workspaceAllId: workspaceId })
  const refused = [
    await ask('PUT workspaces/:workspaceAllId/owner', { userId }, { workspaceAllId: workspaceId }),
    await ask('PUT workspaces/:workspaceId/organizations/:organizationId', { workspaceId, organizationId }),
    await ask('PUT admin/transfer/organizations/:organizationId/users/:userId', { organizationId, userId: other.id }),
  ]
  expect(refused).toMatchObject([{ error: { code: 'C2' } }, { error: { code: 'E3' } }, { error: { code: 'E3' } }])
})

test('cold storage takes the lists of an organization out of memory, until somebody uses one', async () => {
  const { ask, list, runtime } = await openList()
  const { organizationId = 0 } = await ask('GET auth/currentuser')
  const read = () => ask('POST lists/:listAllId/entries/filter', { limit: 10, skip: 0 }, list)
  const frozenAt = async () => (await ask('GET admin/organizations/:organizationId', { organizationId })).frozen_at
  await read()
  const held = heldLists(runtime.database)
  expect(held.count).toBe(1)
  await ask('PUT admin/organizations/:organizationId/freeze', { organizationId })
  expect([held.count, await frozenAt()]).toEqual([0, expect.any(String)])
  const { data } = (await ask('GET admin/cold-storage-data')).graphConfig
  // Whoever asks was here today.
  expect(data.datasets.map(({ data: [today, ...before] }) => [today, sum(before)])).toEqual([
    [0, (await ask('GET admin/organizations')).total - 1],
    [1, 0],
  ])
  await read()
  expect([held.count, await frozenAt()]).toEqual([1, null])
})
