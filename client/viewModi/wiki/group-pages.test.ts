import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { aField, anEntry } from '#shared/entries/testing'
import { groupListEntriesByElement, isGroupShown } from './group-pages'

const page = (title: string, values: object = {}) => anEntry(title, { displayString: title, ...values })
const nameOf = ({ displayString }: ListEntry) => displayString ?? ''
const words = { unassigned: 'Nobody', noValue: 'No value' }
const tree = aField('Subentries', 'tree')
const { path, references } = subentryKeysOf(tree)

const categories = [
  { id: 1, name: 'Open', sortOrder: 5 },
  { id: 2, name: 'Done', sortOrder: 1 },
]
const stage = aField('Categories', 'stage', { elementData: { predefinedCategories: categories } } as object)
const who = aField('Persons', 'who')
const mara = { id: 4, displayname: 'Mara' }
const jonas = { id: 3, displayname: 'Jonas' }
const title = aField('Textfield', 'title', { isPrimary: true })

test.each([
  [
    'the order of its values, those without one first',
    stage,
    [
      page('a', { stage_categories: [1, 2] }),
      page('b', { stage_categories: [1] }),
      page('c', { stage_categories: [2] }),
      page('d'),
      page('e', { stage_categories: [1] }),
    ],
    { 'No value': 'd', Done: 'c', Open: 'be', 'Open, Done': 'a' },
  ],
  [
    'persons',
    who,
    [
      page('a'),
      page('b', { who_persons: [4], who_persons_sort: [mara] }),
      page('c', { who_persons: [4, 3], who_persons_sort: [jonas, mara] }),
      page('d', { who_persons: [3], who_persons_sort: [jonas] }),
    ],
    { Jonas: 'd', Mara: 'b', Nobody: 'a', 'Mara, Jonas': 'c' },
  ],
  [
    'whole first characters',
    title,
    [page('👩‍🚀s'), page('Zoo'), page('Apple'), page('Ant')],
    { A: ['Apple', 'Ant'].join(''), Z: 'Zoo', '👩‍🚀': '👩‍🚀s' },
  ],
])('pages stand by %s', (_what, listElement, listEntries, expected) => {
  const groups = groupListEntriesByElement({ listElement, listEntries, nameOf, words })
  expect(groups.map(({ groupName, children }) => [groupName, children.map(nameOf).join('')])).toEqual(
    Object.entries(expected),
  )
})

test('in a tree, all that lies below a page stands in its group, in the order in which the tree is read', () => {
  const listEntries = [
    page('Tea', { [path]: 'a.b' }),
    page('Icing', { [path]: 'a.a.a' }),
    page('Rules', { [path]: 'a', [references]: ['Cake', 'Tea'] }),
    page('Cake', { [path]: 'a.a', [references]: ['Icing'] }),
  ] as ListEntry[]
  const [group] = groupListEntriesByElement({ listElement: tree, listEntries, nameOf, words })
  expect(group?.children.map(nameOf)).toEqual(['Cake', 'Icing', 'Tea'])
})

test('in a tree, a page that the filter leaves out stays while one below it is left', () => {
  const listEntries = [
    page('Rules', { [path]: 'a', [references]: ['Cake', 'Tea'] }),
    page('Cake', { [path]: 'a.a' }),
    page('Tea', { [path]: 'a.b' }),
    page('Plans', { [path]: 'b', [references]: ['Box'] }),
    page('Box', { [path]: 'b.a' }),
  ] as ListEntry[]
  const isMatch = (entry: ListEntry) => nameOf(entry) === 'Cake'
  const groups = groupListEntriesByElement({ listElement: tree, listEntries, nameOf, words, isMatch })
  const shown = groups.filter(isGroupShown)
  expect(shown.map(({ groupName, children, total }) => [groupName, children.map(nameOf), total])).toEqual([
    ['Rules', ['Cake'], 2],
  ])
})
