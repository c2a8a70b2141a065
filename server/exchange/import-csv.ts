/** A new list from a sheet: a field a column, an entry a row. */
import { partition } from 'es-toolkit'
import { checked } from '#contract/check'
import type { NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { isAmong } from '#contract/place-values'
import type { User } from '#contract/users'
import { isName, optionalUuid } from '#contract/values'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import type { CellValue } from '#shared/exchange/read-column'
import { createUUID } from '#shared/utils/random'
import { addElement } from '../elements/elements'
import { addList } from '../lists/add-list'
import type { ListChange } from '../lists/changing'
import { systemElements } from '../lists/first-elements'
import type { WriteContext } from '../rights/rights'
import type { RouteCall } from '../routes'
import type { Act } from '../runtime'
import { addEntries, buildList } from './build-list'
import type { CsvSheet, NamedColumn } from './read-csv'

/** The other kinds need fields that no file has: a list is turned into one of them afterwards. */
const newList = {
  name: { type: 'string', customCheck: isName },
  uuid: optionalUuid,
  resourceType: { type: ['string', 'absent'], customCheck: isAmong(['database']) },
} as const

export function checkNewList(given: object, workspaceId: number) {
  const { name, uuid = createUUID(), resourceType = 'database' } = checked(given, newList)
  return { name: name.trim(), uuid, resourceType, workspaceId, visibility: 1 }
}

const addField = (
  writing: WriteContext,
  listId: number,
  { name, type, elementData, values, isPrimary }: NamedColumn,
): ListElement =>
  addElement(writing, listId, createUUID(), {
    name,
    elementcategory: elementcategoriesByName[type as FieldTypeName].id,
    // What is no task can't be done: all days gone by would stay red.
    elementData: type === 'Date' ? { ...elementData, highlightOverdue: false } : elementData,
    ...(isPrimary && { resourceRole: 'title' }),
    ...(values.some(value => value?.textType === 'html') && { businessData: { textType: 'html' } }),
  })

function nameValues(
  { uuid, elementData }: ListElement,
  { categoryNames, ...values }: CellValue = {},
): [string, unknown][] {
  const categories = categoryNames?.map(
    name => elementData?.predefinedCategories?.find(category => category.name === name)?.id,
  )
  return Object.entries(categories ? { categories } : values).map(([key, value]) => [`${uuid}_${key}`, value])
}

export function importSheet(
  call: RouteCall,
  { id: userId, settings }: User,
  values: ReturnType<typeof checkNewList>,
  sheet: CsvSheet,
): Promise<List> {
  const [ofChecklists, ofFields] = partition(sheet.columns, ({ type }) => type === 'checklists')
  let fields: { column: NamedColumn; element: ListElement }[] = []
  const begin = (step: { act: Act; now: string }): ListChange<List> => {
    const writing = { ...call, ...step }
    const { result: list, changes } = addList(writing, userId, { ...values, isBuilding: true })
    // The first text field of a list holds its titles.
    fields = partition(ofFields, ({ isPrimary }) => isPrimary === true)
      .flat()
      .map(column => ({ column, element: addField(writing, list.id, column) }))
    const elements = [
      ...fields.map(({ element }) => element),
      ...systemElements(settings?.language).map(element => addElement(writing, list.id, createUUID(), element)),
    ]
    return {
      result: list,
      changes: [...changes, ...elements.map(after => ({ resource: 'LIST_ELEMENT' as const, after }))],
    }
  }
  const makeEntry = (row: number): NewEntry => {
    const checklists = ofChecklists.flatMap(({ values }) => values[row]?.checklists ?? [])
    const values = Object.fromEntries(fields.flatMap(({ column, element }) => nameValues(element, column.values[row])))
    return { ...values, uuid: createUUID(), ...(checklists.length > 0 && { checklists }) }
  }
  return buildList(call, begin, list => addEntries(call, list, sheet.rowCount, makeEntry))
}
