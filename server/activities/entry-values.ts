/** What an activity says of a value that changed, for each type of field that people fill in themselves. */
import { isEqual, xor } from 'es-toolkit'
import type { ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { type FieldTypeName, noStaticFields, type ValueKey } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'

type ValueChanges = Record<string, ValueChange>
type Describe = (element: ListElement, before: ListEntry, after: ListEntry) => ValueChanges | undefined

const read = (entry: ListEntry, { uuid }: ListElement, key: ValueKey) =>
  entry[`${uuid}_${key}` as keyof ListEntry] as unknown

/** `empty` stands for a value that was never set. */
const plain =
  (key: ValueKey, empty: unknown): Describe =>
  (element, before, after) => {
    const valueFrom = read(before, element, key) ?? empty
    const valueTo = read(after, element, key) ?? empty
    return valueFrom === valueTo ? undefined : { [key]: { valueFrom, valueTo } }
  }

/** Formatted text says so: whoever tells of it leaves out the tags, and whoever takes it back needs them. */
const text: Describe = (element, before, after) => {
  const change = plain('text', '')(element, before, after)?.text
  const typeIn = (entry: ListEntry) => {
    const type = read(entry, element, 'textType') as ValueChange['textTypeTo'] | null
    return type === 'plain' ? undefined : (type ?? undefined)
  }
  const textTypeFrom = typeIn(before)
  const textTypeTo = typeIn(after)
  return change && { text: { ...change, ...(textTypeFrom && { textTypeFrom }), ...(textTypeTo && { textTypeTo }) } }
}

/** Ids, with the texts of the records that they stand for. Another order is no news. */
const several =
  (
    key: ValueKey,
    recordsKey: ValueKey,
    idKey: 'id' | 'uuid',
    textKey: string,
    more?: (element: ListElement, change: ValueChange) => object,
  ): Describe =>
  (element, before, after) => {
    const [valueFrom, valueTo] = [before, after].map(entry => (read(entry, element, key) ?? []) as unknown[]) as [
      unknown[],
      unknown[],
    ]
    if (valueFrom === valueTo || !xor(valueFrom, valueTo).length) return undefined
    const texts = (entry: ListEntry, ids: unknown[]) => {
      const records = new Map(
        ((read(entry, element, recordsKey) ?? []) as Record<string, unknown>[]).map(record => [record[idKey], record]),
      )
      return ids.map(id => String(records.get(id)?.[textKey] ?? ''))
    }
    const change = {
      valueFrom,
      valueTo,
      valueFromAsStrings: texts(before, valueFrom),
      valueToAsStrings: texts(after, valueTo),
    }
    return { [key]: { ...change, ...more?.(element, change) } }
  }

const references = several('references', 'references_sort', 'uuid', 'displayString', element => ({
  listId: typeNameOf(element) === 'References' ? element.elementData?.childList?.id : element.listId,
}))

function tellDone({ elementData }: ListElement, { valueFrom, valueTo }: ValueChange) {
  const done = elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'done')
  return done ? { valueFromIsDone: isEqual(valueFrom, [done.id]), valueToIsDone: isEqual(valueTo, [done.id]) } : {}
}

function dateOf(entry: ListEntry, element: ListElement) {
  const [date, hasTime, endDate, duration] = (['date', 'hasTime', 'endDate', 'duration'] as const).map(
    key => read(entry, element, key) ?? null,
  )
  return date ? { date, hasTime: Boolean(hasTime), endDate, duration } : null
}

/** Null: nobody changes it by hand. What people know by another text than its value brings that along, as `several` does. */
const describeByType: { readonly [Name in FieldTypeName]: Describe | null } = {
  Textfield: text,
  Link: plain('link', ''),
  Number: plain('number', null),
  Checkbox: plain('checked', false),
  Date(element, before, after) {
    const valueFrom = dateOf(before, element)
    const valueTo = dateOf(after, element)
    return isEqual(valueFrom, valueTo) ? undefined : { date: { valueFrom, valueTo } }
  },
  Categories: several('categories', 'categories_sort', 'id', 'name', tellDone),
  Persons: several('persons', 'persons_sort', 'id', 'displayname'),
  Files: several('files', 'filesData', 'id', 'fileName'),
  References: references,
  Subentries: references,
  Dependencies: references,
  Formula: null,
  Hierarchy: null,
  ...noStaticFields,
}

/** What is worked out is nobody's doing. */
export const describeValueChange: Describe = (element, before, after) =>
  hasFormula(element) ? undefined : describeByType[typeNameOf(element)]?.(element, before, after)

/** Of a field's settings only the form of its numbers is needed to tell a change. */
export const aboutElement = (element: ListElement) => ({
  elementId: element.id,
  elementName: element.name,
  ...(typeNameOf(element) === 'Number' && { elementData: element.elementData }),
})
