/**
 * What follows from the answers while somebody fills a form in: what is asked, where the button leads, how far they are.
 * Answers are an entry that is still to be made. Reads no clock and no screen.
 */
import { keyBy } from 'es-toolkit'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { dateTimeFilterModi, filterTermModi } from '../constants/data-model/filters'
import { dayAt, getZone, readMoment, type Zone } from '../dates/zones'
import { elementcategoriesById, type ValueKey } from '../elements/element-categories'
import type { FilterContext } from '../filters/context'
import { compileFilter } from '../filters/filter-entries'
import type { FilterTerm, FilterTree } from '../filters/filter-tree'
import { makeFilterTreeBuilder } from '../filters/filter-tree-builder'
import type { FormControl } from './controls'
import { elementsOf, type FormPage, type FormRule } from './pages'

export const primaryKeyOf = ({ uuid, elementcategory }: ListElement): `${string}_${ValueKey}` => {
  const values = Object.entries(elementcategoriesById[elementcategory].businessDataDefinition)
  return `${uuid}_${(values.find(([, { primary }]) => primary)?.[0] ?? 'text') as ValueKey}`
}
export const answerTo = (element: ListElement, entry: NewEntry): unknown =>
  (entry as Record<string, unknown>)[primaryKeyOf(element)]
export const isAnswered = (value: unknown): boolean =>
  value !== null && value !== undefined && value !== '' && !(Array.isArray(value) && value.length === 0)

/** Tells whether a rule holds for these answers. Those of all pages count. */
export type Holds = (rule: FormRule) => boolean
export function openRules(
  pages: readonly FormPage[],
  entry: NewEntry,
  context: Omit<FilterContext, 'listElementsByUuid'> = {},
): Holds {
  const listElementsByUuid = keyBy(elementsOf(pages), ({ uuid }) => uuid)
  return ({ filter }) => compileFilter(filter, { ...context, listElementsByUuid })(entry)
}

const targetOf = ({ action }: FormRule) => ('targetControlKey' in action ? action.targetControlKey : undefined)

/**
 * A control that rules show stands there only while one of them holds; one that rules hide goes while one of them
 * holds.
 */
export function findVisibleControls(
  { controls, conditionalLogic = [] }: FormPage,
  holds: Holds,
): readonly FormControl[] {
  const rulesFor = ({ key }: FormControl, type: string) =>
    conditionalLogic.filter(rule => rule.action.type === type && targetOf(rule) === key)
  return controls.filter(control => {
    const showing = rulesFor(control, 'showControl')
    return (showing.length === 0 || showing.some(holds)) && !rulesFor(control, 'hideControl').some(holds)
  })
}

export const isSubmitPage = ({ isSubmitPage, conditionalLogic = [] }: FormPage, holds: Holds): boolean =>
  isSubmitPage === true || conditionalLogic.some(rule => rule.action.type === 'submitForm' && holds(rule))

export type NextStep =
  | { type: 'page'; page: FormPage }
  /** `isLast`: entries that look the same are asked about there, and only there. */
  | { type: 'submit'; isLast: boolean }

/** Where the button of a page leads. */
export function findNextStep(page: FormPage, pages: readonly FormPage[], holds: Holds): NextStep {
  const submits = isSubmitPage(page, holds)
  const find = (key: string | null | undefined) => pages.find(other => other.key === key && other.key !== page.key)
  const jump = page.conditionalLogic?.find(rule => rule.action.type === 'pageTransition' && holds(rule))?.action
  const next =
    (jump?.type === 'pageTransition' && find(jump.targetPageKey)) ||
    find(page.nextPageKey) ||
    pages[pages.findIndex(({ key }) => key === page.key) + 1]
  if (!submits && next) return { type: 'page', page: next }
  return { type: 'submit', isLast: !submits }
}

const { CONTAINS, EQUALS } = filterTermModi
/** A day is its own, whoever compares it. With a time, a date is looked for on its whole day. */
function daySpanOf(value: string, zone: Zone): Pick<FilterTerm, 'dateFrom' | 'dateTo'> {
  const moment = value.includes('T') ? readMoment(value, zone) : null
  if (moment === null) return { dateFrom: value, dateTo: value }
  const day = dayAt(zone.wallClock(moment))
  const [first, last] = [zone.startOf(day), zone.startOf(day + 1) - 1].map(each => new Date(each).toISOString())
  return { dateFrom: first, dateTo: last }
}

function termFor(
  element: ListElement,
  value: unknown,
  build: ReturnType<typeof makeFilterTreeBuilder>,
  zone: Zone,
): FilterTerm {
  const elementId = element.id
  switch (elementcategoriesById[element.elementcategory].name) {
    case 'Date':
      return build.dateTerm({ elementId, dateType: dateTimeFilterModi.CUSTOM, ...daySpanOf(String(value), zone) })
    case 'Checkbox':
      return build.term({ elementId, modus: EQUALS, value: value ? 'selected' : 'notSelected' })
    case 'Categories':
      return build.term({ elementId, modus: EQUALS, value })
    default:
      return build.term({ elementId, modus: typeof value === 'number' ? EQUALS : CONTAINS, value })
  }
}

/** Finds the entries that say the same. Null where there is nothing to compare yet. */
export function makeDuplicateFilter(
  pages: readonly FormPage[],
  entry: NewEntry,
  elementIds: readonly number[] | null | undefined,
  timezone?: string | null,
): FilterTree | null {
  const listElements = elementsOf(pages).filter(({ id }) => !elementIds || elementIds.includes(id))
  const build = makeFilterTreeBuilder({ listElements })
  const terms = listElements.flatMap(element => {
    const value = answerTo(element, entry)
    return isAnswered(value) ? termFor(element, value, build, getZone(timezone)) : []
  })
  return terms.length ? build.filterTree({ terms }) : null
}
