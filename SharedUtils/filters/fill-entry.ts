/**
 * Gives a new entry the values that keep it in sight where people made it: in a filtered view, or in one of its groups.
 */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import {
  allElementsFilterId,
  dateTimeFilterModi,
  type FilterOperator,
  type FilterTermModus,
  filterTermModi,
} from '../constants/data-model/filters'
import { readBound } from '../dates/date-range'
import { toISODateString } from '../dates/days'
import { dayAt, getZone } from '../dates/zones'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '../elements/element-categories'
import { isEntryValueReadOnlyForElement } from '../elements/elements'
import { compileSearch } from '../search/matches'
import { getPrimaryColumn } from '../sorting/primary-column'
import { compileFieldTerm } from './field-tests'
import { type FilterNode, type FilterTerm, type FilterTree, getAllFilterTerms } from './filter-tree'
import { getFilterKeyForTerm } from './filter-tree-builder'

interface FillContext {
  /** For terms on whoever is asking. */
  userId?: number
  timezone?: string | null
  now?: number
}

/** A term on them says nothing that could be written: a file's name, the length of a path. */
const typesWithoutValue: ReadonlySet<FieldTypeName> = new Set(['Files', 'Hierarchy'])
const { EMPTY, IN_RANGE, ...modesWithValue } = filterTermModi
const { CONTAINS, EQUALS } = modesWithValue
const fillingModes: ReadonlySet<FilterTermModus> = new Set(Object.values(modesWithValue))

/** From now to a date that the mode means. The others mean any date, or none. */
const distances: Readonly<Record<number, Temporal.DurationLike>> = {
  [dateTimeFilterModi.TODAY]: { days: 0 },
  [dateTimeFilterModi.THIS_WEEK]: { days: 0 },
  [dateTimeFilterModi.THIS_MONTH]: { days: 0 },
  [dateTimeFilterModi.THIS_YEAR]: { days: 0 },
  [dateTimeFilterModi.FILLED]: { days: 0 },
  [dateTimeFilterModi.YESTERDAY]: { days: -1 },
  [dateTimeFilterModi.OVERDUE]: { days: -1 },
  [dateTimeFilterModi.TOMORROW]: { days: 1 },
  [dateTimeFilterModi.UPCOMING]: { days: 1 },
  [dateTimeFilterModi.LAST_WEEK]: { weeks: -1 },
  [dateTimeFilterModi.NEXT_WEEK]: { weeks: 1 },
  [dateTimeFilterModi.LAST_MONTH]: { months: -1 },
  [dateTimeFilterModi.NEXT_MONTH]: { months: 1 },
  [dateTimeFilterModi.LAST_YEAR]: { years: -1 },
  [dateTimeFilterModi.NEXT_YEAR]: { years: 1 },
}

function findDate(
  { dateType = dateTimeFilterModi.EVERYTIME, dateFrom, dateTo }: FilterTerm,
  { timezone, now = Date.now() }: FillContext,
) {
  const zone = getZone(timezone)
  if (dateType === dateTimeFilterModi.CUSTOM) {
    const day = readBound(dateFrom ?? dateTo ?? '', zone)
    return day === null ? null : zone.dateTime(day)
  }
  const distance = distances[dateType]
  return distance && zone.dateTime(now).add(distance)
}

type FieldsById = Readonly<Record<number, ListElement>>
/** Of these a term can ask for a part, or for more and less than it says. */
const typesWithBounds: ReadonlySet<FieldTypeName> = new Set(['Textfield', 'Link', 'Number', 'Formula'])

/** A day is given as such, or by its first and its last moment. */
function isSingleDay({ dateType, dateFrom, dateTo }: FilterTerm, { timezone }: FillContext): boolean {
  if (dateType !== dateTimeFilterModi.CUSTOM || !dateFrom || !dateTo) return false
  const zone = getZone(timezone)
  const [first, last] = [dateFrom, dateTo].map(date => {
    const moment = readBound(date, zone)
    return moment === null ? null : dayAt(zone.wallClock(moment))
  })
  return first !== null && first === last
}

/** Which every entry has to meet: of several alternatives nobody can tell which one is meant. */
function getSureTerms({ TERMS = [], AND, OR }: FilterNode, operator: FilterOperator = 'AND'): readonly FilterTerm[] {
  const alternatives = [...TERMS, AND, OR].filter(Boolean)
  if (operator === 'OR' && alternatives.length > 1) return []
  return [...TERMS, ...(AND ? getSureTerms(AND) : []), ...(OR ? getSureTerms(OR, 'OR') : [])]
}

/**
 * What a filter says of new entries that people make under it: labels, people, a tick, a text or number that must be equal,
 * one day. A bound is no value, and neither are "not empty" or "overdue": nobody would know who has written that.
 */
export function pickNamedValues(filter: FilterTree, elementsById: FieldsById, surroundings: FillContext): FilterTree {
  const isNamed = (term: FilterTerm): boolean => {
    const { elementId, modus = EQUALS, negated } = term
    const element = elementsById[Number(elementId)]
    if (!element || negated) return false
    const type = elementcategoriesById[element.elementcategory as FieldTypeId]
    if (type.name === 'Date') return isSingleDay(term, surroundings)
    if (modus === EQUALS) return true
    const query = term[getFilterKeyForTerm(term, type)]
    const isAnyOfSeveral = modus === CONTAINS && Array.isArray(query) && query.length > 1
    return !isAnyOfSeveral && !typesWithBounds.has(type.name)
  }
  return { AND: { TERMS: getSureTerms(filter).filter(isNamed) } }
}

/** Undefined where nothing should be written. */
function findValue(term: FilterTerm, element: ListElement, entry: NewEntry, surroundings: FillContext): unknown {
  const type = elementcategoriesById[element.elementcategory as FieldTypeId]
  const modus = term.modus ?? filterTermModi.EQUALS
  if (modus === EMPTY && term.negated) return type.name === 'Textfield' ? 'Not Empty' : undefined
  if (term.negated || !fillingModes.has(modus)) return undefined
  if (type.name === 'Checkbox') return term.checked === 'selected'
  if (type.name === 'Date') {
    const hasTime = Boolean(entry[`${element.uuid}_hasTime` as keyof NewEntry] ?? element.businessData?.hasTime)
    const date = findDate(term, surroundings)
    return date
      ? toISODateString({ date: date.epochMilliseconds, hasTime, timezone: surroundings.timezone })
      : undefined
  }
  if (modus === filterTermModi.CONTAINS_CURRENT_USER)
    return surroundings.userId === undefined ? undefined : [surroundings.userId]
  const query = term[getFilterKeyForTerm(term, type)]
  if (type.name === 'Number')
    return Number.isNaN(Number.parseFloat(String(query))) ? undefined : Number.parseFloat(String(query))
  const isOneEnough = modus === filterTermModi.CONTAINS || element.elementData?.multiple === false
  return Array.isArray(query) && isOneEnough ? query.slice(0, 1) : query
}

function canFill(term: FilterTerm, element: ListElement, entry: NewEntry): boolean {
  if (
    isEntryValueReadOnlyForElement(element) ||
    typesWithoutValue.has(elementcategoriesById[element.elementcategory as FieldTypeId].name)
  )
    return false
  const held: unknown = entry[getPrimaryColumn({ listElement: element })]
  if (held == null || held === '') return true
  if (typeof held === 'object') return Object.keys(held).length === 0
  // Numbers and ticks give way, unless they fit as they are.
  return typeof held !== 'string' && !compileFieldTerm(term, element, { listElementsByUuid: {} })(entry)
}

/** A copy that meets the filter as far as its terms say how. What somebody chose for the entry stays. */
export function tryToMatchEntryForFilter<Entry extends NewEntry>({
  entry,
  filter,
  elementsById,
  ...surroundings
}: FillContext & { entry: Entry; filter: FilterTree; elementsById: FieldsById }): Entry {
  const filled = { ...entry } as Entry & Record<string, unknown>
  const findEmptyText = () =>
    // Keys that are whole numbers come in ascending order.
    Object.values(elementsById).find(
      ({ uuid, elementcategory }) =>
        elementcategoriesById[elementcategory as FieldTypeId].name === 'Textfield' && !filled[`${uuid}_text`],
    )
  /** Whoever adds what they look for names it so: its words need not stand in the notes as well. */
  const isFound = ({ text, modus, ignoresAccents = false }: FilterTerm) =>
    Boolean(text) && compileSearch(text, modus ?? EQUALS, Object.values(elementsById), ignoresAccents)(filled)
  for (const term of getAllFilterTerms(filter)) {
    if (term.elementId === allElementsFilterId && isFound(term)) continue
    const element =
      term.elementId === allElementsFilterId ? findEmptyText() : elementsById[term.elementId ?? Number.NaN]
    if (!element || !canFill(term, element, filled)) continue
    const isSubentries = elementcategoriesById[element.elementcategory as FieldTypeId].name === 'Subentries'
    const [column, value] = isSubentries
      ? [`${element.uuid}_connected`, term.connected ?? undefined]
      : [getPrimaryColumn({ listElement: element }), findValue(term, element, filled, surroundings)]
    if (value !== undefined) Object.assign(filled, { [column]: value })
  }
  return filled
}
