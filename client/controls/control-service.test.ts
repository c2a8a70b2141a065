import { expect, test } from 'vitest'
import type { EntryValueTypes, NewEntry } from '#contract/entries'
import {
  elementcategoriesByName,
  type FieldTypeName,
  TavrikElementcategories,
} from '#shared/elements/element-categories'
import { ControlService } from './control-service'

const field = (type: FieldTypeName) => ({ uuid: 'f', elementcategory: elementcategoriesByName[type].id })
const entry = (values: Partial<EntryValueTypes>) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [`f_${key}`, value])) as NewEntry

test.each<[string, FieldTypeName, Partial<EntryValueTypes>, Partial<EntryValueTypes>, boolean]>([
  ['the type of a text', 'Textfield', { text: 'a', textType: 'plain' }, { text: 'a', textType: 'markdown' }, true],
  ['the order of categories', 'Categories', { categories: [3, 5] }, { categories: [5, 3] }, true],
  ['the same categories in another array', 'Categories', { categories: [3, 5] }, { categories: [3, 5] }, false],
  ['what is worked out', 'Formula', { value: 1 }, { value: 1 }, true],
  [
    'tags of dependencies',
    'Dependencies',
    { references: ['a'], tags: {} },
    { references: ['a'], tags: { a: { lag: '1 day' } } },
    false,
  ],
  [
    'a milestone',
    'Dependencies',
    { references: ['a'], milestone: false },
    { references: ['a'], milestone: true },
    true,
  ],
  ['the same day', 'Date', { date: '2024-03-01' }, { date: '2024-03-01', hasTime: false }, false],
  [
    'the same moment, written otherwise',
    'Date',
    { date: '2024-03-01T10:00:00.000Z' },
    { date: '2024-03-01T10:00:00Z' },
    false,
  ],
  ['a date where none was', 'Date', {}, { date: '2024-03-01' }, true],
  ['null where nothing was', 'Date', {}, { date: null }, true],
  ['the wording of a duration', 'Date', { duration: '2 day' }, { duration: '2 days' }, true],
])('%s', (_case, type, before, after, isDirty) =>
  expect(ControlService.isControlDirty(field(type), entry(before), entry(after))).toBe(isDirty),
)

test.each<[FieldTypeName, string[]]>([
  ['Date', ['f_date', 'f_endDate', 'f_hasTime', 'f_duration']],
  ['Textfield', ['f_text', 'f_textType']],
  ['Number', ['f_number']],
  ['References', ['f_references']],
])('of a %s field a screen saves %s', (type, keys) => expect(ControlService.getKeysToStore(field(type))).toEqual(keys))

test('an entry tells what it holds, its type what it could', () => {
  const text = entry({ text: 'a' })
  expect(ControlService.getElementKeys(text, field('Textfield'))).toEqual(['f_text'])
  expect(ControlService.getKeys(field('Textfield'))).toEqual(['f_text', 'f_searchText', 'f_textType'])
})

test('a value is changed by its own type alone', () => {
  const before = entry({ number: 1, link: 'a', checked: true, persons: [1] })
  const after = entry({ number: 2, link: 'b', checked: false, persons: [2] })
  const dirty = TavrikElementcategories.filter(({ name }) =>
    ControlService.isControlDirty(field(name), before, after),
  ).map(({ name }) => name)
  expect(dirty).toEqual(['Number', 'Link', 'Checkbox', 'Formula', 'Persons'])
})
