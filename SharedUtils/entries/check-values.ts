/**
 * Tells which values that came from outside an entry can't hold: those of no live field, and those of the wrong form.
 */
import type { Checklist, EntryRecord } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type ValueKey } from '../elements/element-categories'
import { findCategory } from '../elements/find-category'
import type { BegunEntry } from './begun-entry'

type Test = (value: unknown) => boolean

/** In letters: a long novel. Each is also kept in small letters for searches, and titles wherever somebody refers to them. */
const maxTextLength = 5_000_000
const isText: Test = value => typeof value === 'string' && value.length <= maxTextLength
const isFlag: Test = value => typeof value === 'boolean'
const isNumber: Test = value => typeof value === 'number' && Number.isFinite(value)
const isRecord: Test = value => typeof value === 'object' && value !== null && !Array.isArray(value)
const isListOf =
  (isMember: Test, max = Number.POSITIVE_INFINITY): Test =>
  value =>
    Array.isArray(value) && value.length <= max && value.every(isMember)
/** Each stands there with its record wherever the entry is shown: with millions nobody could read the list any more. */
const [maxIds, maxReferences] = [10_000, 200_000]

/** A day, or a moment with its zone. Days that no month has are none: they would silently become others. */
const isDate: Test = value => {
  const [, day] =
    (typeof value === 'string' && /^(\d{4}-\d\d-\d\d)(T\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d))?$/.exec(value)) ||
    []
  return day !== undefined && !Number.isNaN(Date.parse(value as string)) && new Date(day).toISOString().startsWith(day)
}

const formOfValue: Readonly<Record<ValueKey, Test>> = {
  text: isText,
  searchText: isText,
  textType: value => ['plain', 'html', 'markdown'].includes(value as string),
  number: isNumber,
  numberText: isText,
  link: isText,
  date: isDate,
  endDate: isDate,
  hasTime: isFlag,
  duration: isText,
  checked: isFlag,
  categories: isListOf(Number.isInteger, maxIds),
  categories_sort: Array.isArray,
  value: value => isText(value) || isNumber(value),
  valueErrorMessage: isText,
  persons: isListOf(Number.isInteger, maxIds),
  persons_sort: Array.isArray,
  files: isListOf(Number.isInteger, maxIds),
  filesData: Array.isArray,
  references: isListOf(isText, maxReferences),
  references_sort: Array.isArray,
  references_count: isNumber,
  references_parents: isListOf(isText),
  references_parents_sort: Array.isArray,
  parents: isListOf(isText),
  path: isText,
  sortOrder: isNumber,
  connected: isFlag,
  tags: isRecord,
  milestone: isFlag,
}

const isChecklist: Test = value => {
  const { uuid, name, items } = (value ?? {}) as Partial<Checklist>
  return (
    isText(uuid) && isText(name) && isListOf(item => isRecord(item) && isText((item as { text: unknown }).text))(items)
  )
}
export const isChecklists = isListOf(isChecklist)

/** Beside the values of fields. Some of these are given but worked out anew. */
const formOfRecord: { readonly [Key in keyof (EntryRecord & BegunEntry)]-?: Test } = {
  awaitsTitle: isFlag,
  id: isNumber,
  uuid: isText,
  shortId: isText,
  listId: isNumber,
  displayString: isText,
  sortOrder: value => value === 'highest' || value === 'lowest' || isNumber(Number(value)),
  checklists: isChecklists,
  comment_count: isNumber,
  created_at: isDate,
  updated_at: isDate,
  deprecated_at: isDate,
  created_by: isNumber,
  updated_by: isNumber,
  deprecated_by: isNumber,
  created_by_displayname: isText,
  updated_by_displayname: isText,
  deprecated_by_displayname: isText,
  originProvider: isText,
  originData: isRecord,
  origin_created_at: isDate,
  origin_updated_at: isDate,
  movedTo: isRecord,
  occurrence: isRecord,
}

/** Also archived ones: a field never loses a category. */
const hasCategories = (element: ListElement, ids: unknown): boolean =>
  !element.elementData?.predefinedCategories || !Array.isArray(ids) || ids.every(id => findCategory(element, id))

/** The names of the wrong ones; none where all is well. Every value may be null. */
export function checkEntryValues(values: object, fields: Readonly<Record<string, ListElement>>): string[] {
  const findForm = (name: string): Test | undefined => {
    if (Object.hasOwn(formOfRecord, name)) return formOfRecord[name as keyof EntryRecord]
    const place = name.indexOf('_')
    const uuid = name.slice(0, place)
    const key = name.slice(place + 1)
    const field = Object.hasOwn(fields, uuid) ? (fields[uuid] as ListElement) : undefined
    const type = field && elementcategoriesById[field.elementcategory]
    if (!type || !Object.hasOwn(type.businessDataDefinition, key)) return undefined
    const hasForm = formOfValue[key as ValueKey]
    return key === 'categories' ? value => hasForm(value) && hasCategories(field, value) : hasForm
  }
  return Object.entries(values).flatMap(([name, value]) =>
    findForm(name)?.(value) || (value === null && findForm(name)) ? [] : name,
  )
}
