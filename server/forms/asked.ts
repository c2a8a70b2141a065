/**
 * What the forms of a list ask strangers for. Whoever comes in by a link or by the list being public, and may only write,
 * sees these fields and no others. Asks for nobody's rights, since those rest on it.
 */
import { intersection } from 'es-toolkit'
import type { ListView } from '#contract/views'
import { getAllFilterTerms } from '#shared/filters/filter-tree'
import { findFilledIds } from '#shared/forms/accepted'
import { type FormPage, type FormSettings, readPages } from '#shared/forms/pages'
import { seesElement } from '#shared/lists/sees-element'
import { findRole } from '#shared/people/roles'
import { viewTypes } from '#shared/views/view-types'
import type { StoredAccess } from '../accesses/records'
import { remembered } from '../core/remembered'
import { findRecords, getRecord } from '../lists/records'
import type { Database } from '../runtime'
import { listFilterTable, listViewTable } from '../views/records'

const isPublicForm = `type = ${viewTypes.FORM} AND isPublic AND deprecated_at IS NULL`

export const findForms = remembered(['listViews'], (database, listId: number): readonly ListView[] =>
  listViewTable.findAll(database, `listId = ? AND ${isPublicForm}`, listId),
)

const findElements = (database: Database, listId: number) =>
  findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id', listId)

/** With the page of a form that nobody has designed yet. Nobody reads its words here. */
export const readFormPages = (
  database: Database,
  { listId, settings }: Pick<ListView, 'listId' | 'settings'>,
): readonly FormPage[] =>
  readPages(
    { settings, list: getRecord(database, 'lists', listId), listElements: findElements(database, listId) },
    () => '',
  )

/** A question of another form lets people make entries here, which begin with what one of these filters asks for. */
export const findIdsOfSubForms = remembered(
  ['listViews', 'listFilters', 'askedFilters'],
  (database, listId: number): readonly number[] =>
    listFilterTable
      .findAll(
        database,
        `listId = ? AND deprecated_at IS NULL
        AND id IN (SELECT filterId FROM askedFilters JOIN listViews ON listViews.id = viewId WHERE ${isPublicForm})`,
        listId,
      )
      .flatMap(({ filterTree }) => getAllFilterTerms(filterTree as never))
      .flatMap(({ elementId }) => (typeof elementId === 'number' ? elementId : [])),
)

interface LateQuestion {
  elementId: number
  since: string
}
/** Questions that were taken out a while ago: somebody may have the form open still. */
export const readLateQuestions = ({ lateQuestions }: FormSettings): readonly LateQuestion[] =>
  Array.isArray(lateQuestions) ? lateQuestions.filter(late => typeof late?.elementId === 'number') : []

const findAsked = remembered(
  ['lists', 'elements', 'listViews', 'listFilters', 'askedFilters'],
  (database, listId: number): readonly number[] => [
    ...findForms(database, listId).flatMap(form => [
      ...findFilledIds(readFormPages(database, form)),
      ...readLateQuestions(form.settings).map(({ elementId }) => elementId),
    ]),
    ...findIdsOfSubForms(database, listId),
  ],
)

export const mayOnlyWrite = (roleId: string | undefined): boolean =>
  findRole(roleId)?.permissions.includes('getListEntries') === false

/** For an access that is nobody's own. */
export function withinForms(database: Database, access: StoredAccess): StoredAccess {
  if (!mayOnlyWrite(access.roleId)) return access
  const asked = findAsked(database, access.resourceId)
  const { elementRestrictions } = access
  const open = elementRestrictions
    ? findElements(database, access.resourceId).flatMap(element => (seesElement(access, element) ? element.id : []))
    : undefined
  const elementIds = open ? intersection(asked, open) : [...asked]
  return { ...access, elementRestrictions: { mode: 'allowList', elementIds } }
}
