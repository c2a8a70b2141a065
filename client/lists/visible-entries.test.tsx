/** What the keys and the selection of a list mean is what people see in its view. */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aList, anEntry, taskFields } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../testing'
import { ListPage } from './list-page'

const todo = 1
const doing = 2
const done = 3
const stages = { Slogan: doing, Kickoff: done, Logo: todo, Poster: doing, Box: todo, Invoice: done, Site: doing }

test.each([
  [
    'a list without its finished tasks',
    { type: viewTypes.LIST, settings: { doneTasksAreVisible: false } },
    ['Slogan', 'Logo', 'Poster', 'Box', 'Site'],
    ['Kickoff', 'Invoice'],
  ],
  [
    'a calendar',
    { type: viewTypes.CALENDAR, settings: { view: 'month' } },
    ['Slogan', 'Logo', 'Poster', 'Box', 'Site'],
    ['Kickoff', 'Invoice'],
  ],
  [
    'a table with a folded group',
    {
      type: viewTypes.TABLE,
      settings: { groupBy: ['stage'], collapsedGroupKeys: ['root-group-stage-2'] },
    },
    ['Logo', 'Box', 'Kickoff', 'Invoice'],
    ['Slogan', 'Poster', 'Site'],
  ],
])('in %s, Delete goes from one entry in sight to the next, and "all" are those in sight', async (...given) => {
  const [, view, inSight, hidden] = given
  const list = aList()
  const entries = Object.entries(stages).map(([name, stage], index) => {
    const due = { due_date: new Date(Date.now() + index * 60_000).toISOString(), due_hasTime: true }
    const values = { title_text: name, displayString: name, stage_categories: [stage], ...(stage !== done && due) }
    return anEntry(name, values as object)
  })
  const { application, store, show } = await openTestPage({
    lists: [list],
    elements: taskFields,
    entries,
    views: [{ id: 1, uuid: 'view', listId: 1, name: 'View', isPublic: true, ...view }],
  })
  show(<ListPage initialList={list} initialListElements={taskFields} />)
  const collection = application.get('CollectionService')
  const selection = application.get('CollectionServiceSelectedEntries')
  const visible = () => collection.getVisibleEntries().map(({ uuid }) => uuid)
  const present = async () => (await store.entries({ listId: 1 }).loadAll({})).map(({ uuid }) => uuid)
  await expect.poll(visible).toEqual(inSight)

  const [first, second, third, ...others] = inSight as [string, string, string, ...string[]]
  const selected = () => selection.getSelectedListEntryUuids({ listId: 1 })
  vi.spyOn(application.get('TavrikConfirmService'), 'confirmDeprecateListEntries').mockResolvedValue(true)
  selection.replaceSelection({ listId: 1, selectedUuids: [first] })
  await userEvent.keyboard('{Delete}')
  await expect.poll(selected).toEqual([second])
  selection.replaceSelection({ listId: 1, selectedUuids: [second, third] })
  await userEvent.keyboard('{Delete}')
  await expect.poll(visible).toEqual(others)
  await expect.poll(selected).toEqual([])

  selection.setSelectAllFlag({ listId: 1, selectAll: true })
  expect([
    selection.countSelectedListEntries({ listId: 1 }),
    selection.areAllListEntriesSelected({ listId: 1 }),
  ]).toEqual([others.length, true])
  await userEvent.keyboard('{Delete}')
  await expect.poll(async () => (await present()).toSorted()).toEqual(hidden.toSorted())
})
