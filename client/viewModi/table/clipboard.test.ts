import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { type CellProps, findNewLabels, getCopiedText, makeReadableColumns } from '#client/controls'
import { Application, ObservableValue, Scope, ServicesContext } from '#client/core'
import type { EntryValueTypes, NewEntry } from '#contract/entries'
import type { ElementData, ListElement } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import type { GeneralSettings } from '#shared/settings/settings'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { hasForm, readCopiedValues } from './clipboard'

const owner = aField('Persons', 'owner')
const copied = (values: unknown, elementUuid = 'owner') => JSON.stringify({ elementUuid, values })

test.each([
  ['its own values', copied([{ owner_persons: [1, 2] }, { owner_persons: null }]), 2],
  ['those of another field', copied([{ owner_persons: [1] }], 'due'), 0],
  ['a value of another kind, and values beside it', copied([{ owner_persons: 'Mara', title_text: 'Mine now' }]), 0],
  ['what follows from others', copied([{ owner_persons_sort: [{ id: 1 }] }]), 0],
  ['no list', copied({ owner_persons: [1] }), 0],
  ['no text of ours', 'Mara', 0],
])('a field takes from the clipboard only what it could hold: %s', (_case, text, count) => {
  const values = readCopiedValues(text, owner)
  expect(values).toHaveLength(count)
  expect(values.flatMap(Object.keys).every(key => key === 'owner_persons')).toBe(true)
})

const amountsIn = (code?: string, name = 'currency') =>
  ({ elementData: { format: { name }, currencyFormat: { code } } }) as Partial<ListElement>
test.each([
  ['another field', 'Number', {}, [1.125, null]],
  ['amounts of the same currency', 'Number', amountsIn('EUR'), [1.125, null]],
  ['amounts of another currency', 'Number', amountsIn('USD'), []],
  ['whole numbers, which lose something', 'Number', amountsIn(undefined, 'integer'), []],
  ['days', 'Date', {}, []],
] as const)('copied amounts are taken over as numbers: by %s', (_case, type, field, numbers) => {
  const text = JSON.stringify({
    elementUuid: 'ordered',
    type: 'Number',
    currency: 'EUR',
    values: [{ ordered_number: 1.125 }, { ordered_number: null }],
  })
  const values = readCopiedValues(text, aField(type, 'delivered', field))
  expect(values).toEqual(numbers.map(number => ({ delivered_number: number })))
})

const german = { dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm', decimalFormat: 0, language: 'de' } as const
const american = { dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', decimalFormat: 1, language: 'en' } as const
const day = (date: string) => ({ date, endDate: null, duration: null, hasTime: false })
const moment = (date: string) => ({ ...day(date), hasTime: true })
const named = (values: object | undefined, uuid: string) =>
  values && Object.fromEntries(Object.entries(values).map(([key, value]) => [`${uuid}_${key}`, value]))

/** Together, as they stand in a column. */
async function read(
  texts: readonly string[],
  element: ListElement,
  settings: Partial<GeneralSettings> = american,
  store = {},
): Promise<readonly (NewEntry | undefined)[]> {
  const scope = new Scope('test')
  const reader = { getUserSettings: () => getUserSettingsWithDefaults(settings), getTimezone: () => 'Europe/Berlin' }
  const services = new Application().provide('AuthenticationService', reader as never)
  scope.offer(ServicesContext, services.provide('TavrikStore', store as never))
  const [column] = makeReadableColumns(scope, [{ cells: texts }], { isSeen: true })
  return (await column?.readFor(element))?.values ?? []
}

test.each([
  ['13.5.2031', german, day('2031-05-13')],
  ['Morgen', german, day(String(Temporal.Now.plainDateISO('Europe/Berlin').add({ days: 1 })))],
  ['13.05.2031 09:00', german, moment('2031-05-13T07:00:00.000Z')],
  ['13.05.31 09:00:00', german, moment('2031-05-13T07:00:00.000Z')],
  ['5/13/2031 2:30 PM', american, moment('2031-05-13T12:30:00.000Z')],
  [
    '05/13/2031 2:30 PM - 4:00 PM',
    american,
    { ...moment('2031-05-13T12:30:00.000Z'), endDate: '2031-05-13T14:00:00.000Z' },
  ],
  ['13.5.31 ab 9 Uhr', german, moment('2031-05-13T07:00:00.000Z')],
  ['13/05/2031 9h30 - 11h', german, { ...moment('2031-05-13T07:30:00.000Z'), endDate: '2031-05-13T09:00:00.000Z' }],
  ['13.05.2031 - 15.05.2031', german, { ...day('2031-05-13'), endDate: '2031-05-15' }],
  ['13/05/2031-15/05/2031', german, { ...day('2031-05-13'), endDate: '2031-05-15' }],
  ['120/05/13-120/05/15', american, { ...day('2031-05-13'), endDate: '2031-05-15' }],
  ['5 Jan 2027', german, day('2027-01-05')],
  ['5-Jan-27', american, day('2027-01-05')],
  ['5. Januar 2027', german, day('2027-01-05')],
  ['January 5, 2027', american, day('2027-01-05')],
  ['13.05.2031 - 3 Tage', german, { ...day('2031-05-13'), duration: '3 day' }],
  ['13.05.2031', american, day('2031-05-13')],
  ['2031-05-13T09:00:00Z', american, moment('2031-05-13T09:00:00.000Z')],
  ['9:05', german, undefined],
  ['5 of 12', american, undefined],
  ['13.05.2031 - soon', german, undefined],
])('a pasted date: %s', async (pasted, settings, expected) => {
  expect(await read([pasted], aField('Date', 'due'), settings)).toEqual([named(expected, 'due')])
})

test.each([
  [['30/12/2026', '04/01/2027'], american, '2027-01-04'],
  [['30/12 08:30', '04/01 08:00'], american, '-01-04T'],
  [['12/30/2026', '01/04/2027'], german, '2027-01-04'],
  [['', '30-12-2026', '04-01-2027'], american, '2027-01-04'],
  [['Wed, 30/12/2026', 'Mon 04/01/2027'], american, '2027-01-04'],
  [['2026-12-30', '30 Dec 2026', '04/01/2027'], american, '2027-04-01'],
  [['4.1.27', '11.01.2027'], american, '2027-01-11'],
  [['12.30.2026', '01.04.2027'], american, '2027-01-04'],
  [['30/12/2026', '12/30/2026', '04/01/2027'], german, '2027-01-04'],
])('the dates of a pasted column are read in one order: the last of %j', async (column, settings, date) => {
  const values = await read(column, aField('Date', 'due'), settings)
  expect(Reflect.get(values.at(-1) ?? {}, 'due_date')).toContain(date)
})

test('a field for formatted texts takes a pasted one as it is written, but not in place of another', async () => {
  const notes = aField('Textfield', 'notes', { businessData: { text: '', textType: 'html' } })
  expect(await read(['<b>Two</b> lamps'], notes)).toEqual([{ notes_text: '<b>Two</b> lamps', notes_textType: 'plain' }])
  const held = [
    {},
    { notes_text: 'One\ntwo', notes_textType: 'plain' },
    { notes_text: '<p>One<br>two</p>', notes_textType: 'html' },
    { notes_text: '<h1>Lamps</h1>', notes_textType: 'html' },
  ]
  expect(held.map(values => hasForm(anEntry('a', values as NewEntry), notes))).toEqual([false, false, false, true])
})

test.each([
  ['with its sign', 'R$ 1.042,90', 'BRL', { fee_number: 1042.9 }],
  ['without', '1042,9', 'BRL', { fee_number: 1042.9 }],
  ['not with another', '€ 1.042,90', 'BRL', undefined],
  ['with any where no currency is set', 'R$1.042,90', undefined, { fee_number: 1042.9 }],
])('a pasted amount is read %s: %s', async (_case, pasted, code, expected) => {
  const elementData = code ? { format: { name: 'currency' }, currencyFormat: { code } } : {}
  const element = aField('Number', 'fee', { elementData } as object)
  expect(await read([pasted], element, german)).toEqual([expected])
})

test('pasted people are found in their list, by names and by addresses', async () => {
  const members = [
    { id: 1, fullname: 'Mara Lind', username: 'mara' },
    { id: 2, fullname: 'Ben Okafor', username: 'ben' },
  ]
  const accounts: Readonly<Record<string, object[]>> = {
    'ben@example.org': [{ id: 2 }],
    'eve@example.org': [{ id: 3 }],
  }
  const store = {
    listUsers: () => ({ search: async () => ({ users: members }) }),
    users: () => ({ search: async ({ query }: { query: string }) => accounts[query] ?? [] }),
  }
  const find = async (pasted: string, multiple = true) => {
    const element = aField('Persons', 'who', { elementData: { multiple } })
    return (await read([pasted], element, american, store))[0]
  }
  expect(await find('Mara Lind')).toEqual({ who_persons: [1] })
  expect(await find('mara; ben@example.org')).toEqual({ who_persons: [1, 2] })
  expect(await find('mara, ben', false)).toBeUndefined()
  expect(await find('mara, eve@example.org')).toBeUndefined()
})

const labels = (multiple: boolean, more = {}) =>
  aField('Categories', 'kind', {
    elementData: {
      multiple,
      predefinedCategories: [
        { id: 1, uuid: 'a', name: 'Print, web', colorHex: '#0089d1' },
        { id: 2, uuid: 'b', name: 'Photo', colorHex: '#0089d1', deprecated_at: '2031-01-01T00:00:00.000Z' },
      ],
      ...more,
    },
  })
test.each([
  ['several in a cell', labels(true), ['print, web', 'Event, photo ', 'event', ''], ['Event', 'photo']],
  ['with decimals', labels(true), ['0,5 l', '1,5 l, box'], ['0,5 l', '1,5 l', 'box']],
  ['one in a cell', labels(false), ['Print, web', 'Talk, long'], ['Talk, long']],
  ['where only the settings add some', labels(true, { allowInlineCreation: false }), ['Event'], []],
  ['for a text', aField('Textfield', 'notes'), ['Event'], []],
])('pasted labels that a field lacks: %s', (_case, element, texts, names) =>
  expect(findNewLabels({ element, texts })).toEqual(names),
)

const kinds = {
  predefinedCategories: [
    { id: 1, name: 'Print, web' },
    { id: 2, name: 'Photo' },
  ],
} as ElementData
const inEuros = { format: { name: 'currency' }, currencyFormat: { code: 'EUR' } } as ElementData
test.each<
  ['Number' | 'Date' | 'Checkbox' | 'Link' | 'Categories' | 'Textfield', Partial<EntryValueTypes>, ElementData?]
>([
  ['Number', { number: 0.125 }],
  ['Number', { number: 1234.5678 }],
  ['Number', { number: 1850.255 }, inEuros],
  ['Date', { ...day('2031-03-04'), endDate: '2031-03-05' }],
  ['Date', { ...day('2031-03-04'), duration: '1 day' }],
  ['Date', moment('2031-03-04T20:30:00.000Z')],
  ['Checkbox', { checked: true }],
  ['Link', { link: 'flour.example/ü' }],
  ['Textfield', { text: 'Harbour Street 5\n20457 Hamburg' }],
  ['Categories', { categories: [2, 1] }, kinds],
])('a copied value arrives whole in another column: %s %j', async (type, value, elementData = {}) => {
  for (const settings of [german, american]) {
    const context = {
      settings: getUserSettingsWithDefaults(settings),
      timezone: 'Europe/Berlin',
      now$: ObservableValue(0),
    } as unknown as CellProps['context']
    const entry = anEntry('a', named(value, 'from') as NewEntry)
    const copied = getCopiedText({ entry, element: aField(type, 'from', { elementData }), context })
    expect(await read([copied], aField(type, 'to', { elementData }), settings)).toEqual([named(value, 'to')])
  }
})
