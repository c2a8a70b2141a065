/** Filtering and sorting 100,000 entries by the fields of their list. */
import 'temporal-polyfill/global'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '#shared/constants/data-model/filters'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { filterListEntries } from '#shared/filters/filter-entries'
import { orderListEntries } from '#shared/sorting/entry-order'
import { makeRandom } from '#shared/utils/random'
import { entries, stages } from '../entries'
import { compare, type Figure } from '../measure'
import { filterPlainly } from '../plain/filter'
import { sortPlainly } from '../plain/sort'

const { uuid: makeUuid } = makeRandom(2)
const aField = (id: number, type: FieldTypeName, settings?: Partial<ListElement>): ListElement => ({
  id,
  uuid: makeUuid(),
  listId: 1,
  name: type,
  elementcategory: elementcategoriesByName[type].id,
  ...settings,
})
const stageNames: readonly string[] = stages
/**
 * Ids count from 1 in the order of `stages`. The entries below find theirs as index + 1, so both
 * must change together.
 */
const predefinedCategories = stageNames.map((name, index) => ({
  id: index + 1,
  uuid: makeUuid(),
  name,
  colorHex: '#777777',
}))
const title = aField(1, 'Textfield', { isPrimary: true })
const stage = aField(2, 'Categories', { elementData: { predefinedCategories } })
const due = aField(3, 'Date')
const notes = aField(4, 'Textfield')
const listElements = [title, stage, due, notes]

const plain = entries()
/**
 * The same entries in the same order as `plain`, under the same ids. `compare` throws unless both
 * sides give equal lists, so a value that differs here ends the run before anything is timed.
 */
const listEntries = plain.map((entry, index) => {
  const values = {
    id: index + 1,
    uuid: entry.id,
    listId: 1,
    sortOrder: index + 1,
    displayString: entry.title,
    created_at: entry.created,
    updated_at: entry.updated,
    deprecated_at: null,
    created_by: 1,
    checklists: [],
    [`${title.uuid}_text`]: entry.title,
    [`${stage.uuid}_categories`]: [stageNames.indexOf(entry.stage) + 1],
    [`${due.uuid}_date`]: entry.due,
    [`${due.uuid}_endDate`]: null,
    [`${due.uuid}_hasTime`]: false,
    [`${due.uuid}_duration`]: null,
    // One in ten has none.
    [`${notes.uuid}_text`]: index % 10 ? entry.title : '',
  }
  return values as ListEntry
})
const uuidsOf = (entries: readonly ListEntry[]) => entries.map(({ uuid }) => uuid)

export default async function measureEntries(): Promise<Figure[]> {
  // Says the same as the arguments of `filterPlainly` below: categories 2 and 3 stand for Ready
  // and Doing, and this month for 2025-06. Whoever changes one side must change the other.
  const filter = {
    AND: {
      TERMS: [
        { elementId: 1, modus: 'contains', text: 'Invoice' },
        { elementId: 2, modus: 'contains', filterCategories: [2, 3] },
        { elementId: 3, dateType: dateTimeFilterModi.THIS_MONTH },
      ],
    },
  } as const
  // `now` is fixed, as otherwise the month, and with it the number of matches, would depend on the
  // day of the run.
  const question = {
    listEntries,
    filter,
    listElementsByUuid: Object.fromEntries(listElements.map(element => [element.uuid, element])),
    now: Date.parse('2025-06-15T12:00:00Z'),
  }
  // Made before the clock starts, so the plain side is timed for sorting alone, while ours also
  // has to read its values from the entries. Many keys are the same empty text, so both sides must
  // also agree on the order of equal ones.
  const keys = listEntries.map(entry => ({
    id: entry.uuid,
    key: String(entry[`${notes.uuid}_text` as 'a-b_text']).toLowerCase(),
  }))

  // Each comparison is awaited before the next begins, so they do not slow each other down.
  return [
    await compare(
      'filter-100000',
      () => uuidsOf(filterListEntries(question)),
      () => filterPlainly(plain, 'invoice', ['Ready', 'Doing'], '2025-06'),
    ),
    await compare(
      'sort-100000',
      () => uuidsOf(orderListEntries({ listEntries, listElements, orderBy: { elementId: 4, direction: 'asc' } })),
      () => sortPlainly(keys),
    ),
  ]
}
