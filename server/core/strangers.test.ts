/** What somebody tries who means harm: each is refused, or does nothing to the others. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import type { ErrorRecord } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { changeList } from '../lists/changing'
import { openList } from '../lists/testing'
import { openOrganization } from '../organizations/testing'
import { startServer } from '../testing'

type World = Awaited<ReturnType<typeof openList>>
type Answer = { error?: ErrorRecord } | undefined
const newEntry = (values: object): NewEntry => ({ uuid: createUUID(), ...values })
const wrong = 'C21'
const tooMuch = 'D2'

const act = ({ ask }: World, ...actions: object[]) =>
  ask('POST actions', { actions: actions.map((action, index) => ({ uuid: `${index}`, identifiers: {}, ...action })) })
const entriesOf = ({ listId }: World, action: string, payload: object) => ({ action, identifiers: { listId }, payload })
const filter = (world: World, body: object) => world.ask('POST lists/:listAllId/entries/filter', body, world.list)
const passwordAccess = ({ listId }: World) => ({
  action: 'CREATE_LIST_ACCESS',
  identifiers: { listId },
  payload: { uuid: createUUID(), provider: 'password', providerData: { name: 'Press', password: 'kettle' } },
})

test.each<[string, (world: World) => Promise<Answer>, string]>([
  [
    'a list under the short id of another one',
    async ({ ask, list, workspaceId }) => {
      const { shortId } = await ask('GET lists/:listAllId', list)
      return ask(
        'POST workspaces/:workspaceAllId/lists',
        { name: 'Bait', uuid: shortId },
        { workspaceAllId: workspaceId },
      )
    },
    wrong,
  ],
  [
    'an entry named as what every object has',
    ({ ask, list }) => ask('POST lists/:listAllId/entries', { uuid: 'constructor' }, list),
    wrong,
  ],
  ['an object as a column', world => filter(world, { orderBy: [{ column: {}, direction: 'asc' }] }), wrong],
  [
    'an object as the way to compare',
    world => filter(world, { filter: { AND: { TERMS: [{ elementId: 1, modus: {} }] } } }),
    wrong,
  ],
  ['a filter of 200,000 terms', world => filter(world, { filter: { AND: { TERMS: Array(200_000).fill({}) } } }), wrong],
  [
    'one list 2,000 times',
    ({ ask, listId }) => ask('POST users/me/entries', { sources: Array(2000).fill({ listId }) }),
    wrong,
  ],
  [
    'copies of copies',
    world => {
      const copy = entriesOf(world, 'COPY_LIST_ENTRIES', { listEntryUuids: [], shouldCopyAll: true })
      return act(world, ...Array(22).fill(copy))
    },
    tooMuch,
  ],
  [
    'ten changes of 2,000 entries',
    async world => {
      const { ask, list, field } = world
      await ask(
        'POST lists/:listAllId/entries-bulk',
        Array.from({ length: 2000 }, () => newEntry({})),
        list,
      )
      const change = {
        listElementId: field('title').id,
        bulkAction: 'add',
        value: 'x',
        listEntryUuids: [],
        selectAll: true,
      }
      return act(world, ...Array(10).fill(entriesOf(world, 'BULK_ACTION_LIST_ENTRIES', change)))
    },
    tooMuch,
  ],
  [
    'a megabyte of settings in each of a dozen lists',
    async ({ ask, workspaceId }) => {
      let answer: Answer
      for (let count = 0; count < 12; count++) {
        const { id } = await ask(
          'POST workspaces/:workspaceAllId/lists',
          { name: 'Ballast' },
          { workspaceAllId: workspaceId },
        )
        answer = await ask('PUT lists/:listAllId', { settings: { note: 'x'.repeat(950_000) } }, { listAllId: id })
      }
      return answer
    },
    tooMuch,
  ],
  [
    'a thousand searches in each of many long texts',
    async ({ ask, list, field }) => {
      const notes = `${field('notes').uuid}_text` as const
      const entries = Array.from({ length: 100 }, () => newEntry({ [notes]: 'a'.repeat(60_000) }))
      await ask('POST lists/:listAllId/entries-bulk', entries, list)
      const terms = Array(900).fill({ elementId: field('notes').id, modus: 'contains', text: 'ab' })
      return ask('POST lists/:listAllId/entries/filter/total', { filter: { OR: { TERMS: terms } } }, list)
    },
    tooMuch,
  ],
  [
    'a search for nothing through a long list, again and again',
    async world => {
      const { ask, list, field } = world
      await ask(
        'POST lists/:listAllId/entries-bulk',
        Array.from({ length: 2000 }, () => newEntry({})),
        list,
      )
      const filter = { AND: { TERMS: [{ elementId: field('title').id, modus: 'contains', text: 'x' }] } }
      const search = {
        listElementId: field('title').id,
        bulkAction: 'set',
        value: 'x',
        listEntryUuids: [],
        selectAll: true,
        filter,
      }
      return act(world, ...Array(200).fill(entriesOf(world, 'BULK_ACTION_LIST_ENTRIES', search)))
    },
    tooMuch,
  ],
  [
    'a field of 60,000 labels',
    world => {
      const { listId, field } = world
      const elementData = { predefinedCategories: Array(60_000).fill({ name: '', colorHex: '' }) }
      return act(world, {
        action: 'UPDATE_LIST_ELEMENT',
        identifiers: { listId, uuid: field('stage').uuid },
        payload: { elementData },
      })
    },
    wrong,
  ],
  ['a name of a megabyte', ({ ask, list }) => ask('PUT lists/:listAllId', { name: 'x'.repeat(900_000) }, list), wrong],
  [
    'settings that grow with each request',
    async ({ ask, list }) => {
      const answers: Answer[] = []
      for (const key of 'abcdef') {
        const settings = { [key]: 'x'.repeat(900_000) }
        answers.push(await ask('PUT lists/:listAllId', { settings }, list))
      }
      return answers.at(-1)
    },
    tooMuch,
  ],
  [
    'a thousand tags',
    world => {
      const tag = { action: 'CREATE_USER_TAG', payload: { name: 'x', colorHex: '#ffffff' } }
      return act(world, ...Array(1000).fill(tag))
    },
    tooMuch,
  ],
  ['200 passwords at once', world => act(world, ...Array.from({ length: 200 }, () => passwordAccess(world))), tooMuch],
])('%s is refused', async (_case, attack, code) => {
  const world = await openList()
  await world.ask('POST lists/:listAllId/entries', { uuid: createUUID() }, world.list)
  expect((await attack(world))?.error?.code).toBe(code)
})

test.each<[string, object]>([
  ['from the year 100', { frequency: 'daily', interval: 1, dateTimeStart: '0100-01-01' }],
  ['of each 30th of February', { frequency: 'monthly', interval: 12, byMonthDay: [30], dateTimeStart: '2026-02-01' }],
])('a series %s is refused', async (_case, rule) => {
  const world = await openList()
  const { id } = await world.ask('POST lists/:listAllId/entries', { uuid: createUUID() }, world.list)
  const asked = { elementId: world.field('dueDate').id, entryId: id as number, rule }
  const { error } = await world.ask('POST lists/:listId/recurrence/rules', asked, { listId: world.listId })
  expect(error?.code).toBe(wrong)
})

test('a text of nothing but opened tags is read at once', async () => {
  const { ask, list, field } = await openList()
  const { uuid } = field('notes')
  const text = '<'.repeat(300_000)
  const entry = await ask(
    'POST lists/:listAllId/entries',
    newEntry({ [`${uuid}_text`]: text, [`${uuid}_textType`]: 'html' }),
    list,
  )
  expect(entry[`${uuid}_searchText`]).toBe(text)
})

test('whoever moves a workspace to his own, or to that of an accomplice, makes nobody its owner', async () => {
  const { ask, workspaceId, share } = await openList()
  const jonas = await share('jonas')
  const team = { workspaceAllId: workspaceId }
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceAdmin' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, team)
  const { organizationId = 0 } = await jonas.ask('GET auth/currentuser')
  const { id: parentWorkspaceId = 0 } = await jonas.ask('POST workspaces', { name: 'His' })
  const accomplice = await share('kenji')
  const { id: theirs = 0 } = await accomplice.ask('POST workspaces', { name: 'Theirs' })
  await accomplice.ask(
    'POST workspaces/:workspaceAllId/accesses',
    { ...access, uuid: createUUID() },
    { workspaceAllId: theirs },
  )
  const taken = [
    await jonas.ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId: theirs }, team),
    await jonas.ask('PUT workspaces/:workspaceAllId/organization', { organizationId }, team),
    await jonas.ask('PUT workspaces/:workspaceAllId/move', { parentWorkspaceId }, team),
  ] as Answer[]
  expect(taken.map(answer => answer?.error?.code)).toEqual(['A5', 'A5', 'A5'])
})

test('who may only write neither reads an entry by naming it, nor takes it below his own', async () => {
  const { ask, list, share, field, addField } = await openList()
  const secret = createUUID()
  await ask(
    'POST lists/:listAllId/entries',
    newEntry({ uuid: secret, [`${field('title').uuid}_text`]: 'Salaries' }),
    list,
  )
  const { ask: writer } = await share('jonas', 'writeOnlyListUser')
  const waits = `${field('dependencies').uuid}_references`
  const tree = `${field('subtasks').uuid}_references`
  const named = await writer('POST lists/:listAllId/entries', newEntry({ [waits]: [secret] }), list)
  expect(named.uuid).toBeTruthy()
  expect(JSON.stringify(named)).not.toContain('Salaries')
  const adopted = await writer('POST lists/:listAllId/entries', newEntry({ [tree]: [secret] }), list)
  expect(adopted.error?.code).toBe('C2')

  // Nor what somebody has made of his own entry since.
  const price = `${(await addField('Number')).uuid}_number`
  const own = { ...list, entryAllId: named.uuid as string }
  await ask('PUT lists/:listAllId/entries/:entryAllId', { [price]: 4711 } as object, own)
  const change = { [price]: 2, seen: { [price]: 1 } } as object
  const answer = await writer('PUT lists/:listAllId/entries/:entryAllId', change, own)
  expect(answer.entry.uuid).toBe(named.uuid)
  expect(JSON.stringify(answer)).not.toContain('4711')
})

test('an administrator who had to leave writes nothing more into the list through a mirror', async () => {
  const { ask, list, share } = await openList()
  const mine = await ask('POST lists/:listAllId/entries', { uuid: createUUID() }, list)
  const jonas = await share('jonas', 'listAdmin')
  const { id: workspaceAllId = 0 } = await jonas.ask('POST workspaces', { name: 'His' })
  const his = await jonas.ask('POST workspaces/:workspaceAllId/lists', { name: 'Bait' }, { workspaceAllId })
  const uuid = createUUID()
  const at = { listAllId: his.id }
  // The field gets a mirror in the other list by itself.
  const elementData = { childListUUID: (await ask('GET lists/:listAllId', list)).uuid }
  const fields = await jonas.ask(
    'POST lists/:listAllId/elements',
    [{ uuid, name: 'Back', elementcategory: 16, elementData }],
    at,
  )
  const mirror = fields.find(field => field.uuid === uuid)?.elementData?.mirrorElementUUID
  const refer = () => jonas.ask('POST lists/:listAllId/entries', newEntry({ [`${uuid}_references`]: [mine.uuid] }), at)
  const countReferring = async () =>
    (await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: mine.uuid }))[`${mirror}_references`]
      ?.length ?? 0

  const before = await countReferring()
  await refer()
  const asMember = await countReferring()
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: jonas.accessUuid })
  await refer()
  expect([before, asMember, await countReferring()]).toEqual([0, 1, 1])
})

test('guests and whoever sees a part of a list get none of its keys', async () => {
  const { ask, list, listId, signIn, share, runtime } = await openList()
  const keys = { icalLink: { hash: 'k1' }, emails: [{ hash: 'k2' }], calendarSync: { hash: 'k3' } }
  const { icalLink, emails } = keys
  await ask('PUT lists/:listAllId', { settings: { icalLink, emails } }, list)
  // Some of it only the server writes.
  await runtime.writeAs({})(({ now }) =>
    changeList({ database: runtime.database, caller: {}, now }, listId, { settings: { ...keys, colour: 'red' } }),
  )
  await ask('PUT lists/:listAllId/publish', {}, list)
  const jonas = await share('jonas', 'listUser', { elementRestrictions: { mode: 'allowList', elementIds: [] } })
  const settings = await Promise.all(
    [ask, signIn(''), jonas.ask].map(async each => (await each('GET lists/:listAllId', list)).settings),
  )
  expect(settings).toEqual([{ ...keys, colour: 'red' }, { colour: 'red' }, { colour: 'red' }])
  const [{ lists = [] } = {}] = await jonas.ask('GET users/me/workspacesWithLists')
  expect(lists[0]?.settings).toEqual({ colour: 'red' })
})

test('a list that is named among other things brings none of its keys along', async () => {
  const { ask, list, listId, workspaceId, organization, share } = await openOrganization()
  const keys = { icalLink: { hash: 'k1' }, emails: [{ hash: 'k2' }] }
  await ask('PUT lists/:listAllId', { settings: { ...keys, colour: 'red' } }, list)
  const jonas = await share('jonas', 'listUser', { elementRestrictions: { mode: 'allowList', elementIds: [] } })
  const administration = { uuid: createUUID(), userId: jonas.userId, roleId: 'organizationAdmin' }
  await ask('POST organizations/:organizationId/accesses', administration, organization)
  const { lists } = await jonas.ask('GET organizations/:organizationId/resources', organization)
  const removed = await jonas.ask('DELETE lists/:listAllId', list)
  const restored = await jonas.ask('PUT deprecated-lists/:listAllId/restore', list)

  const { id: own = 0 } = await jonas.ask('POST workspaces', { name: 'His' })
  const { id = 0 } = await jonas.ask('POST workspaces/:workspaceAllId/lists', { name: 'Bait' }, { workspaceAllId: own })
  const his = { listAllId: id }
  const { uuid } = await jonas.ask('POST lists/:listAllId/entries', newEntry({}), his)
  await jonas.ask('PUT lists/:listAllId/entries-bulk/move', { listEntryUuids: [uuid], targetListId: listId }, his)
  const target = await jonas.ask('GET lists/:listAllId/lastTargetList', his)

  const team = { workspaceAllId: workspaceId }
  await ask('PUT workspaces/:workspaceAllId/owner', { userId: jonas.userId }, team)
  await jonas.ask('DELETE workspaces/:workspaceAllId', team)
  const [archived] = await jonas.ask('GET users/me/deprecated-workspaces')
  const shown = [lists.find(each => each.id === listId), removed, restored, target, archived?.lists?.[0]]
  expect(shown.map(each => each?.settings)).toEqual(Array(5).fill({ colour: 'red' }))
})

test('wrong guesses keep out their own network only', async () => {
  const { url } = await startServer({ isBehindProxy: true })
  const guess = async (address: string) => {
    const response = await fetch(`${url}/api/v1/auth/login`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'x-forwarded-for': address },
      body: JSON.stringify({ emailOrUsername: 'mara', password: 'wrong' }),
    })
    return (await response.json()).error.code
  }
  const guesses = []
  for (let count = 0; count < 11; count++) guesses.push(await guess('192.0.2.1'))
  expect([guesses.at(-1), await guess('192.0.2.2')]).toEqual([tooMuch, 'A9'])
})

test('a form on another site signs nobody in, and only what is published can be shown there', async () => {
  const client = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(client, { recursive: true }))
  const globals = '{"captchaScriptUrl":"https://captcha.example.org/api.js"}'
  writeFileSync(
    join(client, 'index.html'),
    `<script id="tavrik-globals" type="application/json">${globals}</script><script>start()</script>`,
  )
  const { url, ask, list } = await openList({ client })
  const body = '{"emailOrUsername":"mara","password":"x"}'
  const signedIn = await fetch(`${url}/api/v1/auth/login`, { method: 'POST', body })
  expect([signedIn.status, signedIn.headers.get('set-cookie')]).toEqual([400, null])

  const policyOf = async (path: string) => (await fetch(url + path)).headers.get('content-security-policy') ?? ''
  const { shortId } = await ask('GET lists/:listAllId', list)
  const address = `/c/${shortId}/tasks`
  const closed = await policyOf(address)
  await ask('PUT lists/:listAllId/publish', {}, list)
  const framers = [
    closed,
    await policyOf(address),
    ...(await Promise.all(['/', '/home', '/home.x', '/index.html'].map(policyOf))),
  ]
  expect(framers.map(policy => /frame-ancestors (.*)/.exec(policy)?.[1])).toEqual([
    "'self'",
    '*',
    ...Array(4).fill("'self'"),
  ])
  expect(closed).toMatch(/^script-src 'self' 'sha256-[\w+/=]+' https:\/\/captcha\.example\.org;/)
})
