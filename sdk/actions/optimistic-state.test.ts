/*
 * Follows changes through a store with a test server and a test disk: shown at once, queued, kept,
 * sent, answered, refused, dropped, taken back. The server is steered by `hold`, `cut`,
 * `refuseNext` and `loseAnswers`, and `look` lets the store find out about the connection. Results
 * are read in three places: what the store shows and queues, what the server heard and carried
 * out, and what the disk keeps. A restart is `end` followed by `open` with the same disk and
 * server.
 */
import { omit } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { maxActionsAtOnce } from '#contract/socket'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { SettingsChange } from '#shared/settings/chat-settings'
import type { AnyAction } from '../interfaces'
import { openDisk, openServer, openStore } from './testing'

const listId = 1
const update = (payload: EntryValues, uuid = 'aa'): AnyAction => ({
  action: 'UPDATE_LIST_ENTRY',
  identifiers: { listId, uuid },
  payload,
})
const rename = (title: string, uuid?: string) => update({ title_text: title }, uuid)
/**
 * Gives the key of an error, such as "NOT_FOUND", or its name where it has no key, such as
 * "QuotaExceededError". Success gives undefined, so a promise that was to fail and did not is
 * noticed.
 */
const errorOf = (promise: Promise<unknown>) =>
  promise.then(
    () => undefined,
    error => error.key ?? error.name,
  )
/**
 * Without a number it gives way once to timers that are due. The few milliseconds used elsewhere
 * give a request that must not go out the time to show itself.
 */
const pause = (milliseconds = 0) => new Promise(resolve => setTimeout(resolve, milliseconds))

/** With the entries "aa" and "bb". */
async function open(given: Parameters<typeof openStore>[0] = {}) {
  const server = given.server ?? openServer()
  // A server that is handed over by a test with a restart has these entries already, and they have
  // to keep what was sent to them before.
  for (const uuid of ['aa', 'bb']) if (!server.all().has(uuid)) server.create(uuid, { title_text: uuid })
  const here = await openStore({ ...given, server })
  const told: string[] = []
  // Lists the titles in the order in which changes are told. Whatever has no title afterwards
  // counts as "gone".
  here.store.onChange(changes =>
    told.push(...changes.map(({ after }) => (after as { title_text?: string })?.title_text ?? 'gone')),
  )
  return { ...here, told, title: (uuid = 'aa') => here.entry(uuid)?.title_text }
}

test('a change is shown at once, and the answer takes its place without a sign', async () => {
  const { dispatch, server, entry, whenIdle, confirmed, told } = await open()
  const release = server.hold()
  expect(await dispatch(rename('Bread'))).toMatchObject({ entry: { title_text: 'Bread' } })
  await dispatch(rename('Milk', 'bb'))
  expect([entry('aa')?.title_text, server.all().get('aa')?.title_text]).toEqual(['Bread', 'aa'])
  release()
  await whenIdle()
  // Both layers must agree with the server: the confirmed data, and what is shown on top of it.
  // Anything left over from the optimistic change, such as a local time stamp, would make the
  // second differ.
  expect(confirmed().get('LIST_ENTRY', { listId, uuid: 'aa' })).toEqual(server.all().get('aa'))
  expect(entry('aa')).toEqual(server.all().get('aa'))
  // If the optimistic change were taken away before the answer is in its place, the old titles
  // "aa" and "bb" would be told in between.
  expect(new Set(told)).toEqual(new Set(['Bread', 'Milk']))
})

test('two actions that name themselves by nothing are two, and no repeat', async () => {
  const { store, server, whenIdle } = await open()
  // Goes to the store without a `uuid`. If two missing ones counted as equal, the second change
  // would pass for a repeat and "bb" would keep its title.
  for (const uuid of ['aa', 'bb']) await store.dispatch(rename('Milk', uuid) as never)
  await whenIdle()
  expect(['aa', 'bb'].map(uuid => server.all().get(uuid)?.title_text)).toEqual(['Milk', 'Milk'])
})

test('whoever follows the changes has in the end what the server has, to the last time stamp', async () => {
  const { dispatch, server, store, whenIdle } = await open()
  const followed = new Map<string, unknown>()
  store.onChange(changes => {
    // A later change replaces an earlier one of the same uuid, so the map ends with the last state
    // told for each entry.
    for (const { identifiers, after } of changes) followed.set((identifiers as { uuid: string }).uuid, after)
  })
  const release = server.hold()
  await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: 'cc' }, payload: { title_text: 'New' } })
  await dispatch(rename('Newer', 'cc'))
  await dispatch(rename('Last'))
  release()
  await whenIdle()
  // Whole entries are compared. A follower that heard of the optimistic change, but not of what
  // the server made of it, would be left with other time stamps.
  expect(followed).toEqual(new Map(['cc', 'aa'].map(uuid => [uuid, server.all().get(uuid)])))
})

test('what others change lies beneath what is not sent yet', async () => {
  const { dispatch, server, entry, look, synchronize, whenIdle } = await open()
  server.cut(true)
  await look()
  await dispatch(rename('Mine'))
  server.change('aa', { title_text: 'Theirs', stage_categories: [2] })
  // Brings both foreign values, but the unsent change covers the title alone: "Mine" stays on top
  // while the category 2 shows through. Sending it later must not undo the category either.
  await synchronize()
  expect(entry('aa')).toMatchObject({ title_text: 'Mine', stage_categories: [2] })
  server.cut(false)
  await look()
  await whenIdle()
  expect(server.all().get('aa')).toMatchObject({ title_text: 'Mine', stage_categories: [2] })
})

// One and the same refusal with three sets of options. By default the change stays and its promise
// remains open; with either option the promise fails at once and the title goes back to "aa".
test.each([
  ['stays with its error, until somebody drops it', {}, { title: 'New.', error: 'pending' }],
  ['goes without a word', { failSilently: true }, { title: 'aa', error: 'API_LIMIT_EXCEEDED' }],
  [
    'goes back to whoever waits for it and shows it',
    { manualErrorHandling: true },
    { title: 'aa', error: 'API_LIMIT_EXCEEDED' },
  ],
])('a refused change %s', async (_case, options, { title: left, error }) => {
  const { dispatch, store, server, title } = await open()
  server.refuseNext('API_LIMIT_EXCEEDED')
  const answer = errorOf(dispatch(rename('New.'), { waitForServerResponse: true, ...options }))
  // Tells an open promise from a settled one: 50 milliseconds without an outcome count as
  // "pending".
  expect(await Promise.race([answer, pause(50).then(() => 'pending')])).toBe(error)
  expect(title()).toBe(left)

  const [failed] = store.getQueue()
  // Only the first case leaves something in the queue, and the rest is about that.
  if (!failed) return
  // The title stays whole as `displayString`, while the full stop at its end is taken off for
  // `value`: "New." becomes "New".
  expect(await store.getActionErrorDetails(failed)).toMatchObject({
    translateId: 'STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED_WITH_VALUE',
    translateValues: { displayString: 'New.', value: 'New' },
    code: 'D2',
  })
  // Dropping also ends the waiting: the promise that was open until now fails with the key of the
  // refusal.
  await store.dropAction(failed)
  expect([await answer, title(), store.isQueueEmpty()]).toEqual(['API_LIMIT_EXCEEDED', 'aa', true])
})

// The server says "NOT_FOUND" to all three. The second names its entry by `entryId` in the payload
// and not in its identifiers. For a creation the answer can not mean that its entry was deleted,
// so the flag is undefined there.
test.each([
  ['an entry that somebody has deleted is gone', rename('New'), true],
  [
    'so is one that was to repeat',
    {
      action: 'CREATE_RECURRENCE_RULE',
      identifiers: { listId },
      payload: { elementId: 1, entryId: 'aa', rule: { frequency: 'daily', interval: 1 } },
    },
    true,
  ],
  [
    'a new entry that the server refuses is not',
    { action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: 'cc' }, payload: { title_text: 'New' } },
    undefined,
  ],
] as [string, AnyAction, true | undefined][])('%s', async (_case, action, isEntryGone) => {
  const { dispatch, store, server } = await open()
  // It is also asked for the entry.
  server.refuseNext('NOT_FOUND', 10)
  await dispatch(action)
  // The dispatch is over before the refusal comes, so the error has to be waited for before its
  // details can be asked for.
  await expect.poll(() => store.getQueue()[0]?.error).toBeTruthy()
  expect((await store.getActionErrorDetails(store.getQueue()[0] as QueuedAction)).isEntryGone).toBe(isEntryGone)
})

test('a failed change holds back the later ones, an upload does not, and a retry lets all go on', async () => {
  const { dispatch, store, server, whenIdle } = await open()
  const release = server.hold()
  // Not awaited, as its answer is held back until `release`.
  void dispatch({ action: 'UPLOAD_USER_FILE', identifiers: {}, payload: { file: new File([], 'a') } }, { priority: -1 })
  await expect.poll(() => server.heard).toHaveLength(1)
  await dispatch(rename('One'))
  await dispatch(rename('Two'))
  await expect.poll(() => server.heard).toHaveLength(2)
  await pause(5)
  // The upload and "One" are under way. A third request would mean that "Two" had overtaken the
  // change before it.
  expect(server.heard).toHaveLength(2)

  // Meant for the two held requests, the upload and "One". If "Two" went out after the failure of
  // "One", no refusal would be left for it, and it would show up in `carriedOut`.
  server.refuseNext('LIST_ELEMENT_DESCRIPTION_TOO_LONG', 2)
  release()
  await expect.poll(() => store.getQueue().some(({ error }) => error)).toBe(true)
  await pause(5)
  expect(server.carriedOut).toEqual([])
  for (const { uuid } of store.getQueue()) await store.retryAction({ uuid })
  await whenIdle()
  expect(server.all().get('aa')?.title_text).toBe('Two')
})

test.each(['again', 'after a restart'])(
  'what can not be shown at once fails without a connection, and goes out when there is one %s',
  async when => {
    const disk = openDisk()
    const { dispatch, store, server, look, whenIdle, end } = await open({ disk })
    server.cut(true)
    await look()
    const [upload] = ['a', 'b'].map(name =>
      dispatch({ action: 'UPLOAD_USER_FILE', identifiers: {}, payload: { file: new File([], name) } }),
    )
    await expect.poll(() => store.getQueue().map(({ error }) => error?.code)).toEqual(['S6', 'S6'])
    // Both have failed without a single request, because the store knew that there was no
    // connection.
    expect(server.heard).toEqual([])
    server.cut(false)
    // On the same page the promise of the first upload is still open and gets its answer. After a
    // restart nobody holds that promise any more, and the uploads have to come from the disk.
    if (when === 'again') {
      await look()
      expect(await upload).toBeTruthy()
      await whenIdle()
    } else {
      end()
      await (await open({ disk, server })).whenIdle()
    }
    // Each upload went out once, and neither an action nor its state is left on the disk to be
    // sent again.
    expect([server.heard.length, disk.kept.actions.size, disk.kept.states.size]).toEqual([2, 0, 0])
  },
)

test('a change whose requests got lost on a bad line goes out again by itself, but not for ever', async () => {
  // Only the clock is faked, since it decides when the next attempt is due. `setTimeout` stays
  // real, as `pause` needs it.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { dispatch, store, server, look, whenIdle } = await open()
  const errors = () => store.getQueue().map(({ error }) => error?.code)
  const lookAfter = async (seconds: number) => {
    vi.setSystemTime(Date.now() + seconds * 1000)
    await look()
    await pause(5)
    // Goes on when the queue is empty or its first change has an error again, which means that an
    // attempt started by this look is over.
    await expect.poll(() => !errors().length || errors()[0]).toBeTruthy()
  }
  server.loseAnswers(true)
  await dispatch(rename('One'))
  await dispatch(rename('bb', 'bb'))
  // "bb" has no error of its own; it waits behind the change that failed.
  await expect.poll(errors).toEqual(['S6', undefined])
  // Each request that gets lost leads to another look at the connection.
  const count = server.heard.length
  // Nine looks while the clock stands still must send nothing. Otherwise each lost request, by
  // leading to another look, would bring about the next one without end.
  for (let looks = 0; looks < 9; looks++) await lookAfter(0)
  expect(server.heard).toHaveLength(count)
  await lookAfter(15)
  // After 15 seconds exactly one more request has gone out, and it was lost as well.
  await expect.poll(() => [errors(), server.heard.length]).toEqual([['S6', undefined], count + 1])
  server.loseAnswers(false)
  await lookAfter(15)
  await whenIdle()

  server.loseAnswers(true)
  await dispatch(rename('Two'))
  await expect.poll(errors).toEqual(['S6'])
  const before = server.heard.length
  // Twenty looks a minute apart would leave time for twenty attempts, but only four are made.
  // After that the change stays in the queue with its error.
  for (let looks = 0; looks < 20; looks++) await lookAfter(60)
  expect([errors(), server.heard.length]).toEqual([['S6'], before + 4])
})

test('an upload whose page goes again and again, and whose answers get lost then, is sent without being asked for', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const disk = openDisk()
  const server = openServer()
  const release = server.hold()
  const reopen = async () => {
    // Taken before the page opens, so that `isSent` checks for exactly one request more by this
    // page.
    const count = server.heard.length
    const here = await open({ disk, server })
    return { ...here, isSent: () => expect.poll(() => server.heard).toHaveLength(count + 1) }
  }
  const first = await reopen()
  const upload = { action: 'UPLOAD_USER_FILE', identifiers: {}, payload: { file: new File([], 'a') } } as const
  // The answer is held back, so waiting for it here would never end.
  await first.dispatch(upload, { waitForServerResponse: false })
  await first.isSent()
  first.end()
  const second = await reopen()
  await second.isSent()
  const attempts = () => [...disk.kept.states.values()].map(({ state }) => state.attemptCount)
  // The count is kept on the disk and goes on from page to page: one attempt by the first page,
  // one by the second.
  expect(attempts()).toEqual([2])
  // While the second page stays open the count goes back to 0, so the pages that closed early do
  // not use up the attempts that are left for lost answers.
  await expect.poll(attempts, { timeout: 5000 }).toEqual([0])
  second.end()

  const { store, look, whenIdle } = await reopen()
  server.loseAnswers(true)
  release()
  await expect.poll(() => store.getQueue().map(({ error }) => error?.code)).toEqual(['S6'])
  server.loseAnswers(false)
  await look()
  // A look right after the loss comes too early for another attempt; 15 seconds later it is due.
  vi.setSystemTime(Date.now() + 15_000)
  await look()
  await whenIdle()
  // Several requests went out for it over three pages, but the upload was carried out once.
  expect(server.carriedOut).toHaveLength(1)
})

test('a change whose page was gone before its first answer, and whose next one gets lost, is sent once more', async () => {
  const disk = openDisk()
  const server = openServer()
  const release = server.hold()
  const first = await open({ disk, server })
  await first.dispatch(rename('One'))
  await expect.poll(() => server.heard).toHaveLength(1)
  first.end()
  const { store, look, whenIdle } = await open({ disk, server })
  await expect.poll(() => server.heard).toHaveLength(2)
  server.loseAnswers(true)
  // Answers are lost until the change has a `retryCount`, and arrive from then on. Doing this on
  // every change of the queue hits the moment between the lost request and its repetition.
  store.onQueueChange(() => server.loseAnswers(!store.getQueue()[0]?.retryCount))
  release()
  await look()
  await whenIdle()
  expect(server.all().get('aa')?.title_text).toBe('One')
})

test('whoever needs the server while nobody knows that it is back is not refused', async () => {
  const { dispatch, server, look, title } = await open()
  server.cut(true)
  await look()
  server.cut(false)
  // No `look` has followed the return of the server, so the store still takes itself to be cut
  // off. Somebody who waits for the answer must lead to an attempt, not to a refusal.
  await dispatch(rename('Saved'), { waitForServerResponse: true, manualErrorHandling: true })
  expect([title(), server.all().get('aa')?.title_text]).toEqual(['Saved', 'Saved'])
})

test('an entry that was made without a connection, and repeats, is still an entry of its own', async () => {
  const { dispatch, server, look, entry } = await open()
  server.cut(true)
  await look()
  await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: 'cc' }, payload: { title_text: 'New' } })
  const rule = { frequency: 'weekly', type: 'task', dateTimeStart: '2031-03-03T00:00:00.000Z' }
  // Both actions are still unsent, the rule behind the creation. The server has never seen "cc",
  // yet the entry has to keep an occurrence with an id.
  await dispatch({
    action: 'CREATE_RECURRENCE_RULE',
    identifiers: { listId },
    payload: { elementId: 1, entryId: 'cc', rule },
  })
  // Those that are only worked out have none.
  expect(entry('cc')?.occurrence?.id).toBeTruthy()
})

test('nobody is told that a change is kept when the disk is full', async () => {
  const { dispatch, disk, title, store, whenIdle } = await open()
  disk.fill(true)
  // The error of the disk itself reaches the caller. The title and the queue are as before, since
  // a change left on the screen would look as if it were kept.
  expect(await errorOf(dispatch(rename('Lost')))).toBe('QuotaExceededError')
  expect([title(), store.isQueueEmpty()]).toEqual(['aa', true])
  disk.fill(false)
  await dispatch(rename('Kept'))
  await whenIdle()
  expect(title()).toBe('Kept')
})

test('after an expired session the changes of a person wait until that person is back', async () => {
  const { dispatch, store, server, title, events, whenIdle, disk } = await open()
  server.refuseNext('SESSION_EXPIRED')
  await dispatch(rename('Mara'))
  await expect.poll(() => events).toContainEqual({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
  // The refusal does not take the change back: it stays on the screen as long as its person is the
  // owner.
  expect(title()).toBe('Mara')

  await store.setOwner(null)
  await store.setOwner('jonas')
  // Jonas sees neither the title nor the queued change of Mara, and nothing of hers is sent in his
  // name.
  expect([title(), store.isQueueEmpty(), server.carriedOut]).toEqual(['aa', true, []])
  const release = server.hold()
  const answer = errorOf(dispatch(rename('Jonas'), { waitForServerResponse: true }))
  // The first request was the refused one of Mara, the second is the one of Jonas, whose answer is
  // held back.
  await expect.poll(() => server.heard).toHaveLength(2)

  // The owner changes while the request of Jonas is under way, so his caller gets an error instead
  // of an answer that comes under somebody else.
  await store.setOwner('mara')
  release()
  expect(await answer).toBe('UNAUTHENTICATED')
  await whenIdle()
  // The change of Mara has been sent and has left the disk. The one action still kept is that of
  // Jonas, which waits for his return.
  expect([title(), disk.kept.actions.size]).toEqual(['Mara', 1])
})

test('a form that waits while the session expires gets its answer when its person has signed in again', async () => {
  const { dispatch, store, server, events } = await open()
  server.refuseNext('SESSION_EXPIRED')
  // `manualErrorHandling` hands other refusals back at once. An expired session is different: the
  // promise stays open while the owner is null and is answered after Mara is back.
  const answer = dispatch(rename('Mara'), { waitForServerResponse: true, manualErrorHandling: true })
  await expect.poll(() => events).toContainEqual({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
  // As signing in does it.
  await store.setOwner(null)
  await store.setOwner('mara')
  expect(await answer).toMatchObject({ entry: { title_text: 'Mara' } })
})

test('nobody takes back what somebody else did, and of that only what is unsent stays on the device', async () => {
  const { dispatch, store, server, look, whenIdle, disk, title } = await open()
  await dispatch(rename('Sent'))
  await whenIdle()
  server.cut(true)
  await look()
  await dispatch(rename('Unsent'))
  const [unsent] = store.getQueue() as [QueuedAction]
  await store.setOwner('jonas')
  // For anybody but its owner the change does not exist, so the error is the same as for an
  // unknown one.
  expect(await errorOf(store.revertAction(unsent))).toBe('NOT_FOUND')
  // Two changes were made. What is needed to take back the sent one is gone with the change of
  // owner, while the unsent one keeps it, so that Mara can still undo it.
  expect([...disk.kept.changes.values()].map(({ uuid }) => uuid)).toEqual([unsent.uuid])
  await store.setOwner('mara')
  await store.revertAction(unsent)
  expect(title()).toBe('Sent')
})

test('what a change made may arrive before its answer, and nothing is logged', async () => {
  const { dispatch, server, synchronize, entry } = await open()
  const log = vi.spyOn(console, 'error').mockClear()
  // Never released, so the creation gets no answer in this test.
  server.hold()
  await dispatch({
    action: 'CREATE_LIST_ENTRIES_BULK',
    identifiers: { listId },
    payload: { entries: [{ uuid: 'cc' }] },
  })
  // Plays what the held request would have done. The entry thus comes by synchronizing while its
  // creation still waits in the queue.
  server.create('cc')
  await synchronize()
  expect([entry('cc'), log.mock.calls]).toEqual([server.all().get('cc'), []])
})

const leaving = (password: string): AnyAction => ({
  action: 'UNINSTALL_APP',
  identifiers: {},
  payload: { appType: 'todos', password },
})

test('a secret is sent, but stands nowhere else, and is asked for again after a restart', async () => {
  const disk = openDisk()
  const { dispatch, store, server, look, end } = await open({ disk })
  const seen: unknown[] = []
  // Copied at the moment it is told, as a later change of the same object could hide that the
  // password was in it.
  store.onQueueChange(change => seen.push(structuredClone(change)))
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  server.refuseNext('PASSWORD_CHECK_FAILED', 2)
  void dispatch(leaving('hidden')).catch(() => {})
  await expect.poll(() => store.getQueue()[0]?.error).toBeTruthy()
  // Shows that the password really went out. Without this the check below would also pass if it
  // had been lost on the way.
  expect(JSON.stringify(server.heard)).toContain('hidden')
  expect(
    JSON.stringify([
      seen,
      store.getQueue(),
      [...disk.kept.actions.values()],
      [...disk.kept.changes.values()],
      log.mock.calls,
    ]),
  ).not.toContain('hidden')

  end()
  const again = await open({ disk, server })
  const [waiting] = again.store.getQueue() as [QueuedAction]
  // The password was not on the disk, so the action comes back with an error and the name of what
  // it lacks, and is not sent by itself.
  expect(waiting).toMatchObject({ missingSecrets: ['password'], error: {} })
  await again.store.retryAction(waiting)
  // A retry that brings no password sends nothing that the server could carry out.
  expect(server.carriedOut).toEqual([])
  await again.store.retryAction({ ...waiting, secrets: { password: 'right' } })
  await again.whenIdle()
  expect(JSON.stringify(server.heard.at(-1))).toContain('right')

  server.cut(true)
  await look()
  // Without a connection such an action is refused at once. Queued, it would be kept without its
  // password and could not go out by itself.
  expect(await errorOf(dispatch(leaving('hidden')))).toBe('NOT_AVAILABLE_OFFLINE')
})

test('a page that asks again, because another store took over, changes nothing twice', async () => {
  const disk = openDisk()
  const first = await open({ disk })
  // The fixed uuid is what makes the later dispatches repeats of this one.
  const given = { ...rename('Once'), uuid: 'the-same' } as never
  first.server.cut(true)
  await first.look()
  await first.store.dispatch(given)
  first.end()

  const second = await open({ disk, server: first.server })
  await second.store.dispatch(given)
  // The second store has read the action from the disk and recognizes it by its uuid.
  expect(second.store.getQueue()).toHaveLength(1)
  first.server.cut(false)
  await second.look()
  await second.whenIdle()
  // By now the action is sent and gone from the queue, so the queue alone can not tell that this
  // is a repeat.
  await second.store.dispatch(given)
  expect([second.store.isQueueEmpty(), second.server.carriedOut]).toEqual([true, ['the-same']])
})

test('undo and redo go on after a restart, for what was sent, what was not, and what was done together', async () => {
  const disk = openDisk()
  const { dispatch, store, server, look, whenIdle, end } = await open({ disk })
  const transaction = store.beginTransaction()
  await dispatch(rename('One'), transaction)
  await dispatch(rename('Two', 'bb'), transaction)
  // Nothing of an open transaction is on the disk; a page that ends before the commit leaves no
  // half of it behind.
  expect(disk.kept.actions.size).toBe(0)
  await store.commitTransaction({ ...transaction, waitForServerResponse: true })
  expect(server.heard.map(([name]) => name)).toEqual(['POST actions'])
  await whenIdle()
  const together = [...disk.kept.changes.values()].map(({ uuid }) => uuid) as [string, string]
  server.cut(true)
  await look()
  await dispatch(rename('Unsent'))
  end()

  const again = await open({ disk, server })
  const titles = () => [again.title('aa'), again.title('bb')]
  expect(titles()).toEqual(['Unsent', 'Two'])
  const [unsent] = again.store.getQueue() as [QueuedAction]
  // What was not sent is simply taken out of the queue, with no opposite action, so the disk is
  // empty afterwards. The same uuid goes to the other stack.
  expect(await again.store.revertAction(unsent)).toEqual({
    removeFromSourceStack: [unsent.uuid],
    addToTargetStack: [unsent.uuid],
  })
  expect([titles(), disk.kept.actions.size]).toEqual([['One', 'Two'], 0])
  // The same call with the same uuid now brings the change back, and the disk keeps one action
  // again.
  await again.store.revertAction(unsent)
  expect([titles(), disk.kept.actions.size]).toEqual([['Unsent', 'Two'], 1])
  await again.store.revertAction(unsent)

  server.cut(false)
  await again.look()
  // Names only one of the two, but both go back, as they were committed together. A set is
  // compared because the order of the uuids does not matter.
  const undone = await again.store.revertAction({ uuid: together[1] })
  expect([titles(), new Set(undone.removeFromSourceStack)]).toEqual([['aa', 'bb'], new Set(together)])
  await again.whenIdle()
  // What was already sent is redone by a uuid that the undo gave back, and again one of them is
  // enough for both.
  await again.store.revertAction({ uuid: undone.addToTargetStack[0] as string })
  await again.whenIdle()
  expect([titles(), server.all().get('bb')?.title_text]).toEqual([['One', 'Two'], 'Two'])
})

test('a paste of more rows than the server takes at once, from before it was divided, is sent and can be taken back', async () => {
  const disk = openDisk()
  const { dispatch, store, server, look, end } = await open({ disk })
  server.cut(true)
  await look()
  const transaction = store.beginTransaction({ isDivisible: true })
  // One row more than the limit, because of `<=`.
  for (let row = 0; row <= maxActionsAtOnce; row++) await dispatch(rename(`Row ${row}`), transaction)
  await store.commitTransaction(transaction)
  end()
  const { kept } = disk
  const error = new TavrikError('API_VALIDATION_FAILED').toRecord()
  // Turns what is on the disk into an undivided paste that was refused once: the mark goes from
  // the actions and the changes, and each action gets an error. That error must not keep them from
  // being sent after the restart.
  for (const [number, { action, ...stored }] of kept.actions)
    kept.actions.set(number, { ...stored, action: { ...omit(action, ['isDivisible']), error } as QueuedAction })
  for (const [number, change] of kept.changes) kept.changes.set(number, omit(change, ['isDivisible']))

  server.cut(false)
  const again = await open({ disk, server })
  await again.whenIdle()
  const sent = server.heard.map(([, asked]) => (asked as { actions: unknown[] }).actions.length)
  // Two requests, the first full and the second with the one row that was left. The last row comes
  // last, so its title is the one that stays.
  expect([sent, again.title()]).toEqual([[maxActionsAtOnce, 1], `Row ${maxActionsAtOnce}`])
  // Naming the last row takes back all of them, across both requests; otherwise the title would be
  // that of the row before.
  await again.store.revertAction({ uuid: server.carriedOut.at(-1) as string })
  await again.whenIdle()
  expect(again.title()).toBe('aa')
})

test('more changes than the server takes at once are refused with a sentence where they belong together', async () => {
  const { store, dispatch, title, events } = await open()
  const transaction = store.beginTransaction()
  for (let row = 0; row <= maxActionsAtOnce; row++) await dispatch(rename(`Row ${row}`), transaction)
  // The transaction is not marked as divisible, so it can not go out in two parts and is refused
  // as a whole. It stays open until it is rolled back.
  expect(await errorOf(store.commitTransaction(transaction))).toBe('API_LIMIT_EXCEEDED')
  await store.rollbackTransaction(transaction)
  expect([title(), events.filter(({ name }) => name === 'workerError')]).toMatchObject([
    'aa',
    [{ workerErrorType: 'TOO_MANY_TOGETHER', data: { count: maxActionsAtOnce + 1, most: maxActionsAtOnce } }],
  ])
})

test('changes of one record that follow each other go out as one, for all who wait, and are still taken back one by one', async () => {
  const { dispatch, store, server, look, whenIdle, disk } = await open()
  const choose = (payload: object): AnyAction => ({ action: 'UPDATE_CURRENT_USER_SETTINGS', identifiers: {}, payload })
  server.cut(true)
  await look()
  const waiting = dispatch(choose({ language: 'de' }), { waitForServerResponse: true })
  await dispatch(choose({ soundEnabled: false }))
  await dispatch(choose({ soundEnabled: true }))
  await dispatch(rename('Between'))
  await dispatch(choose({ soundEnabled: false }))
  for (const fullname of ['Ann', 'Bea'])
    await dispatch({ action: 'UPDATE_CURRENT_USER', identifiers: {}, payload: { fullname } })
  // Taken while nothing is sent yet, as the uuids are needed for the undo after the queue is
  // empty.
  const [ann, bea] = store.getQueue().slice(-2) as [QueuedAction, QueuedAction]
  server.cut(false)
  await look()
  await whenIdle()
  // The first caller gets an answer although its action went out within one request with two later
  // ones.
  expect(await waiting).toBeTruthy()
  // Seven actions become four requests. The first three are joined, and the later `soundEnabled`
  // wins. "Between" belongs to another record, so the setting after it goes out separately. Of
  // "Ann" and "Bea" only the last name is sent.
  expect(server.heard.map(([, body]) => body)).toEqual([
    { language: 'de', soundEnabled: true },
    { title_text: 'Between', base: { values: { title_text: 'aa' } } },
    { soundEnabled: false },
    { fullname: 'Bea' },
  ])
  expect([store.isQueueEmpty(), disk.kept.actions.size]).toEqual([true, 0])

  const names: unknown[] = []
  for (const { uuid } of [bea, ann]) {
    await store.revertAction({ uuid })
    names.push(store.getData().get('CURRENT_USER', {})?.fullname)
  }
  // Taking back "Bea" leads to "Ann", a name that the server never got, and then to "Mara". Each
  // action keeps its own way back even though both were sent as one.
  expect(names).toEqual(['Ann', 'Mara'])
})

const ring = { uuid: 'ring' }
const chart = { uuid: 'chart' }
const renamed = { uuid: 'chart', title: 'Progress' }
// After the key and the changes come the value before any change and the value after the first
// one. Undoing both from the end and redoing the first has to pass through first, usual, first.
test.each<[string, SettingsChange[], unknown, unknown]>([
  ['sortedWorkspaceIds', [{ sortedWorkspaceIds: [2, 1] }, { sortedWorkspaceIds: [1, 2] }], [], [2, 1]],
  [
    'projectsDashboardWidgets',
    [{ changedWidgets: { chart }, usualWidgets: [ring] }, { changedWidgets: { chart: renamed } }],
    [ring],
    [ring, chart],
  ],
])('%s of the settings are taken back change by change, and come again', async (key, changes, usual, first) => {
  const { dispatch, store, server, look, whenIdle } = await open()
  const read = () => new Map(Object.entries(store.getData().get('CURRENT_USER', {})?.settings ?? {})).get(key)
  server.cut(true)
  await look()
  for (const payload of changes) await dispatch({ action: 'UPDATE_CURRENT_USER_SETTINGS', identifiers: {}, payload })
  const sent = store.getQueue()
  server.cut(false)
  await look()
  await whenIdle()

  const seen: unknown[] = []
  let last: string | undefined
  // From the last change to the first. For the workspaces this gives [2, 1] and then the empty
  // list; for the widgets the chart loses its title first and is then gone.
  for (const { uuid } of sent.toReversed()) {
    last = (await store.revertAction({ uuid })).addToTargetStack[0]
    seen.push(read())
  }
  // `last` comes from the undo of the first change, so this brings back that change alone.
  await store.revertAction({ uuid: last as string })
  expect([...seen, read()]).toEqual([first, usual, first])
})

const upload: AnyAction = { action: 'UPLOAD_USER_FILE', identifiers: {}, payload: { file: new File([], 'a') } }

test.each([
  ['commitTransaction', 'Late', 1],
  ['rollbackTransaction', 'aa', 0],
] as const)('%s takes along what was dispatched right before it', async (end, left, carriedOut) => {
  const { dispatch, store, server, title } = await open()
  const transaction = store.beginTransaction()
  const dispatched = dispatch(rename('Late'), transaction)
  // The transaction ends while the dispatch is still under way. A commit that did not wait for it
  // would leave "Late" out, and a rollback would let it appear afterwards.
  await Promise.all([store[end](transaction), dispatched])
  await expect.poll(() => [store.getQueue(), title(), server.carriedOut.length]).toEqual([[], left, carriedOut])
})

test.each([
  ['its first change was to fail silently', { failSilently: true }],
  ['its caller shows the failure', { manualErrorHandling: true }],
])('a refused transaction stays whole, and what needs it waits, also where %s', async (_case, options) => {
  const { dispatch, store, server, whenIdle } = await open()
  const transaction = store.beginTransaction()
  // The options are put on the first action only. Alone it would leave the queue when refused, but
  // here that would tear "One" from "Two".
  await dispatch(rename('One'), { ...transaction, ...options })
  await dispatch(rename('Two', 'bb'), transaction)
  await dispatch(upload, {
    dependentOnTransactionId: transaction.transactionId,
    waitForServerResponse: false,
    priority: -1,
  })
  server.refuseNext('API_LIMIT_EXCEEDED')
  await store.commitTransaction(transaction)
  // The error stands at the first action only, yet all three remain: the two of the transaction
  // and the upload that depends on it.
  await expect.poll(() => store.getQueue().map(({ error }) => error?.code)).toEqual(['D2', undefined, undefined])
  await store.retryAction(store.getQueue()[0] as QueuedAction)
  await whenIdle()
  // One retry sends the whole transaction again, and the upload follows only after that has
  // succeeded.
  expect(server.heard.map(([name]) => name)).toEqual(['POST actions', 'POST actions', 'POST files'])
})

test('a refused transaction whose caller waits for the server leaves the queue, and can be sent again', async () => {
  const { dispatch, store, server, title, whenIdle } = await open()
  const send = async () => {
    const transaction = store.beginTransaction()
    await dispatch(rename('One'), transaction)
    await dispatch(rename('Two', 'bb'), transaction)
    await store.commitTransaction({ ...transaction, waitForServerResponse: true })
  }
  server.refuseNext('FORBIDDEN')
  await expect(send()).rejects.toMatchObject({ key: 'FORBIDDEN' })
  // The caller has received the error, so nothing is left in the queue that would be sent a second
  // time beside its next try.
  expect([store.getQueue(), title()]).toEqual([[], 'aa'])
  await send()
  await whenIdle()
  expect([title('aa'), title('bb'), server.heard.length]).toEqual(['One', 'Two', 2])
})

test('what waited for a transaction can be asked for again, taken back and brought back by itself', async () => {
  const { dispatch, store, server, look, whenIdle } = await open()
  server.cut(true)
  await look()
  const transaction = store.beginTransaction()
  await dispatch(rename('One'), transaction)
  // Depends on the transaction without being part of it, so it is a queued action of its own,
  // behind "One".
  await dispatch(rename('Two', 'bb'), { dependentOnTransactionId: transaction.transactionId })
  await store.commitTransaction(transaction)
  const dependent = store.getQueue()[1] as QueuedAction
  // A repeat of what is already queued; the length checked after the undo shows that it added
  // nothing.
  await store.dispatch(dependent)
  // Removes the dependent change alone, and "One" stays. The second call with the same action
  // brings it back.
  await store.revertAction(dependent)
  expect(store.getQueue()).toHaveLength(1)
  await store.revertAction(dependent)
  server.cut(false)
  await look()
  await whenIdle()
  expect(['aa', 'bb'].map(uuid => server.all().get(uuid)?.title_text)).toEqual(['One', 'Two'])
})

test('undo and redo that are asked for twice, because another store took over, are done once', async () => {
  const { dispatch, store, server, look, title } = await open()
  server.cut(true)
  await look()
  await dispatch(rename('Unsent'))
  const { uuid } = store.getQueue()[0] as QueuedAction
  const titles = []
  // `wasDropped` tells what the caller takes to be so: false asks for the undo, true for the redo.
  // A repeated call finds that done and changes nothing, but gives the same answer, so that the
  // page can still put its stacks in order.
  for (const wasDropped of [false, false, true, true]) {
    expect(await store.revertAction({ uuid, wasDropped })).toEqual({
      removeFromSourceStack: [uuid],
      addToTargetStack: [uuid],
    })
    titles.push(title())
  }
  expect(titles).toEqual(['aa', 'aa', 'Unsent', 'Unsent'])
})

test('changes that went out as one leave the device together, also when the disk is full', async () => {
  const { dispatch, server, look, whenIdle, disk } = await open()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  server.cut(true)
  await look()
  for (const fullname of ['Ann', 'Bea'])
    await dispatch({ action: 'UPDATE_CURRENT_USER', identifiers: {}, payload: { fullname } })
  // Full before the two are sent as one. Both must leave the disk all the same, since one that
  // stayed behind would go out again after a restart.
  disk.fill(true)
  server.cut(false)
  await look()
  await whenIdle()
  expect([server.user.fullname, disk.kept.actions.size]).toEqual(['Bea', 0])
})

test('of moves of one entry in the tree that follow each other only the last is sent, as it is', async () => {
  const { dispatch, server, look, whenIdle } = await open()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  server.cut(true)
  // `top` has no anchor. If moves were joined key by key, the anchor "cc" of `below` would be left
  // in it; the later move has to replace the earlier one whole.
  await look()
  const [below, top] = [{ beforeAnchorAllId: 'cc', targetDepth: 1 }, { targetDepth: 0 }].map(place => ({
    elementAllId: 'sub',
    ...place,
  }))
  const moves = [
    ['aa', below],
    ['aa', top],
    ['bb', below],
    ['aa', below],
  ] as const
  for (const [uuid, payload] of moves)
    await dispatch({ action: 'UPDATE_PATH_OF_LIST_ENTRY', identifiers: { listId, uuid }, payload } as AnyAction)
  server.cut(false)
  await look()
  await whenIdle()
  // The first two moves are of "aa" and follow each other, so only `top` goes out. The move of
  // "bb" stands between them and the last one of "aa", which is therefore sent separately.
  expect(server.heard.map(([, body]) => body)).toEqual([top, below, below])
})

test('an answer that comes while its list is being read reaches nobody who signs in meanwhile', async () => {
  const { dispatch, store, server, inMemoryDb, title } = await open()
  const release = server.hold()
  await dispatch(rename('Mara'))
  // Lets Jonas sign in at the very moment when the answer has come and the store waits for the
  // list to be read, which no timing from outside could hit reliably.
  const reading = vi.spyOn(inMemoryDb, 'ensureStatesAreLoaded').mockImplementationOnce(() => store.setOwner('jonas'))
  release()
  await expect.poll(() => reading).toHaveBeenCalled()
  await pause()
  expect(title()).toBe('aa')
})

test('a change that arrives after somebody else has signed in waits for the one who made it', async () => {
  const disk = openDisk()
  const { store, server, title, whenIdle, end } = await open({ disk })
  const typed = { ...rename('Typed by Mara'), uuid: 'typed' } as never
  for (const present of ['jonas', null]) {
    await store.setOwner(present)
    // The second argument names who made the change. It comes twice with the same uuid, once while
    // Jonas is there and once while nobody is, and may be kept only once.
    await store.dispatch(typed, 'mara')
    await store.dispatch({ ...rename('By itself'), failSilently: true } as never, 'mara')
  }
  await whenIdle()
  // One action is kept, the typed one. Those that were to fail silently are not kept for later.
  expect([title(), server.heard, disk.kept.actions.size]).toEqual(['aa', [], 1])
  end()

  const again = await open({ disk, server })
  await again.whenIdle()
  // The new page belongs to Mara, so her change is read from the disk, shown and sent.
  expect([again.title(), server.heard.length, disk.kept.actions.size]).toEqual(['Typed by Mara', 1, 0])
})

test('what is about to be sent when somebody else signs in stays where it is', async () => {
  const { dispatch, store, server, look, whenIdle } = await open()
  server.cut(true)
  await look()
  // These two are joined first, for which the device has to answer.
  for (const fullname of ['Ann', 'Bea'])
    await dispatch({ action: 'UPDATE_CURRENT_USER', identifiers: {}, payload: { fullname } })
  server.cut(false)
  // Not awaited, so that the owner changes after the two were chosen for sending and before the
  // request goes out.
  void look()
  await store.setOwner('jonas')
  await pause(5)
  // A request now would carry the change of Mara while Jonas is signed in.
  expect(server.heard).toEqual([])
  await store.setOwner('mara')
  await whenIdle()
  expect(server.user.fullname).toBe('Bea')
})

test('a change that was saved stays on the screen when the device has no room for the answer', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { dispatch, disk, title, whenIdle } = await open()
  // Only the place for data is full. The queue can still be written, as otherwise the dispatch
  // itself would be refused.
  disk.data.fill(true)
  await dispatch(rename('Bread'))
  await whenIdle()
  // Gives a failed write of the answer time to take effect, should it take the title back.
  await pause(5)
  expect(title()).toBe('Bread')
})

test('a form that is gone when its change is refused leaves that to the user', async () => {
  const disk = openDisk()
  const { dispatch, server, look, end } = await open({ disk })
  server.cut(true)
  await look()
  void dispatch(rename('Written in a form'), { waitForServerResponse: true, manualErrorHandling: true })
  // The page may end only after the change is on the disk, or there would be nothing to find after
  // the restart.
  await expect.poll(() => disk.kept.actions.size).toBe(1)
  end()
  server.cut(false)
  server.refuseNext('API_LIMIT_EXCEEDED')
  const again = await open({ disk, server })
  // The caller that wanted to handle the error is gone with its page. The option is therefore off
  // after the restart, and the refused change stays visible with its error instead of vanishing
  // unseen.
  await expect.poll(() => again.store.getQueue()).toMatchObject([{ error: { code: 'D2' }, manualErrorHandling: false }])
  expect(again.title()).toBe('Written in a form')
})

test('what was dropped on a full disk does not come again after a restart', async () => {
  const disk = openDisk()
  const { dispatch, store, server, look, end } = await open({ disk })
  server.cut(true)
  await look()
  await dispatch(rename('Dropped'))
  // Full before the drop, so whatever marks the change as dropped has to do without new room on
  // the disk.
  disk.fill(true)
  await store.dropAction(store.getQueue()[0] as QueuedAction)
  end()
  expect((await open({ disk, server })).store.getQueue()).toEqual([])
})

test('with a new entry goes what was done with it alone, by whichever name that has it', async () => {
  const { dispatch, store, server, look } = await open()
  server.cut(true)
  await look()
  const named = (...listEntryUuids: string[]) =>
    ({ action: 'DEPRECATE_LIST_ENTRIES', identifiers: { listId }, payload: { listEntryUuids } }) as AnyAction
  const rule = { elementId: 1, entryId: 'new', rule: { frequency: 'daily', interval: 1 } }
  await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: 'new' }, payload: { title_text: 'New' } })
  await dispatch({ action: 'CREATE_RECURRENCE_RULE', identifiers: { listId }, payload: rule })
  await dispatch(named('new'))
  await dispatch(named('new', 'aa'))
  // Takes along the rule, which names the entry by `entryId`, and the deprecation of "new" alone.
  // The last action also concerns "aa" and stays, with its payload unchanged.
  await store.dropAction(store.getQueue()[0] as QueuedAction)
  expect(store.getQueue()).toMatchObject([{ payload: { listEntryUuids: ['new', 'aa'] } }])
})

test('nobody is told that what was done together is sent when its user has left before the end of it', async () => {
  const { dispatch, store, server, title, whenIdle } = await open()
  const transaction = store.beginTransaction()
  await dispatch(rename('One'), transaction)
  // The owner leaves while the transaction is open. Its commit must then fail, as success would
  // tell the caller that the change will be sent.
  await store.setOwner(null)
  expect(await errorOf(store.commitTransaction(transaction))).toBe('BAD_REQUEST')
  await store.rollbackTransaction(transaction)
  await store.setOwner('mara')
  await whenIdle()
  // Even after Mara is back nothing of the transaction appears, neither on the screen nor at the
  // server.
  expect([title(), server.heard]).toEqual(['aa', []])
})
