import { expect, test } from 'vitest'
import { ObservableValue, setTexts } from '#client/core'
import type { EntryValues, EntryValueTypes, ListEntry } from '#contract/entries'
import type { ElementData } from '#contract/lists'
import coreTexts from '#localization/en/core.json'
import type { FieldTypeName } from '#shared/elements/element-categories'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { makeValueWriter } from '#shared/exchange/write-values'
import { getUserSettingsWithDefaults } from '#shared/settings/settings'
import { makeEntrySummary } from './references/entry-summary'
import { toPlainText } from './text/plain-text'
import { makeElementsTextTemplates } from './text-templates'
import { getValueText } from './value-text'

const settings = getUserSettingsWithDefaults({ dateFormat: 'DD.MM.YYYY', decimalFormat: 0, language: 'de' })
const timezone = 'Europe/Berlin'
const suppliers = aList({ id: 2, itemName: 'Supplier' })
const findList = (id: number) => (id === suppliers.id ? suppliers : undefined)
const context = { settings, timezone, taskData: null, now$: ObservableValue(0), findList, save: async () => null }
const templates = makeElementsTextTemplates({ getUserSettings: () => settings, getTimezone: () => timezone })
const exported = { ...settings, timezone, hasDecimalComma: true, betweenValues: '; ', yes: 'Ja', no: 'Nein' }

const html = '<p>One</p><p>t<b>w</b>o &amp; three</p>'
const morning = '2031-03-11T08:05:00.000Z'
const integer = { format: { name: 'integer' } } as ElementData
const stages = {
  predefinedCategories: [
    { id: 1, uuid: 'a', name: 'Idea', colorHex: '' },
    { id: 2, uuid: 'b', name: 'Done now', colorHex: '' },
  ],
}
const references_sort: EntryValueTypes['references_sort'] = [
  { uuid: 'a', listId: 2, displayString: 'A title that is too long for a cell' },
  { uuid: 'b', listId: 2, id: 7, displayString: '' },
  { uuid: 'c', listId: 2, ACCESS_DENIED: true },
  { uuid: 'd', listId: 2, ACCESS_DENIED: true, deprecated_at: morning },
]
const record: Partial<ListEntry> = {
  created_at: morning,
  updated_at: morning,
  created_by_displayname: 'Mara',
  updated_by_displayname: 'Jo',
}

type Value = Partial<EntryValueTypes>
/** A value, and how it stands on the screen, in a summary and in an export; or one text for all three. */
type Case = readonly [value: Value, texts: string | readonly [string, string, string], elementData?: ElementData]

const cases: Readonly<Record<FieldTypeName, readonly Case[]>> = {
  Textfield: [
    [{ text: '1 < 2 **x**', textType: 'plain', searchText: '1 < 2 **x**' }, '1 < 2 **x**'],
    [{ text: html, textType: 'html', searchText: 'One two' }, ['One two & three', 'One two', 'One\ntwo & three']],
    [{ text: '**bold**', textType: 'markdown', searchText: 'bold' }, ['bold', 'bold', '**bold**']],
    [{}, ''],
  ],
  Number: [
    [{ number: 1234.5678 }, ['1.234,57', '1.234,57', '1234,5678']],
    [{ number: 18.5 }, '18,5', integer],
    [{ number: null }, ''],
  ],
  Formula: [
    [{ value: 80 * 1.19 }, ['95,20', '95,20', '95,2']],
    [{ value: 2.5 }, '2,5', integer],
    [{}, ''],
  ],
  Date: [
    [
      { date: '2031-03-12', hasTime: false, duration: '3 days' },
      ['12.03.2031 - 3 Tage', '12.03.2031 - 3 Tage', '12.03.2031 for 3 days'],
    ],
    [{ date: '2031-03-12', hasTime: false, endDate: '2031-03-14' }, '12.03.2031 - 14.03.2031'],
    [
      { date: morning, hasTime: true, endDate: '2031-03-11T10:00:00.000Z' },
      ['11.03.2031 09:05 - 11:00', '11.03.2031 09:05 - 11:00', '11.03.2031 09:05 - 11.03.2031 11:00'],
    ],
    [{}, ''],
  ],
  Checkbox: [
    [{ checked: true }, ['✓', 'checked', 'Ja']],
    [{}, ['', 'unchecked', 'Nein']],
  ],
  Link: [
    [{ link: 'https://example.org/' }, 'https://example.org/'],
    [{}, ''],
  ],
  Categories: [
    [
      { categories: [2, 9, 1], categories_sort: [{ name: 'Done' }, { name: 'Idea' }] },
      ['Done now, Idea', 'Done now, Idea', 'Done; Idea'],
      stages,
    ],
  ],
  Persons: [
    [
      {
        persons_sort: [
          { displayname: 'Mara', username: 'mara@example.org', initials: 'M' },
          { displayname: '', fullname: '', username: 'jo@example.org' },
        ],
      },
      ['Mara, jo@example.org', 'Mara, ', 'Mara; '],
    ],
  ],
  Files: [
    [{ filesData: [{ fileName: 'a.pdf' }, { fileName: 'b.png' }] }, ['a.pdf, b.png', 'a.pdf, b.png', 'a.pdf; b.png']],
  ],
  References: [
    [
      { references_sort },
      [
        'A title that is too long for …, Supplier 7, No access, Archived',
        'A title that is too long for a cell, Untitled',
        'A title that is too long for a cell; ',
      ],
    ],
  ],
  Subentries: [
    [
      { references_sort },
      [
        'A title that is too long for …, Supplier 7, No access, Archived',
        'A title that is too long for a cell, ',
        'A title that is too long for a cell',
      ],
    ],
  ],
  Dependencies: [
    [
      { references_sort },
      [
        'A title that is too long for …, Supplier 7, No access, Archived',
        'A title that is too long for a cell, ',
        'A title that is too long for a cell',
      ],
    ],
  ],
  Hierarchy: [[{ value: '000001.000003' }, '1.3']],
  Created_at: [[{}, '11.03.2031 09:05']],
  Updated_at: [[{}, '11.03.2031 09:05']],
  Deprecated_at: [[{}, '']],
  Created_by: [[{}, 'Mara']],
  Updated_by: [[{}, 'Jo']],
  Deprecated_by: [[{}, '']],
}

test.each(Object.entries(cases) as [FieldTypeName, readonly Case[]][])(
  'a value of %s stands as text on the screen, in a summary and in an export',
  (type, cases) => {
    setTexts({
      ...coreTexts,
      'ELEMENTCATEGORIES.DEPRECATED_AT': 'Archived',
      'ERRORS.FORBIDDEN.NAME': 'No access',
      'LIST_ENTRIES.UNTITLED_ENTRY': 'Untitled',
    })
    const written = cases.map(([value, _, elementData = {}]) => {
      const element = aField(type, 'f', { elementData })
      const values = Object.fromEntries(Object.entries(value).map(([key, part]) => [`f_${key}`, part])) as EntryValues
      const entry = anEntry('e', { ...record, ...values })
      return [
        getValueText({ entry, element, context }),
        templates[type]({ element, listEntry: entry }),
        makeValueWriter(element, exported)(entry),
      ]
    })
    expect(written).toEqual(cases.map(([, texts]) => (typeof texts === 'string' ? [texts, texts, texts] : texts)))
  },
)

test('lists keep their numbers', () =>
  expect(
    toPlainText('<p>Away:</p><ol start="9"><li><p>May</p><ul><li>Ina</li></ul></li><li>Bo</li></ol>', 'html'),
  ).toBe('Away: 9. May Ina 10. Bo'))

test('what is known of an entry where one is chosen says in the language of the page whether a box is ticked', () => {
  setTexts({ 'BUTTONS.YES': 'Oui', 'BUTTONS.NO': 'Non' })
  const summarise = makeEntrySummary(templates, ObservableValue([aField('Checkbox', 'sent', { name: 'Livré' })]))
  expect([summarise(anEntry('a')), summarise(anEntry('b', { sent_checked: true }))]).toEqual([
    'Livré: Non',
    'Livré: Oui',
  ])
})
