/** Checks the expression of a formula, and tells which fields it reads. */
import type { ListElement } from '#contract/lists'
import { allElementsFilterId } from '../constants/data-model/filters'
import { typeNameOf } from '../entries/rules'
import { TavrikError } from '../errors/errors'
import { type FilterTree, getAllFilterTerms } from '../filters/filter-tree'
import { constantOf, isNode, type KindName, kindOfFormula, kindsByName, nodeTypes } from './nodes'

export type Fields = Readonly<Record<string, ListElement>>

/** What is asked of the entries that a field refers to. */
export interface ReadThrough {
  readonly reference: ListElement
  readonly listId: number
  readonly fields: Set<string>
}
export interface Reads {
  /** Of whose categories a formula gives some. */
  categoriesOf?: ListElement
  /** Fields of the entry itself. */
  readonly own: Set<string>
  readonly through: ReadThrough[]
  /** It gives a number, and a field that it names is gone. A text goes on without. */
  readonly lacksField?: boolean
}

/** The list into which such a field points. */
export const referencedListIdOf = (element: ListElement): number | undefined =>
  typeNameOf(element) === 'References' ? element.elementData?.childList?.id : element.listId

/** The name comes from outside: one such as "constructor" names no field. */
export const findNamedField = (fields: Fields | undefined, uuid: unknown): ListElement | undefined =>
  fields && typeof uuid === 'string' && Object.hasOwn(fields, uuid) ? fields[uuid] : undefined

/** Each is worked out for every entry. */
const maxNodes = 1000

function refuse(what: string): never {
  throw new TavrikError('API_VALIDATION_FAILED', `A formula can’t be worked out: ${what}`)
}

export function readExpression(
  expression: unknown,
  { uuid, elementcategory, listId }: Pick<ListElement, 'uuid' | 'elementcategory' | 'listId'>,
  fieldsOf: (listId: number) => Fields | undefined,
): Reads {
  const reads: Reads = { own: new Set(), through: [] }
  let count = 0
  let lacksField = false

  function readField(node: Readonly<Record<string, unknown>>, kind: KindName, through: ReadThrough | undefined): void {
    const { entryIdentifiers, elementUUID } = node
    const entry = isNode(entryIdentifiers) ? entryIdentifiers.type : undefined
    const isOwn = entry === 'formula-iteration-entry'
    if (!isOwn && entry !== 'references-iteration-entry') refuse('a value belongs to no entry that it knows')
    if (elementUUID !== undefined && typeof constantOf(elementUUID) !== 'string') refuse('elementUUID names no field')
    const field = findNamedField(fieldsOf(isOwn ? listId : (through?.listId ?? -1)), constantOf(elementUUID))
    if (!field) {
      lacksField ||= elementUUID !== undefined
      return
    }
    if (!kindsByName[kind].fields?.includes(typeNameOf(field))) refuse(`${field.name} can’t stand for ${kind}`)
    if (isOwn) reads.own.add(field.uuid)
    else through?.fields.add(field.uuid)
    if (kind === 'categories') reads.categoriesOf = field
  }

  function openReferences(node: Readonly<Record<string, unknown>>): ReadThrough | undefined {
    const reference =
      isNode(node.references) && findNamedField(fieldsOf(listId), constantOf(node.references.elementUUID))
    const referencedId = reference && referencedListIdOf(reference)
    if (!referencedId) return undefined
    const through = { reference, listId: referencedId, fields: new Set<string>() }
    reads.through.push(through)
    const terms = getAllFilterTerms(constantOf(node.filter) as FilterTree | undefined)
    const asked = new Set(terms.map(({ elementId }) => elementId))
    for (const { id, uuid } of Object.values(fieldsOf(referencedId) ?? {}))
      if (asked.has(allElementsFilterId) || asked.has(id)) through.fields.add(uuid)
    return through
  }

  function read(node: unknown, kind: KindName, through: ReadThrough | undefined): void {
    if (!isNode(node)) refuse(`${kind} is no node`)
    if (++count > maxNodes) refuse('it is too long')
    if (node.type === 'constant') {
      if (!kindsByName[kind].fits?.(node.value)) refuse(`a fixed value can’t stand for ${kind}`)
      return
    }
    if (node.type === 'entry-element-value') {
      readField(node, kind, through)
      return
    }
    const type = Object.hasOwn(nodeTypes, node.type) ? nodeTypes[node.type] : undefined
    if (type?.gives !== kind) refuse(`${node.type} can’t stand for ${kind}`)
    if (through && type.operands.references) refuse('what is asked of each entry asks no further ones')
    for (const [name, operand] of Object.entries(type.operands)) {
      const given = node[name]
      if (given === undefined) continue
      if ('fits' in operand && !operand.fits(constantOf(given))) refuse(`${name} of ${node.type} is of no known form`)
    }
    const each = type.operands.references && openReferences(node)
    for (const [name, operand] of Object.entries(type.operands)) {
      const given = node[name]
      if (given === undefined || 'fits' in operand) continue
      if (operand.isList && !Array.isArray(given)) refuse(`${name} of ${node.type} is no list`)
      for (const one of operand.isList ? (given as unknown[]) : [given])
        read(one, operand.kind, operand.ofEach ? each : through)
    }
  }

  const typeName = typeNameOf({ elementcategory } as ListElement)
  const kind = kindOfFormula[typeName]
  if (!kind) refuse('fields of that type have none')
  read(expression, kind, undefined)
  if (reads.own.has(uuid)) refuse('it reads its own value')
  return lacksField && typeName === 'Number' ? { ...reads, lacksField } : reads
}
