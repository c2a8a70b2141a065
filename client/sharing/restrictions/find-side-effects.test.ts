import { expect, test } from 'vitest'
import type { Access } from '#contract/accesses'
import type { Category, ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { elementRestrictionModes } from '#shared/constants/data-model/access'
import { aField, aList, taskFields } from '#shared/entries/testing'
import {
  buildEntryElementValueExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
} from '#shared/expressions/build'
import { viewTypes } from '#shared/views/view-types'
import { findSideEffects, type SideEffects } from './find-side-effects'
import type { Restrictions } from './restrictions'

const entryIdentifiers = buildFormulaIterationEntryExpression()
const number = buildEntryElementValueExpression({ element: { uuid: 'price' }, entryIdentifiers })
const formulaData = { expression: buildNumberElementValueExpression({ number }) } as ListElement['formulaData']
const labels = (...categories: Partial<Category>[]) => ({
  elementData: { predefinedCategories: categories as Category[] },
})

const price = aField('Number', 'price')
const customer = aField('Categories', 'customer', labels({ id: 1, name: 'Old Mill' }))
const archived = aField('Textfield', 'archived')
const present = [
  ...taskFields,
  price,
  customer,
  aField('Categories', 'unused', labels({ id: 2, name: 'Gone', deprecated_at: '2031-01-01' })),
  aField('Number', 'tax', { formulaData }),
]
const title = present.find(({ isPrimary }) => isPrimary) as ListElement

const aView = (name: string, type: number, settings: object, isPublic = true) =>
  ({ name, type, settings, isPublic }) as ListView
const asksFor = (element: ListElement) => ({
  pages: [{ key: 'page', controls: [{ key: 'question', type: 'textInput', elementId: element.id }] }],
})
const note = { widgets: [{ settings: { text: 'Pays late' } }] }
const views = [
  aView('handbook', viewTypes.WIDGETS, { mainTextData: { text: 'Keys are in the office' } }),
  aView('board', viewTypes.WIDGETS, note),
  aView('empty', viewTypes.WIDGETS, { mainTextData: { text: ' ' }, widgets: [{ settings: null }] }),
  aView('my own', viewTypes.WIDGETS, note, false),
  aView('order', viewTypes.FORM, asksFor(price)),
  aView('order again', viewTypes.FORM, asksFor(price)),
  aView('draft', viewTypes.FORM, asksFor(customer), false),
]

const filterOf = (...elements: ListElement[]): Restrictions['entryRestrictions'] => ({
  filter: { AND: { TERMS: elements.map(({ id }) => ({ elementId: id, text: 'a', modus: 'contains' as const })) } },
})
const but = (...elements: ListElement[]): Restrictions['elementRestrictions'] => ({
  mode: elementRestrictionModes.DENY_LIST,
  elementIds: elements.map(({ id }) => id),
})
const only = (...elements: ListElement[]): Restrictions['elementRestrictions'] => ({
  ...but(...elements),
  mode: elementRestrictionModes.ALLOW_LIST,
})

const aLink = (name: string, restrictions: Partial<Restrictions> = {}) =>
  ({ provider: 'password', providerData: { name }, ...restrictions }) as Access
const accesses = [aLink('press'), aLink('customers', { elementRestrictions: but(price) }), { userId: 1 } as Access]
/** Whatever is restricted. */
const always = { openTexts: ['handbook', 'board'], openLinks: ['press'] }
type EffectNames = Partial<Record<keyof SideEffects, (string | number)[]>>
test.each<[string, Partial<Restrictions>, string, EffectNames]>([
  ['nothing restricted', {}, 'writeOnlyListUser', {}],
  [
    'some entries: labels of the others are seen',
    { entryRestrictions: filterOf(price) },
    'readOnlyListUser',
    { openLabels: ['customer'], ...always },
  ],
  [
    'some entries, without the field that has labels',
    { entryRestrictions: filterOf(price), elementRestrictions: but(customer) },
    'readOnlyListUser',
    { ...always },
  ],
  [
    'a hidden field that a formula reads',
    { elementRestrictions: but(price) },
    'readOnlyListUser',
    { tellingFormulas: ['tax'], ...always },
  ],
  [
    'a hidden field that forms ask for, from somebody who answers them',
    { elementRestrictions: but(price) },
    'writeOnlyListUser',
    { tellingFormulas: ['tax'], ...always, lostQuestions: ['price'] },
  ],
  ['all but a few fields hidden', { elementRestrictions: only(price, customer) }, 'writeOnlyListUser', { ...always }],
  ['the title, which everybody sees', { elementRestrictions: but(title) }, 'writeOnlyListUser', { ...always }],
  [
    'conditions on an archived field',
    { entryRestrictions: filterOf(archived, price, archived) },
    'readOnlyListUser',
    { openLabels: ['customer'], ...always, lostConditions: [archived.id] },
  ],
])('%s', (_case, given, roleId, expected) => {
  const restrictions = { entryRestrictions: null, elementRestrictions: null, ...given }
  const found = findSideEffects(restrictions, roleId, { list: aList(), present, linked: present, views, accesses })
  const named = Object.entries(found).flatMap(([effect, records]) =>
    records.length
      ? [
          [
            effect,
            records.map((record: { name: string } | number) => (typeof record === 'number' ? record : record.name)),
          ],
        ]
      : [],
  )
  expect(Object.fromEntries(named)).toEqual(expected)
})
