import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { findRecords } from '../../lists/records'
import { openContent } from '../../lists/testing-content'
import { startServer } from '../../testing'
import { boardId, goodToken, openServices } from './testing'

async function open() {
  const { state, site } = await openServices()
  const opened = await openContent()
  const { ask, entriesOf, workspaceId, runtime } = opened
  const at = { workspaceAllId: workspaceId }
  const findList = (uuid: string) => findRecords(runtime.database, 'lists', 'uuid = ?', uuid)[0]
  return {
    ...opened,
    state,
    site,
    at,
    findList,
    /** What came of each entry, by the roles of the fields. */
    async readWhenDone(uuid: string) {
      await expect.poll(() => findList(uuid)?.isBuilding ?? null).toBe(null)
      const list = findList(uuid)
      const listAllId = list?.id as number
      const elements = await ask('GET lists/:listAllId/elements', { listAllId })
      const valuesOf = (entry: ListEntry | undefined) =>
        Object.fromEntries(
          elements.flatMap((element: ListElement) => {
            const value = (key: string) => (entry as unknown as Record<string, unknown>)?.[`${element.uuid}_${key}`]
            const names = (key: string) =>
              (value(key) as { name?: string; displayString?: string }[])?.map(each => each.name ?? each.displayString)
            const read = {
              stage: () => names('categories_sort')?.join(),
              tags: () => names('categories_sort')?.join(),
              assignments: () => value('persons'),
              dueDate: () => [value('date'), value('endDate')].filter(Boolean).join(' – '),
              notes: () => value('text') && `${value('textType')}: ${value('text')}`,
              subtasks: () => names('references_sort')?.join(),
            }[element.resourceRole ?? '']
            const found = read?.()
            return found && !(Array.isArray(found) && !found.length) ? [[element.resourceRole, found]] : []
          }),
        )
      const entries = entriesOf(listAllId)
      return {
        list,
        entries,
        valuesOf: (title: string) => valuesOf(entries[title]),
        count: Object.keys(entries).length,
      }
    },
  }
}

test('a board comes with all its pages, columns as stages, and dated items as subtasks', async () => {
  const { ask, at, readWhenDone, state } = await open()
  const { id: userId } = await ask('GET auth/currentuser')
  const { boards } = await ask('GET imports/trello/data', { trelloToken: goodToken })
  expect(boards.map(({ name }) => name)).toEqual(['Tea', 'Home'])
  const uuid = createUUID()
  state.busyFor = 1
  const { lists } = await ask(
    'POST workspaces/:workspaceAllId/lists/import/trello',
    { trelloToken: goodToken, trelloBoards: [{ id: boardId, uuid }] },
    at,
  )
  expect(lists).toMatchObject([{ uuid, name: 'Tea', isBuilding: true }])
  const { entries, valuesOf, count } = await readWhenDone(uuid)
  expect(count).toBe(262)
  expect(valuesOf('Card 0')).toEqual({
    stage: 'Brewing',
    tags: 'red dark',
    assignments: [userId],
    dueDate: '2031-03-04T09:30:00.000Z',
    notes: 'markdown: With **force**',
    subtasks: 'Boil,Pour',
  })
  expect(entries['Card 0']?.checklists).toMatchObject([{ name: 'Bring', items: [{ text: 'Cup', checked: true }] }])
  expect(['Card 1', 'Card 2', 'Card 3', 'Boil'].map(title => valuesOf(title).stage)).toEqual([
    'Done',
    'Brewing',
    'Ideas',
    'Done',
  ])
  expect(valuesOf('Pour')).toEqual({ stage: 'Brewing', dueDate: '2031-03-03T08:00:00.000Z' })
  const again = await ask('GET imports/trello/data', { trelloToken: goodToken })
  expect(again.existingListsByBoardId).toMatchObject({ [boardId]: [{ name: 'Tea' }] })
})

test('a project comes with all its pages, into the first folder where none is chosen', async () => {
  const { ask, readWhenDone, workspaceId } = await open()
  const uuid = createUUID()
  await ask(
    'POST workspaces/:workspaceAllId/lists/import/asana',
    { asanaToken: goodToken, asanaProjects: [{ gid: '7', uuid }] },
    { workspaceAllId: 'default' },
  )
  const { list, valuesOf, count } = await readWhenDone(uuid)
  expect([count, list?.workspaceId]).toEqual([131, workspaceId])
  expect(valuesOf('Task 0')).toEqual({
    stage: 'Doing',
    tags: 'Urgent',
    dueDate: '2031-03-01 – 2031-03-04',
    notes: 'plain: Plain *words*',
    subtasks: 'Step',
  })
  expect([valuesOf('Task 1').stage, valuesOf('Step').dueDate]).toEqual(['Done', '2031-03-02'])
})

test.each([
  [false, 130],
  [true, 131],
])('folders become lists of a new workspace, with what is done: %s', async (includeCompletedTasks, expected) => {
  const { ask, readWhenDone } = await open()
  const groups = await ask('GET imports/mstodo/data', { token: goodToken })
  expect(groups.map(({ folders }) => folders.map(({ name }) => name))).toEqual([['Tea'], ['Shared']])
  const group = createUUID()
  const uuid = createUUID()
  const made = await ask('POST workspaces/import/mstodo', {
    token: goodToken,
    includeCompletedTasks,
    groups: [{ name: 'Microsoft To Do', uuid: group, folders: [{ id: 'f1=', uuid }] }],
  })
  expect(made).toMatchObject([{ name: 'Microsoft To Do', uuid: group }])
  const { list, valuesOf, count } = await readWhenDone(uuid)
  expect([count, list?.workspaceId]).toEqual([expected, made[0]?.id])
  expect(valuesOf('Todo 0')).toEqual({
    stage: 'To do',
    dueDate: '2031-03-04',
    notes: 'html: <b>Now</b>',
    subtasks: 'Step',
  })
  expect(valuesOf('Step').stage).toBe('Done')
})

test('a token that counts no more is refused with its reason, and what fails on the way leaves nothing', async () => {
  const { ask, runtime, findList, share } = await open()
  const refused = await ask('GET imports/trello/data', { trelloToken: 'old' })
  expect(refused.error?.description).toContain('Trello does not accept this connection any more')
  const uuid = createUUID()
  const importFolder = () =>
    ask('POST workspaces/import/mstodo', {
      token: goodToken,
      groups: [{ name: 'Mine', uuid: createUUID(), folders: [{ id: 'f1=', uuid }] }],
    })
  runtime.database.exec(
    "CREATE TRIGGER full BEFORE INSERT ON entries WHEN (SELECT count(*) FROM entries WHERE listId = NEW.listId) = 100 BEGIN SELECT RAISE(ABORT, 'full'); END",
  )
  expect(await importFolder()).toMatchObject([{ name: 'Mine' }])
  await expect.poll(() => findList(uuid)).toBeUndefined()
  expect(findRecords(runtime.database, 'workspaces', "name = 'Mine'")).toEqual([])
  expect(await ask('GET imports/failures')).toEqual([
    { uuid, error: expect.objectContaining({ code: 'S1', message: 'Something went wrong, sorry about that.' }) },
  ])
  expect(await (await share('jonas', 'listUser')).ask('GET imports/failures')).toEqual([])
})

test('an import that the server does not live to end leaves neither lists nor folders', async () => {
  const { state } = await openServices()
  const data = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const first = await startServer({ data })
  const groups = [{ name: 'Mine', uuid: createUUID(), folders: [{ id: 'f1=', uuid: createUUID() }] }]
  await first.signIn()('POST workspaces/import/mstodo', { token: goodToken, groups })
  state.busyFor = Number.POSITIVE_INFINITY
  await first.stop()
  const second = await startServer({ data })
  const { database } = second.runtime
  await expect.poll(() => findRecords(database, 'lists', 'isBuilding = 1')).toEqual([])
  expect(await second.signIn()('GET imports/failures')).toMatchObject([{ uuid: groups[0]?.folders[0]?.uuid }])
  expect(findRecords(database, 'workspaces', "name = 'Mine'")).toEqual([])
})
