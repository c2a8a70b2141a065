/** The changes of entries against the real server: what people see at once is what it answers. */
import { isEqual, mapKeys, uniqWith } from 'es-toolkit'
import { expect, test } from 'vitest'
import { type EntryValues, type ListEntry, sortOrderOf } from '#contract/entries'
import type { QueuedAction } from '#contract/store'
import type { User } from '#contract/users'
import { toValue } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { decimalFormats } from '#shared/formats/numbers'
import { createUUID, makeRandom } from '#shared/utils/random'
import { openList } from '../../server/lists/testing'
import type { AnyAction, Ask, Collaborators } from '../interfaces'
import { takeElements } from '../storage/merge'
import { isAsMade } from './as-made'
import commentHandlers from './comments.handlers'
import entryFilesHandlers from './entry-files.handlers'
import { openServer, openStore } from './testing'

const { uuid } = makeRandom(1)
const [milk, bread, jam, tea, coffee, honey, checklist] = Array.from({ length: 7 }, uuid) as [
  string,
  string,
  string,
  string,
  string,
  string,
  string,
]

async function openKitchen() {
  const server = await openList()
  const { ask, list, listId, workspaceId } = server
  const cellar = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Cellar', resourceType: 'taskList' },
    { workspaceAllId: workspaceId },
  )
  const lists = await Promise.all(
    [listId, cellar.id].map(async id => ({
      id,
      elements: await ask('GET lists/:listAllId/elements', { listAllId: id }),
    })),
  )
  const user = await ask('GET auth/currentuser')
  const workspaces = await ask('GET users/me/workspacesWithLists')

  const asStore = (actionUuid: string) =>
    (async (...asked: Parameters<typeof ask>) => {
      // As for everybody who does not manage the fields.
      if (asked[0] === 'GET lists/:listAllId/deprecated-elements') throw new TavrikError('FORBIDDEN')
      const answer = await server.signIn(server.signInSample(), { actionUuid })(...asked)
      if (answer && 'error' in answer && answer.error) throw TavrikError.from(answer.error)
      return answer
    }) as Ask
  const here = await openStore({
    server: { ...openServer(), askAs: asStore },
    read(step) {
      step.set('CURRENT_USER', {}, user)
      step.set('WORKSPACES_WITH_LISTS', {}, workspaces)
      for (const { id, elements } of lists) {
        step.set('LIST_ELEMENTS', { listId: id }, Object.fromEntries(elements.map(element => [element.uuid, element])))
        step.set('LIST_SYNCHRONIZATION', { listId: id }, { listId: id, wasSynchronizedAtLeastOnce: true })
        step.set('LIST_ENTRIES', { listId: id }, new Map() as never)
      }
    },
  })

  const fieldOf = (role: string) => server.field(role) as { uuid: string; id: number }
  const title = fieldOf('title')
  const stage = fieldOf('stage')
  const tree = fieldOf('subtasks')
  const all = (listId: number) =>
    [...(here.store.getData().get('LIST_ENTRIES', { listId })?.values() ?? [])].sort((one, other) =>
      one.uuid < other.uuid ? -1 : 1,
    )
  const onServer = async (listAllId: number) => {
    const entries = await ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true }, { listAllId })
    return entries.sort((one: ListEntry, other: ListEntry) => (one.uuid < other.uuid ? -1 : 1))
  }
  return {
    ...here,
    ask,
    addField: server.addField,
    list,
    listId,
    cellarId: cellar.id,
    title,
    stage,
    tree,
    stages: server.stages,
    all,
    onServer,
  }
}

type Kitchen = Awaited<ReturnType<typeof openKitchen>>

function makeActions({ listId, cellarId, title, stage, tree, stages }: Kitchen): AnyAction[] {
  const named = (entry: string, name: string): EntryValues & { uuid: string } => ({
    uuid: entry,
    ...toValue(`${title.uuid}_text`, name),
  })
  const one = (entry: string) => ({ listId, uuid: entry })
  const many = { listId }
  const listElementUuid = tree.uuid
  const lines = [{ entry: named(coffee, 'Coffee') }, { entry: named(honey, 'Honey'), targetDepth: 2 }]
  const items = [
    { text: 'Spoon', checked: false },
    { text: 'Knife', checked: true },
  ]
  return [
    { action: 'CREATE_LIST_ENTRY', identifiers: one(milk), payload: named(milk, 'Milk') },
    {
      action: 'CREATE_LIST_ENTRIES_BULK',
      identifiers: many,
      payload: { entries: [named(bread, 'Bread'), named(jam, 'Jam')] },
    },
    { action: 'UPDATE_LIST_ENTRY', identifiers: one(milk), payload: toValue(`${title.uuid}_text`, 'Oat milk') },
    {
      action: 'REORDER_LIST_ENTRY',
      identifiers: one(jam),
      payload: { beforeAnchorUuid: milk, elementIdX: stage.id, valuesX: [stages[1]] },
    },
    { action: 'CREATE_SUBENTRY', identifiers: one(bread), payload: { subentry: named(tea, 'Tea'), listElementUuid } },
    {
      action: 'CREATE_SUBENTRIES_BULK',
      identifiers: one(bread),
      payload: { subentryWrappers: lines, listElementUuid, beforeAnchorUuid: null },
    },
    { action: 'UPDATE_LIST_ENTRY', identifiers: one(bread), payload: toValue(`${stage.uuid}_categories`, [stages[2]]) },
    {
      action: 'UPDATE_PATH_OF_LIST_ENTRY',
      identifiers: one(honey),
      payload: { elementAllId: tree.uuid, beforeAnchorAllId: null, targetDepth: 0 },
    },
    {
      action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
      identifiers: one(milk),
      payload: [{ uuid: checklist, name: 'Needed', items }],
    },
    {
      action: 'BULK_ACTION_LIST_ENTRIES',
      identifiers: many,
      payload: { listEntryUuids: [tea, jam], listElementId: stage.id, bulkAction: 'set', value: [stages[0]] },
    },
    { action: 'DEPRECATE_LIST_ENTRY', identifiers: one(coffee), payload: {} },
    { action: 'RESTORE_LIST_ENTRY', identifiers: one(coffee), payload: {} },
    { action: 'DEPRECATE_LIST_ENTRIES', identifiers: many, payload: { listEntryUuids: [milk], shouldDeleteAll: true } },
    { action: 'RESTORE_LIST_ENTRIES', identifiers: many, payload: { listEntryUuids: [jam, bread] } },
    // These can't be taken back.
    {
      action: 'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES',
      identifiers: one(milk),
      payload: { checklistUuid: checklist, listElementUuid },
    },
    { action: 'DELETE_LIST_ENTRY', identifiers: one(honey), payload: {} },
    {
      action: 'SAVE_VOLATILE_LIST_SORT_ORDER',
      identifiers: many,
      payload: { orderBy: [{ elementId: title.id, direction: 'desc' }] },
    },
    {
      action: 'MOVE_LIST_ENTRIES_TO_LIST',
      identifiers: many,
      payload: {
        listEntryUuids: [jam],
        targetListId: cellarId,
        listEntryUuidMap: { [jam]: uuid() },
        deprecateSourceEntries: true,
      },
    },
  ]
}

test('nothing moves when the answer comes, whatever was changed, and both sides hold the same in the end', async () => {
  const kitchen = await openKitchen()
  const { dispatch, store, whenIdle, listId, cellarId, all, onServer } = kitchen
  for (const action of makeActions(kitchen)) {
    await dispatch(action)
    expect(store.getQueue().at(-1)?.availableOffline, action.action).toBe(true)
    const seen = [all(listId), all(cellarId)]
    await whenIdle()
    const answered = [all(listId), all(cellarId)]
    if (!isAsMade(seen, answered)) expect(seen, action.action).toEqual(answered)
  }
  expect(all(cellarId)).toHaveLength(1)
  const held = all(listId)
  const kept = await onServer(listId)
  if (!isAsMade(held, kept)) expect(held).toEqual(kept)
})

test('every change is taken back and brought back, on the server too', async () => {
  const kitchen = await openKitchen()
  const { dispatch, store, whenIdle, listId, title, stage, tree, all, onServer } = kitchen
  /** What people see of it. */
  const look = (entries: readonly ListEntry[]) => {
    const live = entries.filter(entry => !entry.deprecated_at)
    const inOrder = live
      .toSorted((one, other) => sortOrderOf(one) - sortOrderOf(other))
      .map(({ displayString }) => displayString)
    const values = live.map(entry => [
      entry[`${title.uuid}_text`],
      entry[`${stage.uuid}_categories`],
      entry[`${tree.uuid}_path`],
      entry.checklists ?? [],
    ])
    return { inOrder, values }
  }
  for (const action of makeActions(kitchen).slice(0, 14)) {
    const before = look(all(listId))
    await dispatch(action)
    const after = look(all(listId))
    const [sent] = store.getQueue().slice(-1) as [QueuedAction]
    await whenIdle()
    const { addToTargetStack } = await store.revertAction(sent)
    await whenIdle()
    expect(look(all(listId)), `${action.action} taken back`).toEqual(before)
    expect(look(await onServer(listId)), `${action.action} taken back there`).toEqual(before)
    await store.revertAction({ uuid: addToTargetStack[0] as string })
    await whenIdle()
    expect(look(await onServer(listId)), `${action.action} brought back`).toEqual(after)
  }
})

const removeEntriesFromReferences = true
test.each<[string, number, (listId: number) => AnyAction]>([
  [
    'one entry',
    0,
    listId => ({
      action: 'DEPRECATE_LIST_ENTRY',
      identifiers: { listId, uuid: milk },
      payload: { removeEntriesFromReferences },
    }),
  ],
  [
    'a list that is too long to be archived on the device',
    1000,
    listId => ({
      action: 'DEPRECATE_LIST_ENTRIES',
      identifiers: { listId },
      payload: { listEntryUuids: [], shouldDeleteAll: true, removeEntriesFromReferences },
    }),
  ],
])('undo of archiving %s brings back the references that were removed with it', async (_case, others, archive) => {
  const { ask, list, listId, cellarId, addField, dispatch, store, inMemoryDb, whenIdle, onServer } = await openKitchen()
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', { listAllId: cellarId })
  const { uuid: field } = await addField('References', { childListUUID })
  const elements = await ask('GET lists/:listAllId/elements', list)
  await inMemoryDb.update(step =>
    step.set('LIST_ELEMENTS', { listId }, Object.fromEntries(elements.map(element => [element.uuid, element]))),
  )
  await dispatch({
    action: 'CREATE_LIST_ENTRY',
    identifiers: { listId: cellarId, uuid: jam },
    payload: { uuid: jam },
  })
  await dispatch({
    action: 'CREATE_LIST_ENTRY',
    identifiers: { listId, uuid: milk },
    payload: { uuid: milk, ...toValue(`${field}_references`, [jam]) },
  })
  const entries = Array.from({ length: others }, () => ({ uuid: uuid(), ...toValue(`${field}_references`, [jam]) }))
  if (others) await dispatch({ action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId }, payload: { entries } })
  await whenIdle()
  const look = async () =>
    uniqWith(
      (await onServer(listId)).map(entry => [Boolean(entry.deprecated_at), entry[`${field}_references`]]),
      isEqual,
    )

  await dispatch(archive(listId))
  const [sent] = store.getQueue().slice(-1) as [QueuedAction]
  await whenIdle()
  expect(await look()).toEqual([[true, []]])
  const { addToTargetStack } = await store.revertAction(sent)
  await whenIdle()
  expect(await look()).toEqual([[false, [jam]]])
  await store.revertAction({ uuid: addToTargetStack[0] as string })
  await whenIdle()
  expect(await look()).toEqual([[true, []]])
})

test.each([
  ['those that are named', false],
  ['all but those that are named', true],
])('of %s, a change under a filter on tags means the tagged ones, here and on the server', async (_case, selectAll) => {
  const { ask, dispatch, store, inMemoryDb, whenIdle, listId, title, stage, stages, all, onServer } =
    await openKitchen()
  const named = [milk, bread, jam, tea]
  const entries = named.map(uuid => ({ uuid, ...toValue(`${title.uuid}_text`, uuid) }))
  await dispatch({ action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId }, payload: { entries } })
  await whenIdle()
  const tag = await ask('POST users/me/tags', { name: 'Soon', colorHex: '#336699' })
  const idOf = (uuid: string) => all(listId).find(entry => entry.uuid === uuid)?.id as number
  const assignments = await Promise.all(
    [milk, jam].map(uuid =>
      ask('POST users/me/tag-assignments', { listId, listEntryId: idOf(uuid), tagId: tag.id as number }),
    ),
  )
  await inMemoryDb.update(step => step.set('USER_TAG_ASSIGNMENTS', {}, assignments))

  const tagged = { AND: { TERMS: [{ type: 'userTags', modus: 'contains', tagIds: [tag.id] }] } }
  const changed = (held: readonly ListEntry[]) =>
    held.flatMap(entry => (entry[`${stage.uuid}_categories`]?.[0] === stages[2] ? entry.uuid : []))
  await dispatch({
    action: 'BULK_ACTION_LIST_ENTRIES',
    identifiers: { listId },
    payload: {
      listEntryUuids: selectAll ? [bread, jam] : [milk, bread],
      selectAll,
      filter: tagged,
      listElementId: stage.id,
      bulkAction: 'set',
      value: [stages[2]],
    },
  })
  expect(changed(all(listId))).toEqual([milk])
  const [sent] = store.getQueue().slice(-1) as [QueuedAction]
  await whenIdle()
  expect(changed(await onServer(listId))).toEqual([milk])
  await store.revertAction(sent)
  await whenIdle()
  expect(changed(await onServer(listId))).toEqual([])
})

test.each([
  ['what was typed', 'Number', { number: 99.9 }, '99,9', 'archived'],
  ['a date', 'Date', { date: '2031-03-04', hasTime: false }, '03/04/2031', 'archived'],
  ['what was typed while it went', 'Number', { number: 99.9 }, '99,9', 'known to be archived'],
  ['a text', 'Textfield', { text: 'Two litres' }, 'Two litres', 'deleted'],
] as const)(
  '%s for a field that is gone by the time that it arrives is told of',
  async (_case, type, values, value, state) => {
    const { ask, addField, list, dispatch, listId, title, events, inMemoryDb, whenIdle } = await openKitchen()
    const field = await addField(type)
    const held = inMemoryDb.getData().get('LIST_ELEMENTS', { listId }) ?? {}
    const user = inMemoryDb.getData().get('CURRENT_USER', {}) as User
    await inMemoryDb.update(step => {
      step.set(
        'CURRENT_USER',
        {},
        { ...user, settings: { ...user.settings, decimalFormat: decimalFormats.DECIMAL_COMMA } },
      )
      takeElements(step, listId, [...Object.values(held), field])
    })
    await ask('DELETE lists/:listAllId/elements/:elementAllId', { ...list, elementAllId: field.uuid })
    if (state === 'deleted')
      await ask('DELETE lists/:listAllId/deprecated-elements/:elementAllId', { ...list, elementAllId: field.uuid })
    if (state === 'known to be archived')
      await inMemoryDb.update(step => takeElements(step, listId, Object.values(held)))
    const identifiers = { listId, uuid: milk }
    const name = toValue(`${title.uuid}_text`, 'Milk')
    const renamed = toValue(`${title.uuid}_text`, 'Oat milk')
    const given = mapKeys(values, (_, key) => `${field.uuid}_${key}`)
    await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { uuid: milk, ...name } })
    await dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { ...renamed, ...given } })
    await whenIdle()
    expect(inMemoryDb.getData().get('LIST_ENTRY', identifiers)?.displayString).toBe('Oat milk')
    const place = { listId, uuid: milk, fieldUuid: field.uuid }
    expect(events.filter(({ name }) => name === 'workerError')).toEqual([
      { name: 'workerError', workerErrorType: 'FIELD_GONE', data: { field: type, entry: 'Oat milk', value, place } },
    ])
  },
)

test('what is written for an entry that somebody has archived meanwhile says where it is', async () => {
  const { ask, list, dispatch, listId, title, tree, events, whenIdle } = await openKitchen()
  const identifiers = { listId, uuid: milk }
  const named = (name: string) => toValue(`${title.uuid}_text`, name)
  const items = [{ text: 'Buy oats', checked: false }]
  await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { uuid: milk, ...named('Milk') } })
  await whenIdle()
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: milk })
  const subentry = { uuid: bread, ...named('Compare prices') }
  const changes: AnyAction[] = [
    { action: 'CREATE_SUBENTRY', identifiers, payload: { subentry, listElementUuid: tree.uuid } },
    {
      action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
      identifiers,
      payload: { checklists: [{ uuid: checklist, name: 'Steps', items }], seen: [] },
    },
    {
      action: 'CREATE_LIST_ENTRY_COMMENT',
      identifiers: { listId, listEntryUuid: milk, uuid: createUUID() },
      payload: { message: 'The shop is closed' },
    },
    { action: 'UPDATE_LIST_ENTRY', identifiers, payload: named('Oat milk') },
  ]
  for (const change of changes) await dispatch(change)
  await whenIdle()
  const told = events.filter(({ name }) => name === 'workerError')
  expect(told).toEqual(
    [
      { field: '', entry: 'Milk', value: 'Compare prices' },
      { field: '', entry: 'Milk', value: 'Buy oats' },
      { field: '', entry: 'Milk', value: 'The shop is closed' },
      { field: '', entry: 'Oat milk', value: 'Oat milk' },
    ].map(data => ({
      name: 'workerError',
      workerErrorType: 'ENTRY_ARCHIVED',
      data: { ...data, place: { listId, uuid: milk } },
    })),
  )
})

test('whoever sent a photo to an entry that was archived meanwhile reads where it is', async () => {
  const events: unknown[] = []
  const collaborators = { emitEvent: (event: unknown) => void events.push(event) } as unknown as Collaborators
  const send = entryFilesHandlers(collaborators).UPLOAD_FILE_FOR_LIST_ENTRY?.save as (
    change: object,
  ) => Promise<unknown>
  const change = {
    identifiers: { listId: 1, uuid: milk },
    payload: { uuid: createUUID(), file: new File(['…'], 'shelf.jpg'), elementUUID: createUUID() },
    about: { uuid: milk, title: 'Milk', fields: [] },
  }
  const movedTo = { listId: 2, uuid: createUUID() }
  const answer = (deprecated_at: string | null) => async () => ({ listId: 1, uuid: milk, deprecated_at, movedTo })
  await send({ ...change, ask: answer(null) })
  expect(events).toEqual([])
  await send({ ...change, ask: answer('2031-03-03T12:00:00.000Z') })
  const data = { field: '', entry: 'Milk', value: 'shelf.jpg', place: { listId: 1, uuid: milk }, movedTo }
  expect(events).toEqual([{ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data }])
})

test('a comment on an entry that was moved meanwhile is told as one that is missing there', async () => {
  const events: unknown[] = []
  const collaborators = { emitEvent: (event: unknown) => void events.push(event) } as unknown as Collaborators
  const { save } = commentHandlers(collaborators).CREATE_LIST_ENTRY_COMMENT ?? {}
  const movedTo = { listId: 2, uuid: createUUID() }
  const archived = '2031-03-03T12:00:00.000Z'
  const ask = async (request: string) =>
    request.startsWith('GET')
      ? { listId: 1, uuid: milk, deprecated_at: archived, movedTo }
      : { uuid: createUUID(), message: 'Where is it?', listEntryDeprecated_at: archived }
  const call = {
    identifiers: { listId: 1, listEntryUUID: milk, uuid: createUUID() },
    payload: { message: 'Where is it?' },
    about: { uuid: milk, title: 'Milk', fields: [] },
    ask,
    askQuietly: ask,
  }
  await save?.(call as never)
  expect(events).toMatchObject([{ workerErrorType: 'ENTRY_ARCHIVED', data: { value: 'Where is it?', movedTo } }])
})

test.each<[string, object, object, object]>([
  [
    'one moves its start, the other its end',
    { endDate: '2031-03-05' },
    { date: '2031-03-08' },
    { date: '2031-03-08', endDate: '2031-03-10' },
  ],
  [
    'one moves it, the other gives it a time',
    { date: '2031-03-03T09:00:00.000Z', hasTime: true },
    { date: '2031-03-08' },
    { date: '2031-03-08', endDate: '2031-03-10', hasTime: false },
  ],
])('a date is what the later of two has chosen when %s', async (_case, theirs, ours, expected) => {
  const { ask, list, addField, dispatch, listId, inMemoryDb, whenIdle } = await openKitchen()
  const { uuid } = await addField('Date')
  const fields = await ask('GET lists/:listAllId/elements', list)
  await inMemoryDb.update(step => takeElements(step, listId, fields))
  const inField = (values: object) => mapKeys(values, (_, key) => `${uuid}_${key}`)
  const identifiers = { listId, uuid: milk }
  const start = { date: '2031-03-03', endDate: '2031-03-10', hasTime: false }
  await dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { uuid: milk, ...inField(start) } })
  await whenIdle()
  await ask('PUT lists/:listAllId/entries/:entryAllId', inField(theirs), { ...list, entryAllId: milk })
  await dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: inField(ours) })
  await whenIdle()
  expect(await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: milk })).toMatchObject(
    inField(expected),
  )
})
