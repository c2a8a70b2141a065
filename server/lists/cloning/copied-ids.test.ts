import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { toBase64 } from '#shared/documents/base64'
import { readDocument } from '#shared/documents/lines'
import { openText } from '#shared/documents/testing'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import type { FilterTree } from '#shared/filters/filter-tree'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { readContent } from '../../documents/documents'
import { constant, held, numberOf } from '../../elements/testing'
import { pathOf } from '../../files/receive'
import type { Database } from '../../runtime'
import { startServer } from '../../testing'
import { openContent } from '../testing-content'

type Row = Record<string, unknown>

/** Whatever lies in a folder, row by row. */
function readFolder(database: Database, top: number) {
  const rows = (table: string, where: string) =>
    database.prepare(`SELECT * FROM ${table} WHERE ${where}`).all() as Row[]
  const among = (column: string, ids: readonly unknown[]) => `${column} IN (${ids.join()})`
  const idsOf = (records: readonly Row[]) => records.map(({ id }) => Number(id))
  const workspaces = rows('workspaces', `id = ${top}`)
  for (const { id } of workspaces) workspaces.push(...rows('workspaces', `parentWorkspaceId = ${id}`))
  const lists = rows('lists', among('workspaceId', idsOf(workspaces)))
  const ofLists = ['elements', 'entries', 'listViews', 'listFilters', 'columnOrders'].flatMap(table =>
    rows(table, among('listId', idsOf(lists))),
  )
  const ofFolders = rows('workspaceViews', among('workspaceId', idsOf(workspaces)))
  const documents = idsOf(workspaces).map(id => JSON.stringify(readDocument(openText(readContent(database, id)).doc)))
  const held = `SELECT fileId FROM fileHolds WHERE ${among('listId', idsOf(lists))} OR ${among('workspaceId', idsOf(workspaces))}`
  const files = rows('files', `id IN (${held}) AND provider IS NULL`).map(({ uuid }) => String(uuid))
  return { records: [...workspaces, ...lists, ...ofLists, ...ofFolders], documents, files, listIds: idsOf(lists) }
}

test('a copied folder names nothing of its original, wherever something can name another', async () => {
  const { ask, act, upload, runtime } = await openContent()
  const { database } = runtime
  // So that each number says what it is the id of.
  for (const [index, table] of ['workspaces', 'lists', 'elements', 'listViews', 'listFilters'].entries())
    database.prepare('INSERT INTO sqlite_sequence VALUES (?, ?)').run(table, 71_000_000 + index * 1_000_000)
  database.exec('UPDATE lastCategory SET id = 79000000')

  const workspaceId = (await act('CREATE_WORKSPACE', {}, { name: 'World', resourceType: 'viewContainer' })).id
  const addList = async (name: string) => {
    const list = await act('CREATE_LIST', {}, { workspaceId, name, resourceType: 'taskList' })
    const at = { listAllId: list.id }
    const elements = await ask('GET lists/:listAllId/elements', at)
    const field = (role: string) => elements.find(each => each.resourceRole === role) as (typeof elements)[number]
    return { list, listId: list.id, at, field, done: field('stage').elementData?.predefinedCategories?.[2] }
  }
  const clients = await addList('Clients')
  const tasks = await addList('Tasks')
  const doneIn = ({ field, done }: typeof tasks) => ({
    AND: { TERMS: [{ elementId: field('stage').id, modus: 'contains', filterCategories: [done?.id] }] },
  })
  const addField = (name: 'References' | 'Number', more: object) =>
    act(
      'CREATE_LIST_ELEMENT',
      { listId: tasks.listId, uuid: createUUID() },
      { name, elementcategory: elementcategoriesByName[name].id, ...more },
    )
  const references = await addField('References', { elementData: { childListUUID: clients.list.uuid } })
  await addField('Number', {
    formulaData: {
      expression: numberOf({
        type: 'count-entry-references',
        references: held(references),
        filter: constant(doneIn(clients)),
      }),
    },
  })

  const addView = (listId: number, type: number, settings: object = {}) =>
    act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, {
      name: `${type}`,
      type,
      isPublic: true,
      settings,
    } as never)
  const addFilter = (of: typeof tasks) =>
    act(
      'CREATE_LIST_FILTER',
      { listId: of.listId, uuid: createUUID() },
      { name: 'Done', isPublic: true, filterTree: doneIn(of) as FilterTree },
    )
  const clientForm = await addView(clients.listId, viewTypes.FORM)
  const clientFilter = await addFilter(clients)
  const filter = await addFilter(tasks)
  const stage = tasks.field('stage')
  const hidden = { type: 'categoriesInput', key: 'a', elementId: stage.id, visibility: 'hidden' }
  const form = await addView(tasks.listId, viewTypes.FORM, {
    pages: [
      {
        key: 'page',
        title: 'Ask',
        controls: [
          { ...hidden, defaultValue: [tasks.done?.uuid] },
          {
            type: 'referencesInput',
            key: 'b',
            elementId: references.id,
            formViewUUID: clientForm.uuid,
            filterUUID: clientFilter.uuid,
          },
        ],
        conditionalLogic: [{ key: 'c', filter: doneIn(tasks), action: { type: 'submitForm' } }],
      },
    ],
    elementIdsForDuplicateCheck: [stage.id],
  })
  await act(
    'UPDATE_LIST',
    { id: tasks.listId },
    {
      settings: {
        createEntriesUsingFormViewUUID: form.uuid,
        colorfulEntries: { categoriesElementUuid: stage.uuid },
      },
    },
  )
  const board = await addView(tasks.listId, viewTypes.KANBAN, {
    sortByX: stage.shortId,
    orderBy: [{ elementShortId: tasks.field('title').shortId, direction: 'asc' }],
    filterId: filter.id,
  })
  const file = await upload(`lists/${tasks.listId}/files`, new File(['A picture'], 'plan.png'))
  const other = await act('CREATE_LIST_ENTRY', { listId: tasks.listId, uuid: createUUID() }, {})
  const picture = `<img src="/api/v1/files/${file.shortId}">`
  const link = `https://app.example.com/c/${tasks.list.shortId}/tasks/i/${other.shortId}?v=${board.shortId}`
  const words = `stage ${stage.shortId}`
  await act(
    'CREATE_LIST_ENTRY',
    { listId: tasks.listId, uuid: createUUID() },
    toValue(`${tasks.field('notes').uuid}_text`, `${picture} ${link}`),
  )
  await addView(tasks.listId, viewTypes.TABLE, { groupBy: [stage.uuid], [stage.uuid]: { width: '90px' } })
  await addView(tasks.listId, viewTypes.MINDMAP_V2, { nodePositions: { [other.uuid]: { x: 1, y: 2 } } })
  await addView(tasks.listId, viewTypes.WIKI, {
    groupByElementShortId: stage.shortId,
    mainTextData: { text: picture, textType: 'html' },
  })
  await act(
    'CREATE_WORKSPACE_VIEW',
    { workspaceId, uuid: createUUID() },
    {
      name: 'Charts',
      type: viewTypes.USER_WIDGETS,
      settings: {
        widgets: [
          {
            uuid: createUUID(),
            type: 'actions',
            title: '',
            settings: {
              sourceFilter: { mode: 'allowList', listIds: [tasks.listId], workspaceIds: [workspaceId] },
              actions: [{ listId: tasks.listId, formViewUuid: form.uuid }],
            },
          },
        ],
      },
    },
  )
  const minutes = await act(
    'CREATE_WORKSPACE',
    {},
    { name: words, resourceType: 'document', parentWorkspaceId: workspaceId },
  )
  const inMinutes = await upload(`workspaces/${minutes.id}/files`, new File(['Another'], 'sketch.png'))
  const text = openText()
  text.addLine('Minutes')
  text.add(
    { type: 'imageBlock', attrs: { src: `/api/v1/files/${inMinutes.shortId}` } },
    {
      type: 'paragraph',
      content: [{ type: 'badge', attrs: { type: 'entry', listId: String(tasks.listId), uuid: other.uuid } }],
    },
  )
  text.change(() => {
    text.lines()[0]?.format(0, 3, { link: { href: link } })
    // Comments stay with the original.
    text.lines()[0]?.format(3, 2, { commentMark: { commentUuid: createUUID(), message: 'Whose?' } })
  })
  await act('UPDATE_DOCUMENT', { workspaceId: minutes.id }, { update: toBase64(text.encode()) })

  const original = readFolder(database, workspaceId)
  const copy = readFolder(database, (await act('CLONE_WORKSPACE', { id: workspaceId }, { name: 'Copy' })).id)
  expect(copy.records.length).toBe(original.records.length)
  // Files are the same in both.
  expect([original.files.length, copy.files]).toEqual([2, original.files])

  const categories = [clients, tasks].flatMap(({ field }) => field('stage').elementData?.predefinedCategories ?? [])
  const ids = [...original.records, ...(categories as object[] as Row[])].flatMap(({ id, uuid, shortId }) => [
    ...[uuid, shortId].flatMap(each => (each ? String(each) : [])),
    ...(Number(id) > 70_000_000 ? [String(id)] : []),
  ])
  const written = JSON.stringify(copy)
  const left = ids.filter(id => written.includes(id))
  // What somebody has written stays, also where it looks like an id.
  expect(left).toEqual([stage.shortId])
  expect(written).toContain(words)
  expect(written).not.toContain('Whose?')
  expect(written.split(stage.shortId as string)).toHaveLength(2)
})

test('a copy of each sample folder names nothing of its original, and has its files once that is deleted', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-copies-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const { runtime, signIn, signInSample, people } = await startServer({ data })
  const ask = signIn()
  const { database } = runtime
  await ask('GET auth/currentuser')
  const act = runtime.actAs({ user: people.findCaller(signInSample())?.user })
  const folders = (await ask('GET users/me/workspacesWithLists')).filter(
    ({ parentWorkspaceId, resourceType }) => parentWorkspaceId === null && resourceType !== 'privateChat',
  )
  expect(folders.length).toBeGreaterThan(0)
  for (const { id } of folders) {
    const original = readFolder(database, id)
    const copyId = (await act('CLONE_WORKSPACE', { id }, {})).id
    const written = JSON.stringify(readFolder(database, copyId))
    const ids = original.records.flatMap(({ uuid, shortId }) =>
      [uuid, shortId].flatMap(each => (each ? String(each) : [])),
    )
    expect(ids.filter(each => written.includes(each))).toEqual([])
    for (const listId of original.listIds) {
      await act('DEPRECATE_LIST', { id: listId }, {})
      await act('DELETE_LIST', { id: listId }, {})
    }
    const { files } = readFolder(database, copyId)
    expect(files).toEqual(original.files)
    expect(files.filter(uuid => !existsSync(pathOf(runtime, uuid)))).toEqual([])
  }
})
