/**
 * The forms of a list that strangers can fill in, and what people who may only write can put into such a list: whatever
 * action they name, only what the questions fill.
 */
import type { AllId } from '#contract/define'
import type { NewEntry } from '#contract/entries'
import type { ListFilter } from '#contract/filters'
import { hasAllId, type ListElement } from '#contract/lists'
import type { ListView } from '#contract/views'
import { TavrikError } from '#shared/errors/errors'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { type FileRule, findFileRules, findFilledIds } from '#shared/forms/accepted'
import { type FormPage, readPages } from '#shared/forms/pages'
import { viewTypes } from '#shared/views/view-types'
import { remembered } from '../core/remembered'
import { readElements } from '../elements/elements'
import { getRecord } from '../lists/records'
import { listTarget, permits, type ReadContext, type Right, requireRight } from '../rights/rights'
import type { Database } from '../runtime'
import { listFilters, listViews } from '../views/shelves'

const isPublicForm = `type = ${viewTypes.FORM} AND isPublic AND deprecated_at IS NULL`

const findForms = remembered(['listViews'], (database, listId: number): readonly ListView[] =>
  listViews.table.findAll(database, `listId = ? AND ${isPublicForm}`, listId),
)

/** With the page of a form that nobody has designed yet. Nobody reads its words here. */
export const readFormPages = (database: Database, { listId, settings }: ListView): readonly FormPage[] =>
  readPages(
    { settings, list: getRecord(database, 'lists', listId), listElements: readElements(database, listId) },
    () => '',
  )

/** A question of another form lets people make entries here, which begin with what one of these filters asks for. */
const findIdsOfSubForms = remembered(['listViews', 'listFilters'], (database, listId: number): readonly number[] => {
  const asks = database.prepare(`SELECT 1 FROM listViews WHERE ${isPublicForm} AND instr(settings, ?) LIMIT 1`)
  const filters: readonly ListFilter[] = listFilters.table.findAll(
    database,
    'listId = ? AND deprecated_at IS NULL',
    listId,
  )
  return filters
    .filter(({ uuid }) => asks.get(uuid))
    .flatMap(({ filterTree }) => getAllFilterTerms(filterTree as never))
    .flatMap(({ elementId }) => (typeof elementId === 'number' ? elementId : []))
})

/** Of the named form, or of all where none is named. Undefined for whoever may put in anything. */
function findPages(
  { database }: ReadContext,
  right: Right,
  listId: number,
  formId?: AllId,
): readonly FormPage[] | undefined {
  if (permits(right, 'getListEntries')) return undefined
  const forms = findForms(database, listId)
  const named = formId === undefined ? forms : forms.filter(form => hasAllId(form, formId))
  if (formId !== undefined && !named.length) throw new TavrikError('NOT_FOUND', 'There is no such form')
  return named.length ? named.flatMap(form => readFormPages(database, form)) : undefined
}

/** Whether the caller can fill this field. */
export function findFilled(
  from: ReadContext,
  right: Right,
  listId: number,
  formId?: AllId,
): ((element: Pick<ListElement, 'id'>) => boolean) | undefined {
  const pages = findPages(from, right, listId, formId)
  if (!pages) return undefined
  const ids = new Set([...findFilledIds(pages), ...findIdsOfSubForms(from.database, listId)])
  return ({ id }) => ids.has(id)
}

const ownKeys: readonly string[] = ['uuid']
/** Links can hold values for other fields, too: those are left out. */
export const pickFilled = (
  given: object,
  elements: readonly ListElement[],
  isFilled: (element: ListElement) => boolean,
): NewEntry => {
  const uuids = new Set(elements.filter(isFilled).map(({ uuid }) => uuid))
  const isTaken = (key: string) => ownKeys.includes(key) || uuids.has(key.slice(0, key.indexOf('_')))
  return Object.fromEntries(Object.entries(given).filter(([key]) => isTaken(key))) as NewEntry
}

/** What the caller can bring to a field; undefined for whoever may bring anything. Without a field: to the list itself. */
export function findUploadRules(
  from: ReadContext,
  listId: number,
  element?: Pick<ListElement, 'id'>,
): readonly FileRule[] | undefined {
  const pages = findPages(from, requireRight(from, listTarget(listId), 'getList'), listId)
  if (!pages) return undefined
  const rules = element ? findFileRules(pages, element.id) : []
  if (!rules.length) throw new TavrikError('FORBIDDEN', 'No form of this list asks for such a file')
  return rules
}
