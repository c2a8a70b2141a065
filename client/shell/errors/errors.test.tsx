import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Application, ObservableValue, peek, setTexts } from '#client/core'
import type { ToastOptions } from '#client/ui'
import type { QueuedAction } from '#contract/store'
import changes from '#localization/en/changes.json'
import modelTexts from '#localization/en/model.errors.json'
import refusals from '#localization/en/refusals.json'
import texts from '#localization/en/shell.errors.json'
import storeTexts from '#localization/en/store.json'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'
import { getTranslatedErrorMessage, wordError } from './error-words'
import { askAboutFailedActions } from './failed-actions'
import { findStatus, findTyped, nameChange } from './queued-changes'
import { showWorkerError } from './show-worker-error'
import { whenTypingPauses } from './typing-pause'
import { wordWorkerError } from './worker-errors'

// The error words look a key up with `text` and treat getting the key itself back as "no words for
// this". Without the refusals loaded here, `sayWhy` would fall back to the description from the
// table of errors.
beforeEach(() => setTexts({ ...modelTexts, ...storeTexts, ...refusals, ...changes, ...texts }))

/**
 * The third argument becomes the description, which `wordError` looks for in the address as
 * `c/x7`. So `/c/x7/plans` is the list on screen and `/c/y8/plans` is another one.
 */
const upgrading = new TavrikError('LIST_IS_UPGRADING', undefined, 'x7')
// The surroundings override an online page at `/`. The failed fetch has no key of its own, so
// being offline turns it into NOT_AVAILABLE_OFFLINE. TIMEOUT has no sentence in `wordError`, so
// its technical message must give way to the general description.
test.each([
  [new TavrikError('NOT_FOUND'), {}, "We couldn't find anything"],
  [new TavrikError('NOT_FOUND'), { isOnline: false }, 'not available offline'],
  [TavrikError.from(new TypeError('Failed to fetch')), { isOnline: false }, 'needs a connection'],
  [upgrading, { address: '/c/x7/plans' }, 'We are updating your list'],
  [upgrading, { address: '/c/y8/plans' }, 'refers to another list'],
  [new TavrikError('LIST_IS_DEPRECATED'), {}, 'has been archived'],
  [new TavrikError('TIMEOUT', 'at line 7 of the server'), {}, modelTexts['ERRORS.UNKNOWN_ERROR.DESCRIPTION']],
])('%s with %o reads "%s"', (error, surroundings, words) =>
  expect(wordError(error, { isOnline: true, address: '/', ...surroundings }).text).toContain(words),
)

// A `translateId` under ERRORS.UNKNOWN_ERROR does not count as naming the change, so only the
// reason remains. With neither name nor code, the general sentence is what keeps the message from
// being empty.
test.each([
  [
    'what and why',
    { translateId: 'STORE.ERROR_MESSAGES.DELETE_ENTRY_FAILED', translateValues: { displayString: 'Logo' }, code: 'C2' },
    /^“Logo”.*It was deleted/,
  ],
  ['why alone', { translateId: 'ERRORS.UNKNOWN_ERROR.DESCRIPTION', code: 'C2' }, /^It was deleted/],
  ['why in plain words', { code: new TavrikError('BAD_REQUEST').toRecord().code }, /^The server could not use/],
  ['something, also without details', {}, /^This did not work/],
])('a failed change says %s', (_case, details, words) => expect(getTranslatedErrorMessage(details)).toMatch(words))

test('of each priority the first change that has not failed is on its way, and none while offline', () => {
  const error = new TavrikError('FORBIDDEN').toRecord()
  // Without a priority a change shares the turn of priority 0: the second is on its way, so the
  // third waits. Priority -1 has a turn of its own. The refused first change holds up nobody, and
  // the last shows its transaction as pending although it carries an error.
  const queue = [{ error }, {}, { priority: 0 }, { priority: -1 }, { error, transactionId: 't' }] as QueuedAction[]
  const statuses = (isOnline: boolean) => queue.map(action => findStatus(action, queue, isOnline))
  expect(statuses(true)).toEqual([undefined, 'SYNCHRONIZING', 'QUEUED', 'SYNCHRONIZING', 'TRANSACTION_IS_PENDING'])
  expect(statuses(false)).toEqual([undefined, 'QUEUED', 'QUEUED', 'QUEUED', 'TRANSACTION_IS_PENDING'])

  // A photo that was taken without a connection lacks nothing else.
  const photo = { error: new TavrikError('NOT_AVAILABLE_OFFLINE').toRecord() } as QueuedAction
  // The same error reads as waiting while offline, but as a plain failure without a status once
  // there is a connection.
  expect([false, true].map(isOnline => findStatus(photo, [photo], isOnline))).toEqual(['QUEUED', undefined])
})

// Ids are not words: `uuid`, `fileId` and `entryId` leave no trace, and the entry with nothing but
// a `uuid` adds no line. Values of one entry are joined by a dot, entries by a line break, and
// markup is reduced to its text.
test.each([
  ['CREATE_LIST_ENTRY', { uuid: 'u1', f1_text: 'Call the printer' }, 'Entry created: Call the printer'],
  ['DEPRECATE_LIST_ENTRY_FILE', { fileId: 4 }, 'File archived: '],
  ['CREATE_RECURRENCE_RULE', { entryId: 4 }, 'Entry changed: '],
  ['ADJUST_DATES_FOR_DEPENDENCIES', {}, 'Entries changed: '],
  ['UPDATE_CURRENT_USER_SETTINGS', undefined, 'Settings changed: '],
  [
    'CREATE_LIST_ENTRIES_BULK',
    { entries: [{ uuid: 'u1', f1_text: 'Bag', f2_number: 7 }, { uuid: 'u2', f1_text: 'Lid' }, { uuid: 'u3' }] },
    'Entries created: Bag · 7\nLid',
  ],
  ['UPDATE_LIST_ENTRY', { notes_text: '<p>Tea &amp; milk</p>' }, 'Entry changed: Tea & milk'],
])('%s is known by its words', (action, payload, words) => {
  const queued = { action, payload } as QueuedAction
  expect(`${nameChange(queued)}: ${findTyped(queued)}`).toBe(words)
})

test.each([
  ['INDEXED_DB_INVALID_STATE', {}, 'Close all windows'],
  [
    'DOCUMENT_SYNC_ERROR',
    { error: { description: 'Too long.' }, incomingMessage: { data: { workspaceId: 5 } } },
    'the document "Notes": Too long.',
  ],
  ['SOCKET_ERROR', { name: 'Error', message: 'No room' }, 'No room'],
  ['ENTRY_ARCHIVED', { entry: 'Logo', value: 'Done', movedTo: { listId: 2 } }, '“Logo” was moved to “Autumn”'],
  ['ENTRY_ARCHIVED', { entry: 'Logo', value: 'Done', movedTo: { listId: 3 } }, 'a place that you can’t open'],
  ['ENTRY_ARCHIVED', { entry: 'Logo', value: 'Done' }, '“Logo” was archived'],
  ['ENTRIES_LEFT_BEHIND', { count: 1, entries: 'Logo', listId: 1 }, '“Logo” was archived or moved meanwhile'],
  ['ENTRIES_LEFT_BEHIND', { count: 2, entries: 'Logo, Sign', listId: 1 }, 'they stay there: Logo, Sign'],
  ['VIEW_GONE', { name: 'Board' }, '“Board” was deleted meanwhile'],
] as const)('%s of the store is told', (type, data, words) => {
  const toast = wordWorkerError(type, data, {
    isApp: false,
    isUsingSharedWorker: true,
    findWorkspaceName: id => (id === 5 ? 'Notes' : undefined),
    // Only list 2 has a name here, so list 3 takes the path of a place that can't be opened.
    findListName: id => (id === 2 ? 'Autumn' : undefined),
    copy: () => {},
    openArchive: () => {},
  })
  expect(toast?.message).toContain(words)
})

test('what the store tells before the page knows its lists is told once it does', async () => {
  const create = vi.fn((_toast: ToastOptions) => ({ id: 1 }))
  const application = new Application()
  const cache = { getList: async ({ id }: { id: number }) => ({ id, name: 'Autumn' }) }
  // The cache is provided only when `addHome` runs. The name "Autumn" can therefore reach the
  // message only if `showWorkerError` brings the home area in before it looks the list up.
  const addHome = async () => void application.provide('WorkspacesAndListsLiveCache', cache as never)
  application.provide('Areas', { addHome } as never).provide('ToastService', { create } as never)
  const TavrikStore = { accessToken: () => ({ get: () => 'token' }), isUsingSharedWorker: () => true } as never
  const data = { entry: 'Logo', value: 'Done', movedTo: { listId: 2 } }
  await showWorkerError(
    { TavrikStore, globals: {} as never, Injector: application },
    { workerErrorType: 'ENTRY_ARCHIVED', data },
  )
  expect(create.mock.calls[0]?.[0].message).toContain('“Logo” was moved to “Autumn”')
})

test('what was written in one archived entry stands in one notice, as long as that is there', async () => {
  const { application, store: TavrikStore } = await openTestPage()
  const toasts = application.get('ToastService')
  const tell = (uuid: string, value: string) =>
    showWorkerError(
      { TavrikStore, globals: application.get('globals'), Injector: application },
      { workerErrorType: 'ENTRY_ARCHIVED', data: { entry: uuid, value, place: { listId: 1, uuid } } as never },
    )
  // Takes what follows the first colon and space, which is the lost values without the sentence
  // before them.
  const read = () => peek(toasts.toasts$).map(({ message }) => message?.split(': ')[1])
  await tell('Coats', '4')
  await tell('Logo', 'Done')
  await tell('Coats', 'Tom')
  // The second loss in Coats joins the notice that is already there and keeps its place, although
  // Logo came in between.
  expect(read()).toEqual(['4 · Tom', 'Done'])
  peek(toasts.toasts$)[0]?.dismiss()
  await tell('Coats', '5')
  // Once the notice is dismissed its values are forgotten: the new one holds 5 alone, not 4 · Tom
  // · 5.
  expect(read()).toEqual(['Done', '5'])
})

test('a question that comes up by itself waits until nobody types', async () => {
  vi.useFakeTimers()
  const field = document.body.appendChild(document.createElement('textarea'))
  // The next test waits for a typing pause too, and should not start with this field focused.
  onTestFinished(() => field.remove())
  field.focus()
  const onPause = vi.fn()
  void whenTypingPauses().then(onPause)
  // Four keys, each 900 ms after the last step, add up to 3.6 seconds without one sufficient
  // pause. A further 1000 ms of silence is enough, so the needed pause lies between the two.
  for (const key of 'note') {
    await vi.advanceTimersByTimeAsync(900)
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  }
  expect(onPause).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onPause).toHaveBeenCalled()
})

test('a change whose requests got lost is asked about only when the store could not send it again by itself', async () => {
  vi.useFakeTimers()
  const isOnline$ = ObservableValue(true)
  let queue: unknown[] = []
  let follow = () => {}
  // `open` never settles, so the question stays open and no decision is carried out.
  const createDialog = vi.fn(() => ({ open: () => new Promise(() => {}), cancel: async () => {} }))
  const TavrikStore = {
    isOnline$,
    getQueue: () => queue,
    onQueueChange(listener: () => void) {
      follow = listener
    },
    getActionErrorDetails: async () => ({}),
  }
  // The queue is still empty here. Failures for lack of a connection that are found at the start
  // count as known to the user and would not be asked about.
  askAboutFailedActions({ TavrikStore, Injector: { get: () => ({ createDialog }) } } as never)
  const lose = (uuid: string) => {
    const error = new TavrikError('NOT_AVAILABLE_OFFLINE').toRecord()
    // Both the key and `availableOffline` are needed for the change to count as lost on the way,
    // which gives the store 60 seconds to send it again.
    queue = [{ uuid, action: 'CREATE_LIST_ENTRY', availableOffline: true, error }]
    follow()
  }

  lose('arrives')
  await vi.advanceTimersByTimeAsync(40_000)
  // Gone after 40 seconds. When the wait ends at 60, the queue is looked at again and there is
  // nothing left to ask.
  queue = []
  follow()
  await vi.advanceTimersByTimeAsync(30_000)
  // It goes out when the connection is back.
  isOnline$.setValue(false)
  lose('waits')
  await vi.advanceTimersByTimeAsync(90_000)
  expect(createDialog).not.toHaveBeenCalled()

  // Going online asks nothing by itself, since only a change of the queue is followed. The 70
  // seconds then cover the 60 of waiting and the pause in typing.
  isOnline$.setValue(true)
  lose('never arrives')
  await vi.advanceTimersByTimeAsync(70_000)
  expect(createDialog).toHaveBeenCalledOnce()
})
