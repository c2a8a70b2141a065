import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { aField, anEntry } from '../entries/testing'
import { disarm, undoDisarm } from './cells'
import { findDecimalComma } from './decimal-mark'
import { findNotation } from './find-notation'
import { makePeopleFinder } from './people'
import { readColumn } from './read-column'
import { canFillFromFile, readForField } from './read-for-field'
import { makeValueWriter, type ReadingNotation } from './write-values'
import { writers } from './written.cases'

const american: ReadingNotation = writers.american
const german: ReadingNotation = writers.german

const wordsOfServer = import.meta.glob<Record<string, string>>('/localization/*/server.json', {
  eager: true,
  import: 'default',
})
test.each(Object.entries(wordsOfServer))('what an export says with %s is read as ticks', (_, words) => {
  const { type, values } = readColumn([words['EXCHANGE.YES'] ?? '', words['EXCHANGE.NO'] ?? ''], german)
  expect([type, values]).toEqual(['Checkbox', [{ checked: true }, { checked: false }]])
})

test.each<[string, string[], ReadingNotation, string, object?]>([
  ['thousands for one', ['1.500', ''], german, 'Number', { number: 1500 }],
  ['decimals for the other', ['1.500'], american, 'Number', { number: 1.5 }],
  ['a foreign notation throughout', ['1.500', '-0.25'], german, 'Number', { number: 1.5 }],
  ['amounts', ['-$1,200.50', '$3'], american, 'Number', { number: -1200.5 }],
  ['tasks that come before', ['1', '', '2,3'], american, 'Textfield'],
  ['hours from where a comma stands before decimals', ['6,25', '7,5'], american, 'Number', { number: 6.25 }],
  ['amounts with spaces', ['850,00 €', '1\u00a0240,80 €'], german, 'Number', { number: 850 }],
  ['Swiss francs', ['CHF 1’240.80', '', '600.00 CHF'], german, 'Number', { number: 1240.8 }],
  ['reais', ['R$ 1.863,25', 'R$14,50'], german, 'Number', { number: 1863.25 }],
  ['złoty', ['1 200,50 zł', '14,50 zł'], german, 'Number', { number: 1200.5 }],
  ['euros without cents', ['EUR 850', 'EUR 1.300'], german, 'Number', { number: 850 }],
  ['prices without cents', ['CHF 89.50', 'CHF 72.–', '12.-'], german, 'Number', { number: 89.5 }],
  ['dashes for cents alone', ['12,-', '1 350,–'], german, 'Number', { number: 12 }],
  ['Swiss thousands', ["1'300", '850'], german, 'Number', { number: 1300 }],
  [
    'amounts set apart by a spreadsheet',
    ['- 18,90 €', '-   €', '1\u00a0240,80 €'],
    german,
    'Number',
    { number: -18.9 },
  ],
  ['nothing first', ['$ -', '$ (18.90)', '$ 1,240.00'], american, 'Number', { number: 0 }],
  ['what is owed, without its currency', ['(18.90)', '-', '40.00'], american, 'Number', { number: -18.9 }],
  ['variances in dollars', ['($1,200)', '$850'], american, 'Number', { number: -1200 }],
  ['variances, without their currency', ['(500)', '1,200'], american, 'Number', { number: -500 }],
  ['notes', ['(1)', '(2)'], american, 'Textfield'],
  ['temperatures, one not taken', ['21.5', '-'], american, 'Textfield'],
  ['points of an agenda', ['TOP 1', 'TOP 2'], german, 'Textfield'],
  ['concentrations that would read 0.00', ['3.2E-09', '0.00035', '0', '1.5'], american, 'Textfield'],
  ['weights, one of them tiny', ['12.5', '0.0004', '-0.3'], american, 'Number', { number: 12.5 }],
  ['decimals with spaces', ['1 240,80', '12 850,00'], german, 'Number', { number: 1240.8 }],
  ['weights, some without decimals', ['1 250,75', '85', '2 100'], german, 'Number', { number: 1250.75 }],
  ['gravities that differ by the third decimal', ['1.041', '1.040', '1.039', '1.038'], american, 'Textfield'],
  ['amounts that are all still to come', ['0.00', '0.00', '0'], american, 'Number', { number: 0 }],
  ['weights with three decimals', ['1.041', '2.5', '0.125'], american, 'Number', { number: 1.041 }],
  ['phone numbers', ['912 345 678'], german, 'Textfield'],
  ['microchips', ['372098100412233', '372098100412240'], german, 'Textfield'],
  [
    'remarks, of which some come again',
    ['Overgrown', 'Overgrown', 'Overgrown', 'Shed', 'Shed', 'Key no. 7', 'Key no. 9', 'Rang him', 'Overgrown', 'Shed'],
    american,
    'Textfield',
  ],
  ['phone numbers and what is dialled within', ['912 345 678', '345 678'], german, 'Textfield'],
  ['words as people count them', ['3 420', '1 875', '640', ''], german, 'Number', { number: 3420 }],
  ['salaries', ['185 000', '210 000', '195 500'], german, 'Number', { number: 185000 }],
  ['prices of four digits', ['1 850', '2 600', '3 200'], german, 'Number', { number: 1850 }],
  ['two currencies', ['$1', '2 €'], american, 'Textfield'],
  ['one’s own currency, and a foreign one', ['1250.00', '$300.00'], american, 'Textfield'],
  ['one currency, named in the first row', ['-', '€ 12.50', '3.00'], american, 'Number', { number: 0 }],
  ['postal codes', ['10115', '01067'], german, 'Textfield'],
  ['years', ['2014', '2014', '1998', '1998', ''], german, 'Categories', { categoryNames: ['2014'] }],
  ['amounts like years', ['2014', '1998', '850'], german, 'Number', { number: 2014 }],
  ['more digits than a number holds', ['12345678901234567891'], german, 'Textfield'],
  ['one cell that is no number', ['1', '2', 'n/a'], german, 'Textfield'],
  ['slashes, for one who writes the day first', ['03/04/2030'], german, 'Date', { date: '2030-04-03', hasTime: false }],
  ['the month first, as a later cell shows', ['03/04/2030', '03/25/2030'], german, 'Date', { date: '2030-03-04' }],
  ['the day first, as a later cell shows', ['03/04/2030', '25/04/2030'], american, 'Date', { date: '2030-04-03' }],
  [
    'a time in the zone of the person',
    ['07/01/2030 12:30 AM'],
    american,
    'Date',
    { date: '2030-07-01T04:30:00.000Z', hasTime: true },
  ],
  ['a moment with its own zone', ['2030-07-01T10:00:00+02:00'], american, 'Date', { date: '2030-07-01T08:00:00.000Z' }],
  [
    'days from a spreadsheet',
    ['1/15/2027 0:00', '1/16/2027 0:00'],
    american,
    'Date',
    { date: '2027-01-15', hasTime: false },
  ],
  ['days from a database', ['2027-01-15 00:00:00.000', ''], german, 'Date', { date: '2027-01-15', hasTime: false }],
  ['days from a program', ['1/15/2027 12:00:00 AM'], american, 'Date', { date: '2027-01-15', hasTime: false }],
  [
    'times, the first of them midnight',
    ['5.1.2027 00:00', '6.1.2027 08:00'],
    german,
    'Date',
    { date: '2027-01-04T23:00:00.000Z', hasTime: true },
  ],
  ['amounts in rupees', ['₹1,20,000', '₹85,500'], american, 'Number', { number: 120_000 }],
  ['a minus behind', ['1.234,56-', '80,00'], german, 'Number', { number: -1234.56 }],
  ['long Spanish dates', ['martes, 5 de enero de 2027'], german, 'Date', { date: '2027-01-05' }],
  ['long Portuguese dates', ['terça-feira, 5 de janeiro de 2027'], german, 'Date', { date: '2027-01-05' }],
  ['long Russian dates', ['5 января 2027 г.', 'вт, 12.01.2027 г.'], german, 'Date', { date: '2027-01-05' }],
  ['French times', ['05/01/2027 à 14h30'], german, 'Date', { date: '2027-01-05T13:30:00.000Z' }],
  ['German times', ['5.1.2027 14.30 Uhr', '5.1.2027 15:00 Uhr'], german, 'Date', { date: '2027-01-05T13:30:00.000Z' }],
  ['Japanese dates', ['2027年1月27日', '2027年1月28日(木)'], american, 'Date', { date: '2027-01-27', hasTime: false }],
  ['years of an era', ['令和9年1月29日', '令和元年5月1日'], american, 'Date', { date: '2027-01-29', hasTime: false }],
  ['years of Taiwan', ['116/1/5', '民國115年12月31日', '116年1月7日'], american, 'Date', { date: '2027-01-05' }],
  [
    'Korean times',
    ['2027년 1월 27일 14시 30분', '2027-01-28 오후 2:30'],
    american,
    'Date',
    { date: '2027-01-27T19:30:00.000Z' },
  ],
  [
    'Korean dates',
    ['2027. 1. 2.', '2027. 1. 12. (화)', '2027.1.5.'],
    american,
    'Date',
    { date: '2027-01-02', hasTime: false },
  ],
  [
    'short years in front',
    ['27.01.09', '27.01.15'],
    { ...german, dateFormat: 'YYYY-MM-DD' },
    'Date',
    { date: '2027-01-09' },
  ],
  [
    'amounts in won, as Korean keyboards write them',
    ['\\1,800,000', '\\400,000'],
    american,
    'Number',
    { number: 1_800_000 },
  ],
  ['what is owed in Japan', ['1,200', '△12,400'], american, 'Number', { number: 1200 }],
  ['amounts in yen', ['24,200円', '１６，５００円'], american, 'Number', { number: 24200 }],
  ['a duration', ['1.2.2030 for 3 days'], german, 'Date', { date: '2030-02-01', duration: '3 days' }],
  ['a date with words', ['1.2.2030 for Anna'], german, 'Textfield'],
  ['years of two digits', ['13.12.63', '1.3.27'], german, 'Date', { date: '1963-12-13' }],
  ['Belgian dates', ['03-11-26', '04-11-26'], german, 'Date', { date: '2026-11-03', hasTime: false }],
  ['shelves', ['01-02-03', '02-02-03'], german, 'Textfield'],
  ['months by name', ['15-Feb-27', '3 March 2027'], american, 'Date', { date: '2027-02-15' }],
  [
    'days of the week in front',
    ['Donnerstag, 4. März 2027', 'Mo, 15.03.2027', 'Mar 5, 2027', '5-Mar-27 10:30'],
    german,
    'Date',
    { date: '2027-03-04', hasTime: false },
  ],
  ['titles that end with a day', ['Meeting 5 March 2027', 'Meeting 12 March 2027'], american, 'Textfield'],
  ['flats in a house called Marina', ['1 Marina 1201', '1 Marina 1202'], american, 'Textfield'],
  ['numbers of chapters', ['1.1.9', '1.1.10'], german, 'Textfield'],
  ['numbers of an inventory', ['2011.4.1', '1987.12.3', '2011.10.12'], german, 'Textfield'],
  [
    'dates where they begin with the year',
    ['2011.4.1'],
    { ...german, dateFormat: 'YYYY-MM-DD' },
    'Date',
    { date: '2011-04-01' },
  ],
  ['chapters of two levels', ['1', '1.1', '1.2', '2', '2.1'], german, 'Textfield'],
  ['a tenth chapter', Array.from({ length: 10 }, (_, place) => `1.${place + 1}`), american, 'Textfield'],
  ['clauses of which some are missing', ['4.1', '4.2', '4.10', '5.1'], american, 'Textfield'],
  ['versions', ['2.8', '2.9', '2.10'], german, 'Textfield'],
  ['positions in a bill', ['01.01.10', '01.01.20', '01.02.10'], german, 'Textfield'],
  ['positions of four digits', ['01.01.0010', '01.01.0020'], german, 'Textfield'],
  ['rents from the first of each month', ['01.01.20', '01.02.20'], german, 'Date', { date: '2020-01-01' }],
  ['measures that grow evenly', ['1.0', '1.1', '1.2', '1.3'], american, 'Number', { number: 1 }],
  ['measures that begin anywhere', ['36.9', '37', '37.1', '38'], american, 'Number', { number: 36.9 }],
  ['a day that no month has', ['30.02.2030'], german, 'Textfield'],
  ['ticks', ['Ja', 'nein'], german, 'Checkbox', { checked: true }],
  ['ticks as letters', ['Y', 'N', 'N'], american, 'Checkbox', { checked: true }],
  ['points of the compass', ['N', 'N', 'N'], american, 'Categories', { categoryNames: ['N'] }],
  ['ticks, some missing', ['yes', '', 'yes'], american, 'Checkbox', { checked: true }],
  ['answers, some to come', ['no', 'yes', '', 'yes', 'no'], american, 'Categories', { categoryNames: ['no'] }],
  [
    'addresses of families',
    ['3 Lime Road, Cork', '3 Lime Road, Cork', '9 Bay, Cork', '9 Bay, Cork'],
    american,
    'Textfield',
  ],
  ['an address that runs code', ['javascript:alert(1)'], german, 'Textfield'],
  ['words, some in capitals', ['Open', 'open', 'Done', 'done'], german, 'Categories', { categoryNames: ['Open'] }],
  ['texts with blanks around them', [' Meier ', 'Meyer'], german, 'Textfield', { text: 'Meier' }],
  ['websites', ['www.flour.example', 'https://oats.example'], german, 'Link', { link: 'www.flour.example' }],
  ['words that come again', ['red, blue', 'red', 'blue'], german, 'Categories', { categoryNames: ['red', 'blue'] }],
  ['labels in Chinese', ['紅、藍', '紅', '藍'], american, 'Categories', { categoryNames: ['紅', '藍'] }],
  [
    'articles, some with a comma',
    ['Socket, white', 'Dimmer', 'Socket, white', 'Dimmer'],
    german,
    'Categories',
    { categoryNames: ['Socket, white'] },
  ],
  [
    'places, one with a semicolon',
    ['Shelf; left', 'Window', 'Window', 'Door', 'Door', 'Door'],
    german,
    'Categories',
    { categoryNames: ['Shelf; left'] },
  ],
  ['words behind semicolons', ['red; blue', 'red', 'blue'], german, 'Categories', { categoryNames: ['red', 'blue'] }],
])('a column of %s', (_case, cells, notation, type, first = { text: cells[0] }) => {
  const column = readColumn(cells, notation)
  expect([column.type, column.values[0]]).toMatchObject([type, first])
})

test.each([
  [['08/01/2027', '11/01/2027'], ['15/01/2027'], 'DD/MM/YYYY'],
  [['08/01/2027'], ['01/15/2027'], 'MM/DD/YYYY'],
  [['08/01/2027'], ['11/01/2027'], 'DD.MM.YYYY'],
  [['30/01/2027'], ['01/30/2027'], 'DD.MM.YYYY'],
])('beside each other %j and %j are dates as %s', (from, until, format) => {
  expect(findNotation([from, until, ['Tea']], german).dateFormat).toBe(format)
})

test.each([
  ['$185.50', 'MX', 'MXN'],
  ['$185.50', 'US', 'USD'],
  ['$185.50', undefined, 'USD'],
  ['R$ 14,50', 'PT', 'BRL'],
  ['120,50 kr', 'SE', 'SEK'],
])('%s is read in %s as %s', (amount, region, code) => {
  expect(readColumn([amount], { ...american, region }).elementData?.currencyFormat).toMatchObject({ code })
})

test.each([
  ['a decimal comma', ['1.240,50', '85,00'], 'DD/MM/YYYY'],
  ['a decimal point', ['1,240.50', '85.00'], 'MM/DD/YYYY'],
])('beside %s an American reads 08/01/2027 as it is meant there', (_case, amounts, format) => {
  expect(findNotation([['08/01/2027', '11/01/2027'], amounts], american).dateFormat).toBe(format)
})

test.each([
  ['amounts from a German sheet', ['12,50 €', '3,70 €'], ['1.250', '2.300'], [1250, 2300]],
  ['seats and predecessors', ['1', '2,3'], ['$1,250', '$12,000'], [1250, 12000]],
  ['one pair of rooms', ['12,14'], ['$12,000'], [12000]],
])('beside %s others are read as they are meant there', (_case, others, amounts, numbers) => {
  const { values } = readColumn(amounts, findNotation([others, amounts], american))
  expect(values.map(value => value?.number)).toEqual(numbers)
})

test('a telephone number tells nothing of the order of dates', () => {
  const columns = [['06.45.12.34.56'], ['03/04/2027']]
  expect(findNotation(columns, { ...american, dateFormat: 'DD/MM/YYYY' }).dateFormat).toBe('DD/MM/YYYY')
})

test.each([
  ['2027. 1. 2. ~ 1. 5.', '2027-01-02', '2027-01-05'],
  ['2027/12/28(火)〜1/3(月)', '2027-12-28', '2028-01-03'],
  ['2027年1月5日〜8日', '2027-01-05', '2027-01-08'],
  ['2026/12/24-2026/12/27', '2026-12-24', '2026-12-27'],
  ['115/12/24至115/12/27', '2026-12-24', '2026-12-27'],
  ['24.12.2026-27.12.2026', '2026-12-24', '2026-12-27'],
  ['24.-27.12.2026', '2026-12-24', '2026-12-27'],
  ['28.12. - 3.1.2027', '2026-12-28', '2027-01-03'],
  ['24.12.26 bis 27.12.26', '2026-12-24', '2026-12-27'],
  ['du 24/12/2026 au 27/12/2026', '2026-12-24', '2026-12-27'],
  ['24-27 December 2026', '2026-12-24', '2026-12-27'],
  ['28 Dec - 3 Jan 2027', '2026-12-28', '2027-01-03'],
  ['2026-12-24 to 2026-12-27', '2026-12-24', '2026-12-27'],
  ['27.12.2026-24.12.2026', undefined, undefined],
  ['12-14', undefined, undefined],
])('the period %s is from %s to %s', (cell, date, endDate) =>
  expect(readColumn([cell], german).values[0]).toEqual(
    date ? { date, endDate, hasTime: false } : { text: cell, textType: 'plain' },
  ),
)

test('yen are one currency, however wide their sign was typed', () => {
  const { elementData, values } = readColumn(['¥100,000', '￥3,000', '20,000円'], american)
  expect(elementData).toMatchObject({ currencyFormat: { code: 'JPY' } })
  expect(values.map(value => value?.number)).toEqual([100_000, 3000, 20_000])
})

test.each([
  ['35만원', 350_000],
  ['3만 5천원', 35_000],
  ['1億2,000万円', 120_000_000],
  ['2천만', 20_000_000],
  ['5 백설기', undefined],
  ['12 kg', undefined],
  ['35 тыс. руб.', undefined],
  ['2 Mio.', undefined],
])('in a field of numbers %s is %s', (cell, number) => {
  const element = aField('Number', 'price')
  const { values } = readForField([cell], { element, notation: american, findPeople: () => undefined })
  expect(values[0]?.number).toBe(number)
})

test('a field for hours takes hours and minutes, and any other one nothing of them', () => {
  const read = (name: string, resourceRole: string | null = null) =>
    readForField(['6:30'], {
      element: aField('Number', 'worked', { name, resourceRole }),
      notation: american,
      findPeople: () => undefined,
    }).values[0]?.number
  expect([read('Std.'), read('Effort', 'workload'), read('Score')]).toEqual([6.5, 6.5, undefined])
})

test.each([
  [
    'yen',
    [
      ['¥105,600', '¥8,800', '¥900'],
      ['6.5', '12'],
    ],
    true,
    false,
  ],
  ['won with a point', [['105.600원', '900원']], false, true],
  ['fuel, whose price has three decimals', [['1,799 €', '1,809 €']], true, true],
  ['Taiwan’s dollars, from Taiwan', [['NT$1,200', 'NT$900'], ['Lane 5, Chiayi']], true, false, ','],
  ['dollars, beside exact weights', [['1,240.5', '860'], ['US$3,200']], true, false],
  ['euros, from an online spreadsheet', [['1.200', '3.500'], ['0,50', '12,00'], ['1,250']], true, true, ','],
])('a file with prices in %s says how decimals are written', (...row) => {
  const [, columns, own, hasComma, delimiter] = row as [string, string[][], boolean, boolean, string?]
  expect(findDecimalComma(columns, own, delimiter)).toBe(hasComma)
})

test.each([
  ['prices, none of which has cents yet', ['89.00', '120.00'], 'decimal'],
  ['pieces', ['89', '1,200'], 'integer'],
])('%s can be changed as they are written', (_case, cells, name) =>
  expect(readColumn(cells, american).elementData).toEqual({ format: { name } }),
)

test.each(['+2,25', '-1.5', '+49 170 5551122', '+81 90-1234-5678', '+7 (917) 234-18-06'])(
  '%j runs nothing, and stays as it is',
  text => {
    expect([disarm(text), undoDisarm(text)]).toEqual([text, text])
  },
)

test.each(['=1+1', '+49-30', '-5+1', '+491705551122', "'+5", '@A1', '\t1', '\r1', '  =1', "'=1", "''+1"])(
  '%j is harmless in a cell, and comes back',
  text => {
    expect(disarm(text)).toBe(`'${text}`)
    expect(undoDisarm(disarm(text))).toBe(text)
  },
)

const people = makePeopleFinder([
  { id: 1, displayname: 'Mara Lindqvist', username: 'mara@example.org' },
  { id: 2, displayname: 'Jo Berg', username: 'jo@example.org' },
  { id: 3, displayname: 'Jo Berg', username: 'berg@example.org' },
  { id: 4, displayname: 'Nadia', username: 'nadia' },
])
const stage = {
  predefinedCategories: [
    { id: 7, name: 'To do' },
    { id: 8, name: 'Salt, pepper' },
    { id: 9, name: 'Entrée' },
    { id: 10, name: 'Entrée', deprecated_at: '2031-03-04T10:00:00.000Z' },
  ],
}

const inDollars = {
  elementData: { format: { name: 'currency' }, currencyFormat: { code: 'USD' } },
} as Partial<ListElement>

test.each<[string, string, string[], ReadingNotation, (object | undefined)[], Partial<ListElement>?]>([
  [
    'one’s own decimals',
    'Number',
    ['1.234,56', '12', '€ 1 234,5'],
    german,
    [1234.56, 12, 1234.5].map(number => ({ number })),
  ],
  [
    'nothing, and what is owed',
    'Number',
    [' -   € ', '- 18,90 €', '-'],
    german,
    [{ number: 0 }, { number: -18.9 }, undefined],
  ],
  ['the other decimals', 'Number', ['1.234,56'], american, [{ number: 1234.56 }]],
  [
    'units and amounts',
    'Number',
    ['12abc', '€ 1,200', 'EUR 1,200', '-3 kg', '.5'],
    american,
    [undefined, { number: 1200 }, { number: 1200 }, undefined, { number: 0.5 }],
  ],
  ['several currencies', 'Number', ['$ 6.00', '£ 8', '900'], american, [undefined, undefined, { number: 900 }]],
  ['one unit throughout', 'Number', ['25 kg', '7.5 Kg', '3'], american, [25, 7.5, 3].map(number => ({ number }))],
  ['several units', 'Number', ['500 g', '1 kg', '3'], american, [undefined, undefined, { number: 3 }]],
  ['millions', 'Number', ['1.5M', '2M'], american, [undefined, undefined]],
  ['billions', 'Number', ['5 billion', '2 billion'], american, [undefined, undefined]],
  ['another currency', 'Number', ['5 AUD', '6 AUD'], american, [undefined, undefined], inDollars],
  ['cents', 'Number', ['5 cents', '60 cents'], american, [undefined, undefined], inDollars],
  ['its own currency', 'Number', ['5 usd', '60 usd'], american, [5, 60].map(number => ({ number })), inDollars],
  ['minutes in a field for hours', 'Number', ['30 min', '45 min'], american, [undefined, undefined], { name: 'Hours' }],
  [
    'hours in a field for hours',
    'Number',
    ['1.5 h', '2 h'],
    american,
    [1.5, 2].map(number => ({ number })),
    { name: 'Hours' },
  ],
  [
    'thousands, as another row shows',
    'Number',
    ['1.234,50', '1.000', '99,90'],
    american,
    [1234.5, 1000, 99.9].map(number => ({ number })),
  ],
  [
    'no numbers',
    'Number',
    ['abc12', ' ', '2031-03-01', '1.2.3', '1 2'],
    american,
    [undefined, undefined, undefined, undefined, undefined],
  ],
  ['mixed decimals', 'Number', ['1.5', '1,5', '2.5'], american, [{ number: 1.5 }, undefined, { number: 2.5 }]],
  [
    'days, spans and months by name',
    'Date',
    [
      '03/04/2031 – 03/05/2031',
      '2031-03-01 - 2031-03-05',
      '2031-03-01 - x',
      '9. Mai 2031',
      'April 9, 2031',
      '9-Apr-27',
    ],
    american,
    [
      { date: '2031-03-04', endDate: '2031-03-05' },
      { date: '2031-03-01', endDate: '2031-03-05' },
      undefined,
      { date: '2031-05-09' },
      { date: '2031-04-09' },
      { date: '2027-04-09' },
    ],
  ],
  [
    'times of one day',
    'Date',
    // The last one ends on the next day, on which the clocks change.
    ['03/04/2031 9:00-9:30', '2031-03-04 09:00 – 11:00', 'March 4, 2031 9:00 AM - 2:00 PM', '03/08/2031 22:00 - 03:30'],
    american,
    [
      { date: '2031-03-04T14:00:00.000Z', endDate: '2031-03-04T14:30:00.000Z' },
      { date: '2031-03-04T14:00:00.000Z', endDate: '2031-03-04T16:00:00.000Z' },
      { date: '2031-03-04T14:00:00.000Z', endDate: '2031-03-04T19:00:00.000Z' },
      { date: '2031-03-09T03:00:00.000Z', endDate: '2031-03-09T07:30:00.000Z' },
    ],
  ],
  [
    'times as people say them',
    'Date',
    ['03/04/2031 9h', '03/04/2031 9h30 - 11h', '03/04/2031 9am-2pm', '4.3.2031 9 Uhr'],
    american,
    [
      { date: '2031-03-04T14:00:00.000Z' },
      { date: '2031-03-04T14:30:00.000Z', endDate: '2031-03-04T16:00:00.000Z' },
      { date: '2031-03-04T14:00:00.000Z', endDate: '2031-03-04T19:00:00.000Z' },
      { date: '2031-03-04T14:00:00.000Z' },
    ],
  ],
  ['no dates', 'Date', ['Spring 1', 'March'], american, [undefined, undefined]],
  [
    'addresses',
    'Link',
    ['https://münchen.example/ü', 'www.flour.example', 'ana@flour.example', 'javascript:alert(1)', 'example', '3.5'],
    american,
    [
      { link: 'https://münchen.example/ü' },
      { link: 'www.flour.example' },
      { link: 'ana@flour.example' },
      undefined,
      undefined,
      undefined,
    ],
  ],
  [
    'labels',
    'Categories',
    ['to do', 'Salt, pepper', 'New', 'Entrée; salt, pepper, To do'],
    american,
    [{ categories: [7] }, { categories: [8] }, undefined, { categories: [9, 8, 7] }],
  ],
  [
    'ticks',
    'Checkbox',
    ['x', 'Ja', 'off', 'open', 'nie'],
    german,
    [{ checked: true }, { checked: true }, { checked: false }, undefined, undefined],
  ],
  [
    'labels whose accents are letters of their own, as some machines write them',
    'Categories',
    ['Entre\u0301e'],
    american,
    [{ categories: [9] }],
  ],
  [
    'people',
    'Persons',
    ['mara lindqvist, jo@example.org', 'Jo Berg', 'nadia'],
    american,
    [{ persons: [1, 2] }, undefined, { persons: [4] }],
  ],
])('cells for a field: %s', (_case, type, cells, notation, values, field = {}) => {
  const element = aField(type as 'Number', 'field', { elementData: stage as never, ...field })
  const read = readForField(cells, { element, notation, findPeople: people })
  expect(read.unread).toEqual(cells.flatMap((cell, row) => (cell.trim() && !values[row] ? row : [])))
  expect(read.values).toMatchObject([...values])
})

test('results are written as people would reckon them, and typed numbers with all their digits', () => {
  const manner = { ...german, betweenValues: ', ', yes: 'Ja', no: 'Nein' }
  const entry = anEntry('Tents', { tax_value: 80 * 1.19, cost_number: 9007199254740991 } as never)
  const write = (element: ReturnType<typeof aField>) => makeValueWriter(element, manner)(entry)
  expect([write(aField('Formula', 'tax')), write(aField('Number', 'cost'))]).toEqual(['95,2', '9007199254740991'])
})

test('a file fills numbers that somebody types, not those that a formula works out', () => {
  const formulaData = { expression: { type: 'number-element-value' } } as never
  const fields = [aField('Number', 'price'), aField('Number', 'value', { formulaData }), aField('Files', 'plans')]
  expect(fields.filter(canFillFromFile).map(({ uuid }) => uuid)).toEqual(['price'])
})
