/**
 * Boards: entries in columns by the very set of categories or people that they hold, and in sections by a second such
 * field.
 */
import { partition, sortBy, sum, uniqBy } from 'es-toolkit'
import type { Access } from '#contract/accesses'
import type { BodyOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { Combination, KanbanAggregations, KanbanData } from '#contract/entry-queries'
import type { CategorySortOrder, ListElement } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import { isFilterEmpty } from '../filters/filter-tree'
import { aggegrateModi } from '../formats/aggregations'
import { compileOrder } from '../sorting/entry-order'
import { makeNumbersReader, typeNameOf } from './numbers'
import { byHand, findEntries, type ReadableList } from './readable-list'

type Question = BodyOf<'POST lists/:listAllId/entries/filter/kanban'>

interface Axis {
  element: ListElement
  key: keyof Combination
}
/** A column, a section or a cell. */
interface Group {
  combination: Combination
  all: ListEntry[]
  filtered: ListEntry[]
}

function getAxis(elements: readonly ListElement[], elementId: number): Axis {
  const element = elements.find(({ id }) => id === elementId)
  if (!element) throw new TavrikError('NOT_FOUND', 'There is no such field')
  const type = typeNameOf(element)
  if (type !== 'Categories' && type !== 'Persons')
    throw new TavrikError('BAD_REQUEST', 'Boards are made of categories or people')
  return { element, key: `${element.uuid}_${type === 'Persons' ? 'persons' : 'categories'}` }
}

const inOrder = (ids: readonly number[]) => ids.toSorted((id, other) => id - other)
/** The key of a column with a single id is that number. */
const keyOfIds = (ids: readonly number[]) => (ids.length > 1 ? inOrder(ids).join('-') : (ids[0] ?? '_'))

/** Splits a group. Those of a single id come first, by that id; the others follow as their first entries do. */
function split({ combination, all, filtered }: Group, { key }: Axis): Group[] {
  const groups = new Map<number | string, Group>()
  const groupOf = (entry: ListEntry) => {
    const ids = entry[key] ?? []
    const group = groups.get(keyOfIds(ids))
    if (group) return group
    const made: Group = { combination: { ...combination, [key]: inOrder(ids) }, all: [], filtered: [] }
    groups.set(keyOfIds(ids), made)
    return made
  }
  for (const entry of all) groupOf(entry).all.push(entry)
  for (const entry of filtered) groupOf(entry).filtered.push(entry)
  const [singles, others] = partition([...groups], ([name]) => typeof name === 'number')
  return [...sortBy(singles, [([id]) => id]), ...others].map(([, group]) => group)
}

function arrange(list: ReadableList, { filter, elementIdX, elementIdY, orderBy }: Question) {
  const x = getAxis(list.elements, elementIdX)
  const y = elementIdY ? getAxis(list.elements, elementIdY) : undefined
  const find = (tree: typeof filter) => findEntries(list, { filter: tree, orderBy: orderBy ?? byHand }).slice()
  const all = find(null)
  const board: Group = { combination: {}, all, filtered: isFilterEmpty(filter) ? all : find(filter) }
  const columns = split(board, x)
  const sections = y ? split(board, y) : []
  return { x, y, board, columns, sections, cells: y ? sections.flatMap(section => split(section, x)) : columns }
}

/** A sum that can't be had leaves the board without sums. */
function findNumbersReader({ elements }: ReadableList, aggregateParams: Question['aggregateParams']) {
  if (!aggregateParams) return undefined
  const { elementId, aggregateModus } = aggregateParams as { elementId?: number; aggregateModus?: number }
  const element = elements.find(({ id }) => id === elementId)
  const readNumbers = element && makeNumbersReader(element)
  if (!element) console.warn('Aggregation element not found.')
  else if (!readNumbers) console.warn('Aggregation elementcategory not supported.')
  else if (aggregateModus !== aggegrateModi.SUM) console.warn('Aggregation mode not supported.', aggregateModus)
  else return readNumbers
  return undefined
}

function aggregate(
  list: ReadableList,
  { aggregateParams }: Question,
  { board, columns, sections, cells }: ReturnType<typeof arrange>,
): KanbanAggregations {
  const readNumbers = findNumbersReader(list, aggregateParams)
  const count = ({ combination, all, filtered }: Group) => ({
    total: all.length,
    filteredTotal: filtered.length,
    ...combination,
  })
  const sums = (groups: Group[]) =>
    readNumbers
      ? groups.map(({ combination, all, filtered }) => ({
          aggregation: sum(readNumbers(all)),
          filteredAggregation: sum(readNumbers(filtered)),
          ...combination,
        }))
      : []
  return {
    kanbanCountData: {
      ...count(board),
      totalPerColumn: columns.map(count),
      totalPerSection: sections.map(count),
      totalPerCell: cells.map(count),
    },
    kanbanAggregationData: {
      aggregationsPerColumn: sums(columns),
      aggregationsPerSection: sums(sections),
      aggregationsPerCell: sums(cells),
    },
  }
}

export const aggregateKanban = (list: ReadableList, question: Omit<Question, 'orderBy'>): KanbanAggregations =>
  aggregate(list, question, arrange(list, question))

export interface BoardSurroundings {
  categorySortOrders: readonly CategorySortOrder[]
  /**
   * Those of the list, then those of its workspace where the list lets its people in. Asked only for boards of people.
   */
  getAccesses(): readonly (readonly Access[])[]
}

/**
 * Every category or member has a column, also an empty one. One that nobody has given a place stands where it would
 * without any order.
 */
function orderCombinations(
  { element, key }: Axis,
  groups: readonly Group[],
  { categorySortOrders, getAccesses }: BoardSurroundings,
): number[][] {
  const saved = categorySortOrders.find(({ elementId }) => elementId === element.id)?.sortedCategoryIds ?? []
  const savedPlaces = new Map(saved.map((ids, place) => [keyOfIds(ids), place]))
  const isLive = ({ deprecated_at }: { deprecated_at?: string | null }) => !deprecated_at
  const singles =
    typeNameOf(element) === 'Persons'
      ? getAccesses().flatMap(accesses => sortBy(accesses.filter(isLive), ['id']).flatMap(({ userId }) => userId ?? []))
      : (element.elementData?.predefinedCategories ?? []).filter(isLive).flatMap(({ id }) => id ?? [])
  const candidates = uniqBy(
    [...singles.map(id => [id]), ...groups.map(({ combination }) => combination[key] as number[])],
    keyOfIds,
  )
  const ranked = candidates.map((ids, place) => ({
    ids,
    rank: savedPlaces.get(keyOfIds(ids)) ?? (ids.length ? place : -1),
  }))
  return sortBy(ranked, ['rank']).map(({ ids }) => ids)
}

/** The columns of a board over one field, as they stand without a filter and in the order made by hand. */
export function readColumns(
  element: ListElement,
  entries: Iterable<ListEntry>,
  surroundings: BoardSurroundings,
): number[][] {
  const axis = getAxis([element], element.id)
  const all = compileOrder(byHand, { listElements: [] }).sort(
    [...entries].filter(({ deprecated_at }) => !deprecated_at),
  )
  return orderCombinations(axis, split({ combination: {}, all, filtered: [] }, axis), surroundings)
}

export function readKanban(list: ReadableList, question: Question, surroundings: BoardSurroundings): KanbanData {
  const { skipPerCategory: skip = 0, limitPerCategory: limit = 100 } = question
  const arranged = arrange(list, question)
  const { x, y, columns, sections, cells } = arranged
  // What passes the filter has an order of its own: that of its first entries.
  const passing: Group = { combination: {}, all: arranged.board.filtered, filtered: [] }
  const shown = isFilterEmpty(question.filter)
    ? cells
    : (y ? split(passing, y) : [passing]).flatMap(section => split(section, x))
  return {
    kanbanData: shown.flatMap(({ all }) => all.slice(skip, skip + limit)),
    elementX: x.element,
    elementY: y?.element ?? null,
    ...aggregate(list, question, arranged),
    kanbanSortedCategoryIdsX: orderCombinations(x, columns, surroundings),
    kanbanSortedCategoryIdsY: y ? orderCombinations(y, sections, surroundings) : [],
  }
}
