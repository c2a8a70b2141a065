import { beforeAll, expect, test, vi } from 'vitest'
import { setTexts } from '#client/core'
import type { CategoryOfList } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import type { FilterTerm, FilterTree } from '#shared/filters/filter-tree'
import {
  concretizeCategoryKeys,
  concretizeFilterTree,
  gatherStages,
  gatherTags,
  makeVirtualElements,
  type VirtualElement,
  virtualizeCategoryIds,
} from './virtual-elements'

beforeAll(() => setTexts({}))

type Input = Partial<CategoryOfList> & { name: string }
const ofList = (listId: number, categories: Input[]): CategoryOfList[] =>
  categories.map((category, index) => ({
    id: listId * 10 + index,
    uuid: `${listId}-${index}`,
    colorHex: `#${listId}${listId}${index}`,
    sortOrder: index,
    listId,
    ...category,
  }))
const [todo, done] = [
  { name: 'Open', resourceRole: 'todo' },
  { name: 'Ready', resourceRole: 'done' },
] as const
const first = ofList(1, [todo, { name: 'Review' }, done])
const second = ofList(2, [{ name: 'Review' }, { name: 'Blocked' }])
const tags = [...ofList(1, [{ name: 'Urgent', sortOrder: 3 }]), ...ofList(2, [{ name: 'Urgent', sortOrder: 5 }])]
const virtualElements = makeVirtualElements({
  stages: gatherStages([...first, ...second]),
  tags: gatherTags(tags),
  supportsTaskLists: true,
  supportsProjects: false,
})

const field = (id: number, type: FieldTypeName, resourceRole: string | null, categories?: CategoryOfList[]) =>
  ({
    id,
    uuid: `field-${id}`,
    listId: 1,
    name: `Field ${id}`,
    elementcategory: elementcategoriesByName[type].id,
    resourceRole,
    ...(categories && { elementData: { predefinedCategories: categories } }),
  }) as ListElement
const listElements = [
  field(1, 'Textfield', 'title'),
  field(2, 'Date', null),
  field(3, 'Date', 'dueDate'),
  field(4, 'Categories', 'stage', ofList(1, [todo, done])),
]

test('stages and labels of one name are one, between what is open and what is done', () => {
  const stages = gatherStages([...first, ...second])
  expect(stages.map(({ key }) => key)).toEqual(['role:todo', 'name:Review', 'name:Blocked', 'role:done'])
  expect(stages[1]?.listIds).toEqual([1, 2])
  expect(gatherTags(tags)).toMatchObject([{ key: 'name:Urgent', colorHex: '#220', sortOrder: 5, listIds: [1, 2] }])
  expect(virtualElements).toHaveLength(8)
})

const firstFields = import.meta.glob<Record<string, string>>('/localization/*/server.json', {
  eager: true,
  import: 'default',
})
test('the middle stage of new lists is one, whatever the languages of those who made them', () => {
  const names = Object.values(firstFields).map(texts => texts['FIRST_FIELDS.DOING'] as string)
  expect(names).toHaveLength(10)
  const [stage, ...others] = gatherStages(ofList(1, [{ name: 'En cours' }, ...names.map(name => ({ name }))])).filter(
    ({ key }) => key.startsWith('name:'),
  )
  expect([stage?.name, others]).toEqual(['In progress', []])
  const [virtualElement] = makeVirtualElements({
    stages: gatherStages(ofList(1, [{ name: 'In corso' }])),
    tags: [],
    supportsTaskLists: true,
    supportsProjects: false,
  }).filter(({ resourceRole }) => resourceRole === 'stage') as [VirtualElement]
  const french = field(5, 'Categories', 'stage', ofList(2, [{ name: 'En cours' }]))
  expect(concretizeCategoryKeys([stage?.key as string, 'name:In corso'], virtualElement, french)).toEqual([20, 20])
})

const term = (elementKey: string, values: object): FilterTerm => ({ elementKey, ...values })
const isIn = (...filterCategories: string[]) => ({ modus: 'contains', filterCategories })
const never = { type: 'constant', value: false }
const always = { type: 'constant', value: true }
test.each<[string, FilterTerm, object]>([
  ['a field of the same role', term('role:dueDate', { dateType: 5 }), { elementId: 3, dateType: 5 }],
  ['a key of an older version', term('first-date-element', { dateType: 5 }), { elementId: 3 }],
  ['people in a list without any', term('assignments', { modus: 'contains', filterPersons: [7] }), never],
  ['nobody of these', term('assignments', { modus: 'contains', negated: true, filterPersons: [7] }), always],
  ['nobody at all', term('assignments', { modus: 'isEmpty' }), always],
  ['no date at all', term('role:nonsense', { dateType: 14 }), always],
  [
    'a stage that the list lacks, and one it has',
    term('stage', isIn('Review', 'projects:done')),
    { filterCategories: [11] },
  ],
  ['only a stage that the list lacks', term('stage', isIn('name:Review')), never],
  ['not in a stage that the list lacks', term('stage', { ...isIn('name:Review'), negated: true }), always],
  ['exactly these, one of which it lacks', term('stage', { ...isIn('Review', 'role:done'), modus: 'equals' }), never],
  ['a field that nobody knows', term('role:nonsense', { modus: 'contains', text: 'a' }), never],
])('a filter over many lists asks one of them for %s', (_case, given, expected) => {
  const tree = { AND: { TERMS: [given], OR: { TERMS: [given] } } } as FilterTree
  const concrete = concretizeFilterTree(tree, { virtualElements, listElements })
  expect(concrete.AND?.TERMS).toMatchObject([expected])
  expect(concrete.AND?.OR?.TERMS).toMatchObject([expected])
})

test('categories of a list find their keys, and one that is gone is told of', () => {
  const stage = virtualElements[1]
  const listElement = listElements[3]
  if (!stage || !listElement) throw new Error('No stage')
  const onUnknown = vi.fn()
  expect(virtualizeCategoryIds([11, 10, 99], stage, listElement, onUnknown)).toEqual([
    'role:done',
    'role:todo',
    undefined,
  ])
  expect(onUnknown).toHaveBeenCalledExactlyOnceWith(99)
})
