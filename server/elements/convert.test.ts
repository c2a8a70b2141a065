import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { aField, anEntry } from '#shared/entries/testing'
import { dateCases, numberCases, writers } from '#shared/exchange/written.cases'
import { type FormSettings, makeControl, makePage } from '#shared/forms/pages'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { openList } from '../lists/testing'
import { convert, makeSay } from './convert'

/** As entries with these texts say it. */
const said = (text: string) => ({ texts: [text] })
const findNamed = () => undefined

test.each(numberCases)(
  'a text converted to a number: $writer "$text"',
  ({ writer, text, value, isShort, ...field }) => {
    const element = aField('Number', 'f', field)
    const { hasDecimalComma, ...settings } = writers[writer]
    const reader = {
      settings: { ...settings, decimalFormat: hasDecimalComma ? 0 : 1 },
      timezone: settings.timezone,
    } as const
    expect(convert([said(text)], { element, reader, parameters: {}, findNamed })).toEqual([
      value === undefined || isShort ? undefined : { f_number: value },
    ])
  },
)

const orders = { 'MM/DD/YYYY': 'month', 'DD/MM/YYYY': 'day', 'DD.MM.YYYY': 'day', 'YYYY-MM-DD': 'year' } as const
test.each(dateCases)('a text converted to a date: $writer "$text"', ({ writer, text, value, isShort }) => {
  const { timezone, ...settings } = writers[writer]
  const parameters = { dateFormat: orders[settings.dateFormat], timeFormat: 'HH:mm' }
  const target = { element: aField('Date', 'f'), reader: { settings, timezone }, parameters, findNamed }
  const [date] = convert([said(text)], target)
  expect(date && Reflect.get(date, 'f_date')).toBe(isShort ? undefined : value?.date)
})

type OpenedConversion = Awaited<ReturnType<typeof openList>>
const readEntries = ({ ask, list }: OpenedConversion) =>
  ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true }, list)

async function fill(opened: OpenedConversion, uuid: string, key: string, values: readonly unknown[]): Promise<void> {
  const entries = values.map(value => ({ uuid: createUUID(), [`${uuid}_${key}`]: value }))
  await opened.ask('POST actions', {
    actions: [
      {
        uuid: createUUID(),
        action: 'CREATE_LIST_ENTRIES_BULK',
        identifiers: { listId: opened.listId },
        payload: { entries },
      },
    ],
  })
}
/** Categories and references by their names. */
function readValue(entry: ListEntry, name: string): unknown {
  const value = entry[name as keyof ListEntry] ?? null
  return Array.isArray(value)
    ? (value as { name?: string; displayString?: string }[]).map(each => each.name ?? each.displayString)
    : value
}

test.each<[FieldTypeName, string, unknown[], FieldTypeName, string, unknown[]]>([
  [
    'Textfield',
    'text',
    ['1,234.5', '€ 12', '1\u00a0240.8 €', 'EUR 1,300.00', '€ 72.–', 'many', ''],
    'Number',
    'number',
    [1234.5, 12, 1240.8, 1300, 72, null, null],
  ],
  ['Textfield', 'text', ['$ 6.00', '£ 8', '900'], 'Number', 'number', [null, null, 900]],
  ['Textfield', 'text', ['yes', 'No', 'x', ''], 'Checkbox', 'checked', [true, false, true, null]],
  ['Textfield', 'text', ['04/15/2019 10:00', 'never'], 'Date', 'date', ['2019-04-15', null]],
  ['Textfield', 'text', ['06/03/2016', '18/8/15'], 'Date', 'date', ['2016-03-06', '2015-08-18']],
  [
    'Textfield',
    'text',
    ['red, Green', 'green;green', ''],
    'Categories',
    'categories_sort',
    [['red', 'Green'], ['Green'], null],
  ],
  [
    'Textfield',
    'text',
    ['Oxford, Lane Library', 'Oxford, Lane Library', 'Abbey', 'Abbey, Museum'],
    'Categories',
    'categories_sort',
    [['Oxford, Lane Library'], ['Oxford, Lane Library'], ['Abbey'], ['Abbey', 'Museum']],
  ],
  [
    'Textfield',
    'text',
    ['0,5 l', '1,5 l, box', '1,200 g', '36,37,38'],
    'Categories',
    'categories_sort',
    [['0,5 l'], ['1,5 l', 'box'], ['1,200 g'], ['36', '37', '38']],
  ],
  ['Number', 'number', [0, 2.5, null], 'Textfield', 'text', ['0', '2.5', null]],
  ['Textfield', 'text', ['25 kg', '7.5 Kg', '3'], 'Number', 'number', [25, 7.5, 3]],
  ['Textfield', 'text', ['12a', '14', '16'], 'Number', 'number', [null, 14, 16]],
  ['Textfield', 'text', ['500 g', '1 kg', '3'], 'Number', 'number', [null, null, 3]],
  [
    'Number',
    'number',
    [2027, 20270105, 46027, 1_798_761_600_000],
    'Date',
    'date',
    [null, '2027-01-05', null, '2027-01-01'],
  ],
  ['Number', 'number', [0, -1], 'Checkbox', 'checked', [false, true]],
  ['Checkbox', 'checked', [true, false], 'Number', 'number', [1, 0]],
  ['Link', 'link', ['https://a.example/?b=1,2'], 'Categories', 'categories_sort', [['https://a.example/?b=1,2']]],
])('%s (%s) %j becomes %s', async (from, fromKey, values, to, toKey, expected) => {
  const opened = await openList()
  const { uuid } = await opened.addField(from)
  await fill(opened, uuid, fromKey, values)
  const { elements, createdElement } = await opened.ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory: elementcategoriesByName[to].id } },
    { ...opened.list, elementAllId: uuid },
  )
  expect(elements.slice(-2).map(element => element.uuid)).toEqual([uuid, createdElement.uuid])
  const entries = await readEntries(opened)
  expect(entries.map(entry => readValue(entry, `${createdElement.uuid}_${toKey}`))).toEqual(expected)
  expect(entries.map(entry => readValue(entry, `${uuid}_${fromKey}`))).toEqual(values)
})

/** As the dialog does it: the old field is archived then. */
async function convertTo(opened: OpenedConversion, uuid: string, type: FieldTypeName, key: string) {
  const { createdElement } = await opened.ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory: elementcategoriesByName[type].id } },
    { ...opened.list, elementAllId: uuid },
  )
  await opened.ask('DELETE lists/:listAllId/elements/:elementAllId', { ...opened.list, elementAllId: uuid })
  const values = (await readEntries(opened)).map(entry => readValue(entry, `${createdElement.uuid}_${key}`))
  return { uuid: createdElement.uuid, values }
}

test('a label with a comma that one entry has is one again after it was a text', async () => {
  const opened = await openList()
  const names = ['Salt, pepper', 'Cups', 'Sugar']
  const predefinedCategories = names.map(name => ({ uuid: createUUID(), name, colorHex: '' }))
  const { uuid, elementData } = await opened.addField('Categories', { predefinedCategories })
  const [spices, cups, sugar] = (elementData?.predefinedCategories ?? []).map(({ id }) => id)
  await fill(opened, uuid, 'categories', [[spices], [cups, sugar], [cups]])
  const text = await convertTo(opened, uuid, 'Textfield', 'text')
  expect(text.values).toEqual(['Salt, pepper', 'Cups, Sugar', 'Cups'])
  const labels = await convertTo(opened, text.uuid, 'Categories', 'categories_sort')
  expect(labels.values).toEqual([['Salt, pepper'], ['Cups', 'Sugar'], ['Cups']])
})

test('labels with a semicolon are the same again after they were a text', async () => {
  const opened = await openList()
  const field = await opened.addField('Textfield')
  const texts = ['R&D; sales', 'Cups\nR&D; sales', 'Cups']
  await fill(opened, field.uuid, 'text', texts)
  const labels = await convertTo(opened, field.uuid, 'Categories', 'categories_sort')
  expect(labels.values).toEqual([['R&D; sales'], ['Cups', 'R&D; sales'], ['Cups']])
  expect((await convertTo(opened, labels.uuid, 'Textfield', 'text')).values).toEqual(texts)
})

const german = {
  timezone: 'Europe/Berlin',
  settings: { language: 'de', decimalFormat: 0, dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm' },
} as const

test.each<[FieldTypeName, object, string[], number?]>([
  ['Textfield', { text: '<p>a &amp; b</p>', textType: 'html', searchText: 'a & b' }, ['a & b']],
  ['Textfield', { text: '<ul><li><p>x</p></li><li><p>y</p></li></ul>', textType: 'html', searchText: 'x y' }, ['x\ny']],
  ['Textfield', { text: '**a**', textType: 'markdown', searchText: 'a' }, ['**a**']],
  ['Number', { number: 1234.5678 }, ['1234,5678'], 1234.5678],
  ['Formula', { value: 0.1 + 0.2 }, ['0,30000000000000004'], 0.1 + 0.2],
  ['Date', { date: '2031-03-12', duration: '3 days' }, ['12.03.2031 - 3 Tage'], Date.parse('2031-03-11T23:00Z')],
  ['Checkbox', {}, ['Nein'], 0],
  ['Link', { link: null }, []],
  ['Categories', { categories_sort: [{ name: 'Done' }, { name: 'Idea' }] }, ['Done', 'Idea']],
  ['Persons', { persons_sort: [{ displayname: 'Mara', username: 'mara@example.org' }] }, ['Mara']],
  ['Files', { filesData: [{ fileName: 'a.pdf' }] }, ['a.pdf']],
  ['References', { references_sort: [{ displayString: 'Logo' }, { ACCESS_DENIED: true }] }, ['Logo']],
])('a conversion reads %s %j as %j', (type, value, texts, number) => {
  const values = Object.fromEntries(Object.entries(value).map(([key, part]) => [`f_${key}`, part]))
  const said = makeSay(aField(type, 'f'), german)(anEntry('e', values))
  expect([said.texts, said.number ?? undefined]).toEqual([texts, number])
})

test.each([
  ['Hours', 6.5],
  ['Score', null],
])('below %s, 6:30 becomes the number %s', async (name, number) => {
  const opened = await openList()
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['6:30'])
  const { createdElement } = await opened.ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { name, elementcategory: elementcategoriesByName.Number.id } },
    { ...opened.list, elementAllId: uuid },
  )
  const [entry] = await readEntries(opened)
  expect(readValue(entry as ListEntry, `${createdElement.uuid}_number`)).toBe(number)
})

test('a conversion names what it could not read', async () => {
  const opened = await openList()
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['12', 'free', 'free', '', 'asked', 'a', 'b', 'c'])
  const convertTo = async (type: FieldTypeName) => {
    const { unread } = await opened.ask(
      'PUT lists/:listAllId/elements/:elementAllId/migrate',
      { newElementPrototype: { elementcategory: elementcategoriesByName[type].id } },
      { ...opened.list, elementAllId: uuid },
    )
    return unread
  }
  expect(await convertTo('Number')).toEqual({ count: 6, examples: ['free', 'asked', 'a'] })
  expect(await convertTo('Categories')).toBeUndefined()
})

test('names become references to the entries that bear them, and those that are missing are made once', async () => {
  const opened = await openList()
  const { ask, list, workspaceId } = opened
  const clients = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Clients' },
    { workspaceAllId: workspaceId },
  )
  const there = { ...opened, listId: clients.id, list: { listAllId: clients.id } }
  const [title] = await ask('GET lists/:listAllId/elements', there.list)
  await fill(there, title?.uuid as string, 'text', ['Nordlicht'])
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['nordlicht、Kiosk', 'Kiosk'])
  const migrate = (type: FieldTypeName, elementData?: object) =>
    ask(
      'PUT lists/:listAllId/elements/:elementAllId/migrate',
      { newElementPrototype: { elementcategory: elementcategoriesByName[type].id, elementData } },
      { ...list, elementAllId: uuid },
    )

  expect(await migrate('Files')).toMatchObject({ error: { code: 'E3' } })
  const { createdElement } = await migrate('References', { childListUUID: clients.uuid })
  expect((await readEntries(opened)).map(entry => readValue(entry, `${createdElement.uuid}_references_sort`))).toEqual([
    ['Nordlicht', 'Kiosk'],
    ['Kiosk'],
  ])
  // Their own list refers back, as to a field that began with references.
  const mirrorKey = `${createdElement.elementData?.mirrorElementUUID}_references` as const
  const backwards = (await readEntries(there)).map(entry => [entry.displayString, entry[mirrorKey]?.length])
  expect(backwards).toEqual([
    ['Nordlicht', 1],
    ['Kiosk', 2],
  ])
})

test('an answer that a form offers becomes one label, also with a comma in it', async () => {
  const opened = await openList()
  const { ask, list } = opened
  const field = await opened.addField('Textfield')
  const options = ['By post, cash on delivery', 'Straps', 'I fetch it'].map((value, index) => ({
    key: String(index),
    title: value,
    value,
  }))
  const control = { key: 'way', type: 'multipleChoiceTextInput', elementId: field.id, multiple: true, options }
  const settings = { pages: [{ key: 'page', title: null, text: null, controls: [control] }] }
  await ask('POST lists/:listAllId/views', { uuid: createUUID(), type: viewTypes.FORM, settings }, list)
  await fill(opened, field.uuid, 'text', [
    'By post, cash on delivery',
    'Straps, By post, cash on delivery',
    'Belt, case',
  ])
  const { createdElement } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory: elementcategoriesByName.Categories.id } },
    { ...list, elementAllId: field.uuid },
  )
  expect((await readEntries(opened)).map(entry => readValue(entry, `${createdElement.uuid}_categories_sort`))).toEqual([
    ['By post, cash on delivery'],
    ['Straps', 'By post, cash on delivery'],
    ['Belt', 'case'],
  ])
})

test('a name that several entries of the other list have leads to none of them, and is named', async () => {
  const opened = await openList()
  const { ask, list, workspaceId } = opened
  const wines = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Wines' }, { workspaceAllId: workspaceId })
  const there = { ...opened, listId: wines.id, list: { listAllId: wines.id } }
  const [title] = await ask('GET lists/:listAllId/elements', there.list)
  await fill(there, title?.uuid as string, 'text', ['Barbera', 'Dolcetto', 'Barbera'])
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['Dolcetto', 'Barbera', 'Dolcetto, Barbera'])
  const elementData = { childListUUID: wines.uuid }
  const { createdElement, unread } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype: { elementcategory: elementcategoriesByName.References.id, elementData } },
    { ...list, elementAllId: uuid },
  )
  expect((await readEntries(opened)).map(entry => readValue(entry, `${createdElement.uuid}_references_sort`))).toEqual([
    ['Dolcetto'],
    [],
    ['Dolcetto'],
  ])
  expect(unread).toEqual({ count: 2, examples: ['Barbera', 'Dolcetto, Barbera'] })
  expect(await readEntries(there)).toHaveLength(3)
})

test.each([
  ['so', 'Soler, Ana'],
  ['in two fields', 'Soler'],
])('a name with a comma stays one where another list writes its names %s', async (_how, member) => {
  const opened = await openList()
  const { ask, list, workspaceId } = opened
  const members = await ask(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Members' },
    { workspaceAllId: workspaceId },
  )
  const there = { ...opened, listId: members.id, list: { listAllId: members.id } }
  const [title] = await ask('GET lists/:listAllId/elements', there.list)
  await fill(there, title?.uuid as string, 'text', [member])
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['Soler, Ana', 'Ribas, Pau', 'Ribas, Pau; Soler, Ana'])
  const { createdElement } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    {
      newElementPrototype: {
        elementcategory: elementcategoriesByName.References.id,
        elementData: { childListUUID: members.uuid },
      },
    },
    { ...list, elementAllId: uuid },
  )
  expect((await readEntries(opened)).map(entry => readValue(entry, `${createdElement.uuid}_references_sort`))).toEqual([
    ['Soler, Ana'],
    ['Ribas, Pau'],
    ['Ribas, Pau', 'Soler, Ana'],
  ])
})

test('what only archived entries say is no label that anybody is offered, and no new entry elsewhere', async () => {
  const opened = await openList()
  const { ask, list, workspaceId } = opened
  const levels = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Levels' }, { workspaceAllId: workspaceId })
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['gerda@example.org', 'Juniors'])
  const [pasted] = await readEntries(opened)
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...list, entryAllId: pasted?.uuid as string })
  const migrate = async (type: FieldTypeName, elementData?: object) => {
    const newElementPrototype = { elementcategory: elementcategoriesByName[type].id, elementData }
    const field = { ...list, elementAllId: uuid }
    return (await ask('PUT lists/:listAllId/elements/:elementAllId/migrate', { newElementPrototype }, field))
      .createdElement
  }

  const labels = await migrate('Categories')
  const offered = labels.elementData?.predefinedCategories?.filter(({ deprecated_at }) => !deprecated_at)
  expect(offered?.map(({ name }) => name)).toEqual(['Juniors'])
  const held = (await readEntries(opened)).map(entry => readValue(entry, `${labels.uuid}_categories_sort`))
  expect(held).toEqual([['gerda@example.org'], ['Juniors']])

  await migrate('References', { childListUUID: levels.uuid })
  const there = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: levels.id })
  expect(there.map(({ displayString }) => displayString)).toEqual(['Juniors'])

  // Once it is back, it would stand on a board in a column that nobody knows.
  await ask('PUT lists/:listAllId/entries-bulk/restore', { listEntryUuids: [pasted?.uuid as string] }, list)
  const field = (await ask('GET lists/:listAllId/elements', list)).find(element => element.uuid === labels.uuid)
  expect(field?.elementData?.predefinedCategories?.filter(({ deprecated_at }) => !deprecated_at)).toHaveLength(2)
})

test('a copy holds the same categories under ids of its own, and plays no part in the list', async () => {
  const opened = await openList()
  const { ask, list, field, stages } = opened
  await fill(opened, field('stage').uuid, 'categories', [[stages[2]], []])
  const uuid = createUUID()
  const path = { ...list, elementAllId: field('stage').uuid }
  const copy = (
    await ask(
      'POST lists/:listAllId/elements/:elementAllId/copy',
      { newElementParams: { uuid }, copyEntryValues: true },
      path,
    )
  )[2]
  const [todo, , done] = copy?.elementData?.predefinedCategories ?? []
  expect(copy).toMatchObject({ uuid, resourceRole: null, businessData: { categories: [todo?.id] } })
  expect(done).toMatchObject({ name: 'Done', resourceRole: null })
  expect(stages).not.toContain(done?.id)
  expect((await readEntries(opened)).map(entry => entry[`${uuid}_categories`])).toEqual([[done?.id], []])
})

test('an archived entry is referred to, not made anew', async () => {
  const opened = await openList()
  const { ask, list, workspaceId } = opened
  const there = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Samples' }, { workspaceAllId: workspaceId })
  const at = { listAllId: there.id }
  const [title] = await ask('GET lists/:listAllId/elements', at)
  await fill({ ...opened, listId: there.id, list: at }, title?.uuid as string, 'text', ['PH-1', 'PH-2'])
  const [sample] = (await ask('POST lists/:listAllId/entries/filter', {}, at)).filter(e => e.displayString === 'PH-1')
  await ask('PUT lists/:listAllId/entries/:entryAllId/deprecate', {}, { ...at, entryAllId: sample?.uuid as string })
  const { uuid } = await opened.addField('Textfield')
  await fill(opened, uuid, 'text', ['PH-1', 'PH-2'])
  await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    {
      newElementPrototype: {
        elementcategory: elementcategoriesByName.References.id,
        elementData: { childListUUID: there.uuid },
      },
    },
    { ...list, elementAllId: uuid },
  )
  const all = await ask('POST lists/:listAllId/entries/filter', { allowDeprecated: true }, at)
  expect(all.map(e => e.displayString).sort()).toEqual(['PH-1', 'PH-2'])
})

test('what a form leaves out of the entries that it offers stays out once its field is converted', async () => {
  const { ask, list, addField } = await openList()
  const price = await addField('Number')
  const control = makeControl('referencesInput', { elementId: price.id, hiddenListElementUuids: [price.uuid] })
  const form = {
    uuid: createUUID(),
    type: viewTypes.FORM,
    settings: { pages: [makePage(String, { controls: [control] })] },
  }
  await ask('POST lists/:listAllId/views', form, list)
  const newElementPrototype = { elementcategory: elementcategoriesByName.Textfield.id }
  const at = { ...list, elementAllId: price.uuid }
  const { createdElement } = await ask(
    'PUT lists/:listAllId/elements/:elementAllId/migrate',
    { newElementPrototype },
    at,
  )
  const views = await ask('GET users/me/lists/:listAllId/views', list)
  const pages = (views.find(({ uuid }) => uuid === form.uuid)?.settings as FormSettings | undefined)?.pages
  expect(pages?.[0]?.controls[0]?.hiddenListElementUuids).toEqual([price.uuid, createdElement.uuid])
})
