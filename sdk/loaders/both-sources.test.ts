/** Whatever has happened to the records around a list, a device without a connection answers as the server does. */
import { range, sortBy, uniq } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { toValue } from '#shared/entries/rules'
import { makeRandom } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readElements } from '../../server/elements/elements'
import { openOrganization } from '../../server/organizations/testing'
import { openReadingStore } from '../queries/testing'

const names = ['beta', 'Alpha', 'alpha', 'Äpfel']
/** What is picked at random may be gone, or there already. */
const refusals = [
  'NOT_FOUND',
  'LIST_ELEMENT_NOT_FOUND',
  'RESOURCE_ALREADY_EXISTS',
  'RESOURCE_ALREADY_DEPRECATED',
  'NOT_ELIGIBLE',
]

async function openWorld(seed: number) {
  const { below, pick, next, uuid } = makeRandom(seed)
  const opened = await openOrganization()
  const { runtime, people, signInSample, listId, workspaceId, organization, field, design, print, url } = opened
  const [mara, jonas, ...others] = (['mara', 'jonas', 'amira', 'kenji'] as const).map(
    name => people.findCaller(signInSample(name))?.user,
  ) as [User, User]
  const act = runtime.actAs({ user: mara })
  const actAsJonas = runtime.actAs({ user: jonas })
  await act('CREATE_LIST_ACCESS', { listId }, { uuid: uuid(), userUUID: jonas.uuid, roleId: 'listUser' })
  await act('UPDATE_LIST_VISIBILITY', { id: listId }, { visibility: 1 })
  const filesField = await opened.addField('Files')

  /** A few uuids of each kind, so that the same records are made, changed and archived. */
  const some = () => range(7).map(() => uuid())
  const pools = {
    fields: some(),
    filters: some(),
    views: some(),
    shared: some(),
    own: some(),
    accesses: some(),
    members: some(),
    automations: some(),
  }
  const entries = [] as ListEntry[]
  const ruleIds = [] as number[]
  const fileIds = [] as number[]
  const inList = (uuids: string[]) => ({ listId, uuid: pick(uuids) })
  const shared = () => ({ workspaceId, uuid: pick(pools.shared) })
  const view = () => ({ name: pick(names), type: pick([viewTypes.USER_ALL, viewTypes.USER_TODAY]) })
  const move = (uuids: string[]) => ({ toSortUuid: pick(uuids), beforeAnchorUuid: pick([null, ...uuids]) })
  const recipient = () =>
    pick([
      ...(others as User[]).map(each => ({ userUUID: each.uuid })),
      { groupUUID: design.uuid },
      { groupUUID: print.uuid },
    ])
  const fieldId = () => pick(readElements(runtime.database, listId)).id
  const automation = () => ({ ...organization, uuid: pick(pools.automations) })

  async function addEntry() {
    const values = {
      ...toValue(`${field('title').uuid}_text`, pick(names)),
      ...toValue(`${field('dueDate').uuid}_date`, `2131-03-1${below(10)}`),
    }
    const entry = await act('CREATE_LIST_ENTRY', { listId, uuid: uuid() }, values)
    entries.push(entry)
    return entry
  }
  async function addRule() {
    const rule = { frequency: pick(['daily', 'weekly']), interval: 1 + below(3), count: 2 + below(3) }
    const payload = { elementId: field('dueDate').id, entryId: (await addEntry()).id as number, rule }
    ruleIds.push((await act('CREATE_RECURRENCE_RULE', { listId }, payload)).rule.id)
  }
  async function addFile() {
    const body = new FormData()
    body.set('file', new File(['Some words'], `${pick(names)}.txt`))
    const address = `${url}/api/v1/lists/${listId}/entries/${(await addEntry()).uuid}/elements/${filesField.uuid}/files`
    fileIds.push(
      (
        await (
          await fetch(address, { method: 'POST', body, headers: { authorization: `Bearer ${signInSample()}` } })
        ).json()
      ).id,
    )
  }
  const doings: (() => Promise<unknown>)[] = [
    addRule,
    addFile,
    () => act('CREATE_LIST_ELEMENT', inList(pools.fields), { name: pick(names), elementcategory: 1 }),
    () => act('CREATE_LIST_FILTER', inList(pools.filters), { name: pick(names) }),
    () =>
      act('CREATE_LIST_VIEW', inList(pools.views), {
        name: pick(names),
        type: pick([viewTypes.KANBAN, viewTypes.TABLE]),
        isPublic: next() < 0.5,
      }),
    () => act('CREATE_WORKSPACE_VIEW', shared(), view()),
    () => act('CREATE_USER_VIEW', { uuid: pick(pools.own) }, view()),
    () =>
      act(
        'CREATE_LIST_ACCESS',
        { listId },
        { uuid: pick(pools.accesses), roleId: pick(['listUser', 'readOnlyListUser']), ...recipient() },
      ),
    () =>
      act(
        'CREATE_WORKSPACE_ACCESS',
        { workspaceId },
        { uuid: pick(pools.members), roleId: pick(['workspaceUser', 'workspaceAdmin']), ...recipient() },
      ),
    () =>
      act('CREATE_AUTOMATION', automation(), {
        name: pick(names),
        // It would archive what the other changes add.
        active: false,
        trigger: whenCreatedIn(listId),
        actions: [archive()],
      }),
    () => actAsJonas('CREATE_LIST_COMMENT', { listId, uuid: uuid() }, { message: `@mara ${pick(names)}` }),
    () =>
      act(
        'UPDATE_LIST_ENTRY',
        inList(entries.map(entry => entry.uuid)),
        toValue(`${field('title').uuid}_text`, pick(names)),
      ),
    () => act('CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE', { listId, id: pick(ruleIds) }, { sequence: 1 }),
    () => act('DEPRECATE_RECURRENCE_RULE', { listId, id: pick(ruleIds) }, {}),
    () => act('DEPRECATE_LIST_ELEMENT', inList(pools.fields), {}),
    () => act('SORT_LIST_ELEMENT', { listId }, { toSortId: fieldId(), beforeAnchorId: fieldId() }),
    () => act('UPDATE_LIST_FILTER', inList(pools.filters), { name: pick(names) }),
    () => act('REORDER_WORKSPACE_VIEW', { workspaceId }, move(pools.shared)),
    () => act('DEPRECATE_WORKSPACE_VIEW', shared(), {}),
    () => act('REORDER_USER_VIEW', {}, move(pools.own)),
    () => act('DELETE_LIST_ACCESS', { listId }, { uuid: pick(pools.accesses) }),
    () => act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid: pick(pools.members) }),
    () => act('DEPRECATE_AUTOMATION', automation(), {}),
    () => act('UPDATE_LIST', { id: listId }, { name: pick(names) }),
    () => act('UPDATE_WORKSPACE', { id: workspaceId }, { name: pick(names) }),
    () => actAsJonas('UPDATE_CURRENT_USER', {}, { fullname: `Jonas ${pick(names)}` }),
    () =>
      act(
        'UPDATE_NOTIFICATIONS',
        {},
        { where: { notificationId: 1 + below(8) }, update: { [pick(['isRead', 'isBookmarked'])]: true } },
      ),
  ]
  async function change(count: number) {
    for (const doing of [...doings, ...range(count).map(() => pick(doings))])
      await doing().catch(error => expect(refusals, error.stack).toContain(error.key))
  }
  return { ...opened, change, pick, below, entries, fileIds }
}

/** A loader's function with what it is given, and what the server says to the same. */
type Pair = [resource: string, name: string, identifiers: object, params: object | undefined, answer: unknown]

async function askServer({
  ask,
  list,
  listId,
  workspaceId,
  organization,
  field,
  pick,
  below,
  entries,
  fileIds,
}: Awaited<ReturnType<typeof openWorld>>) {
  const inList = { listId }
  const workspace = { workspaceAllId: workspaceId }
  const allIdOf = (record: { id?: number; uuid?: string; shortId?: string }) =>
    pick([record.id, record.uuid, record.shortId]) as string
  const pairs: Pair[] = []
  const pair = async (...[resource, name, identifiers, params, answer]: Pair) =>
    void pairs.push([resource, name, identifiers, params, await answer])
  /** All of a kind, and each by itself. */
  async function pairAll<T>(
    resource: string,
    identifiers: object,
    all: readonly T[],
    pairOne: (one: T) => Promise<void>,
  ) {
    await pair(resource, 'load', identifiers, undefined, all)
    for (const one of all) await pairOne(one)
  }

  await pair('CURRENT_USER', 'load', {}, undefined, ask('GET auth/currentuser'))
  await pair('LIST', 'load', { id: listId }, undefined, ask('GET lists/:listAllId', list))
  const lists = await ask('GET workspaces/:workspaceAllId/lists', workspace)
  await pair('WORKSPACE', 'load', { id: workspaceId }, undefined, {
    ...(await ask('GET workspaces/:workspaceAllId', workspace)),
    lists,
  })

  const listEntries: ListEntry[] = []
  for (const { uuid } of entries) {
    const entry = await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: uuid })
    listEntries.push(entry)
    await pair('LIST_ENTRY', 'load', { listId, uuid }, undefined, entry)
    await pair('LIST_ENTRIES', 'loadEntryUsingAllId', inList, { listEntryAllId: allIdOf(entry) }, entry)
  }
  const filter = { AND: { TERMS: [{ elementId: field('title').id, modus: 'contains', text: pick(names) }] } }
  const ids = await ask(
    'POST lists/:listAllId/filter/listEntryIds',
    { listEntryIds: listEntries.map(({ id }) => id), filter },
    list,
  )
  const matching = ids.map(id => listEntries.find(entry => entry.id === id))
  await pair('LIST_ENTRIES', 'applyFilter', inList, { listEntries, filter }, matching)
  for (const id of fileIds)
    await pair(
      'LIST_FILE',
      'load',
      { listId, id },
      undefined,
      ask('GET lists/:listAllId/files/:fileAllId/model', { ...list, fileAllId: id }),
    )

  await pairAll('LIST_ELEMENTS', inList, await ask('GET lists/:listAllId/elements', list), element =>
    pair('LIST_ELEMENT', 'load', { listId, uuid: element.uuid }, undefined, element),
  )
  await pairAll('LIST_FILTERS', inList, await ask('GET users/me/lists/:listAllId/filters', list), ({ uuid }) =>
    pair(
      'LIST_FILTER',
      'load',
      { listId, uuid },
      undefined,
      ask('GET lists/:listAllId/filters/:filterAllId', { ...list, filterAllId: uuid }),
    ),
  )
  await pairAll('RECURRENCE_RULES', inList, await ask('GET lists/:listId/recurrence/rules', inList), ({ id }) =>
    pair(
      'RECURRENCE_RULE',
      'load',
      { listId, id },
      undefined,
      ask('GET lists/:listId/recurrence/rules/:ruleId', { listId, ruleId: id }),
    ),
  )
  await pairAll('VIEWS', inList, await ask('GET users/me/lists/:listAllId/views', list), view => {
    const wish = { similarViewAllId: allIdOf(view), viewType: pick([undefined, viewTypes.KANBAN, viewTypes.TABLE]) }
    return pair(
      'VIEWS',
      'loadPreferred',
      inList,
      wish,
      ask('GET users/me/lists/:listAllId/views/preferred', { ...list, ...wish }),
    )
  })
  await pairAll(
    'WORKSPACE_VIEWS',
    { workspaceId },
    await ask('GET workspaces/:workspaceAllId/views', workspace),
    view => pair('WORKSPACE_VIEWS', 'loadUsingAllId', { workspaceId }, { viewAllId: allIdOf(view) }, view),
  )
  await pairAll('USER_VIEWS', {}, await ask('GET users/me/views'), async view => {
    const named = { viewAllId: allIdOf(view) }
    const typed = { viewType: view.type }
    await pair('USER_VIEWS', 'loadUsingAllId', {}, named, ask('GET users/me/views/:viewAllId', named))
    for (const name of ['loadPreferred', 'loadPreferredOrCreate'])
      await pair('USER_VIEWS', name, {}, typed, ask('GET users/me/views/preferred', typed))
  })
  await pairAll('AUTOMATIONS', {}, (await ask('GET users/me/automations')).automations, async ({ uuid }) => {
    const { automation } = await ask('GET organizations/:organizationId/automations/:automationUUID', {
      ...organization,
      automationUUID: uuid,
    })
    await pair('AUTOMATION', 'load', { ...organization, uuid }, undefined, automation)
  })

  const members = [
    ['ACCESSES_PER_LIST', inList, await ask('GET lists/:listAllId/accesses', list)],
    ['ACCESSES_PER_WORKSPACE', { workspaceId }, await ask('GET workspaces/:workspaceAllId/accesses', workspace)],
    ['ACCESSES_PER_ORGANIZATION', organization, await ask('GET organizations/:organizationId/accesses', organization)],
  ] as const
  for (const [resource, place, { accesses, users }] of members) {
    await pair(resource, 'load', place, {}, accesses)
    for (const { id } of users)
      await pair('USER', 'load', { id }, undefined, ask('GET users/:userAllId/public', { userAllId: id }))
  }
  const page = { skip: below(2), limit: 1 + below(3) }
  const wanted = { query: pick(['', 'A', 'jonas']), includeSelf: pick([true, false]) }
  await pair(
    'USERS',
    'loadSuggestionsForAssignmentsView',
    {},
    page,
    ask('GET users/me/views/user-assignments/suggested-users', page),
  )
  await pair('USERS', 'search', {}, wanted, sortBy((await ask('GET users', wanted)).users, ['id']))

  for (const _ of range(8)) {
    const states = { isRead: pick([undefined, true, false]), isBookmarked: pick([undefined, true, false]) }
    const question = { ...states, direction: pick(['asc', 'desc']), skip: below(2), limit: 1 + below(4) }
    await pair('NOTIFICATIONS', 'load', {}, question, ask('GET users/me/notifications', question))
  }
  for (const notification of (await ask('GET users/me/notifications', {})).notifications) {
    await pair('NOTIFICATIONS', 'loadUsingAllId', {}, { notificationAllId: allIdOf(notification) }, notification)
  }
  return pairs
}

test.each([1, 2, 3])('seed %i', async seed => {
  const world = await openWorld(seed)
  const { url, listId, workspaceId, organization, faults } = world
  await world.change(30)
  const store = await openReadingStore({ url, token: world.signInSample(), listIds: [listId], isKeeping: true })
  await store.synchronization.createWorkspaceSynchronization({ workspaceId })
  await store.catchUp()
  await world.change(40)
  await store.catchUp()
  // Of these a device has only what it has been shown.
  await store.load('ACCESSES_PER_ORGANIZATION', 'load', organization)
  await store.load('USERS', 'loadAllCollaborators', {})
  await store.load('NOTIFICATIONS', 'load', {}, { limit: 100 })
  await store.load('AUTOMATIONS', 'load', {})
  const pairs = await askServer(world)
  // No kind of record has come out empty.
  expect(uniq(pairs.map(([resource, name]) => `${resource}.${name}`))).toHaveLength(31)

  faults.cut(true)
  await store.connectionChecker.checkConnection()
  for (const [resource, name, identifiers, params, answer] of pairs) {
    const given = await store.load(resource as never, name as never, identifiers as never, params as never)
    // A device finds people in the order in which it came to know them.
    const loaded = name === 'search' ? sortBy(given as User[], ['id']) : given
    expect
      .soft(JSON.parse(JSON.stringify(loaded)), `${resource}.${name} ${JSON.stringify(params)}`.slice(0, 200))
      .toEqual(answer)
  }
})
