/*
 * Runs the page's store against one in memory and checks what a page sees of its changes: at once,
 * after undo, after a refusal, and while the server is silent. Each test opens its own store with
 * the entries it needs. Where the moment before an answer matters, the server or the answer is
 * held back until the test lets it go.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestStore } from './testing'

test('what a page does shows at once, reaches the server, can be taken back, and is gone when it was refused', async () => {
  const { store, server } = await openTestStore({
    entries: ['Logo', 'Box'].map(title_text => anEntry(title_text, { title_text })),
  })
  const at = (uuid: string) => store.entry({ listId: 1, uuid })
  const titles = async () => (await store.entries({ listId: 1 }).load()).map(entry => (entry as EntryValues).title_text)

  const made = await store.dispatch(at('Bag').create({ title_text: 'Bag' }), { waitForServerResponse: true })
  expect(made.id).toBeDefined()
  await store.dispatch(at('Logo').update({ title_text: 'New' }))
  expect(await titles()).toEqual(['New', 'Box', 'Bag'])
  await store.undo()
  expect(await titles()).toEqual(['Logo', 'Box', 'Bag'])
  // Nothing can show a new view before the server has made it, and a transaction goes on all the same.
  const board = store.listView({ listId: 1, uuid: 'board' })
  await store.runInTransaction(async transaction => {
    await store.dispatch(board.create({ type: viewTypes.KANBAN, name: 'Board' }), transaction)
    await store.dispatch(at('Box').update({ title_text: 'Crate' }), transaction)
  })
  // Bag's creation, Logo's update, its undo and the two changes of the transaction make five.
  // Waiting for them here also keeps the refusal below from hitting Crate's update, which has the
  // same action name.
  await expect.poll(() => server.actions.length).toBe(5)

  server.refuseNext('UPDATE_LIST_ENTRY', 'FORBIDDEN')
  const refused = store.dispatch(at('Logo').update({ title_text: 'No' }), {
    waitForServerResponse: true,
    manualErrorHandling: true,
  })
  await expect(refused).rejects.toMatchObject({ key: 'FORBIDDEN' })
  await expect.poll(titles).toEqual(['Logo', 'Crate', 'Bag'])
})

test('without a connection, who finishes a task can go on with the one that waits for it', async () => {
  const logo = anEntry('Logo', { title_text: 'Logo', stage_categories: [1] })
  const { uuid, displayString } = logo
  // Box holds a copy of Logo's stage, and the test watches this copy rather than Logo itself.
  const waiting = { dep_references: ['Logo'], dep_references_sort: [{ uuid, displayString, stage_categories: [1] }] }
  const { store, server } = await openTestStore({ entries: [logo, anEntry('Box', waiting as never)] })
  // From here on the server is silent, so the step from 1 to 3 in Box's copy has to come from the
  // device.
  const letGo = server.hold()
  const stages = async () => {
    const [box] = (await store.entries({ listId: 1 }).load()).filter(each => each.uuid === 'Box')
    return box?.dep_references_sort?.map(copy => 'stage_categories' in copy && copy.stage_categories)
  }
  expect(await stages()).toEqual([[1]])
  await store.dispatch(store.entry({ listId: 1, uuid: 'Logo' }).update({ stage_categories: [3] }))
  expect(await stages()).toEqual([[3]])
  letGo()
})

test('the store knows of changes that they do not need each other', async () => {
  const { store, server } = await openTestStore({ entries: [anEntry('Logo', {})] })
  // Held back so that the rename is still in the queue when the test looks at it.
  const letGo = server.hold()
  const rename = store.entry({ listId: 1, uuid: 'Logo' }).update({ title_text: 'New' })
  await store.runInTransaction(transaction => store.dispatch(rename, transaction), { isDivisible: true })
  expect(store.getQueue()).toMatchObject([{ action: 'UPDATE_LIST_ENTRY', isDivisible: true }])
  letGo()
})

test('whoever takes back waits for a change that a busy store is slow to note, but not for ever', async () => {
  const { store, onAnswer } = await openTestStore({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  // Faked only once the store is open, so that opening it runs on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  let note = () => {}
  // Holds back the answer to each dispatch until note is called. For other requests the listener
  // returns false, and they go on at once.
  onAnswer(({ type }) => type === 'dispatchRequest' && new Promise<void>(resolve => (note = resolve)))
  const rename = (title_text: string) => store.dispatch(store.entry({ listId: 1, uuid: 'Logo' }).update({ title_text }))
  const noted: string[] = []
  const follow = (name: string) => store.whenChangesAreNoted().then(() => noted.push(name))

  const renamed = rename('New')
  void follow('slow')
  // Five seconds are not enough to give up. Further down, sixty seconds without an answer are.
  await vi.advanceTimersByTimeAsync(5000)
  expect(noted).toEqual([])
  note()
  await renamed
  await vi.advanceTimersByTimeAsync(0)
  expect(noted).toEqual(['slow'])

  // Nobody calls note for this one, so only the passing of time can end the wait.
  void rename('Newer')
  void follow('never')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(noted).toEqual(['slow', 'never'])
})
