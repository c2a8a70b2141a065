/** The formulas of all fields, as they are worked out: read from their definitions once. */
import { isEqual, omit, uniq } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { hasFormula, isPaired } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import type { FormulaGap } from '#shared/expressions/gaps'
import { type Reads, readExpression } from '#shared/expressions/reads'
import { seesElement } from '#shared/lists/sees-element'
import type { ResourceChange } from '../action'
import { remembered } from '../core/remembered'
import { changeRecord, findRecords } from '../lists/records'
import { actingFor, endLent, findLentRights, keepLent, readLent } from '../rights/lent'
import { findRight, listTarget, permits, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

export interface Formula extends Reads {
  readonly element: ListElement
  readonly expression: object
  /** Not where fields that it reads are of another type by now. */
  readonly isSound: boolean
  /** Who gave it to the field: it reads other lists only while this person may. */
  readonly userId: number | undefined
}

export interface Formulas {
  readonly all: readonly Formula[]
  readonly ofList: ReadonlyMap<number, readonly Formula[]>
  /** Those that ask something of the entries of a list, to which others refer. */
  readonly readingList: ReadonlyMap<number, readonly Formula[]>
}

const fieldsOf = remembered(['elements'], (database, listId: number) =>
  Object.fromEntries(
    findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NULL', listId).map(each => [each.uuid, each]),
  ),
)

export function readFormula(database: Database, element: ListElement): Formula {
  const { expression, userId } = element.formulaData as { expression: object; userId?: number }
  try {
    return {
      element,
      expression,
      userId,
      isSound: true,
      ...readExpression(expression, element, id => fieldsOf(database, id)),
    }
  } catch {
    return { element, expression, userId, isSound: false, own: new Set(), through: [] }
  }
}

const readAll = remembered(['elements'], (database, _: 'all'): Formulas => {
  const all = findRecords(database, 'elements', 'formulaData IS NOT NULL AND deprecated_at IS NULL')
    .filter(hasFormula)
    .map(element => readFormula(database, element))
  const [ofList, readingList] = [new Map<number, Formula[]>(), new Map<number, Formula[]>()]
  const add = (formulas: Map<number, Formula[]>, listId: number, formula: Formula) =>
    formulas.set(listId, [...(formulas.get(listId) ?? []), formula])
  for (const formula of all) {
    add(ofList, formula.element.listId, formula)
    for (const listId of new Set(formula.through.map(through => through.listId))) add(readingList, listId, formula)
  }
  return { all, ofList, readingList }
})
export const readFormulas = (database: Database): Formulas => readAll(database, 'all')

/** In characters of JSON. Those of all lists are read anew whenever a field changes. */
const maxExpressionLength = 500_000

type ReadFields = readonly [listId: number, fields: readonly ListElement[]]

/** All that a formula reads, of its own list first. */
function findReadFields(database: Database, listId: number, { own, through }: Reads): ReadFields[] {
  const fieldsAt = (id: number, uuids: Iterable<string>) =>
    [...uuids].flatMap(uuid => fieldsOf(database, id)[uuid] ?? [])
  return [
    [listId, [...fieldsAt(listId, own), ...through.map(({ reference }) => reference)]],
    ...through.map(other => [other.listId, fieldsAt(other.listId, other.fields)] as const),
  ]
}

/** Whoever gives a field a formula sees all that it reads, of every entry. */
function seesAll(from: ReadContext, [listId, fields]: ReadFields, reach?: { evenIfArchived: true }): boolean {
  const right = findRight(from, listTarget(listId), reach)
  return (
    right !== undefined &&
    permits(right, 'getListEntries') &&
    !right.entryRestrictions &&
    fields.every(field => seesElement(right, field))
  )
}

interface GivenFormula {
  expression: object
  /** Whoever sends it wants it to go on with their own rights. */
  adopts?: boolean
}

/** A definition as it is kept. Refused is what can’t be worked out, and what rests on itself. */
export function takeFormula(
  writing: WriteContext,
  element: Pick<ListElement, 'uuid' | 'elementcategory' | 'listId'> & Partial<Pick<ListElement, 'id' | 'formulaData'>>,
  given: object,
): object {
  if (!hasFormula({ formulaData: given })) return given
  const { database, caller } = writing
  const { expression, adopts } = given as GivenFormula
  const held = element.formulaData as Partial<GivenFormula> | null | undefined
  // Whoever sends a field back with another name has not agreed to show what they see.
  if (held && !adopts && isEqual(held.expression, expression)) return held
  if (JSON.stringify(expression).length > maxExpressionLength)
    throw new TavrikError('API_VALIDATION_FAILED', 'The formula is too long')
  const reads = readExpression(expression, element, listId => fieldsOf(database, listId))
  for (const read of findReadFields(database, element.listId, reads)) {
    requireRight(writing, listTarget(read[0]), 'getListEntries')
    if (!seesAll(writing, read)) throw new TavrikError('FORBIDDEN')
  }

  const others = readFormulas(database).ofList.get(element.listId) ?? []
  const reached = new Set(reads.own)
  for (const uuid of reached)
    for (const own of others.find(other => other.element.uuid === uuid)?.own ?? []) reached.add(own)
  if (reached.has(element.uuid)) throw new TavrikError('API_VALIDATION_FAILED', 'A formula can’t rest on itself')
  if (element.id !== undefined) endLent(database, 'elementId', element.id)
  return { expression, userId: caller.user?.id }
}

/** Whoever gave the formula to its field, with the rights of today. */
export const authorOf = (database: Database, { element, userId }: Formula): ReadContext => ({
  database,
  caller: actingFor(database, userId, 'elementId', element.id),
})
const evenIfArchived = { evenIfArchived: true } as const

/**
 * Why a formula can't read what it rests on in other lists. What is archived goes on counting there, as an archived entry
 * does: last year's invoices are still paid. Whoever has left the list can't take their formula back: so that ends, too.
 */
export function findGap(
  database: Database,
  formula: Formula,
  author = authorOf(database, formula),
): FormulaGap | undefined {
  const { element, through } = formula
  if (through.every(({ listId }) => listId === element.listId)) return undefined
  const isGone = (listId: number) => !database.prepare('SELECT 1 FROM lists WHERE id = ?').get(listId)
  if (through.some(({ listId }) => isGone(listId))) return 'deleted'
  const [, ...elsewhere] = findReadFields(database, element.listId, formula)
  const mayRead =
    findRight(author, listTarget(element.listId), evenIfArchived) !== undefined &&
    elsewhere.every(read => read[0] === element.listId || seesAll(author, read, evenIfArchived))
  return mayRead ? undefined : 'noRight'
}

/** The fields that this person has led to other lists, so that entries there refer back. */
const findMirroredBy = (database: Database, userId: number): ListElement[] =>
  findRecords(
    database,
    'elements',
    `elementcategory = ${elementcategoriesByName.References.id} AND elementData ->> '$.userId' = ?`,
    userId,
  ).filter(isPaired)

/**
 * The formulas and mirrors that this person leaves, as far as they have worked until now. See `findRulesLeft`.
 */
export function findFieldsLeft(database: Database, userId: number, organizationId?: number) {
  const formulas = readFormulas(database).all.flatMap(formula => {
    const { element: before, through } = formula
    const isElsewhere = through.some(({ listId }) => listId !== before.listId)
    if (formula.userId !== userId || !isElsewhere || findGap(database, formula)) return []
    return { before, part: 'formulaData' as const, others: through.map(({ listId }) => listId) }
  })
  const mirrors = findMirroredBy(database, userId).map(before => ({
    before,
    part: 'elementData' as const,
    others: [before.elementData?.childList?.id as number],
  }))
  const left = [...formulas, ...mirrors].flatMap(({ before, part, others }) => {
    const listIds = uniq([before.listId, ...others])
    const lent = readLent(database, 'elementId', before.id) ?? findLentRights(database, userId, listIds)
    return lent && (organizationId ?? lent.organizationId) === lent.organizationId ? { before, part, lent } : []
  })
  return ({ now }: Pick<WriteContext, 'now'>, findHeirId: (organizationId: number) => number | undefined) =>
    left.flatMap(({ before, part, lent }): ResourceChange[] => {
      const heirId = findHeirId(lent.organizationId)
      if (heirId === undefined || heirId === userId) return []
      const settings = { [part]: { ...before[part], userId: heirId } }
      const after = changeRecord(database, 'elements', before.id, { ...settings, updated_at: now })
      keepLent(database, 'elementId', before.id, lent)
      return [{ resource: 'LIST_ELEMENT', before, after }]
    })
}

/** A field whose formula gives categories of another field has copies of them, which follow. */
export function followCategories({ database, now }: Pick<WriteContext, 'database' | 'now'>): ResourceChange[] {
  const changes: ResourceChange[] = []
  // One may follow another, which has followed a third.
  for (let round = 0; round <= readFormulas(database).all.length; round++) {
    const outdated = readFormulas(database).all.filter(
      ({ element, categoriesOf }) =>
        typeNameOf(element) === 'Categories' &&
        categoriesOf &&
        !isEqual(element.elementData?.predefinedCategories, copyCategories(categoriesOf)),
    )
    if (!outdated.length) break
    for (const { element: before, categoriesOf } of outdated) {
      const elementData = {
        ...before.elementData,
        predefinedCategories: copyCategories(categoriesOf as ListElement),
      }
      const after = changeRecord(database, 'elements', before.id, { elementData, updated_at: now })
      changes.push({ resource: 'LIST_ELEMENT', before, after })
    }
  }
  return changes
}
/** They keep their ids, so that the values are the same. What they are for in their own list plays no part here. */
const copyCategories = ({ elementData }: ListElement) =>
  (elementData?.predefinedCategories ?? []).map(category => omit(category, ['resourceRole']))
