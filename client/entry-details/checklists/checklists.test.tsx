/*
 * Three changes to one entry start at once from the same loaded copy, and the store must end up
 * with a single checklist holding all items in the order of the calls.
 */
import { expect, test } from 'vitest'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { changeChecklists } from './changes'
import { addChecklist, addItems } from './plan'

test('whoever types items faster than the entry shows them keeps them all, in their order', async () => {
  const { scope, store } = await openTestPage({ entries: [anEntry('Trip')] })
  const load = () => store.entry({ listId: 1, uuid: 'Trip' }).load()
  const before = await load()
  const list = { uuid: 'new', name: 'Checklist', items: [] }
  // `addItems` changes nothing where no list has the uuid, so Stove and Map depend on the first
  // plan's result.
  await Promise.all([
    changeChecklists(scope, before, checklists => addItems('new', ['Tent'])(addChecklist(list)(checklists))),
    ...['Stove', 'Map'].map(item => changeChecklists(scope, before, addItems('new', [item]))),
  ])
  expect((await load()).checklists?.map(({ items }) => items.map(({ text }) => text))).toEqual([
    ['Tent', 'Stove', 'Map'],
  ])
})
