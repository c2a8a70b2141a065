/*
 * Checks that lists held in memory still agree with the database after a failed write, in the
 * middle of a write and when memory is short. The first test makes a real write throw. The other
 * two build a HeldLists of their own and call change directly, so that memory runs ahead of the
 * database.
 */
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { openContent } from '../lists/testing-content'
import { HeldLists } from './held-lists'
import { changeEntries } from './step'

test('a write that failed leaves nothing in memory, also when one elsewhere is saved before the list is opened again', async () => {
  const { runtime, listId, addEntry, entriesOf, ask, workspaceId } = await openContent()
  const { uuid } = await addEntry('Stays')
  // The error comes after the removal, so memory may already lack the entry when the write fails.
  const failing = runtime.writeAs({})(({ now }) => {
    changeEntries({ database: runtime.database, caller: {}, now }, step => step.remove(listId, uuid))
    throw new Error('Refused at last')
  })
  await expect(failing).rejects.toThrow('Refused at last')
  await ask('POST workspaces/:workspaceAllId/lists', { name: 'Other' }, { workspaceAllId: workspaceId })
  expect(Object.keys(entriesOf(listId))).toEqual(['Stays'])
})

test('reading the rest of a list in the middle of a write brings back nothing that the write has changed', async () => {
  const { runtime, listId, addEntry } = await openContent()
  const [removed, changed] = [await addEntry('Removed'), await addEntry('Changed'), await addEntry('Untouched')]
  const list = new HeldLists(runtime.database).open(listId)
  // The database still has this row. Only the uuid's place among the unsettled ones keeps later
  // reading from putting it back.
  list.change(removed.uuid, undefined, '2031-03-03')
  list.change(changed.uuid, { ...(list.get(changed.uuid) as ListEntry), displayString: 'Anew' }, '2031-03-03')
  expect(list.get(removed.uuid)).toBeUndefined()
  expect([...list.values()].map(({ displayString }) => displayString).sort()).toEqual(['Anew', 'Untouched'])
})

test('where memory is short, the lists leave that nobody has used the longest, and all can still be read', async () => {
  const { runtime, ask, workspaceId, listId, act, addEntry } = await openContent()
  const { database } = runtime
  // Long enough to be read in several pieces.
  for (const title of ['A', 'B', 'C', 'D']) await addEntry(title, { notes_text: 'x'.repeat(900_000) })
  const { id: copyId = 0 } = await act('CLONE_LIST', { id: listId }, { workspaceId })
  const { id: emptyId = 0 } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Empty' },
    { workspaceAllId: workspaceId },
  )

  const lists = new HeldLists(database)
  const changed = lists.open(emptyId)
  // Never settled, so this list may not leave, however short memory is.
  changed.change('new', { uuid: 'new' } as ListEntry, '2031-03-03')
  const used = lists.open(listId)
  const unused = lists.open(copyId)
  // Makes the copy the oldest for certain. Of the two settled lists half leave, which is one, so
  // two of three remain.
  unused.usedAt = 0
  lists.noteMemory(true)
  expect([lists.count, lists.open(listId) === used, lists.open(emptyId) === changed]).toEqual([2, true, true])

  // Both lists now have to be read from the start, and since memory still counts as short, one
  // waits for the other.
  lists.leave([listId])
  await Promise.all([listId, copyId].map(id => lists.prepare(id)))
  expect([listId, copyId].map(id => lists.open(id).size)).toEqual([4, 4])
})
