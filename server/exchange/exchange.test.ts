import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mapValues } from 'es-toolkit'
import { expect, onTestFinished, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { type ExportedList, exchangeLimits } from '#contract/list-exchange'
import type { User } from '#contract/users'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { aField, anEntry } from '#shared/entries/testing'
import { createUUID } from '#shared/utils/random'
import { findRecords } from '../lists/records'
import { openContent } from '../lists/testing-content'
import { startServer } from '../testing'
import { columnsOfFolders } from './columns'
import { readCsv } from './read-csv'
import { readSheet } from './sheet-reader'

const asCsv = { exportFormat: 'csv', dateFormat: 'DD.MM.YYYY' }
const packing = { uuid: createUUID(), name: 'Packing', items: [{ text: 'Öl', checked: true }] }

async function open() {
  const opened = await openContent()
  const { ask, act, listId, workspaceId } = opened
  const at = { workspaceAllId: workspaceId }
  return {
    ...opened,
    at,
    comment: ({ uuid }: ListEntry, message: string) =>
      act('CREATE_LIST_ENTRY_COMMENT', { listId, listEntryUuid: uuid, uuid: createUUID() }, { message }),
    exportCsv: async (listAllId: number, options = {}) =>
      ((await ask('GET lists/:listAllId/export', { listAllId, ...asCsv, ...options })) as { string: string }).string,
    importCsv: (csvString: string, uuid = createUUID(), askAs = ask) =>
      askAs('POST workspaces/:workspaceAllId/lists/import/csv', { list: { name: 'Again', uuid }, csvString }, at),
    namesOfLists: async () => (await ask('GET workspaces/:workspaceAllId/lists', at)).map(({ name }) => name),
  }
}

test('whose files lie in which folder of an export stands beside their names', () => {
  const elements = [aField('Textfield', 'title'), aField('Files', 'receipt')]
  const [flight, lunch] = [anEntry('Flight', { receipt_files: [7] }), anEntry('Lunch')]
  const write = (...entries: ListEntry[]) =>
    columnsOfFolders(elements, entries).map(({ name, write }) => [name, ...entries.map(write)])
  expect([write(flight, lunch), write(lunch)]).toEqual([[['Id', `${flight.id}`, '']], []])
})

test('lines that end in different ways are rows of their own', async () => {
  const sheet = readCsv({ csvString: 'a;b\r\n1;2\n3;4\r5;6' }, { timezone: 'UTC' } as User)
  expect(sheet.columns.map(({ cells }) => cells.join())).toEqual(['a,1,3,5', 'b,2,4,6'])
})

test.each([
  ['cells with a wrong quotation mark', '"a"b,', 'out of place'],
  ['cells', '"a",', 'at most'],
  ['lines', '\n', 'at most'],
  ['quotation marks', '"', 'at most'],
])('a file of nothing but %s is refused before it is taken apart', async (_case, piece, reason) => {
  const csvString = piece.repeat(4_000_000 / piece.length)
  // The work that it costs: on a busy machine the same work takes longer.
  const before = process.cpuUsage()
  expect(() => readCsv({ csvString }, { timezone: 'UTC' } as User)).toThrow(reason)
  expect(process.cpuUsage(before).user).toBeLessThan(3_000_000)
})

test('quotation marks, empty lines and blanks are read as other programs write them', async () => {
  const csvString = '\uFEFF"a, ""b""" ,""\n\n , \n"""",c "d" \n'
  const { columns, delimiter } = readCsv({ csvString }, { timezone: 'UTC' } as User)
  expect([delimiter, ...columns.map(({ cells }) => cells)]).toEqual([',', ['a, "b"', '"'], ['', 'c "d" ']])
})

test('the line that tells spreadsheets how cells are divided is no row', () => {
  const file = { csvString: '\uFEFFsep=;\r\nName;Sum\r\nOak;1,5\r\n', shouldUseFirstRowAsHeader: true }
  const { columns, delimiter } = readCsv(file, { timezone: 'UTC' } as User)
  expect([delimiter, ...columns.map(({ name, cells }) => [name, ...cells])]).toEqual([
    ';',
    ['Name', 'Oak'],
    ['Sum', '1,5'],
  ])
})

test.each([
  ['Statement of account', ['Date', 'Text', 'Amount']],
  ['Statement of account;;', ['Date', 'Text', 'Amount']],
  ['Statement;Owner;Mara', ['Statement', 'Owner', 'Mara']],
])('above the names of columns, %j leaves them as they are', async (line, expected) => {
  const csvString = `${line}\nDate;Text;Amount\n05/01/2027;Fuel;-64,02\n06/01/2027;Hotel;-120,50\n`
  const sheet = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, { timezone: 'UTC' } as User)
  expect([sheet.delimiter, sheet.columns.map(({ name }) => name)]).toEqual([';', expected])
})

test('a long file, which a thread reads, comes out like a short one', async () => {
  const rows = Array.from({ length: 3000 }, (_, row) => `Task ${row};${row / 4};Mara Lind;05/01/2027`)
  const csvString = `Task;Hours;Who;Due\n${rows.join('\n')}\n`
  const question = { user: { timezone: 'UTC' } as User, people: [{ id: 7, fullname: 'Mara Lind' }], languages: null }
  const file = { csvString, shouldUseFirstRowAsHeader: true }
  expect(await readSheet({ ...question, file })).toEqual(readCsv(file, question.user, question))
  const unread = readSheet({ ...question, file: { csvString: `${csvString}"a"b;` } })
  await expect(unread).rejects.toMatchObject({ key: 'SPREADSHEET_PARSING_ERROR', description: /out of place/ })
})

test('a column without a name and without a value is left out, and one that has either is not', async () => {
  const file = { csvString: 'Pet,,Chip,,\nTom, ,,x,\nKim,,,,\n', shouldUseFirstRowAsHeader: true }
  const { columns } = readCsv(file, { timezone: 'UTC' } as User)
  expect(columns.map(({ name }) => name)).toEqual(['Pet', 'Chip', 'Column 4'])
})

test.each([
  [',', { decimalFormat: 1, timeFormat: 'h:mm A', language: 'en' }],
  [';', { decimalFormat: 0, timeFormat: 'HH:mm', language: 'de' }],
] as const)('what was exported with %s comes back with equal values', async (delimiter, settings) => {
  const { ask, addEntry, addField, entriesOf, exportCsv, importCsv, listId, stages } = await open()
  expect(await ask('PUT users/me/settings', settings)).not.toHaveProperty('error')
  const number = (await addField('Number')).uuid
  const tick = (await addField('Checkbox')).uuid
  const link = (await addField('Link')).uuid
  const title = '=HYPERLINK("x";"Grüße, du")'
  const dates = { date: '2030-07-01T14:30:00.000Z', endDate: '2030-07-02T08:00:00.000Z', hasTime: true }
  const notes = { text: '<p>One <b>two</b></p>\n<p>three</p>', textType: 'html' }
  const named = (name: string | undefined, values: object) =>
    Object.fromEntries(Object.entries(values).map(([key, value]) => [`${name}_${key}`, value]))
  const own = {
    [`${number}_number`]: -1234.567,
    [`${tick}_checked`]: true,
    [`${link}_link`]: 'https://example.org/?a=1,2',
  }
  await addEntry('Plain', { dueDate_date: '2030-03-04', dueDate_duration: '3 days' })
  await addEntry(title, {
    ...named('dueDate', dates),
    ...named('notes', notes),
    checklists: [packing],
    stage_categories: [stages[2]],
  }).then(({ uuid }) =>
    ask('PUT lists/:listAllId/entries/:entryAllId', own as object, { listAllId: listId, entryAllId: uuid }),
  )
  for (const other of ['-5', '007']) await addEntry(other)

  const csv = await exportCsv(listId, { delimiter })
  expect(csv).toContain(`"'=HYPERLINK(`)
  const id = (await importCsv(csv)).list.id
  expect(await exportCsv(id, { delimiter })).toBe(csv)
  const elements = await ask('GET lists/:listAllId/elements', { listAllId: id })
  const uuidOf = (...names: string[]) => elements.find(({ name }) => names.includes(name))?.uuid
  expect(elements.find(({ name }) => name === 'Due')?.elementData).toEqual({ highlightOverdue: false })
  // By this field members can be limited to entries of their own, as in any other list.
  expect(elements.map(({ elementcategory }) => elementcategory)).toContain(elementcategoriesByName.Created_by.id)
  expect(Object.keys(entriesOf(id)).sort()).toEqual(Object.keys(entriesOf(listId)).sort())
  expect(entriesOf(id)[title]).toMatchObject({
    ...named(uuidOf('Due'), dates),
    ...named(uuidOf('Notes'), notes),
    ...named(uuidOf('Number'), { number: -1234.567 }),
    ...named(uuidOf('Checkbox'), { checked: true }),
    ...named(uuidOf('Link'), { link: 'https://example.org/?a=1,2' }),
    ...named(uuidOf('Status'), { categories_sort: [{ name: 'Done' }] }),
    checklists: [{ name: 'Packing', items: packing.items }],
  })
})

test('whoever writes decimals otherwise gets the numbers of an export as they were', async () => {
  const { ask, addEntry, addField, entriesOf, exportCsv, importCsv, listId } = await open()
  const weights = { Flour: 1.234, Salt: 43.225 }
  const { uuid } = await addField('Number')
  for (const [title, weight] of Object.entries(weights)) await addEntry(title, { [`${uuid}_number`]: weight })
  for (const [from, to] of [[0, 1] as const, [1, 0] as const]) {
    await ask('PUT users/me/settings', { decimalFormat: from })
    const csv = await exportCsv(listId, { delimiter: ';' })
    await ask('PUT users/me/settings', { decimalFormat: to })
    const { id } = (await importCsv(csv)).list
    const elements = await ask('GET lists/:listAllId/elements', { listAllId: id })
    const key = `${elements.find(({ name }) => name === 'Number')?.uuid}_number` as const
    expect(mapValues(entriesOf(id), entry => entry[key])).toEqual(weights)
  }
})

test('a list in a mail says durations and amounts as its reader does', async () => {
  const { ask, addEntry, addField, field, listId } = await open()
  const price = await addField('Number', { format: { name: 'currency' }, currencyFormat: { code: 'USD' } })
  await addEntry('Fair', { dueDate_date: '2030-03-04', dueDate_duration: '3 days', [`${price.uuid}_number`]: 1250.5 })
  await ask('PUT users/me/settings', { language: 'de', dateFormat: 'DD.MM.YYYY', decimalFormat: 0 })
  const includedElementIds = [field('dueDate').id, price.id]
  const question = { listAllId: listId, exportFormat: 'plain', includedElementIds }
  expect(await ask('GET lists/:listAllId/simple-export', question)).toEqual({
    plain: 'Tasks\n\n[ ] Fair\n    Due: 04.03.2030 - 3 Tage\n    Number: $ 1.250,50',
  })
})

test('an export follows the filter, the order and the columns that a page asks for', async () => {
  const { act, addEntry, comment, fetchAs, field, listId, signInSample, stages } = await open()
  const get = (path: string, ...query: [string, unknown][]) =>
    fetchAs(
      signInSample(),
      `lists/${listId}/${path}?${new URLSearchParams(query.map(([key, value]) => [key, typeof value === 'string' ? value : JSON.stringify(value)]))}`,
    )
  const apples = await addEntry('Äpfel', {
    dueDate_date: '2030-03-04',
    notes_text: '<p>A &amp; B</p><p>C</p>',
    notes_textType: 'html',
    checklists: [packing],
  })
  await addEntry('Bread', { stage_categories: [stages[2]] })
  await act('DEPRECATE_LIST_ENTRY', { listId, uuid: (await addEntry('Cheese')).uuid }, undefined as never)
  await comment(apples, 'Green ones')
  await act(
    'CREATE_RECURRENCE_RULE',
    { listId },
    {
      elementId: field('dueDate').id,
      entryId: apples.id as number,
      rule: { frequency: 'weekly', interval: 2 },
    },
  )

  const table = await get(
    'export',
    ...Object.entries({
      ...asCsv,
      includeRichText: false,
      includeChecklists: false,
      includeDeprecatedEntries: true,
      includeRecurrences: true,
    }),
    [
      'filter',
      { AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[0]], modus: 'contains' }] } },
    ],
    ['orderBy', [{ elementId: field('title').id, direction: 'desc' }]],
    ...['notes', 'dueDate'].map((role): [string, string] => ['elementOrder', field(role).uuid]),
    ...['stage', 'assignments', 'tags', 'files', 'subtasks', 'dependencies'].map((role): [string, string] => [
      'hiddenElements',
      field(role).uuid,
    ]),
  )
  expect((await table.json()).string.replace(/[\d.]{10} \d+:\d\d( [AP]M)?/g, 'NOW').split('\r\n')).toEqual([
    'Notes,Due,Title,Repeats,Archived,Comments',
    ',,Cheese,,NOW,',
    expect.stringMatching(/^"A & B\nC",04.03.2030,Äpfel,FREQ=WEEKLY;INTERVAL=2,,Mara.* \(NOW\): Green ones$/),
  ])

  const simple: [string, unknown][] = [
    ['orderBy', { column: 'taskIsDone', direction: 'desc' }],
    ['orderBy', { column: 'sortOrder', direction: 'ASC' }],
    ...['title', 'notes'].map((role): [string, unknown] => ['includedElementIds', field(role).id]),
    ['includeChecklists', true],
  ]
  const { plain } = await (await get('simple-export', ...simple, ['exportFormat', 'plain'])).json()
  expect(plain).toBe('Tasks\n\n[x] Bread\n[ ] Äpfel\n    Notes: A & B\n    C\n    Packing:\n    [x] Öl')
  expect(await (await get('simple-export', ...simple, ['exportFormat', 'pdf'])).text()).toMatch(/^%PDF.*Roboto.*%%EOF/s)
  expect((await get('simple-export', ['exportFormat', 'doc'])).status).toBe(400)
})

test('no export tells what is hidden from a person', async () => {
  const { ask, act, at, addEntry, comment, field, list, share, signIn, stages, workspaceId } = await open()
  await comment(await addEntry('Open', { notes_text: 'secret note' }), 'Seen')
  await comment(await addEntry('secret task', { stage_categories: [stages[2]] }), 'secret comment')
  await act('CREATE_LIST', {}, { name: 'secret list', workspaceId, visibility: 0 })
  await act('CREATE_WORKSPACE', {}, { name: 'secret folder', parentWorkspaceId: workspaceId, visibility: 0 })
  await ask('PUT lists/:listAllId/visibility', { visibility: 0 }, list)
  const filter = {
    AND: { TERMS: [{ elementId: field('stage').id, filterCategories: [stages[0]], modus: 'contains' }] },
  }
  const jonas = await share('jonas', 'listUser', {
    entryRestrictions: { filter },
    elementRestrictions: { mode: 'denyList', elementIds: [field('notes').id] },
  })
  const whole = { ...at, exportFormat: 'json' }
  expect(await jonas.ask('GET workspaces/:workspaceAllId/export', whole)).toHaveProperty('error')
  await ask(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid, roleId: 'workspaceUser' },
    at,
  )

  const json = await jonas.ask('GET lists/:listAllId/export', { ...list, ...asCsv, exportFormat: 'json' })
  expect((json as ExportedList).comments).toMatchObject([{ message: 'Seen' }])
  for (const exported of [
    json,
    await jonas.ask('GET lists/:listAllId/export', { ...list, ...asCsv, elementOrder: [field('notes').uuid] }),
    await jonas.ask('GET lists/:listAllId/simple-export', { ...list, includedElementIds: [field('notes').id] }),
    await jonas.ask('GET workspaces/:workspaceAllId/export', whole),
  ]) {
    expect(JSON.stringify(exported)).toContain('Open')
    expect(JSON.stringify(exported)).not.toContain('secret')
  }
  const ofOwner = JSON.stringify(await ask('GET workspaces/:workspaceAllId/export', whole))
  expect(ofOwner).toMatch(/secret comment.*secret list.*secret folder/)
  // Files travel.
  expect(ofOwner).not.toContain('mara@example.org')
  expect(await signIn('')('GET lists/:listAllId/export', { ...list, ...asCsv })).toMatchObject({
    error: { code: 'UNAUTHENTICATED' },
  })
})

test('article numbers are no amounts, and no titles either', async () => {
  const { ask } = await open()
  const csvString = 'Art.-Nr.;Name;Guests;Invoice No\n100114;Hinge;1200;7\n98211;Board;1450;8'
  const { columns, rows } = await ask(
    'POST workspaces/:workspaceAllId/lists/import/csv/preview',
    { name: 'Catalogue.csv', csvString },
    { workspaceAllId: 'default' },
  )
  expect(columns.map(({ elementcategoryName }) => elementcategoryName)).toEqual([
    'Textfield',
    'Textfield',
    'Number',
    'Number',
  ])
  expect(columns[1]).toMatchObject({ name: 'Name', isPrimary: true })
  expect(rows[0]).toEqual(['100114', 'Hinge', 1200, 7])
})

test('postal codes and phone numbers are no amounts in any language', async () => {
  const numberings = ['CAP', 'Postleitzahl', 'Code postal', 'CP', 'Teléfono', 'Kundennr', 'Mobile']
  const names = ['Customer', ...numberings, 'Salary cap', 'Automobile', 'Phones sold']
  const rows = ['Ada', 'Ben'].map((name, row) => [name, ...names.slice(1).map(() => 14100 + row)].join(';'))
  const csvString = [names.join(';'), ...rows].join('\n')
  const { columns } = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, { timezone: 'UTC' } as User)
  expect(columns.flatMap(({ name, type }) => (type === 'Textfield' ? name : []))).toEqual(['Customer', ...numberings])
})

test.each([
  ['Wine;Price;Stock\nKabinett;9,80;1.260\nSekt;1.019,90;150', [9.8, 1260]],
  ['Sack;Price;Weight\nMalt;9.80;1.260\nHops;24,5;0.150', ['9.80', 1.26]],
  ['Sack;Weight\nMalt;1.260\nHops;0.150', [1.26]],
  ['Wine;Stock\nKabinett;1.260\nSekt;150\nSilvaner;1.500\nJuice;310\nLate;24', [1260]],
  ['Nr;Price;Stock\n1;9,80;1.260\n1.1;24,50;150\n1.2;3,00;20\n2;7,25;7', [9.8, 1260]],
  ['Bolt;Width\nA;1.125\nB;2\nC;3.375\nD;100', [1.125]],
])('thousands are told from decimals by what stands beside them: %j', async (csvString, expected) => {
  const { columns } = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, {
    timezone: 'UTC',
    settings: { decimalFormat: 1 },
  } as User)
  const first = columns.slice(1).map(({ values: [value] }) => value?.number ?? value?.text)
  expect(first).toEqual(expected)
})

test.each([
  ['Sample,In,Out\nM1,0.50,1.125\nM2,0.75,2.250', [0.5, 1.125]],
  ['Sample,In,Out\nM1,"0,50",1.125\nM2,"0,75",2.250', [0.5, 1125]],
  ['Sample;Start;Stock\nM1;9.30;1.125\nM2;10.45;2.250', [9.3, 1125]],
])(
  'who writes decimal commas imports points from files with commas between the columns: %j',
  async (csvString, expected) => {
    const settings = { decimalFormat: 0 }
    const { columns } = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, {
      timezone: 'UTC',
      settings,
    } as User)
    expect(columns.slice(1).map(({ values: [value] }) => value?.number ?? value?.text)).toEqual(expected)
  },
)

test.each([
  ['Clase;Fecha;Hora\nAna;14/01/2027;10:00\nLuis;15/01/2027;', ['2027-01-14T10:00:00.000Z'], 'Clase Fecha'],
  [
    'Schicht;Datum;Beginn;Ende\nBar;2.1.2027;18:00;01:30',
    ['2027-01-02T18:00:00.000Z', '2027-01-03T01:30:00.000Z'],
    'Schicht Datum',
  ],
  [
    'Probe;Datum;Beginn;Ende\nChor;2.1.2027;18 Uhr;21:30 Uhr',
    ['2027-01-02T18:00:00.000Z', '2027-01-02T21:30:00.000Z'],
    'Probe Datum',
  ],
  ['Plaats;Datum;Aanvang\nGouda;2.1.2027;14:30', ['2027-01-02T14:30:00.000Z'], 'Plaats Datum'],
  ['Task,Date,Start time,By\nCall,1/2/2027,9:30 AM,Ada', ['2027-01-02T09:30:00.000Z'], 'Task Date By'],
  ['受付,日付,開始時間\n田中,2027/1/2,9:30', ['2027-01-02T09:30:00.000Z'], '受付 日付'],
  [
    'テーマ,日付,曜日,開始,終了\n星雲,2027/2/20,土,21:00,25:00',
    ['2027-02-20T21:00:00.000Z', '2027-02-21T01:00:00.000Z'],
    'テーマ 日付 曜日',
  ],
  ['Job;Datum;Dauer\nBad;2.1.2027;07:30', ['2027-01-02'], 'Job Datum Dauer'],
  ['Job;Datum;Beginn\nBad;2.1.2027;07:30\nDach;;08:00', ['2027-01-02'], 'Job Datum Beginn'],
])('a time that stands beside its day belongs to it: %j', async (csvString, dates, names) => {
  const { columns } = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, { timezone: 'UTC' } as User)
  const [value] = columns[1]?.values ?? []
  expect([value?.date, value?.endDate].filter(Boolean)).toEqual(dates)
  expect(columns.map(({ name }) => name).join(' ')).toBe(names)
})

test.each([
  ['Hours', 'Number', [6.5, 9.25]],
  ['Arbeitsstunden', 'Number', [6.5, 9.25]],
  ['Horas', 'Textfield', [undefined, undefined]],
  ['Time', 'Textfield', [undefined, undefined]],
])('6:30 below %s is a %s', async (name, type, numbers) => {
  const csvString = `Lift,${name}\nSnow groomer,6:30\nChairlift,9:15`
  const { columns } = readCsv({ csvString, shouldUseFirstRowAsHeader: true }, { timezone: 'UTC' } as User)
  const column = columns.find(column => column.name === name)
  expect([column?.type, column?.values.map(value => value?.number)]).toEqual([type, numbers])
})

test('matches are called by who plays, not by when they begin', async () => {
  const { ask } = await open()
  const { columns } = await ask(
    'POST workspaces/:workspaceAllId/lists/import/csv/preview',
    { name: 'Matches.csv', csvString: 'Round;Day;Kick-off;Home\n1;09.01.27;19:30;Harbour' },
    { workspaceAllId: 'default' },
  )
  expect(columns.map(({ elementcategoryName, isPrimary }) => [elementcategoryName, isPrimary])).toEqual([
    ['Number', false],
    ['Date', false],
    ['Textfield', false],
    ['Textfield', true],
  ])
})

test.each([
  ['Room;Kind;Beds\n101;Double;2\n102;Double;2\n201;Single;1\n202;Double;2', 'Room'],
  ['Room;Kind;Beds\n101;Double;2\n102;Lake view;2\n201;Single;1', 'Kind'],
  ['No;Kind\n1;Double\n2;Double\n3;Single\n4;Double', 'Kind'],
  ['Paid;Kind\n120;Food\n85;Food\n210;Fuel\n90;Food', 'Kind'],
  ['Key;Stage;Summary\nAB-1;Open;Cart is empty\nAB-2;Open;Sum is wrong\nAB-3;Done;No mail comes', 'Summary'],
  ['Key;Stage;Reason\nAB-1;Open;\nAB-2;Open;Sum is wrong\nAB-3;Done;No mail comes', 'Key'],
  ['Inv. no.;Age;Title\n0007;1650;Salt cellar, gilt\n0014;1710;View of the town\n1021;1830;Miner’s lamp', 'Title'],
  ['Inv. no.;Title;Age\n0007;Vase;1650\n0014;Helmet;1710\n1021;Lamp;1830', 'Title'],
  ['Art.-Nr.;Part;Stock\nSHM-BR01;Brake cable set;19\n;Small screws M5;3\n00873;Tube;62', 'Part'],
  [
    'Art.-Nr.;Artikel;Lieferant\n0104;Sternkarte;Optik Brandt\n0117;Meteorit 12 g;Stein Kontor\n0121;Postkarte;Verlag Ohlsen\n0133;Brille;Verlag Rabe\n0140;Teleskop;Spielwaren Timm\n0152;Lupe;Optik Brandt',
    'Artikel',
  ],
  ['Dose;Effect\n1;0.0003\n2;0.0004\n4;2E-05', 'Dose'],
  ['p;Gene\n0.0003;lacZ\n0.0004;recA\n2E-05;ftsZ', 'Gene'],
  ['Sample;Barcode;Content\nS-1;0004006381;3.2E-09\nS-2;0004006382;1.1E-12\nS-3;0004006383;250 µL', 'Sample'],
  ['Nr;Task\n1;Works\n1.1;Digging\n1.1.1;Digger\n2;House', 'Task'],
  [
    'No;Surname;Street;E-mail\n0001;Hill;Mill Lane 2;ada@web.example\n0002;Hill;Mill Lane 2;bo@web.example\n0003;Reed;West End 1;cy@web.example',
    'Surname',
  ],
  ['No;Surname;Street\n0001;Hill;Mill Lane 2\n0002;Stone;Old Road 4\n0003;Reed;West End 1', 'Surname'],
  [
    'Surname;Street\nHill;Mill Lane 2\nHill;Mill Lane 2\nReed;West End 1\nReed;Old Road 4\nHill;Old Road 6\nReed;West End 3',
    'Surname',
  ],
  [
    'Dish;Allergens\nSoup;Egg, Milk\nPie;Fish, Egg\nSoup;Egg, Milk\nPie;Fish, Egg\nSoup;Nuts, Milk\nPie;Fish, Nuts',
    'Dish',
  ],
  ['Dish;Remark\nPie;\nSoup;\nPie;Without nuts\nSoup;\nPie;\nSoup;\nPie;\nSoup;', 'Dish'],
  ['Stage;Task\nIn progress;Menu\nNot yet;Flyer\nIn progress;Poster\nNot yet;Website', 'Task'],
  ['Version;Notes\n1.2.0;Faster search\n1.10.1;Bug fixes', 'Version'],
])('entries are called by what tells them apart: %s', async (csvString, title) => {
  const { ask } = await open()
  const { columns } = await ask(
    'POST workspaces/:workspaceAllId/lists/import/csv/preview',
    { name: 'Rooms.csv', csvString },
    { workspaceAllId: 'default' },
  )
  expect(columns.filter(({ isPrimary }) => isPrimary).map(({ name }) => name)).toEqual([title])
})

test('somebody can say by which column entries are called: invoices have numbers', async () => {
  const { ask } = await open()
  const csvString = 'Invoice;Client;Net\nPS-1041;Dental practice;568.75\nPS-1042;Old solicitors;390.00'
  const find = async (titleColumn: number | null) => {
    const file = { name: 'Invoices.csv', csvString, titleColumn }
    const { columns } = await ask('POST workspaces/:workspaceAllId/lists/import/csv/preview', file, {
      workspaceAllId: 'default',
    })
    return columns.filter(({ isPrimary }) => isPrimary).map(({ name }) => name)
  }
  expect([await find(null), await find(0), await find(9)]).toEqual([['Client'], ['Invoice'], ['Client']])
  const list = { name: 'Invoices', uuid: createUUID() }
  const asked = { csvString, titleColumn: 0, list }
  const made = await ask('POST workspaces/:workspaceAllId/lists/import/csv', asked, { workspaceAllId: 'default' })
  const entries = await ask('POST lists/:listAllId/entries/filter', {}, { listAllId: made.list.id })
  expect(entries.map(({ displayString }) => displayString)).toEqual(['PS-1041', 'PS-1042'])
})

test('the preview finds the delimiter and the types, and what is refused leaves nothing behind', async () => {
  const { ask, importCsv, namesOfLists, share } = await open()
  const csvString = '\uFEFFNo;Name;Due;\n1;"Tea; green";25.12.2030;2,50 €\n2;Milk, fresh;4.1.2031 - 6.1.2031'
  expect(
    await ask(
      'POST workspaces/:workspaceAllId/lists/import/csv/preview',
      { name: 'Shop.csv', csvString },
      { workspaceAllId: 'default' },
    ),
  ).toMatchObject({
    name: 'Shop',
    delimiter: ';',
    columns: [
      { name: 'No', elementcategoryName: 'Number' },
      { name: 'Name', isPrimary: true },
      { elementcategoryName: 'Date' },
      { name: 'Column 4', elementData: { currencyFormat: { symbol: '€', decimal_digits: 2 } } },
    ],
    rows: [
      [1, 'Tea; green', '2030-12-25', 2.5],
      [2, 'Milk, fresh', '2031-01-04 - 2031-01-06', null],
    ],
  })
  for (const wrong of [
    '',
    'a,b\n"open,1',
    `a${'\n1'.repeat(exchangeLimits.rows + 1)}`,
    ','.repeat(exchangeLimits.columns),
  ]) {
    expect(await importCsv(wrong)).toMatchObject({ error: { code: 'C6' } })
  }
  expect(await importCsv(csvString, createUUID(), (await share('jonas', 'listAdmin')).ask)).toHaveProperty('error')
  const uuid = createUUID()
  await importCsv(csvString, uuid)
  expect(await importCsv(csvString, uuid)).toMatchObject({ error: { code: 'C14' } })
  expect(await namesOfLists()).toEqual(['Tasks', 'Again'])
})

test('the lists of an export file arrive in their folders, all or none', async () => {
  const { ask, at, entriesOf, namesOfLists, runtime } = await open()
  const task = {
    title: 'Cake',
    dueDate: '2030-03-04T00:00:00',
    notes: [{ content: 'a <b' }],
    subtasks: [{ title: 'Dough', completed: true }],
  }
  const folder = { directoryPath: 'home', title: 'Home' }
  const wunderlistData = [
    { directoryPath: 'inbox', title: 'inbox', tasks: [{ title: 'Call' }] },
    { title: 'Baking', folder, tasks: [task] },
    { title: 'Empty', folder, tasks: [] },
  ]
  runtime.database.exec(
    "CREATE TRIGGER full BEFORE INSERT ON lists WHEN NEW.name = 'Empty' BEGIN SELECT RAISE(ABORT, 'full'); END",
  )
  expect(await ask('POST workspaces/:workspaceAllId/lists/import/wunderlist', { wunderlistData }, at)).toHaveProperty(
    'error',
  )
  expect(await namesOfLists()).toEqual(['Tasks'])
  runtime.database.exec('DROP TRIGGER full')

  const { workspaces, lists } = await ask('POST workspaces/import/wunderlist', { wunderlistData })
  await expect.poll(() => findRecords(runtime.database, 'lists', 'isBuilding = 1')).toEqual([])
  expect(
    lists.map(({ id = 0, name, workspaceId }) => [
      workspaces.find(({ id }) => id === workspaceId)?.name,
      name,
      ...Object.keys(entriesOf(id)).sort(),
    ]),
  ).toEqual([
    ['Imported lists', 'Inbox', 'Call'],
    ['Home', 'Baking', 'Cake', 'Dough'],
    ['Home', 'Empty'],
  ])
  const orderBy = [{ column: 'taskIsDone', direction: 'asc' }]
  expect(
    await ask('GET lists/:listAllId/simple-export', {
      listAllId: lists[1]?.id as number,
      exportFormat: 'plain',
      dateFormat: 'YYYY-MM-DD',
      orderBy,
    }),
  ).toEqual({
    plain:
      'Baking\n\n[ ] Cake\n    Status: To do\n    Due: 2030-03-04\n    Notes: a <b\n    Subtasks: Dough\n[x] Dough\n    Status: Done',
  })
})

test('lists that are asked for again, since the answer got lost, arrive once, and others of their folder join them', async () => {
  const { ask, at, runtime, faults } = await open()
  const folder = { directoryPath: 'home', title: 'Home' }
  const listOf = (title: string) => ({ uuid: createUUID(), title, folder, tasks: [{ title: 'Call' }] })
  const first = listOf('Baking')
  const second = listOf('Garden')
  faults.loseNextAnswer('POST workspaces/import/wunderlist')
  await expect(ask('POST workspaces/import/wunderlist', { wunderlistData: [first] })).rejects.toThrow()
  const again = await ask('POST workspaces/import/wunderlist', { wunderlistData: [first, second] })
  expect(again.lists.map(({ uuid, name }) => [uuid, name])).toEqual(
    [first, second].map(({ uuid, title }) => [uuid, title]),
  )
  expect(new Set(again.lists.map(({ workspaceId }) => workspaceId))).toEqual(new Set([again.workspaces[0]?.id]))

  const wunderlistData = [listOf('Trips')]
  const importInto = () => ask('POST workspaces/:workspaceAllId/lists/import/wunderlist', { wunderlistData }, at)
  await importInto()
  expect((await importInto()).lists).toHaveLength(1)
  const count = (table: 'lists' | 'workspaces', name: string) =>
    findRecords(runtime.database, table, 'name = ?', name).length
  expect([count('workspaces', 'Home'), ...['Baking', 'Garden', 'Trips'].map(name => count('lists', name))]).toEqual([
    1, 1, 1, 1,
  ])
  await expect.poll(() => findRecords(runtime.database, 'lists', 'isBuilding = 1')).toEqual([])
})

test('an import that fails, or that the server does not live to end, leaves nothing', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(data, { recursive: true }))
  const csvString = `Title;Member${'\nTea;Mara Lindqvist'.repeat(1200)}`
  const open = async () => {
    const server = await startServer({ data })
    const ask = server.signIn()
    const namesOfLists = async (id: number) =>
      (await ask('GET workspaces/:workspaceAllId/lists', { workspaceAllId: id })).map(({ name }) => name)
    return { ...server, ask, namesOfLists }
  }
  const { ask, namesOfLists, runtime, stop } = await open()
  const { id: workspaceAllId = 0 } = await ask('POST workspaces', { name: 'Imports' })
  const importCsv = (name: string) =>
    ask(
      'POST workspaces/:workspaceAllId/lists/import/csv',
      { list: { name, uuid: createUUID() }, csvString },
      { workspaceAllId },
    )
  const { list } = await importCsv('Whole')
  expect(list.isBuilding ?? null).toBeNull()
  expect(await ask('GET lists/:listAllId/statistics', { listAllId: list.id })).toMatchObject({
    listEntries: 1200,
  })
  const fields = await ask('GET lists/:listAllId/elements', { listAllId: list.id })
  expect(fields.find(({ name }) => name === 'Member')?.elementcategory).toBe(elementcategoriesByName.Persons.id)

  runtime.database.exec(`CREATE TRIGGER full BEFORE INSERT ON entries
    WHEN (SELECT count(*) FROM entries WHERE listId = NEW.listId) = 1100 BEGIN SELECT RAISE(ABORT, 'full'); END`)
  expect(await importCsv('Broken')).toHaveProperty('error')
  expect(await namesOfLists(workspaceAllId)).toEqual(['Whole'])
  expect(runtime.database.prepare('SELECT DISTINCT listId FROM entries WHERE listId > ?').all(list.id)).toEqual([])

  runtime.database.exec(`UPDATE lists SET isBuilding = 1 WHERE id = ${list.id}`)
  await stop()
  expect(await (await open()).namesOfLists(workspaceAllId)).toEqual([])
})

test('an export may name a long filter and many columns', async () => {
  const { addEntry, exportCsv, listId } = await open()
  await addEntry('Tea')
  const hiddenElements = Array.from({ length: 900 }, () => createUUID())
  expect(await exportCsv(listId, { hiddenElements })).toContain('Tea')
})

test('others are answered while a long list becomes a PDF', async () => {
  const { act, ask, field, listId, url, signInSample } = await open()
  const title = `${field('title').uuid}_text`
  const text = 'word '.repeat(80)
  const entries = Array.from({ length: 1500 }, () => ({ uuid: createUUID(), [title]: text }))
  await act('CREATE_LIST_ENTRIES_BULK', { listId }, { entries })
  let isDone = false
  const began = performance.now()
  const address = `${url}/api/v1/lists/${listId}/simple-export?exportFormat=pdf`
  const written = fetch(address, { headers: { authorization: `Bearer ${signInSample()}` } })
    .then(response => response.text())
    .finally(() => {
      isDone = true
    })
  let longest = 0
  while (!isDone) {
    const asked = performance.now()
    await ask('GET auth/ip')
    longest = Math.max(longest, performance.now() - asked)
  }
  expect(await written).toMatch(/^%PDF.*%%EOF/s)
  expect(longest).toBeLessThan((performance.now() - began) / 2)
})
