import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { Category } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { getDisplayStringContainer, getListEntryUpdateOrCreateParams, getNonEmptyElements } from './entry-helpers'

const categories = (...names: string[]): Category[] =>
  names.map((name, index) => ({ id: index + 1, uuid: name, name, colorHex: '#000000' }))
const title = aField('Textfield', 'title', { isPrimary: true })
const priority = aField('Categories', 'priority', {
  elementData: { multiple: false, predefinedCategories: categories('High Priority', 'Low', 'R&D') },
})
const labels = aField('Categories', 'labels', { elementData: { predefinedCategories: categories('Low', 'Lower') } })

test.each<[string, EntryValues | null, EntryValues]>([
  ['  Call the client #highpriority ', null, { title_text: 'Call the client', priority_categories: [1] }],
  ['#lower #low', null, { title_text: '', priority_categories: [2], labels_categories: [2, 1] }],
  ['Ask #R&D about #unknown now', null, { title_text: 'Ask about #unknown now', priority_categories: [3] }],
  ['Box #low', { priority_categories: [2], labels_categories: [1] }, { title_text: 'Box' }],
  [
    'Box #low',
    { priority_categories: [1], labels_categories: [2] },
    { title_text: 'Box', priority_categories: [2], labels_categories: [2, 1] },
  ],
])('"%s" typed into %o', (text, held, expected) => {
  const listEntry = held && (anEntry('a', held) as ListEntry)
  const { created_at, updated_at, ...values } = getListEntryUpdateOrCreateParams({
    text,
    listElements: [title, priority, labels],
    listEntry,
  })
  expect([values, Boolean(created_at), Boolean(updated_at)]).toEqual([expected, held === null, true])
})

test('zero and a missing tick say something; empty lists, days without a time and lonely entries do not', () => {
  const fields = (['Number', 'Checkbox', 'Categories', 'Date', 'Subentries', 'Textfield'] as const).map(type =>
    aField(type, type),
  )
  const filled = {
    Number_number: 0,
    Checkbox_checked: false,
    Subentries_references: ['b'],
    Date_date: '2031-03-02',
    Date_hasTime: false,
  }
  const entry = anEntry('a', { ...filled, Categories_categories: [], Textfield_text: '' })
  const names = (...given: Parameters<typeof getNonEmptyElements>) =>
    getNonEmptyElements(...given).map(({ uuid }) => uuid)
  expect(names(fields, entry)).toEqual(['Number', 'Checkbox', 'Date', 'Subentries'])
  expect(names(fields, entry, { requireTimeForDate: true, checkReferencesForSubentries: false })).toEqual([
    'Number',
    'Checkbox',
  ])
})

test('an entry without a title is called what its list calls entries', () => {
  setTexts({ 'LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR': 'Entry' })
  const list = { itemName: 'Task' }
  expect(getDisplayStringContainer('', 42, { list })).toEqual({ displayString: 'Task 42', isDefault: true })
  expect(getDisplayStringContainer(null, undefined)).toEqual({ displayString: 'Entry', isDefault: true })
  expect(getDisplayStringContainer('Otter &amp; Finch', 1, { maxLength: 9 })).toEqual({
    displayString: 'Otter …',
    isDefault: false,
  })
})

test('what is typed as a title is no markup, also where titles are formatted', () => {
  const listElements = [{ ...title, businessData: { textType: 'html' } }]
  const text = 'Ask <Jonas> for tea'
  expect(getListEntryUpdateOrCreateParams({ text, listElements })).toMatchObject({
    title_text: text,
    title_textType: 'plain',
  })
})
