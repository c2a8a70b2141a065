/**
 * What entries are sorted by: for every criterion a function that gives an entry's number or text, ready to be
 * compared.
 */
import { type ListEntry, type OrderCriterion, sortOrderOf } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateValueOf, endOf } from '../dates/entry-dates'
import { getZone } from '../dates/zones'
import { elementcategoriesById, type FieldTypeId } from '../elements/element-categories'
import { isElementDueDate } from '../elements/elements'
import { compileScore, readSearchQuery } from '../search/scores'
import { getTaskData, isDone } from '../tasks/tasks'
import { asMoment, combineNumbers, compileFieldValue } from './field-values'

/**
 * A field, a column of the entry, or one of "taskIsDone", "dueDate", "sourceIndex", "score" and "constant", which takes a
 * value.
 */
export type SortCriterion = OrderCriterion & { value?: number | string }
export type OrderBy = SortCriterion | readonly SortCriterion[] | null

export type SortValue = number | string | null
export type ReadSortValue = (entry: ListEntry) => SortValue
type Direction = 'asc' | 'desc'
export interface SortingHandler {
  functions: ReadSortValue[]
  directions: Direction[]
}

export interface SortContext {
  listElements: readonly ListElement[]
  /** What "score" measures. */
  query?: string
  /** The list's place among several whose entries are sorted together. */
  sourceIndex?: number
  /** Of whoever looks; that of the device where nobody is named. */
  timezone?: string | null | undefined
}

/** No text is greater than the last character. */
export const lastText = '\uffff'
/** What stands in for a missing value, so that it comes last whichever way the criterion runs. */
const lastOf = {
  asc: { number: Number.POSITIVE_INFINITY, text: lastText },
  desc: { number: Number.NEGATIVE_INFINITY, text: '' },
} as const

function compileField(element: ListElement, direction: Direction, { timezone }: SortContext): ReadSortValue {
  const read = compileFieldValue(element, timezone)
  const last = lastOf[direction]
  return entry => {
    const value = read(entry)
    if (value === '') return last.text
    return Number.isNaN(value) ? last.number : value
  }
}

/** Whether a record says null or nothing where it has no such moment must not matter. */
const compileMoment = (column: 'created_at' | 'updated_at' | 'deprecated_at') => (): ReadSortValue => entry =>
  asMoment(entry[column]) || 0

const workedOut: Readonly<Record<string, (criterion: SortCriterion, context: SortContext) => ReadSortValue>> = {
  // Without a value it stands for what is missing, and comes last either way.
  constant:
    ({ direction, value = /^desc$/i.test(direction) ? Number.NEGATIVE_INFINITY : null }) =>
    () =>
      value,
  taskIsDone(_criterion, { listElements }) {
    // Whoever asks this takes the list for a task list.
    const taskData = getTaskData({ list: { resourceType: 'taskList' }, listElements })
    return entry => Number(taskData !== null && isDone(entry, taskData))
  },
  /** What takes several days is due on the last one. */
  dueDate({ direction }, { listElements, timezone }) {
    const listElement = listElements.find(isElementDueDate)
    const zone = getZone(timezone)
    const missing = lastOf[/^desc$/i.test(direction) ? 'desc' : 'asc'].number
    return listEntry => (listElement && endOf(dateValueOf({ listEntry, listElement }), zone)) ?? missing
  },
  sourceIndex(_criterion, { sourceIndex = null }) {
    if (sourceIndex === null)
      console.error('Ordering by column "sourceIndex" requires sourceIndex to be passed to getListEntrySortingHandler.')
    return () => sourceIndex
  },
  score(_criterion, { query = '', listElements }) {
    const searched = ['Textfield', 'Link', 'Categories']
    const elements = listElements.filter(({ elementcategory }) =>
      searched.includes(elementcategoriesById[elementcategory as FieldTypeId].name),
    )
    return compileScore(readSearchQuery(query), elements)
  },
  sortOrder: () => sortOrderOf,
  created_at: compileMoment('created_at'),
  updated_at: compileMoment('updated_at'),
  deprecated_at: compileMoment('deprecated_at'),
}

const isNumbers = (values: readonly unknown[]): values is number[] => values.every(value => typeof value === 'number')
function compileColumn(column: string): ReadSortValue {
  return entry => {
    const value = (entry as object as Record<string, unknown>)[column]
    if (typeof value === 'string') return value.toLowerCase()
    if (Array.isArray(value))
      return value.length && isNumbers(value) ? combineNumbers(value) : value.toSorted().join(',')
    return typeof value === 'number' || typeof value === 'boolean' ? Number(value) : null
  }
}

/** Undefined for a field that the list doesn't have. */
function compileCriterion(
  criterion: SortCriterion,
  direction: Direction,
  context: SortContext,
): ReadSortValue | undefined {
  const { column = '', elementId, elementShortId } = criterion
  if (Number.isFinite(elementId) || elementShortId !== undefined) {
    const element = context.listElements.find(({ id, shortId }) =>
      Number.isFinite(elementId) ? id === elementId : shortId === elementShortId,
    )
    return element && compileField(element, direction, context)
  }
  return Object.hasOwn(workedOut, column) ? workedOut[column]?.(criterion, context) : compileColumn(column)
}

/** Without criteria the best answers to the query come first, or without one the order made by hand holds. */
export function getListEntrySortingHandler({
  orderBy,
  ...context
}: SortContext & { orderBy?: OrderBy }): SortingHandler {
  const byDefault: SortCriterion = context.query
    ? { column: 'score', direction: 'desc' }
    : { column: 'sortOrder', direction: 'asc' }
  const handler: SortingHandler = { functions: [], directions: [] }
  for (const criterion of [orderBy ?? byDefault].flat()) {
    const direction = /^desc$/i.test(criterion.direction) ? 'desc' : 'asc'
    const read = compileCriterion(criterion, direction, context)
    if (read) {
      handler.functions.push(read)
      handler.directions.push(direction)
    } else console.warn('Field not found.', criterion)
  }
  return handler
}

export interface SortedSource {
  listId: number
  orderBy?: OrderBy
}
export interface SourcesContext {
  /** In the order of the lists as people see them. */
  sources: readonly SortedSource[]
  listElementsByListId: Readonly<Record<number, readonly ListElement[]>>
  query?: string
  timezone?: string | null | undefined
}

/**
 * For the entries of several lists: each is sorted by what its own list is sorted by, the list with the most criteria
 * says in which directions.
 */
export function getListEntrySortingHandlerForSources({
  sources,
  listElementsByListId,
  ...context
}: SourcesContext): SortingHandler {
  const handlers = new Map(
    sources.map(({ listId, orderBy }, sourceIndex) => [
      listId,
      getListEntrySortingHandler({
        ...context,
        orderBy,
        sourceIndex,
        listElements: listElementsByListId[listId] ?? [],
      }),
    ]),
  )
  const [longest] = [...handlers].toSorted(
    ([listId, handler], [otherId, other]) => other.functions.length - handler.functions.length || listId - otherId,
  )
  const { directions = [] } = longest?.[1] ?? {}
  return {
    directions,
    functions: directions.map((_, place) => entry => handlers.get(entry.listId)?.functions[place]?.(entry) ?? -1),
  }
}
