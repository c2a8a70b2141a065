import { range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { Activity } from '#contract/activities'
import { createUUID, makeRandom, type Random } from '#shared/utils/random'
import { openTalk, type Talk } from '../../server/activities/testing'
import type { Collaborators } from '../interfaces'
import { makeSynchronization } from '../sync/synchronization'
import { type OpenedStore, openStore } from '../sync/testing'
import { fetchLastWords } from './last-words'
import { activitiesOf } from './take'

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000 })

/** A device that keeps all that happens in the list and its workspace, and asks for a few at a time. */
async function openDevice({ url, listId, workspaceId }: Talk, token: string) {
  const store = await openStore({ url, token, pageLength: 7 })
  await store.command('syncAllUserResources', undefined)
  await soon(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  await store.synchronization.whenIdle()
  await store.synchronization.createListSynchronization({ listId, activitiesFilter: 0 })
  await store.synchronization.createWorkspaceSynchronization({ workspaceId, activitiesFilter: 0 })
  return store
}
async function catchUp({ synchronization }: OpenedStore, { listId, workspaceId }: Talk) {
  await synchronization.whenIdle()
  synchronization.triggerListSynchronization({ listId })
  synchronization.triggerWorkspaceSynchronization({ workspaceId })
  await synchronization.whenIdle()
}

function makeDoings({ act, addEntry, staged, titled, listId, workspaceId }: Talk, random: Random) {
  const [entries, comments]: [string[], Activity[]] = [[], []]
  const entry = () => ({ listId, uuid: random.pick(entries) })
  const words = () => ({
    message: `${random.pick(['Öl', 'öl', 'Milk'])} ${random.below(10)}`,
    parentUUID: comments.length ? random.pick(comments).uuid : null,
    // Some were written offline long ago, in the same moment.
    created_at: random.pick([undefined, '2020-01-01T00:00:00.000Z']),
  })
  const inList = () => ({ listId, uuid: random.pick(comments.filter(comment => comment.listId)).uuid })
  const doings = [
    async () => entries.push((await addEntry('Milk', staged(random.pick([0, 1] as const)))).uuid),
    async () => comments.push(await act('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, words())),
    async () => comments.push(await act('CREATE_WORKSPACE_COMMENT', { workspaceId, uuid: createUUID() }, words())),
    async () =>
      comments.push(
        await act(
          'CREATE_LIST_ENTRY_COMMENT',
          { listId, listEntryUuid: random.pick(entries), uuid: createUUID() },
          words(),
        ),
      ),
    () =>
      act('UPDATE_LIST_ENTRY', entry(), {
        ...titled(`Task ${random.below(10)}`),
        ...staged(random.pick([0, 1] as const)),
      }),
    () => act('UPDATE_LIST_ENTRY', entry(), staged(random.pick([0, 1] as const))),
    () => act('ADD_LIST_COMMENT_REACTION', inList(), { emoji: '👍' }),
    () => act('DEPRECATE_LIST_COMMENT', inList(), {}),
    () => act('COPY_LIST_ENTRIES', { listId }, { listEntryUuids: entries.slice(0, 2) }),
    async () => {
      const one = entry()
      await act('DEPRECATE_LIST_ENTRY', one, {})
      await act(random.pick(['RESTORE_LIST_ENTRY', 'DELETE_LIST_ENTRY'] as const), one, {})
    },
  ]
  // What was picked may be deleted by now.
  const tolerate = (error: { key?: string }) => expect(error.key).toBe('NOT_FOUND')
  return {
    entries,
    comments,
    async run(count: number) {
      for (const doing of [...doings.slice(0, 4), ...range(count).map(() => random.pick(doings))])
        await doing().catch(tolerate)
    },
  }
}

test.each([
  [1, 'the owner'],
  [2, 'somebody who sees open tasks only'],
])('seed %i: the copy answers as the server does to %s', async (seed, person) => {
  const talk = await openTalk()
  const random = makeRandom(seed)
  const { listId, workspaceId, list, field, stages } = talk
  const entryRestrictions = {
    filter: { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[0]], modus: 'contains' }] } },
  }
  const jonas = await talk.share('jonas', 'listUser', { entryRestrictions })
  await talk.act(
    'CREATE_WORKSPACE_ACCESS',
    { workspaceId },
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' },
  )
  const token = person === 'the owner' ? talk.signInSample() : jonas.token
  const { run, entries, comments } = makeDoings(talk, random)
  await run(20)
  const store = await openDevice(talk, token)
  const ask = talk.signIn(token)

  for (const _ of range(3)) {
    await catchUp(store, talk)
    await run(25)
    await catchUp(store, talk)
    for (const _ of range(15)) {
      const paged = {
        filter: random.below(6),
        skip: random.below(4),
        limit: random.pick([5, 1000]),
        query: random.pick([undefined, undefined, 'ÖL']),
      }
      const aimed = {
        ...paged,
        includeParentActivities: true,
        targetActivityUuid: random.pick([undefined, random.pick(comments).uuid]),
      }
      const levels = { created_in: random.pick([null, [0], [1], [2], [0, 2]]) }
      const ofWorkspace = { ...aimed, ...levels, includeDeprecatedActivities: random.next() < 0.5 }
      const held = { loadFromCache: true }
      expect(await store.load('LIST', 'loadActivities', { id: listId }, { ...aimed, ...levels, ...held })).toEqual(
        await ask('GET lists/:listAllId/activities', { ...list, ...aimed, ...levels }),
      )
      expect(await store.load('WORKSPACE', 'loadActivities', { id: workspaceId }, { ...ofWorkspace, ...held })).toEqual(
        await ask('GET workspaces/:workspaceAllId/activities', { workspaceAllId: workspaceId, ...ofWorkspace }),
      )
      expect(await store.load('CURRENT_USER', 'loadActivities', {}, { ...paged, ...levels, ...held })).toEqual(
        await ask('GET users/me/activities', { ...paged, ...levels }),
      )
      const uuid = random.pick(entries)
      const ofEntry = await ask('GET lists/:listAllId/entries/:entryAllId/activities', {
        ...list,
        entryAllId: uuid,
        ...aimed,
      })
      if (!ofEntry.error)
        expect(await store.load('LIST_ENTRY', 'loadActivities', { listId, uuid }, { ...aimed, ...held })).toEqual(
          ofEntry,
        )
      const latest = { workspaceIds: [workspaceId], filter: paged.filter }
      expect(await store.load('CURRENT_USER', 'loadLatestActivities', {}, latest)).toEqual(
        await ask('POST latest-activities', latest),
      )
    }
  }
  expect((await ask('GET lists/:listAllId/activities', list)).total).toBeGreaterThan(25)
  store.end()
})

test('a page lies around its target, and comments are found by query', async () => {
  const talk = await openTalk()
  const { act, listId } = talk
  const comments: Activity[] = []
  for (const number of range(40))
    comments.unshift(
      await act(
        'CREATE_LIST_COMMENT',
        { listId, uuid: createUUID() },
        { message: `Word ${number} ${number === 38 ? 'là' : 'here'}` },
      ),
    )
  await act('DEPRECATE_LIST_COMMENT', { listId, uuid: comments[0]?.uuid as string }, {})
  const store = await openDevice(talk, talk.signInSample())
  await catchUp(store, talk)
  const asked = { listAllId: listId, query: 'Word 38 la' }
  expect(await talk.signIn()('GET lists/:listAllId/activities', asked)).toMatchObject({ total: 1 })
  talk.faults.cut(true)
  const around = async (place: number) =>
    (
      await store.load(
        'LIST',
        'loadActivities',
        { id: listId },
        { filter: 2, targetActivityUuid: comments[place]?.uuid },
      )
    ).skipped
  expect([await around(30), await around(5)]).toEqual([17, 0])

  const term = (text: string, field = '<implicit>') => ({ field, term: text })
  const search = async (query: object) =>
    (await store.load('CURRENT_USER', 'luceneSearchComments', {}, { query, limit: 2 })).map(({ message }) => message)
  expect(await search({ left: term('word*'), operator: 'NOT', right: term('38') })).toEqual([
    'Word 37 here',
    'Word 36 here',
  ])
  expect(await search(term('word', 'title'))).toEqual([])

  const searchAll = () => store.load('CURRENT_USER', 'loadActivities', {}, { filter: 2, query: 'Word 38 la' })
  expect(await searchAll()).toMatchObject({ total: 1 })
  expect(await searchAll()).not.toHaveProperty('missingListIds')
  await store.command('deactivateListSyncForList', { listId })
  expect(await searchAll()).toMatchObject({ total: 0, missingListIds: [listId] })
  store.end()
})

test('an app with chats has the last word of each before they are copied', async () => {
  const { ask, url, signInSample } = await openTalk()
  const workspaceId = (await ask('POST workspaces', { name: 'Lunch', resourceType: 'groupChat' })).id
  for (const message of ['Noodles?', 'Yes'])
    await ask('POST users/me/workspaces/:workspaceAllId/activities', { message }, { workspaceAllId: workspaceId })
  const synchronization = (given: Collaborators) => ({
    ...makeSynchronization(given),
    ensureSynchronizations: async () => {},
  })
  const store = await openStore({ url, token: signInSample(), parts: { synchronization } })
  await store.command('syncAllUserResources', undefined)
  const fetchFor = async (appType: string) => {
    await fetchLastWords({ ...store, settings: { ...store.settings, appType } }, [{ workspaceId }])
    return activitiesOf(store.optimisticState.getData(), { workspaceId }).map(({ message }) => message)
  }
  expect([await fetchFor('todos'), await fetchFor('chat')]).toEqual([[], ['Yes']])
  store.end()
})

test('a feed of the server has the comment that it has not heard of yet', async () => {
  const { url, signInSample, addEntry, listId, faults } = await openTalk()
  const { uuid } = await addEntry('Milk')
  const store = await openStore({ url, token: signInSample() })
  await store.command('syncAllUserResources', undefined)
  faults.delay('POST users/me/lists/:listAllId/entries/:entryAllId/activities', 1500)
  const said = store.optimisticState.dispatch({
    action: 'CREATE_LIST_ENTRY_COMMENT',
    identifiers: { listId, listEntryUuid: uuid, uuid: createUUID() },
    payload: { message: 'Oat milk' },
    waitForServerResponse: true,
  } as never)
  const read = async (skip: number) => {
    const page = await store.load('LIST_ENTRY', 'loadActivities', { listId, uuid }, { filter: 0, skip, limit: 25 })
    return page.activities.map(({ message, id }) => [message, id !== undefined])
  }
  await soon(() => expect(store.optimisticState.isQueueEmpty()).toBe(false))
  expect([(await read(0))[0], await read(25)]).toEqual([['Oat milk', false], []])
  await said
  expect((await read(0)).filter(([message]) => message)).toEqual([['Oat milk', true]])
  store.end()
})
