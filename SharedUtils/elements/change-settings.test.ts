import { expect, test } from 'vitest'
import type { Category } from '#contract/lists'
import { joinFieldChanges, narrowFieldChange, withOtherSettings } from './change-settings'

const category = (uuid: string, more: Partial<Category> = {}): Category => ({
  uuid,
  name: uuid,
  colorHex: '#000000',
  deprecated_at: null,
  ...more,
})
const field = (predefinedCategories: Category[], more = {}, businessData = { categories: [] as number[] }) => ({
  elementData: { predefinedCategories, ...more },
  businessData,
})
const start = field([category('A'), category('B'), category('C')], { multiple: true })

test('a change of some settings leaves those alone that others have changed since', () => {
  const theirs = field(
    [category('C'), category('A', { name: 'Theirs' }), category('B'), category('D')],
    { multiple: true, allowInlineCreation: false },
    { categories: [3] },
  )
  const renamed = {
    name: 'Stage',
    ...field([category('A', { colorHex: '#ffffff' }), category('B', { name: 'Mine' }), category('C')], {
      multiple: false,
    }),
  }
  const added = {
    ...renamed,
    ...field([...renamed.elementData.predefinedCategories, category('E')], { multiple: false }),
  }
  const first = narrowFieldChange(start, renamed)
  const second = narrowFieldChange({ ...start, ...withOtherSettings(start, first) }, added)
  expect(withOtherSettings(theirs, joinFieldChanges(first, second))).toEqual({
    name: 'Stage',
    elementData: {
      multiple: false,
      allowInlineCreation: false,
      predefinedCategories: [
        category('C'),
        category('A', { name: 'Theirs', colorHex: '#ffffff' }),
        category('B', { name: 'Mine' }),
        category('D'),
        category('E'),
      ],
    },
  })
})

test.each([
  ['an order', field([category('C'), category('A'), category('B')], { multiple: true }), ['C', 'A', 'B', 'D']],
  [
    'an archived one',
    field([category('A', { deprecated_at: 'now' }), category('B'), category('C')], { multiple: true }),
    ['D', 'B', 'C'],
  ],
])('of categories %s is a change of its own', (_case, { elementData }, expected) => {
  const theirs = field([category('D'), category('A'), category('B'), category('C')])
  const changed = withOtherSettings(theirs, narrowFieldChange(start, { elementData }))
  expect(
    (changed.elementData as typeof elementData).predefinedCategories
      .filter(each => !each.deprecated_at)
      .map(({ uuid }) => uuid),
  ).toEqual(expected)
})

test('new categories without a uuid are all kept', () => {
  const predefinedCategories = ['D', 'E'].map(name => ({ name, colorHex: '#000000' }))
  const change = { elementData: { predefinedCategories }, changedSettings: ['predefinedCategories'] }
  expect(withOtherSettings(start, change).elementData).toEqual({ multiple: true, predefinedCategories })
})

test('a change that names nothing replaces all settings', () => {
  const change = { elementData: { multiple: false } }
  expect(withOtherSettings(start, change)).toEqual(change)
  expect(joinFieldChanges<object>({ ...change, changedSettings: ['multiple'] }, change)).toEqual(change)
})

test('changes that wait together keep the new categories of each, though the later one was made without the first', () => {
  const [first, second] = ['D', 'E'].map(name =>
    narrowFieldChange(start, field([...start.elementData.predefinedCategories, category(name)], { multiple: true })),
  ) as [object, object]
  const { elementData } = withOtherSettings(start, joinFieldChanges<Partial<typeof start>>(first, second))
  expect(elementData?.predefinedCategories.map(({ uuid }) => uuid)).toEqual(['A', 'B', 'C', 'D', 'E'])
})

test('what is no list of categories is left to the check of the settings', () => {
  for (const predefinedCategories of ['A', [null]]) {
    const change = { elementData: { predefinedCategories } }
    expect(withOtherSettings(start, { ...change, changedSettings: ['A'] })).toEqual(change)
  }
})
