/*
 * Each test opens an organization on a test server and a store for one of its people, changes
 * something through the server's requests, and then checks what the store's loaders answer. The
 * store hears of such changes by itself and later, so expectations about them are polled with
 * `soon`. Where a request's answer must come late or not at all, it is held, cut or lost before
 * the store can ask. Tests that look for an event empty `store.events` first if an earlier step
 * could have left a matching one.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openOrganization } from '../../server/organizations/testing'
import { openStore } from '../sync/testing'
import { holdNextAnswer } from '../transport/testing'

/**
 * `vi.waitFor` tries again only when the check throws or rejects. A check that merely returns
 * false counts as met, so what is passed here has to contain an `expect`.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000 })

async function openAs(url: string, token: string) {
  const store = await openStore({ url, token })
  // Registered before the first command, so the store is ended even if syncing fails or a later
  // expectation throws.
  onTestFinished(store.end)
  await store.command('syncAllUserResources', undefined)
  await store.SocketService.getSparkId()
  return store
}

test('what a group loses, its people lose on their devices: a field, then the role', async () => {
  const { ask, url, list, listId, field, jonas, design, print, organization } = await openOrganization()
  const uuid = createUUID()
  const key = `${field('dueDate').uuid}_date` as const
  await ask('POST lists/:listAllId/entries', { uuid, ...toValue(key, '2031-03-03') }, list)
  const { access } = await ask(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), groupUUID: design.uuid, roleId: 'listUser' },
    list,
  )
  const store = await openAs(url, jonas.token)
  const role = () => store.load('ACCESS', 'load', { resourceType: 'List', resourceId: listId }, undefined)
  // Makes sure the list's state is in memory before it reads the entry, because the read itself
  // loads nothing. The result is undefined when the entry is not there, be it not yet or no
  // longer.
  async function held() {
    await store.inMemoryDb.ensureListStateIsLoaded({ listId })
    return store.optimisticState.getData().get('LIST_ENTRY', { listId, uuid })
  }
  await soon(async () => expect((await held())?.[key]).toBe('2031-03-03'))
  expect(await role()).toMatchObject({ roleId: 'listUser' })

  const elementRestrictions = { mode: 'denyList', elementIds: [field('dueDate').id] }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { elementRestrictions },
    { ...list, accessAllId: access.uuid },
  )
  await soon(async () => expect(Object.keys((await held()) ?? { [key]: 0 })).not.toContain(key))

  // Emptied so that the ACCESSES event awaited below can't be one from the change of restrictions
  // above.
  store.events.length = 0
  // The list's access for `design` stays as it is. Only the link between the two groups goes, and
  // with it the way by which Jonas got his role.
  await ask('DELETE organizations/:organizationId/groups/:id/subgroups/:subgroupId', {
    ...organization,
    id: design.id,
    subgroupId: print.id,
  })
  await soon(() => expect(store.events).toContainEqual(expect.objectContaining({ resource: 'ACCESSES' })))
  await soon(() => expect(role()).rejects.toMatchObject({ key: 'NOT_FOUND' }))
  await soon(async () => expect(await held()).toBeUndefined())
})

test('a role that is taken back while the roles are first loaded is gone in the end', async () => {
  const { ask, url, organization, share, signInSample } = await openOrganization()
  const amira = await share('amira')
  const { access } = await ask(
    'POST organizations/:organizationId/accesses',
    { uuid: createUUID(), userId: amira.userId, roleId: 'organizationEditor' },
    organization,
  )
  const store = await openAs(url, signInSample())
  // Reads what the store holds in memory and asks nobody, so the last check can't be met by a
  // fresh request.
  const held = () =>
    store.inMemoryDb
      .getData()
      .get('ACCESSES_PER_ORGANIZATION', organization)
      ?.map(({ uuid }) => uuid)
  // Has to be set up before the load starts, or the answer would pass unheld.
  const answer = holdNextAnswer(`organizations/${organization.organizationId}/accesses`)
  const loading = store.load('ACCESSES_PER_ORGANIZATION', 'load', organization, undefined)
  // The server has now put its answer together, with the access still in it. Deleting earlier
  // could give an answer that already lacks it, and there would be no race to test.
  await answer.isGiven
  // Listens before the DELETE goes out, as the message may arrive before the request for it
  // returns.
  const isTold = new Promise(resolve => store.SocketService.on('socket::sync::organization', resolve))
  await ask('DELETE organizations/:organizationId/accesses/:accessAllId', {
    ...organization,
    accessAllId: access.uuid,
  })
  await isTold
  // Released only after the store was told of the removal: the outdated answer arrives last and
  // must not bring the access back for good.
  answer.release()
  expect((await loading).map(({ uuid }) => uuid)).toContain(access.uuid)
  await soon(() => expect(held()).not.toContain(access.uuid))
})

test('the members of a list come from as far out as it lets people in, and stay current and known without the server', async () => {
  const { ask, url, listId, workspaceId, share, jonas, design, signInSample, faults } = await openOrganization()
  const kenji = await share('kenji', 'readOnlyListUser')
  const inWorkspace = (access: object) =>
    ask('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), ...access }, { workspaceAllId: workspaceId })
  await inWorkspace({ userUUID: kenji.uuid })
  await inWorkspace({ groupUUID: design.uuid, roleId: 'workspaceUser' })
  const store = await openAs(url, signInSample())
  const members = async (includeParentAccesses: boolean) =>
    (await store.load('ACCESSES_PER_LIST', 'resolveUsers', { listId }, { includeParentAccesses })).map(
      ({ fullname, access }) => `${fullname}: ${access.roleId}`,
    )
  const own = ['Mara Lindqvist: listOwner', 'Kenji Sato: readOnlyListUser']
  expect(await members(false)).toEqual(own)
  // `toSpliced(1, 0, …)` puts Jonas between the two others: Mara, Jonas, Kenji. Kenji also has
  // access to the workspace, yet he is listed once, with his role in the list.
  expect(await members(true)).toEqual(own.toSpliced(1, 0, 'Jonas Weber: workspaceUser'))

  store.events.length = 0
  await jonas.ask('PUT users/me', { fullname: 'Jonas Holm' })
  await soon(() =>
    expect(store.optimisticState.getData().get('USER', { id: jonas.userId })?.fullname).toBe('Jonas Holm'),
  )
  // He comes from the folder: pages that show who is in the list have to look again.
  const news = { resource: 'ACCESSES_PER_LIST', identifiers: { listId }, changes: { reloadNeeded: true } }
  await soon(() => expect(store.events).toContainEqual(expect.objectContaining(news)))
  faults.cut(true)
  // Lets the store notice that the server is gone. From here to the end of the test, answers can
  // come only from the device.
  await store.connectionChecker.checkConnection()
  expect(await members(true)).toEqual(own.toSpliced(1, 0, 'Jonas Holm: workspaceUser'))

  const names = (users: readonly { username: string }[]) => users.map(({ username }) => username).sort()
  const filter = async (mode: string) =>
    names(await store.load('USERS', 'filter', {}, { userFilter: { mode, groupIds: [design.id] } }))
  // The same group is asked for both ways: `allowList` gives its people, `denyList` all the others
  // who are known, so the two results together are the three users.
  expect([await filter('allowList'), await filter('denyList')]).toEqual([['jonas'], ['kenji', 'mara']])
  // Of the full names, Holm and Lindqvist have an "l" and Kenji Sato has none. `includeSelf:
  // false` takes out Mara, so Jonas remains, found by the name he has just been given.
  expect(names(await store.load('USERS', 'search', {}, { query: 'L', includeSelf: false }))).toEqual(['jonas'])
  expect(names(await store.load('USERS', 'loadAllCollaborators', {}, undefined))).toEqual(['jonas', 'kenji'])
  expect(names(await store.load('GROUP', 'resolveUsers', { id: design.id }, undefined))).toEqual(['jonas'])
})

test('what restricts a member is known to whoever may change it, also where they got that role by a move of the list', async () => {
  const { ask, url, listId, workspaceId, field, share, runtime } = await openOrganization()
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  await share('kenji', 'listUser', { entryRestrictions: { filter } })
  const amira = await share('amira')
  const act = runtime.actAs({ user: await ask('GET auth/currentuser') })
  const elsewhere = (await act('CREATE_WORKSPACE', {}, { name: 'Elsewhere' })).id as number
  const roles = [
    [workspaceId, 'workspaceUser'],
    [elsewhere, 'workspaceAdmin'],
  ] as const
  // Amira is a plain user where the list is now and an admin where it will go, so moving the list
  // alone raises her role in it.
  for (const [id, roleId] of roles)
    await act('CREATE_WORKSPACE_ACCESS', { workspaceId: id }, { uuid: createUUID(), userUUID: amira.uuid, roleId })
  const store = await openAs(url, amira.token)
  await soon(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  // Kenji was the last to be given access to the list, so `at(-1)` picks his.
  const shown = async () =>
    (await store.load('ACCESSES_PER_LIST', 'load', { listId }, {})).at(-1)?.entryRestrictions?.filter
  // An empty filter instead of the real one: she sees that Kenji is restricted, but not by what.
  expect(await shown()).toEqual({})
  await act('MOVE_LIST_TO_WORKSPACE', {}, { listId, workspaceId: elsewhere })
  await soon(async () => expect(await shown()).toEqual(filter))
})

test('whoever is taken out, and let back into one list as a guest, knows the people of that list alone', async () => {
  const { ask, url, list, workspaceId, organization, jonas, share } = await openOrganization()
  const kenji = await share('kenji')
  const workspace = { workspaceAllId: workspaceId }
  const add = (userUUID: string) =>
    ask(
      'POST workspaces/:workspaceAllId/accesses',
      { uuid: createUUID(), userUUID, roleId: 'workspaceUser' },
      workspace,
    )
  await add(kenji.uuid)
  const { access } = await add(jonas.uuid)
  const store = await openAs(url, jonas.token)
  // The answer is not used. The call brings the colleagues to the device, where the `load` below
  // finds them.
  await store.load('USERS', 'loadAllCollaborators', {}, undefined)
  const known = async () => (await store.load('USERS', 'load', {}, undefined)).map(({ fullname }) => fullname).sort()
  await soon(async () => expect(await known()).toEqual(['Jonas Weber', 'Kenji Sato', 'Mara Lindqvist']))

  const asGuest = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' }
  // Given before the two removals, so that Jonas has an access to the list at each step in
  // between.
  await ask('POST lists/:listAllId/accesses', asGuest, list)
  await ask('DELETE workspaces/:workspaceAllId/accesses/:accessAllId', { ...workspace, accessAllId: access.uuid })
  await ask('DELETE organizations/:organizationId/members/:userId', { ...organization, userId: jonas.userId })
  // Kenji was known through the workspace alone and has to go. Mara is in the list and stays.
  await soon(async () => expect(await known()).toEqual(['Jonas Weber', 'Mara Lindqvist']))
})

test.each([
  ['those around the list', 'GET workspaces/:workspaceAllId/accesses', ['Mara Lindqvist']],
  ['all of them', 'GET lists/:listAllId/accesses', 'NOT_AVAILABLE_OFFLINE'],
] as const)('members whose answer got lost are told of once it arrives: %s', async (_, request, atFirst) => {
  const { ask, url, listId, workspaceId, design, signInSample, faults } = await openOrganization()
  const access = { uuid: createUUID(), groupUUID: design.uuid, roleId: 'workspaceUser' }
  await ask('POST workspaces/:workspaceAllId/accesses', access, { workspaceAllId: workspaceId })
  // The store may ask for them as soon as it is open.
  faults.loseEach(name => name === request)
  const store = await openAs(url, signInSample())
  // Turns a refusal into its key, so that names and errors can be compared in the same way for
  // both rows of the table.
  const members = () =>
    store.load('ACCESSES_PER_LIST', 'resolveUsers', { listId }, { includeParentAccesses: true }).then(
      users => users.map(({ fullname }) => fullname),
      error => error.key,
    )
  expect(await members()).toEqual(atFirst)
  await store.connectionChecker.checkConnection()
  const news = expect.objectContaining({ resource: 'ACCESSES_PER_LIST', identifiers: { listId } })
  // While the answer is still being lost, a working connection alone is no reason to tell pages to
  // look again.
  expect(store.events).not.toContainEqual(news)

  faults.loseEach(() => false)
  await soon(async () => {
    // Checked anew in each try, since one check may come before the store has its answer.
    await store.connectionChecker.checkConnection()
    expect(store.events).toContainEqual(news)
  })
  expect(await members()).toEqual(['Mara Lindqvist', 'Jonas Weber'])
})

test('a device that has opened no list yet knows its own user, and colleagues once it has their answer', async () => {
  const { url, jonas, faults } = await openOrganization()
  const store = await openAs(url, jonas.token)
  // A `denyList` without groups leaves out nobody, so this filter gives all users the device
  // knows.
  const everybody = { userFilter: { mode: 'denyList' } }
  const ids = async () => (await store.load('USERS', 'filter', {}, everybody)).map(({ id }) => id)
  expect(await ids()).toEqual([jonas.userId])
  faults.cutNext('GET users/me/views/user-assignments/suggested-users')
  // The lost request gives an empty result instead of an error. That more is to come is told by
  // the event below.
  expect(await store.load('USERS', 'loadAllCollaborators', {}, undefined)).toEqual([])
  const news = { resource: 'USERS', changes: { reloadNeeded: true } }
  await soon(async () => {
    await store.connectionChecker.checkConnection()
    expect(store.events).toContainEqual(expect.objectContaining(news))
  })
  expect((await ids()).length).toBeGreaterThan(1)
})
