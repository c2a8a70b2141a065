import { expect, test } from 'vitest'
import type { Category } from '#contract/lists'
import { changesOf } from './changed-settings'

const category = (name: string, more: Partial<Category> = {}): Category => ({
  uuid: name,
  name,
  colorHex: '#000000',
  deprecated_at: null,
  ...more,
})
const field = (predefinedCategories: Category[], more = {}) => ({
  name: 'Stage',
  description: '',
  elementData: { predefinedCategories, ...more },
  businessData: {},
})

test('a save keeps what others did to the same field meanwhile, and brings only what the user changed', () => {
  const before = field([category('A'), category('B'), category('C'), category('D')], { allowInlineCreate: true })
  const edited = field(
    [
      category('A', { name: 'Mine' }),
      category('B'),
      category('C'),
      category('D', { deprecated_at: 'now' }),
      category('E'),
    ],
    { allowInlineCreate: true },
  )
  const current = field(
    [
      category('C', { name: 'Theirs' }),
      category('A', { colorHex: '#ffffff' }),
      category('B', { deprecated_at: 'then' }),
    ].concat(category('D'), category('F')),
    { allowInlineCreate: false },
  )
  expect(changesOf(before, edited, current)).toEqual({
    elementData: {
      allowInlineCreate: false,
      predefinedCategories: [
        category('C', { name: 'Theirs' }),
        category('A', { name: 'Mine', colorHex: '#ffffff' }),
        category('B', { deprecated_at: 'then' }),
        category('D', { deprecated_at: 'now' }),
        category('F'),
        category('E'),
      ],
    },
  })

  const moved = field([category('D'), category('A'), category('B'), category('C')])
  const names = changesOf(before, moved, current).elementData?.predefinedCategories?.map(({ uuid }) => uuid)
  expect(names).toEqual(['D', 'A', 'B', 'C', 'F'])
})
