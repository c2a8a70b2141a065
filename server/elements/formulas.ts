/** The formulas of all fields, as they are worked out: read from their definitions once. */
import { isEqual, omit, uniq } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { hasFormula, isPaired } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import type { FormulaGap } from '#shared/expressions/gaps'
import { type Fields, type Reads, readExpression } from '#shared/expressions/reads'
import { seesElement } from '#shared/lists/sees-element'
import { idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import { remembered } from '../core/remembered'
import { changeRecord, findRecords } from '../lists/records'
import { requireRoom } from '../organizations/room'
import { actingFor, endLent, findLentRights, keepLent, type LeftRunning, readLent } from '../rights/lent'
import {
  findOrganizationAround,
  findRight,
  listTarget,
  permits,
  type ReadContext,
  requireRight,
  type WriteContext,
} from '../rights/rights'
import type { Database } from '../runtime'

export interface Formula extends Reads {
  readonly element: ListElement
  readonly expression: object
  /** Not where fields that it reads are of another type by now. */
  readonly isSound: boolean
  /** Who gave it to the field: it reads other lists only while this person may. */
  readonly userId: number | undefined
}

const fieldsOf = remembered(
  ['elements'],
  (database, listId: number): Fields =>
    Object.fromEntries(
      findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NULL', listId).map(each => [each.uuid, each]),
    ),
  'listId',
)

export function readFormula(
  database: Database,
  element: ListElement,
  fieldsIn = (listId: number) => fieldsOf(database, listId),
): Formula {
  const { expression, userId } = element.formulaData as { expression: object; userId?: number }
  try {
    return { element, expression, userId, isSound: true, ...readExpression(expression, element, fieldsIn) }
  } catch {
    return { element, expression, userId, isSound: false, own: new Set(), through: [] }
  }
}

interface ReadFormulas {
  formulas: readonly Formula[]
  /** The fields of other lists by which they were read. */
  others: ReadonlyMap<number, Fields>
}
/** By the fields of their list: those are other ones after each change. */
const readBefore = new WeakMap<Fields, ReadFormulas>()

/** Those of one list. They are read anew when its fields change, or those of a list to which they refer. */
export function readFormulasOf(database: Database, listId: number): readonly Formula[] {
  const fields = fieldsOf(database, listId)
  const known = readBefore.get(fields)
  if (known && [...known.others].every(([id, other]) => fieldsOf(database, id) === other)) return known.formulas
  const others = new Map<number, Fields>()
  const fieldsIn = (id: number) => {
    if (id === listId) return fields
    const found = fieldsOf(database, id)
    others.set(id, found)
    return found
  }
  const formulas = Object.values(fields)
    .filter(hasFormula)
    .map(element => readFormula(database, element, fieldsIn))
  readBefore.set(fields, { formulas, others })
  return formulas
}

const readsFrom = (database: Database, listId: number, other: number): boolean =>
  readFormulasOf(database, listId).some(({ through }) => through.some(each => each.listId === other))

/** The lists to which a list is bound by formulas, in either direction and however many lie between. It is among them. */
export const findBoundLists = remembered(['elements'], (database, listId: number): readonly number[] => {
  const referring = `SELECT DISTINCT listId AS id FROM elements
    WHERE elementcategory = ${elementcategoriesByName.References.id} AND deprecated_at IS NULL AND elementData ->> '$.childList.id' = ?`
  const bound = new Set([listId])
  for (const id of bound) {
    for (const { through } of readFormulasOf(database, id)) for (const other of through) bound.add(other.listId)
    for (const other of idsOf(database, referring, id)) if (readsFrom(database, other, id)) bound.add(other)
  }
  return [...bound].sort((one, other) => one - other)
})

/** Those of these lists, with all on which they rest, and all that rest on them. */
export const readFormulas = (database: Database, listIds: readonly number[]): readonly Formula[] =>
  uniq(listIds.flatMap(listId => findBoundLists(database, listId))).flatMap(listId => readFormulasOf(database, listId))

/** Those that these people have given to fields. */
export const findFormulasBy = (database: Database, userIds: readonly number[]): readonly Formula[] =>
  idsOf(
    database,
    `SELECT DISTINCT listId AS id FROM elements
    WHERE formulaData ->> '$.userId' IN (SELECT value FROM json_each(?)) AND formulaData IS NOT NULL AND deprecated_at IS NULL`,
    JSON.stringify(userIds),
  ).flatMap(listId => readFormulasOf(database, listId).filter(({ userId }) => userIds.includes(userId as number)))

/** In characters of JSON. */
const maxExpressionLength = 500_000

const sumOfBytes = `SELECT total(octet_length(formulaData)) AS held FROM elements
  WHERE formulaData IS NOT NULL AND deprecated_at IS NULL AND listId IN (
    SELECT id FROM lists WHERE workspaceId IN (SELECT id FROM workspaces WHERE organizationId IS ?))`
const countBytes = (formula: object | null | undefined) => (formula ? Buffer.byteLength(JSON.stringify(formula)) : 0)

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
  const organizationId = findOrganizationAround(database, listTarget(element.listId))
  const { held: heldBytes } = database.prepare(sumOfBytes).get(organizationId) as { held: number }
  requireRoom({ held: heldBytes, before: countBytes(held), after: countBytes({ expression }) })
  const reads = readExpression(expression, element, listId => fieldsOf(database, listId))
  for (const read of findReadFields(database, element.listId, reads)) {
    requireRight(writing, listTarget(read[0]), 'getListEntries')
    if (!seesAll(writing, read)) throw new TavrikError('FORBIDDEN')
  }

  const others = readFormulasOf(database, element.listId)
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
  if (!formula.lacksField && through.every(({ listId }) => listId === element.listId)) return undefined
  const isGone = (listId: number) => !database.prepare('SELECT 1 FROM lists WHERE id = ?').get(listId)
  if (through.some(({ listId }) => isGone(listId))) return 'deleted'
  if (formula.lacksField) return 'lacksField'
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

/** The formulas and mirrors that this person leaves, as far as they have worked until now. */
export function findFieldsLeft(database: Database, userId: number): LeftRunning[] {
  const formulas = findFormulasBy(database, [userId]).flatMap(formula => {
    const { element: before, through } = formula
    const isElsewhere = through.some(({ listId }) => listId !== before.listId)
    if (!isElsewhere || findGap(database, formula)) return []
    return { before, part: 'formulaData' as const, others: through.map(({ listId }) => listId) }
  })
  const mirrors = findMirroredBy(database, userId).map(before => ({
    before,
    part: 'elementData' as const,
    others: [before.elementData?.childList?.id as number],
  }))
  return [...formulas, ...mirrors].flatMap(({ before, part, others }) => {
    const listIds = uniq([before.listId, ...others])
    const lent = readLent(database, 'elementId', before.id) ?? findLentRights(database, userId, listIds)
    if (!lent) return []
    const pass: LeftRunning['pass'] = (heirId, now) => {
      const settings = { [part]: { ...before[part], userId: heirId } }
      const after = changeRecord(database, 'elements', before.id, { ...settings, updated_at: now })
      keepLent(database, 'elementId', before.id, lent)
      return { resource: 'LIST_ELEMENT', before, after }
    }
    return { organizationId: lent.organizationId, pass }
  })
}

/** A field whose formula gives categories of another field has copies of them, which follow. */
export function followCategories(
  { database, now }: Pick<WriteContext, 'database' | 'now'>,
  listIds: readonly number[],
): ResourceChange[] {
  const changes: ResourceChange[] = []
  // One may follow another, which has followed a third.
  for (let round = 0; round <= readFormulas(database, listIds).length; round++) {
    const outdated = readFormulas(database, listIds).filter(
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
