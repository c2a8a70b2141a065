/** Somebody who sees a part of the entries, and of each a part of its fields. */
import { expect, test } from 'vitest'
import type { ListEntry, NewEntry } from '#contract/entries'
import { allElementsFilterId } from '#shared/constants/data-model/filters'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { aggregate, numberOf } from '../elements/testing'
import { openList } from '../lists/testing'

/** Jonas sees open tasks only, and no notes. */
async function openRestricted() {
  const opened = await openList()
  const { ask, list, field, stages, share } = opened
  const stage = field('stage')
  const notes = field('notes')
  const filter = { AND: { TERMS: [{ elementId: stage.id, filterCategories: [stages[0]], modus: 'contains' }] } }
  const restrictions = {
    entryRestrictions: { filter },
    elementRestrictions: { mode: 'denyList', elementIds: [notes.id] },
  }
  const make = async (title: string, stageId: number) => {
    const values = {
      ...toValue(`${field('title').uuid}_text`, title),
      ...toValue(`${stage.uuid}_categories`, [stageId]),
      ...toValue(`${notes.uuid}_text`, 'secret'),
    }
    return (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...values }, list)).uuid
  }
  const open = await make('Open', stages[0])
  const done = await make('Done', stages[2])
  const jonas = await share('jonas', 'listUser', restrictions)
  const move = (uuid: string, stageId: number) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${stage.uuid}_categories`, [stageId]), {
      ...list,
      entryAllId: uuid,
    })
  return { ...opened, notes, open, done, jonas, move }
}
const titlesOf = (entries: ListEntry[]) => entries.map(({ displayString }) => displayString)

test('no answer tells what is hidden, whichever way it is asked for', async () => {
  const { list, notes, open, done, jonas, ask, share, workspaceId } = await openRestricted()
  const entries = await jonas.ask('POST lists/:listAllId/entries/filter', {}, list)
  expect(titlesOf(entries)).toEqual(['Open'])
  expect(JSON.stringify(entries)).not.toContain('secret')
  expect((await jonas.ask('GET lists/:listAllId/elements', list)).map(({ id }) => id)).not.toContain(notes.id)
  const bySecret = { AND: { TERMS: [{ elementId: notes.id, text: 'secret', modus: 'contains' }] } }
  expect(await jonas.ask('POST lists/:listAllId/entries/filter/total', { filter: bySecret }, list)).toEqual({
    total: 1,
    filteredTotal: 0,
  })
  expect(await jonas.ask('GET lists/:listAllId/entries/search', { ...list, query: 'secret', elementId: 1 })).toEqual([])
  expect(titlesOf(await jonas.ask('GET lists/:listAllId/entriesViaUUIDs', { ...list, uuids: [open, done] }))).toEqual([
    'Open',
  ])
  expect(await jonas.ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: done })).toMatchObject({
    error: { code: 'C2' },
  })

  // An entry elsewhere that refers to both.
  const { id } = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Other' }, { workspaceAllId: workspaceId })
  const other = { listAllId: id }
  const { uuid: childListUUID } = await ask('GET lists/:listAllId', list)
  const fields = await ask(
    'POST lists/:listAllId/elements',
    [{ uuid: createUUID(), name: 'Tasks', elementcategory: 16, elementData: { childListUUID } }],
    other,
  )
  const references = fields.at(-1)?.uuid
  await ask(
    'POST lists/:listAllId/entries',
    { uuid: createUUID(), ...toValue(`${references}_references`, [open, done]) },
    other,
  )
  const { uuid } = await jonas.ask('GET auth/currentuser')
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID: uuid, roleId: 'readOnlyListUser' }, other)
  const [referring] = await jonas.ask('POST lists/:listAllId/entries/filter', {}, other)
  expect(referring?.[`${references}_references_sort`]).toEqual([
    expect.objectContaining({ displayString: 'Open' }),
    { listId: list.listAllId, uuid: done, ACCESS_DENIED: true },
  ])
  // Whoever could open its list reads that it was archived, and others no more than before.
  await ask('DELETE lists/:listAllId', list)
  const readHidden = async (reader: typeof ask) =>
    (await reader('POST lists/:listAllId/entries/filter', {}, other))[0]?.[`${references}_references_sort`]?.[1]
  const hidden = { listId: list.listAllId, uuid: done, ACCESS_DENIED: true }
  expect(await readHidden(ask)).toEqual({ ...hidden, deprecated_at: expect.any(String) })
  const kenji = await share('kenji')
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID: kenji.uuid, roleId: 'readOnlyListUser' },
    other,
  )
  expect(await readHidden(kenji.ask)).toEqual(hidden)
})

test('what is hidden can not be changed either', async () => {
  const { list, field, notes, open, done, jonas, ask } = await openRestricted()
  const write = (entryAllId: string, values: object) =>
    jonas.ask('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId })
  expect(await write(done, {})).toMatchObject({ error: { code: 'C2' } })
  expect(await write(open, toValue(`${notes.uuid}_text`, 'mine'))).toMatchObject({ error: { code: 'C21' } })
  const orderBy = [{ elementId: field('title').id, direction: 'asc' }]
  expect(await jonas.ask('PUT lists/:listAllId/entries/sort', { orderBy }, list)).toMatchObject({
    error: { code: 'A5' },
  })
  const own = await jonas.ask('GET users/me/sync-accesses')
  expect(
    own.find(({ resourceType }) => resourceType === 'List'),
    'his page offers it no more',
  ).toMatchObject({ entryRestrictions: { filter: {} } })
  await jonas.ask('PUT lists/:listAllId/entries-bulk/deprecate', { listEntryUuids: [], shouldDeleteAll: true }, list)
  expect(titlesOf(await ask('POST lists/:listAllId/entries/filter', {}, list))).toEqual(['Done'])
})

test('of many new entries, the one that its author would not see is named', async () => {
  const { list, field, stages, jonas, ask } = await openRestricted()
  const [seen, unseen] = [stages[0], stages[2]].map(stage => ({
    uuid: createUUID(),
    ...toValue(`${field('stage').uuid}_categories`, [stage]),
  }))
  expect(await jonas.ask('POST lists/:listAllId/entries-bulk', [seen, unseen] as NewEntry[], list)).toMatchObject({
    error: { code: 'E4', details: [{ entry: unseen?.uuid }] },
  })
  expect(await ask('POST lists/:listAllId/entries/filter', {}, list)).toHaveLength(2)
})

test('whoever puts a task out of their own sight can take that back, until somebody else changes it', async () => {
  const { list, field, stages, open, jonas, move } = await openRestricted()
  const stage = field('stage')
  const named = { ...list, entryAllId: open }
  const seen = async () => titlesOf(await jonas.ask('POST lists/:listAllId/entries/filter', {}, list))
  const ways: Record<string, (stageId: number) => Promise<unknown>> = {
    alone: id =>
      jonas.ask('PUT lists/:listAllId/entries/:entryAllId', toValue(`${stage.uuid}_categories`, [id]), named),
    'on a board': id =>
      jonas.ask('PUT lists/:listAllId/entries/:entryAllId/sort', { elementIdX: stage.id, valuesX: [id] }, named),
    'with others': id =>
      jonas.ask(
        'PUT lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction',
        { value: [id], listEntryUuids: [open] },
        { ...list, elementAllId: stage.id, bulkAction: 'set' },
      ),
  }
  for (const [name, moveTo] of Object.entries(ways)) {
    await moveTo(stages[2])
    expect(await seen(), name).toEqual([])
    // Without a connection they went on with it.
    const comment = { uuid: createUUID(), message: 'Your turn' }
    expect(
      await jonas.ask('POST users/me/lists/:listAllId/entries/:entryAllId/activities', comment, named),
    ).toMatchObject({ message: 'Your turn' })
    expect(await jonas.ask('GET lists/:listAllId/entries/:entryAllId/activities', named), name).toMatchObject({
      error: { statusCode: 404 },
    })
    await moveTo(stages[1])
    expect(await seen(), name).toEqual([])
    await moveTo(stages[0])
    expect(await seen(), name).toEqual(['Open'])
  }

  for (const byOthers of [
    () => move(open, stages[2]),
    async () => {
      await ways.alone?.(stages[2])
      await move(open, stages[1])
    },
  ]) {
    await move(open, stages[0])
    await byOthers()
    for (const [name, moveTo] of Object.entries(ways)) {
      await moveTo(stages[0])
      expect(await seen(), name).toEqual([])
    }
  }
})

test('a tick leaves subtasks out of sight as they are, and a task that is opened there goes back with the undo', async () => {
  const { ask, list, field, stages, share } = await openList()
  const [persons, subtasks, stage] = [
    `${field('assignments').uuid}_persons`,
    `${field('subtasks').uuid}_references`,
    `${field('stage').uuid}_categories`,
  ] as const
  const { userId } = await share('jonas')
  const mine = { elementId: field('assignments').id, modus: 'contains', filterPersons: [userId] }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter: { AND: { TERMS: [mine] } } } })
  const make = async (stageId: number, values: object) =>
    (await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...toValue(stage, [stageId]), ...values }, list))
      .uuid
  const brushes = await make(stages[1], {})
  const hall = await make(stages[0], { ...toValue(persons, [userId]), ...toValue(subtasks, [brushes]) })
  const tent = await make(stages[2], toValue(persons, [userId]))
  const fair = await make(stages[2], toValue(subtasks, [tent]))
  const stagesNow = async () => {
    const entries = await ask('POST lists/:listAllId/entries/filter', {}, list)
    return [brushes, hall, tent, fair].map(uuid => entries.find(entry => entry.uuid === uuid)?.[stage]?.[0])
  }
  const set = (entryAllId: string, id: number, undo: object = {}) =>
    jonas.ask('PUT lists/:listAllId/entries/:entryAllId', { ...toValue(stage, [id]), ...undo }, { ...list, entryAllId })
  const before = await stagesNow()

  await set(hall, stages[2])
  await set(tent, stages[0])
  expect(await stagesNow()).toEqual([stages[1], stages[2], stages[0], stages[0]])
  await set(hall, stages[0], { keepsSubtasks: true, isUndo: true })
  await set(tent, stages[2], { keepsSubtasks: true, isUndo: true })
  expect(await stagesNow()).toEqual(before)
})

test('what others take out of the sight of whoever changed it last is out of their reach, too', async () => {
  const { ask, list, field, open, done, jonas, addField } = await openRestricted()
  const elements = await ask('GET lists/:listAllId/elements', list)
  const subentries = elements.find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
  ) as (typeof elements)[number]
  const hours = await addField('Number')
  const change = (by: typeof ask, entryAllId: string, values: object) =>
    by('PUT lists/:listAllId/entries/:entryAllId', values, { ...list, entryAllId })
  await change(ask, done, toValue(`${hours.uuid}_number`, 5))
  await change(ask, open, toValue(`${subentries.uuid}_references`, [done]))
  const total = {
    uuid: createUUID(),
    name: 'Total',
    elementcategory: elementcategoriesByName.Number.id,
    formulaData: { expression: numberOf(aggregate('number', 'sum', subentries, hours)) },
  }
  const elementId = (await ask('POST lists/:listAllId/elements', [total], list)).find(
    ({ uuid }) => uuid === total.uuid,
  )?.id
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { entryRestrictions: { filter: { AND: { TERMS: [{ elementId, modus: 'greaterOrEqual', numberFrom: 3 }] } } } },
    { ...list, accessAllId: jonas.accessUuid },
  )

  const rename = (title: string) => change(jonas.ask, open, toValue(`${field('title').uuid}_text`, title))
  expect(await rename('Mine')).not.toHaveProperty('error')
  await change(ask, done, toValue(`${hours.uuid}_number`, 1))
  expect(await rename('Still mine')).toMatchObject({ error: { statusCode: 404 } })
})

test('a copy on a device loses what leaves the sight, gains what enters it, and starts over under other restrictions', async () => {
  const { ask, list, listId, open, done, jonas, move, stages } = await openRestricted()
  const readSyncId = async () =>
    (await jonas.ask('POST multiple-lists/updated-at', { listIds: [listId] }))[listId]?.syncId
  const first = await jonas.ask('POST lists/:listAllId/entries/sync', {}, list)
  const syncId = await readSyncId()
  expect(titlesOf(first.listEntries)).toEqual(['Open'])

  await move(open, stages[2])
  await move(done, stages[0])
  expect(
    titlesOf(
      (await jonas.ask('POST lists/:listAllId/entries/sync', { watermark: first.nextWatermark ?? undefined }, list))
        .listEntries,
    ),
  ).toEqual(['Done'])
  expect((await jonas.ask('POST lists/:listAllId/deleted-entries/sync', {}, list)).listEntries).toEqual([
    { listId, uuid: open },
  ])
  expect((await ask('POST lists/:listAllId/deleted-entries/sync', {}, list)).listEntries).toEqual([])
  expect(await readSyncId()).toBe(syncId)

  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { entryRestrictions: null },
    { ...list, accessAllId: jonas.accessUuid },
  )
  expect(await readSyncId()).not.toBe(syncId)
})

test('archived fields take along what restrictions ask of them, and give all of it back', async () => {
  const { ask, list, listId, field, jonas, notes, open } = await openRestricted()
  const readCopy = async () => {
    const times = await jonas.ask('POST multiple-lists/updated-at', { listIds: [listId] })
    const { listEntries } = await jonas.ask('POST lists/:listAllId/entries/sync', {}, list)
    return { syncId: times[listId]?.syncId, listEntries }
  }
  const named = (role: string) => ({ ...list, elementAllId: field(role).uuid })
  const assignments = `${field('assignments').uuid}_persons` as const
  await ask('PUT lists/:listAllId/entries/:entryAllId', toValue(assignments, [jonas.userId]), {
    ...list,
    entryAllId: open,
  })
  const own = { elementId: field('assignments').id, modus: 'containsCurrentUser' }
  const entryRestrictions = { filter: { AND: { TERMS: [own] } } }
  await ask(
    'PUT lists/:listAllId/accesses/:accessAllId',
    { entryRestrictions },
    { ...list, accessAllId: jonas.accessUuid },
  )
  const { syncId, listEntries } = await readCopy()
  expect(titlesOf(listEntries)).toEqual(['Open'])
  await ask('DELETE lists/:listAllId/elements/:elementAllId', named('assignments'))
  const without = await readCopy()
  expect(without.listEntries).toEqual([])
  expect(without.syncId).not.toBe(syncId)
  await ask('PUT lists/:listAllId/elements/:elementAllId/restore', named('assignments'))
  expect(await readCopy()).toEqual({ syncId, listEntries })

  // Nobody was asked whether an archived field is hidden from him. No entry changes when it comes back: the copy gets
  // another name.
  const due = `${field('dueDate').uuid}_date`
  for (const role of ['dueDate', 'notes']) await ask('DELETE lists/:listAllId/elements/:elementAllId', named(role))
  const archived = await readCopy()
  expect(archived.listEntries[0]).not.toHaveProperty(due)
  await ask('PUT lists/:listAllId/elements/:elementAllId/restore', named('dueDate'))
  const restored = await readCopy()
  expect(restored.syncId).not.toBe(archived.syncId)
  expect(restored.listEntries[0]).toHaveProperty(due)
  expect(restored.listEntries[0]).not.toHaveProperty(`${notes.uuid}_text`)
})

test('whoever sees only some entries goes on with those that they create, or hears that they can’t', async () => {
  const { ask, list, field, stages, share } = await openList()
  const title = field('title')
  const stage = field('stage')
  const people = field('assignments')
  const cases = [
    ['jonas', { elementId: people.id, modus: 'containsCurrentUser' }, true],
    ['amira', { elementId: stage.id, modus: 'contains', filterCategories: [stages[1]] }, true],
    ['kenji', { elementId: title.id, modus: 'contains', text: 'VIP' }, false],
  ] as const
  for (const [name, term, isPossible] of cases) {
    const person = await share(name, 'listUser', { entryRestrictions: { filter: { AND: { TERMS: [term] } } } })
    const values = { uuid: createUUID(), ...toValue(`${title.uuid}_text`, name) }
    const made = await person.ask('POST lists/:listAllId/entries', values, list)
    expect(titlesOf(await person.ask('POST lists/:listAllId/entries/filter', {}, list)), name).toEqual(
      isPossible ? [name] : [],
    )
    expect(Boolean(made.error), name).toBe(!isPossible)
  }
  expect(titlesOf(await ask('POST lists/:listAllId/entries/filter', {}, list))).not.toContain('kenji')
})

test('the same holds for what they make of a checklist, copy, or bring from another list', async () => {
  const { ask, list, listId, field, share, addField } = await openList()
  const subentries = (await ask('GET lists/:listAllId/elements', list)).find(
    ({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id,
  )
  const below = subentries ?? (await addField('Subentries'))
  const title = `${field('title').uuid}_text` as const
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const readTitles = async () => titlesOf(await jonas.ask('POST lists/:listAllId/entries/filter', {}, list)).sort()
  const checklist = { uuid: createUUID(), name: 'Steps', items: [{ uuid: createUUID(), text: 'Paint' }] }
  const given = { uuid: createUUID(), ...toValue(title, 'Chair'), ...({ checklists: [checklist] } as object) }
  const { uuid } = await jonas.ask('POST lists/:listAllId/entries', given, list)
  await jonas.ask(
    'PUT lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId',
    { ...list, entryAllId: uuid, checklistUuid: checklist.uuid, elementAllId: below.uuid },
  )
  expect(await readTitles()).toEqual(['Chair', 'Paint'])

  const place = { workspaceAllId: (await jonas.ask('POST workspaces', { name: 'Own' })).id }
  const own = {
    listAllId: (
      await jonas.ask('POST workspaces/:workspaceAllId/lists', { name: 'Own', resourceType: 'taskList' }, place)
    ).id,
  }
  const fields = await jonas.ask('GET lists/:listAllId/elements', own)
  const ownTitle = `${fields.find(({ isPrimary }) => isPrimary)?.uuid}_text` as const
  const ownPeople = `${fields.find(({ resourceRole }) => resourceRole === 'assignments')?.uuid}_persons` as const
  const { id: maraId } = await ask('GET auth/currentuser')
  const bring = async (name: string, people: number[]) => {
    const entry = { uuid: createUUID(), ...toValue(ownTitle, name), ...toValue(ownPeople, people) }
    await jonas.ask('POST lists/:listAllId/entries', entry, own)
    const move = { listEntryUuids: [entry.uuid], targetListId: listId, deprecateSourceEntries: true }
    return jonas.ask('PUT lists/:listAllId/entries-bulk/move', move, own)
  }
  await bring('Lamp', [])
  expect(await readTitles()).toEqual(['Chair', 'Lamp', 'Paint'])
  // Whom somebody has chosen stays, so this one stays where it is.
  expect(await bring('Vase', [maraId])).toMatchObject({ error: { details: [{ entry: expect.any(String) }] } })
  expect(titlesOf(await jonas.ask('POST lists/:listAllId/entries/filter', {}, own))).toEqual(['Vase'])
})

test('“any field contains” gives a new entry the label by which somebody sees the others, and no other text', async () => {
  const { ask, list, field, stages, share } = await openList()
  const [title, stage, notes] = [field('title'), field('stage'), field('notes')]
  const named = (name: string) => ({ uuid: createUUID(), ...toValue(`${title.uuid}_text`, name) })
  const make = (name: string, stageId: number) =>
    ask('POST lists/:listAllId/entries', { ...named(name), ...toValue(`${stage.uuid}_categories`, [stageId]) }, list)
  await make('Chair', stages[0])
  await make('Table', stages[2])
  const text = stage.elementData?.predefinedCategories?.find(({ id }) => id === stages[2])?.name
  const filter = { AND: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const made = await jonas.ask('POST lists/:listAllId/entries', named('Lamp'), list)
  expect(titlesOf(await jonas.ask('POST lists/:listAllId/entries/filter', {}, list))).toEqual(['Table', 'Lamp'])
  expect(made).toMatchObject({ [`${stage.uuid}_categories`]: [stages[2]], displayString: 'Lamp' })
  expect(made[`${notes.uuid}_text` as 'displayString'] ?? '').toBe('')
})

test('what somebody sent with a form leaves their device again when it is none of the tasks that they see', async () => {
  const { ask, list, listId, field, share } = await openList()
  const title = field('title')
  const pages = [makePage(String, { controls: [makeControl('textInput', { elementId: title.id })] })]
  const given = { uuid: createUUID(), type: viewTypes.FORM, isPublic: true, settings: { pages } }
  await ask('POST lists/:listAllId/views', given, list)
  const filter = { AND: { TERMS: [{ elementId: field('assignments').id, modus: 'containsCurrentUser' }] } }
  const jonas = await share('jonas', 'listUser', { entryRestrictions: { filter } })
  const amira = await share('amira', 'listUser', { entryRestrictions: { filter } })
  const sent = { uuid: createUUID(), ...toValue(`${title.uuid}_text`, 'A new chair') }
  await jonas.ask('POST lists/:listAllId/forms/:viewAllId/entries', sent, { ...list, viewAllId: given.uuid })
  expect(titlesOf(await ask('POST lists/:listAllId/entries/filter', {}, list))).toEqual(['A new chair'])
  const readGone = async (person: typeof jonas) =>
    (await person.ask('POST lists/:listAllId/deleted-entries/sync', {}, list)).listEntries
  expect(await readGone(jonas)).toEqual([{ listId, uuid: sent.uuid }])
  expect(await readGone(amira)).toEqual([])
})

test.each([
  ['hidden from somebody', 'denyList', 0],
  ['one of the few that somebody sees', 'allowList', 2],
])('what is made of a field that is %s is so, too', async (_what, mode, seen) => {
  const { ask, list, field, share } = await openList()
  const notes = field('notes')
  const entry = { ...toValue(`${field('title').uuid}_text`, 'Chair'), ...toValue(`${notes.uuid}_text`, 'secret') }
  await ask('POST lists/:listAllId/entries', { uuid: createUUID(), ...entry }, list)
  const jonas = await share('jonas', 'listUser', { elementRestrictions: { mode, elementIds: [notes.id] } })
  const { createdElement } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory: elementcategoriesByName.Categories.id } },
    { ...list, elementAllId: notes.uuid },
  )
  const copied = await ask(
    'POST lists/:listAllId/elements/:elementAllId/copy',
    { copyEntryValues: true, newElementParams: { name: 'Copy' } },
    { ...list, elementAllId: notes.uuid },
  )
  const made = [createdElement.uuid, copied.find(({ name }) => name === 'Copy')?.uuid]
  const shown = await jonas.ask('GET lists/:listAllId/elements', list)
  expect(shown.filter(({ uuid }) => made.includes(uuid))).toHaveLength(seen)
  const entries = JSON.stringify(await jonas.ask('POST lists/:listAllId/entries/filter', {}, list))
  expect(entries.includes('secret')).toBe(mode === 'allowList')
})

test('what is hidden from whoever moves a task stays in its list, is named to those who see it, and comes back with it', async () => {
  const { list, notes, open, ask, jonas, workspaceId } = await openRestricted()
  const workspace = { workspaceAllId: workspaceId }
  const { id } = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Later', resourceType: 'taskList' },
    workspace,
  )
  const later = { listAllId: id }
  const access = { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'listUser' }
  await ask('POST lists/:listAllId/accesses', access, later)

  const move = async (uuid: string, from: typeof list, { listAllId: targetListId }: typeof list) => {
    const moving = { listEntryUuids: [uuid], targetListId, deprecateSourceEntries: true }
    return (await jonas.ask('PUT lists/:listAllId/entries-bulk/move', moving, from))[0] as ListEntry
  }
  const there = await move(open, list, later)
  expect(JSON.stringify(await ask('POST lists/:listAllId/entries/filter', {}, later))).not.toContain('secret')
  const readLeft = async ({ ask: askAs }: Pick<typeof jonas, 'ask'>) =>
    (await askAs('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: open })).movedTo
  expect(await readLeft({ ask })).toEqual({ listId: id, uuid: there.uuid, leftFields: [notes.uuid] })
  expect(await readLeft(jonas)).toEqual({ listId: id, uuid: there.uuid })

  const back = await move(there.uuid, later, list)
  expect(JSON.stringify(back)).not.toContain('secret')
  expect(await ask('GET lists/:listAllId/entries/:entryAllId', { ...list, entryAllId: back.uuid })).toMatchObject(
    toValue(`${notes.uuid}_text`, 'secret'),
  )
})
