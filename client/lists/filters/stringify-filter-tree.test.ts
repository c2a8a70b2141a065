import { expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { FilterTree } from '#contract/entries'
import { allElementsFilterId, dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { aField, aList, anEntry, taskFields } from '#shared/entries/testing'
import { makeAppRules } from '../../core/app-rules'
import { openTestStore, testUser } from '../../store/testing'
import { makeStringifyFilterTree } from './stringify-filter-tree'

const files = import.meta.glob<Record<string, string>>('/localization/en/*.json', { eager: true, import: 'default' })
const [title, stage, sub, dep, people, due] = taskFields
const budget = aField('Number', 'budget')
const approved = aField('Checkbox', 'approved')

test('a filter is said in words', async () => {
  setTexts(Object.assign({}, ...Object.values(files)))
  const { store } = await openTestStore({ entries: [anEntry('guide', { displayString: 'Brand guide' })] })
  const say = makeStringifyFilterTree({
    TavrikStore: store,
    AppRules: makeAppRules({ globals: { appType: 'base' } } as never),
    AuthenticationService: {
      getTimezone: () => 'America/Los_Angeles',
      getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm', decimalFormat: 0 }),
    } as never,
  })
  const filterTree: FilterTree = {
    AND: {
      TERMS: [
        { elementId: title?.id, modus: 'contains', text: 'bag' },
        { elementId: stage?.id, modus: 'contains', filterCategories: [1, 3], negated: true },
        { elementId: people?.id, modus: 'contains', filterPersons: [testUser.id] },
      ],
      OR: {
        TERMS: [
          { elementId: budget.id, modus: 'greaterOrEqual', numberFrom: 100 },
          { elementId: budget.id, modus: 'equals', numberFrom: 2.5, numberTo: 2.5 },
          { elementId: approved.id, modus: 'equals', checked: 'selected' },
          { elementId: approved.id, modus: 'equals', checked: 'selected', negated: true },
          {
            elementId: due?.id,
            dateType: dateTimeFilterModi.CUSTOM,
            dateFrom: '2031-02-01T08:00:00Z',
            dateTo: '2031-02-04T07:59:59.999Z',
          },
          { elementId: due?.id, dateType: dateTimeFilterModi.CUSTOM, dateFrom: '2031-02-01T08:00:00Z', dateTo: null },
          { elementId: due?.id, dateType: dateTimeFilterModi.CUSTOM, dateTo: '2031-02-04T07:59:59.999Z' },
          { elementId: due?.id, modus: null, dateType: dateTimeFilterModi.TODAY, negated: true },
          { elementId: due?.id, modus: 'isEmpty' },
          { elementId: dep?.id, modus: 'contains', filterReferences: ['a', 'b'] },
          { elementId: sub?.id, lower: 0, upper: 1, connected: true },
          { elementId: sub?.id, modus: 'equals', ancestorUuid: 'guide', includeAncestor: true },
          { elementId: sub?.id, modus: 'equals', ancestorUuid: 'guide', negated: true, lower: 0, upper: 1 },
          { elementId: 99, modus: 'isEmpty' },
          { elementId: allElementsFilterId, modus: 'contains', text: 'blocked' },
        ],
      },
    },
  }
  const elements = [...taskFields, budget, approved]
  expect((await say({ filterTree, elements, list: aList() })).split(/ (?=and |or )/)).toEqual([
    'title contains “bag”',
    'and stage does not contain To do, Done',
    'and people contains Mara Lindqvist',
    'and budget is at least 100',
    'or budget is exactly 2,5',
    'or approved ticked',
    'or approved not ticked',
    'or due 01.02.2031 – 03.02.2031',
    'or due from 01.02.2031',
    'or due until 03.02.2031',
    'or due not Today',
    'or due is empty',
    'or dep contains 2 tasks',
    'or sub Level 1 – 2, Entries in the tree',
    'or “Brand guide” with sub',
    'or not sub of “Brand guide”, Level 1 – 2',
    'or Unknown field is empty',
    'or Any field contains “blocked”',
  ])
  expect(say({ filterTree: null, elements, list: aList() })).toBe('All tasks')
})
