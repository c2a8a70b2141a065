/** Under which names an entry holds the value of a field, which of them a screen saves, and when a value is another one. */
import { isEqual } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'
import { formatSubentryPath } from '#shared/entries/subentry-paths'

type Field = Pick<ListElement, 'uuid' | 'elementcategory'>
type Value = keyof NewEntry

const typeOf = ({ elementcategory }: Field) => elementcategoriesById[elementcategory as FieldTypeId]
const valuesOf = (entry: NewEntry) => entry as Readonly<Record<string, unknown>>

/** Every value that the field's type has, in its own order. */
export const getKeys = (element: Field): Value[] =>
  Object.keys(typeOf(element).businessDataDefinition).map(key => `${element.uuid}_${key}` as Value)

/** The one that people mean by the field's value. What the server notes by itself has none: then nothing stands under this name. */
export function getPrimaryKey(element: Field): Value {
  const [key] = Object.entries(typeOf(element).businessDataDefinition).find(([, { primary }]) => primary) ?? []
  return `${element.uuid}_${key}` as Value
}

/** What this entry holds of the field, whatever the type says. */
export const getElementKeys = (entry: NewEntry, { uuid }: Pick<ListElement, 'uuid'>): string[] =>
  Object.keys(entry).filter(key => key.includes(uuid))

export function getKeysToStore(element: Field): Value[] {
  const { name } = typeOf(element)
  if (name === 'Date') return getKeys(element)
  return name === 'Textfield' ? [`${element.uuid}_text`, `${element.uuid}_textType`] : [getPrimaryKey(element)]
}

type IsOther = (element: Field, before: NewEntry, after: NewEntry) => boolean

const differ =
  (...keys: string[]): IsOther =>
  ({ uuid }, before, after) =>
    keys.some(key => valuesOf(before)[`${uuid}_${key}`] !== valuesOf(after)[`${uuid}_${key}`])
const isOtherRecordField =
  (key: string): IsOther =>
  (_element, before, after) =>
    valuesOf(before)[key] !== valuesOf(after)[key]
const isPrimaryOther: IsOther = (element, before, after) =>
  !isEqual(before[getPrimaryKey(element)], after[getPrimaryKey(element)])

/** Two texts can name the same moment. A missing date is none, so nothing equals it. */
const isOtherMoment = (one: unknown, other: unknown) =>
  one !== other && !(typeof one === 'string' && typeof other === 'string' && Date.parse(one) === Date.parse(other))

const rules: { readonly [Name in FieldTypeName]?: IsOther } = {
  Textfield: differ('text', 'textType'),
  Number: differ('number'),
  Formula: () => true,
  Date({ uuid }, before, after) {
    const old = valuesOf(before)
    const next = valuesOf(after)
    if (['date', 'endDate'].some(key => isOtherMoment(old[`${uuid}_${key}`], next[`${uuid}_${key}`]))) return true
    return (
      Boolean(old[`${uuid}_hasTime`]) !== Boolean(next[`${uuid}_hasTime`]) ||
      old[`${uuid}_duration`] !== next[`${uuid}_duration`]
    )
  },
  Dependencies: (element, before, after) =>
    isPrimaryOther(element, before, after) || differ('milestone')(element, before, after),
  Created_at: isOtherRecordField('created_at'),
  Updated_at: isOtherRecordField('updated_at'),
  Deprecated_at: isOtherRecordField('deprecated_at'),
  Created_by: isOtherRecordField('created_by'),
  Updated_by: isOtherRecordField('updated_by'),
  Deprecated_by: isOtherRecordField('deprecated_by'),
}

/** `after` may hold only what is about to be saved. */
export const isControlDirty: IsOther = (element, before, after) =>
  (rules[typeOf(element).name] ?? isPrimaryOther)(element, before, after)

/** "1.3" for the third place below the first. */
export const getDisplayStringForHierarchyValue = (value: unknown): string =>
  typeof value === 'string' ? formatSubentryPath(value) : ''

export const ControlService = {
  /** Nothing is kept for a list: every answer follows from the field itself. */
  init: (_listElements: readonly ListElement[]): void => {},
  getDisplayStringForHierarchyValue,
  getElementKeys,
  getPrimaryKey,
  getKeys,
  getKeysToStore,
  isControlDirty,
}
