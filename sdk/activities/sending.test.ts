/*
 * Runs client stores from `openStore` against a server from `openTalk`, and checks what each store
 * sends, holds and shows. A test changes something by an action of the store or by `act` and `ask`
 * on the server, then polls with `soon` until the queue, the memory or the device has followed.
 * Failures come from a stubbed `fetch` or from `faults.refuseNext`; a refused request also shows
 * what the store can answer from its own copy. Stores must have finished their sync before a test
 * relies on what they hold, hence the waits at the start of many tests.
 */
import { range } from 'es-toolkit'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ActionObject } from '#contract/define'
import type { Notification } from '#contract/notifications'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { openTalk } from '../../server/activities/testing'
import { openDisk } from '../storage/testing'
import { openStore } from '../sync/testing'

/**
 * Repeats the check until it no longer throws or rejects, so it may hold an `expect` and may be
 * async. The long limit leaves room for real requests and syncs.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000 })

test('when the third file of a comment fails, another attempt uploads that one alone', async () => {
  const { url, signInSample, listId, history } = await openTalk()
  const uploads: string[] = []
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    // Only requests with a form count as uploads: for others the first condition is true and
    // nothing is pushed. `push` returns the new length, so exactly the third upload is refused,
    // without reaching the server, and its name is noted all the same. The fourth goes through.
    if (!(init?.body instanceof FormData) || uploads.push((init.body.get('file') as File).name) !== 3)
      return fetch(address, init)
    return Response.json({ error: { code: 'D2', statusCode: 429 } }, { status: 429 })
  })
  const { optimisticState, command, load, end } = await openStore({ url, token: signInSample() })
  await command('syncAllUserResources', undefined)
  const enrichments = ['a', 'b', 'c'].map(name => ({
    type: 'File',
    uuid: createUUID(),
    fileUUID: createUUID(),
    fileBlob: new File([name], name),
  }))
  // Names the action in the queue, which `retryAction` needs below; the uuid in `identifiers` is
  // that of the comment.
  const uuid = createUUID()
  const identifiers = { listId, uuid: createUUID() }
  const action = {
    action: 'CREATE_LIST_COMMENT',
    identifiers,
    payload: { message: '', enrichments },
  } as unknown as ActionObject
  await optimisticState.dispatch({ ...action, uuid, manualErrorHandling: true })
  await soon(() => expect(optimisticState.getQueue()[0]?.error).toBeTruthy())
  // Read between the two attempts: a and b have their server file and have lost the blob, while c
  // still has its blob. That is the state from which the next attempt goes on.
  const shown = await load('CURRENT_USER', 'loadActivityEnrichments', {}, { listId, enrichmentTypes: ['File'] })
  expect(shown.map(({ file, fileBlob }) => [file?.fileName, fileBlob?.name])).toEqual([
    ['a', undefined],
    ['b', undefined],
    [undefined, 'c'],
  ])

  await optimisticState.retryAction({ uuid })
  await soon(() => expect(optimisticState.getQueue()).toEqual([]))
  vi.unstubAllGlobals()
  // c stands here twice, for the refused upload and for the one that worked; a second a or b would
  // mean that the progress was not saved.
  expect(uploads).toEqual(['a', 'b', 'c', 'c'])
  expect((await history()).at(-1)?.enrichments?.map(({ file }) => file?.fileName)).toEqual(['a', 'b', 'c'])
  end()
})

test('notifications arrive by themselves, are there offline, and all are read at once however many they are', async () => {
  const { url, act, listId, share, faults, ask } = await openTalk()
  const jonas = await share('jonas', 'listUser')
  const mention = (message: string) =>
    act('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message: `@jonas ${message}` })
  // Sent side by side, before the store of jonas is opened, so that they are old news to it and
  // don't come in as events.
  await Promise.all(range(210).map(() => mention('earlier')))
  const { optimisticState, SocketService, command, events, load, end } = await openStore({ url, token: jonas.token })
  await SocketService.getSparkId()
  await command('syncAllUserResources', undefined)
  const countNew = async () => (await load('MINIMAL_NEW_NOTIFICATIONS', 'load', {})).length
  // The 210 mentions and one notification of another type, the same one that is left over at the
  // end of this test.
  expect(await countNew()).toBe(211)
  // Of those nothing but their number is here: that is no empty inbox.
  faults.refuseNext('GET users/me/notifications', 'API_LIMIT_EXCEEDED')
  // Only the count was loaded so far, so with the server refusing, the load must fail rather than
  // resolve with an empty list.
  await expect(load('NOTIFICATIONS', 'load', {}, { limit: 10 })).rejects.toMatchObject({ key: 'API_LIMIT_EXCEEDED' })

  await mention('now')
  await soon(() =>
    expect(events).toContainEqual({
      name: 'legacyEvent',
      args: ['tavrik-received-new-notifications', [expect.objectContaining({ isNew: true })]],
    }),
  )
  const question = { notificationType: 'mention', skip: 1, limit: 3 }
  // Fills the copy with the newest ten. The question skips 1 and takes 3, so its answer lies
  // within them and can be given again without the server.
  await load('NOTIFICATIONS', 'load', {}, { limit: 10 })
  const online = await load('NOTIFICATIONS', 'load', {}, question)
  faults.refuseNext('GET users/me/notifications', 'API_LIMIT_EXCEEDED')
  // The same page as online, now from the copy. The count is 211 and the mention just sent, which
  // makes 212, far more than the copy holds in full; so there must be more results.
  expect(await load('NOTIFICATIONS', 'load', {}, question)).toEqual({
    ...online,
    newNotificationsCount: 212,
    thereAreMoreResults: true,
  })

  // The filter names a type and no ids, so it also reaches the mentions that were never loaded
  // here. Of 212 new ones 211 are mentions, which leaves 1.
  const payload = { where: { notificationType: 'mention' }, update: { isRead: true, isNew: false } }
  const action = { action: 'UPDATE_NOTIFICATIONS', identifiers: {}, payload } as unknown as ActionObject
  await optimisticState.dispatch({ ...action, uuid: createUUID(), waitForServerResponse: true })
  await soon(async () => expect(await countNew()).toBe(1))
  expect((await ask('GET users/me/notifications')).notifications).toEqual([])
  end()
})

test('what is held but gone from the server does not come back when all are archived', async () => {
  const { url, act, listId, share, faults } = await openTalk()
  const jonas = await share('jonas', 'listUser')
  await act('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message: '@jonas look' })
  const { optimisticState, inMemoryDb, load, end } = await openStore({ url, token: jonas.token })
  const [newest] = (await load('NOTIFICATIONS', 'load', {}, { limit: 10 })).notifications
  // A copy of the newest notification with the next higher id and a uuid of its own. It is put
  // into the store's memory alone, so the server knows nothing of it.
  const gone = { ...(newest as Notification), id: (newest?.id ?? 0) + 1, uuid: createUUID() }
  await inMemoryDb.update(step => step.set('NOTIFICATION', { id: gone.id }, gone))

  const update = { isDeprecated: true, isRead: true, isNew: false }
  // The limit is the id of the one that is gone, so both it and the real ones below it fall under
  // the update.
  const payload = { where: { lastNotificationId: gone.id }, update }
  const action = { action: 'UPDATE_NOTIFICATIONS', identifiers: {}, payload } as unknown as ActionObject
  await optimisticState.dispatch({ ...action, uuid: createUUID(), waitForServerResponse: true })
  await soon(() => expect(optimisticState.getQueue()).toEqual([]))
  // With the server refusing, the load has to answer from the copy. Otherwise the server's empty
  // answer could hide that the record is still held.
  faults.refuseNext('GET users/me/notifications', 'API_LIMIT_EXCEEDED')
  expect((await load('NOTIFICATIONS', 'load', {}, { limit: 10 })).notifications).toEqual([])
  end()
})

test('an inbox that was loaded again shows nothing offline of a place that the person had to leave', async () => {
  const { url, act, listId, share } = await openTalk()
  const jonas = await share('jonas', 'listUser')
  await act('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message: '@jonas the salaries' })
  const { load, inMemoryDb, end } = await openStore({ url, token: jonas.token })
  // Counts in memory instead of calling `load`, which would ask the server and change what is
  // being measured.
  const held = () => Object.keys(inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {}).length
  await load('NOTIFICATIONS', 'load', {}, { limit: 10 })
  expect(held()).toBe(2)
  // Neither of these asks for the whole of it.
  await load('NOTIFICATIONS', 'load', {}, { limit: 1 })
  // An answer to a filtered or shorter question lacks notifications that still exist. If the store
  // dropped what is missing from it, the count below would fall under 2.
  await load('NOTIFICATIONS', 'load', {}, { isRead: true })
  await load('NOTIFICATIONS', 'load', {}, { isDeprecated: true })
  expect(held()).toBe(2)

  await act('DELETE_LIST_ACCESS', { listId }, { uuid: jonas.accessUuid })
  // There are fewer than ten, so this answer is the whole inbox, and what is held but not in it
  // has to go.
  await load('NOTIFICATIONS', 'load', {}, { limit: 10 })
  // The inbox may have changed meanwhile: then it is asked for once more.
  await soon(() => expect(held()).toBe(0))
  end()
})

test('what was told of a task is counted no longer when the task leaves the sight of its reader', async () => {
  const { url, ask, act, list, listId, field, share } = await openTalk()
  const people = `${field('assignments').uuid}_persons` as const
  // Jonas sees only the tasks that are assigned to him, so a change of the assignment alone
  // decides whether he sees one.
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const task = { listId, uuid: createUUID() }
  await ask('POST lists/:listAllId/entries', { uuid: task.uuid, ...toValue(people, [jonas.userId]) }, list)
  const { load, inMemoryDb, end } = await openStore({ url, token: jonas.token })
  // The list must be held before the comment is made, since this test is about a reader who keeps
  // the list; the next one covers a reader who doesn't.
  await soon(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  const countNew = async () => (await load('MINIMAL_NEW_NOTIFICATIONS', 'load', {})).length
  // Taken as a base instead of a fixed number, because sharing the list and assigning the task may
  // have told jonas something already.
  const before = await countNew()
  const comment = { listId, listEntryUuid: task.uuid, uuid: createUUID() }
  await act('CREATE_LIST_ENTRY_COMMENT', comment, { message: '@jonas yours?' })
  await soon(async () => expect(await countNew()).toBe(before + 1))

  // Clears the assignment. The task still exists, but it no longer passes the filter of jonas.
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(people, []), { ...list, entryAllId: task.uuid })
  const countThere = async () => (await jonas.ask('GET users/me/new-notifications-in-minimal-format')).length
  // Makes sure first that the server itself counts less. Without this the next check could pass
  // with both sides still at the old number.
  expect(await countThere()).toBeLessThan(before + 1)
  await soon(async () => expect(await countNew()).toBe(await countThere()))
  end()
})

test.each(['no longer theirs', 'hidden from them'])(
  'what was told of a task that is %s goes also where its list is not kept, and was read before',
  async fate => {
    const { url, ask, act, list, listId, field, share } = await openTalk()
    const people = `${field('assignments').uuid}_persons` as const
    // With `containsCurrentUser` jonas sees his own tasks, with `empty` only those of nobody.
    // Switching to the second hides his task without touching it.
    const shows = (modus: string) => ({
      entryRestrictions: { filter: { AND: { TERMS: [{ elementId: field('assignments').id, modus }] } } },
    })
    const jonas = await share('jonas', 'listUser', shows('containsCurrentUser'))
    const { uuid } = await ask(
      'POST lists/:listAllId/entries',
      { uuid: createUUID(), ...toValue(people, [jonas.userId]) },
      list,
    )
    const { command, inMemoryDb, synchronization, SocketService } = await openStore({ url, token: jonas.token })
    await command('syncAllUserResources', undefined)
    await SocketService.getSparkId()
    // From here on the store doesn't keep this list, so it can't learn from its entries that the
    // task has gone out of sight.
    await synchronization.deactivateListSynchronization({ listId })
    // The messages of all held notifications, read and unread. A count of the new ones would not
    // do, because the one in question is marked as read below.
    const held = () =>
      Object.values(inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {}).map(each => each.activityMessage)
    await act(
      'CREATE_LIST_ENTRY_COMMENT',
      { listId, listEntryUuid: uuid, uuid: createUUID() },
      { message: '@jonas yours?' },
    )
    await soon(() => expect(held()).toContain('@jonas yours?'))
    // Marked on the server by jonas himself. It is then no longer among the new ones, so a store
    // that only refreshed those would keep its text.
    await jonas.ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })

    // The first way changes the task, the second the access of jonas. Each must remove the
    // notification from the copy.
    if (fate === 'no longer theirs')
      await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(people, []), { ...list, entryAllId: uuid })
    else
      await ask('PUT lists/:listAllId/accesses/:accessAllId', shows('empty'), {
        ...list,
        accessAllId: jonas.accessUuid,
      })
    await soon(() => expect(held()).not.toContain('@jonas yours?'))
  },
)

test.each(['left', 'archived'])(
  'nothing of a list that was %s can be read offline, although nobody opened the inbox since',
  async fate => {
    const { url, act, listId, share } = await openTalk()
    const jonas = await share('jonas', 'listUser')
    const { inMemoryDb, command, end } = await openStore({ url, token: jonas.token })
    await command('syncAllUserResources', undefined)
    // Looks straight into memory: loading the inbox here would clean up the copy and prove nothing
    // about what happens by itself.
    const held = () =>
      Object.values(inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {}).map(each => each.activityMessage)
    await act('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message: '@jonas the salaries' })
    await soon(() => expect(held()).toContain('@jonas the salaries'))

    // Leaving takes the access from jonas alone, while archiving changes the list for everybody.
    // Both must empty his copy.
    if (fate === 'left') await act('DELETE_LIST_ACCESS', { listId }, { uuid: jonas.accessUuid })
    else await act('DEPRECATE_LIST', { id: listId }, {})
    await soon(() => expect(held()).toEqual([]))
    // The short list of new ones is held apart from the full records, so it has to be emptied as
    // well.
    await soon(() => expect(inMemoryDb.getData().get('MINIMAL_NEW_NOTIFICATIONS', {})).toEqual([]))
    end()
  },
)

test('a device that holds more than 1000 notifications starts with the newest 200', async () => {
  const { url, signInSample } = await openTalk()
  // Both stores get the same disk, so the second starts with what the first has written.
  const options = { url, token: signInSample(), disk: openDisk() }
  const first = await openStore(options)
  // `range` leaves out its end: the ids are 1 to 1500, and the newest 200 of them are 1301 to
  // 1500.
  const notifications = range(1, 1501).map(
    id => [id, { id, uuid: String(id), notificationType: 'mention' } as Notification] as const,
  )
  await first.inMemoryDb.update(step => step.set('NOTIFICATIONS', {}, Object.fromEntries(notifications)))
  first.end()
  const { inMemoryDb, end } = await openStore(options)
  // Reads the device itself, not the memory, so the older records must really be deleted there.
  await soon(async () =>
    expect(((await inMemoryDb.device.getAll('notifications')) as Notification[]).map(({ id }) => id)).toEqual(
      range(1301, 1501),
    ),
  )
  end()
})

test.each([
  ['its answer is late', false],
  ['its answer is lost, and somebody has reacted to it when it is sent again', true],
])('a comment counts once where its entry was brought up to date first: %s', async (_case, isLost) => {
  const { url, signInSample, listId, act, addEntry } = await openTalk()
  const entry = { listId, uuid: (await addEntry('Milk')).uuid }
  const store = await openStore({ url, token: signInSample() })
  onTestFinished(store.end)
  const { optimisticState, inMemoryDb, synchronization } = store
  await store.command('syncAllUserResources', undefined)
  await soon(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  await inMemoryDb.ensureListStateIsLoaded({ listId })
  await synchronization.whenIdle()
  // With the socket closed no news arrives from it; the entry's new count comes by the sync that
  // the stub below starts.
  store.SocketService.close()
  const counted = () => inMemoryDb.getData().get('LIST_ENTRY', entry)?.comment_count ?? 0

  const comment = { listId, uuid: createUUID() }
  const { fetch } = globalThis
  let isFirst = true
  // The request reaches the server first, so the comment exists there. Its answer is then held
  // back until a sync has brought the entry with a count of 1. If the answer added one more, the
  // store would show 2.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const answer = await fetch(address, init)
    if (!isFirst || !address.endsWith(`${entry.uuid}/activities`)) return answer
    // Must be set before the waits below, so that a repeated request passes through untouched.
    isFirst = false
    synchronization.eventuallySynchronizeListEntries({ listId })
    await soon(() => expect(counted()).toBe(1))
    if (!isLost) return answer
    // The reaction changes the comment on the server, so what the second attempt gets back is no
    // longer the comment as it was first created.
    await act('ADD_LIST_COMMENT_REACTION', comment, { emoji: '👍' })
    // `fetch` rejects with a TypeError when the network fails, so to the store this looks like a
    // lost connection, and the action is sent again.
    throw new TypeError('Lost')
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await optimisticState.dispatch({
    action: 'CREATE_LIST_ENTRY_COMMENT',
    identifiers: { ...comment, listEntryUuid: entry.uuid },
    payload: { message: 'Two litres' },
    uuid: createUUID(),
    waitForServerResponse: true,
  } as never)
  await soon(() => expect(optimisticState.getQueue()).toEqual([]))
  // Checked both in the copy and in the state with the queued actions laid over it; either could
  // count the comment twice.
  expect([counted(), optimisticState.getData().get('LIST_ENTRY', entry)?.comment_count]).toEqual([1, 1])
})

test('what was said about a task before it could be sent stands behind the word that it was created', async () => {
  const { url, signInSample, listId, titled, history } = await openTalk()
  const { optimisticState, inMemoryDb, command, end } = await openStore({ url, token: signInSample() })
  onTestFinished(end)
  await command('syncAllUserResources', undefined)
  await soon(() => expect(inMemoryDb.isListAvailableOffline({ listId })).toBe(true))
  const uuid = createUUID()
  const dispatch = (action: string, identifiers: object, payload: object) =>
    optimisticState.dispatch({ action, identifiers: { listId, ...identifiers }, payload, uuid: createUUID() } as never)
  await dispatch('CREATE_LIST_ENTRY', { uuid }, titled('Milk'))
  // Dated a minute back, and so before the time at which the server creates the entry. Sorted by
  // that time, it would stand ahead of the creation.
  const written = { message: 'Two litres', created_at: new Date(Date.now() - 60_000).toISOString() }
  await dispatch('CREATE_LIST_ENTRY_COMMENT', { listEntryUuid: uuid, uuid: createUUID() }, written)
  await soon(() => expect(optimisticState.getQueue()).toEqual([]))
  // The creation has no message and is shown as 'created'. Only the last two activities are
  // compared, since the history may begin with others.
  expect((await history()).slice(-2).map(({ message }) => message ?? 'created')).toEqual(['created', 'Two litres'])
})
