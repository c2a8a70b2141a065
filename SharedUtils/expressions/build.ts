/**
 * Builds expression trees, one function a node type. They check nothing: what may stand where is decided in `nodes.ts`.
 * A part that is not given gets its default, or is left out.
 */
import { isNil, omitBy } from 'es-toolkit'
import type { ListElement } from '#contract/lists'
import type {
  ArrayAggregationOperator,
  ExpressionType,
  NumberAggregationOperator,
} from '../constants/data-model/expressions'
import { textTypes } from '../constants/data-model/fields'
import type { FilterTree } from '../filters/filter-tree'
import { constantOf, type ExpressionNode, isNode } from './nodes'

/**
 * Null and undefined are allowed so that callers can pass on an optional part without a check of
 * their own. `node` then leaves such an operand out of the tree.
 */
type Operand = ExpressionNode | null | undefined
type Operands<Name extends string> = { readonly [N in Name]?: Operand }
type Field = Pick<ListElement, 'uuid'> | null | undefined

/**
 * Drops operands that are null or undefined, so a missing part is an absent key and not a null
 * one. Other empty values stay: `false`, 0, '' and [] are kept. A null that has to survive must be
 * wrapped first, as `constant(null)`, because the wrapper is an object.
 */
const node = (type: ExpressionType, operands: Readonly<Record<string, unknown>> = {}): ExpressionNode => ({
  type,
  ...omitBy(operands, isNil),
})
/** Takes nothing but the operands that it names. */
const builderOf =
  <Name extends string>(type: ExpressionType, ...names: Name[]) =>
  (operands: Operands<Name> = {}): ExpressionNode =>
    node(type, Object.fromEntries(names.map(name => [name, operands[name]])))

/**
 * Writes the object directly and not by way of `node`, which would drop a null value.
 * `buildConstantExpression(null)` therefore gives a node with `value: null`, and the date builder
 * below relies on that for its defaults.
 */
export const buildConstantExpression = (value: unknown): ExpressionNode => ({ type: 'constant', value })
const constant = buildConstantExpression
/**
 * Differs from `constant` in what it does with nothing: `optional(null)` is undefined, so `node`
 * leaves the operand out, while `constant(null)` puts a node there that says null. Use this one
 * where readers tell an absent operand from a given one, as with filters.
 */
const optional = (value: unknown) => (isNil(value) ? undefined : constant(value))

/**
 * The default covers undefined and the `??` covers null, so `values` is an array in either case.
 */
export const buildTemplateExpression = (values: readonly ExpressionNode[] | null = []): ExpressionNode =>
  node('template', { values: values ?? [] })

// Entries

export const buildEntryIdentifiersExpression = (entry: {
  /**
   * Both operands are put into the node even when nothing is known. A missing `listId` or `uuid`
   * becomes a constant null and not an absent key.
   */
  listId?: number | null
  uuid?: string | null
}): ExpressionNode =>
  node('entry-identifiers', { listId: constant(entry.listId ?? null), uuid: constant(entry.uuid ?? null) })
export const buildAutomationTriggerEntryExpression = builderOf('automation-trigger-entry')
/**
 * The operand is named `actionUUID`, not `uuid`, and holds a constant node. Code that reads the
 * tree has to unwrap it with `constantOf`.
 */
export const buildAutomationActionEntryExpression = ({ uuid }: { uuid: string }): ExpressionNode =>
  node('automation-action-entry', { actionUUID: constant(uuid) })
export const buildFormulaIterationEntryExpression = builderOf('formula-iteration-entry')
export const buildReferencesIterationEntryExpression = builderOf('references-iteration-entry')
/**
 * `values` is a plain array of nodes, not itself a node. `evaluateValue` looks up an entry for
 * each of them and keeps the order.
 */
export const buildEntryReferenceArrayExpression = (values: readonly ExpressionNode[] = []): ExpressionNode =>
  node('entry-references-array', { values })

/**
 * `entryIdentifiers` says whose value is meant, for example the formula iteration entry or the
 * references iteration entry. Without an element the node has no `elementUUID`, and
 * `getElementUUIDForEntryElementValueExpression` gives undefined for it.
 */
export const buildEntryElementValueExpression = (given: {
  element?: Field
  entryIdentifiers?: Operand
}): ExpressionNode =>
  node('entry-element-value', {
    entryIdentifiers: given.entryIdentifiers,
    elementUUID: optional(given.element?.uuid),
  })

// What an automation writes into an entry

/** One field and its value: the one part of a tree that has no type. */
export interface EntryPrototypeValue {
  /**
   * A constant node around the uuid, not the bare string.
   */
  readonly elementUUID: ExpressionNode
  readonly value: ExpressionNode
}
export const buildEntryPrototypeExpression = (elementValues: readonly EntryPrototypeValue[] = []): ExpressionNode =>
  node('entry-prototype', { elementValues })
/**
 * Made without `node`, so it gets no `type`. It belongs in the `elementValues` of an entry
 * prototype and is not an expression on its own.
 */
export const buildEntryPrototypeElementValue = (given: {
  element: Pick<ListElement, 'uuid'>
  value: ExpressionNode
}): EntryPrototypeValue => ({ elementUUID: constant(given.element.uuid), value: given.value })

// Values of fields

export const buildTextfieldElementValueExpression = (given: Operands<'text' | 'textType'> = {}): ExpressionNode =>
  node('textfield-element-value', {
    text: given.text ?? buildTemplateExpression(),
    textType: given.textType ?? constant(textTypes.PLAIN),
  })
export const buildNumberElementValueExpression = builderOf('number-element-value', 'number')
export const buildLinkElementValueExpression = builderOf('link-element-value', 'link')
/**
 * All four operands are present in the result. `??` looks at the operand and not at what it holds,
 * so `constant(false)` for `hasTime` is kept, while leaving it out gives true.
 */
export const buildDateElementValueExpression = (
  given: Operands<'date' | 'hasTime' | 'endDate' | 'duration'> = {},
): ExpressionNode =>
  node('date-element-value', {
    date: given.date ?? constant(null),
    hasTime: given.hasTime ?? constant(true),
    endDate: given.endDate ?? constant(null),
    duration: given.duration ?? constant(null),
  })
export const buildCheckboxElementValueExpression = builderOf('checkbox-element-value', 'checked')
export const buildCategoriesElementValueExpression = builderOf('categories-element-value', 'categories')
export const buildPersonsElementValueExpression = builderOf('persons-element-value', 'persons')
export const buildReferencesElementValueExpression = builderOf('references-element-value', 'references')
export const buildSubentriesElementValueExpression = builderOf('subentries-element-value', 'connected')
/**
 * The empty array and object are made anew in each call, so two nodes built from defaults share no
 * value.
 */
export const buildDependenciesElementValueExpression = (
  given: Operands<'references' | 'tags' | 'milestone'> = {},
): ExpressionNode =>
  node('dependencies-element-value', {
    references: given.references ?? constant([]),
    tags: given.tags ?? constant({}),
    milestone: given.milestone ?? constant(false),
  })
export const buildAddDurationToDateElementValueExpression = builderOf(
  'add-duration-to-date-element-value',
  'value',
  'duration',
)

// Values as text

export const buildFormatTextElementValueExpression = builderOf('format-textfield-element-value', 'value')
export const buildFormatNumberElementValueExpression = builderOf('format-number-element-value', 'value')
export const buildFormatCategoriesElementValueExpression = builderOf('format-categories-element-value', 'value')
export const buildFormatEntryIdentifiersExpression = builderOf('format-entry-identifiers', 'entryIdentifiers')

/** How the person who builds the node reads dates. Later changes of their settings don't change it. */
export interface DateDisplay {
  /**
   * The four settings are plain strings here. The builder copies them into the node as constants,
   * so evaluation needs no settings of a user.
   */
  readonly dateFormat: string
  readonly timeFormat: string
  readonly locale: string
  readonly timezone: string
}
export const buildFormatDateElementValueExpression = (
  given: Operands<'value'>,
  { dateFormat, timeFormat, locale, timezone }: DateDisplay,
): ExpressionNode =>
  node('format-date-element-value', {
    value: given.value,
    dateFormat: constant(dateFormat),
    timeFormat: constant(timeFormat),
    locale: constant(locale),
    timezone: constant(timezone),
  })

// All that an entry refers to

interface OfReferences extends Operands<'references' | 'iteratee'> {
  /**
   * The bare filter tree, not a node. The builders that take it wrap it with `optional`, so that
   * no filter means no `filter` operand and each reference counts.
   */
  readonly filterTree?: FilterTree | null
}
/**
 * The iteratee is evaluated once for each reference and the results are joined. With the default
 * iteratee each reference gives an empty text, so three references leave just the two line breaks
 * between them.
 */
export const buildFormatEntryReferencesExpression = (
  given: OfReferences & Operands<'separator'> = {},
): ExpressionNode =>
  node('format-entry-references', {
    references: given.references,
    iteratee: given.iteratee ?? buildTemplateExpression(),
    separator: given.separator ?? constant('\n'),
    filter: optional(given.filterTree),
  })
/**
 * Takes `filter` as a finished node, unlike its neighbours, which take a `filterTree` and wrap it.
 * A caller who has a tree must put it into a constant first.
 */
export const buildCountEntryReferencesExpression = builderOf('count-entry-references', 'references', 'filter')
/**
 * The operator has to be given, while the iteratee has no default. Without one, no reference
 * yields a number and evaluation works with an empty list.
 */
export const buildAggregateEntryReferencesToNumberExpression = (
  given: OfReferences & { readonly operator: NumberAggregationOperator },
): ExpressionNode =>
  node('aggregate-entry-references-to-number', {
    references: given.references,
    operator: constant(given.operator),
    iteratee: given.iteratee,
    filter: optional(given.filterTree),
  })
export const buildAggregateEntryReferencesToCategoriesExpression = (
  given: OfReferences & { readonly operator?: ArrayAggregationOperator | null } = {},
): ExpressionNode =>
  node('aggregate-entry-references-to-categories', {
    references: given.references,
    operator: constant(given.operator ?? 'union'),
    iteratee: given.iteratee,
    filter: optional(given.filterTree),
  })

// Arithmetic

export const buildAddNumbersExpression = ({ addends }: { addends: readonly ExpressionNode[] }): ExpressionNode =>
  node('add-numbers', { addends })
export const buildSubtractNumbersExpression = builderOf('subtract-numbers', 'minuend', 'subtrahend')
/**
 * Like `addends` above, `factors` is an array of nodes in the operand itself. Any number of them
 * can stand there, whereas subtraction, division and powers name their two operands.
 */
export const buildMultiplyNumbersExpression = ({ factors }: { factors: readonly ExpressionNode[] }): ExpressionNode =>
  node('multiply-numbers', { factors })
/**
 * A divisor of zero is not refused here. Evaluation then gets a number that is not finite, and
 * `evaluateFormula` turns it into null.
 */
export const buildDivideNumbersExpression = builderOf('divide-numbers', 'dividend', 'divisor')
export const buildExponentiateNumberExpression = builderOf('exponentiate-number', 'base', 'exponent')

// Reading them back

/** `isExpression(node, 'template')`: false for whatever is no node, too. */
export const isExpression = <Type extends ExpressionType>(
  given: unknown,
  ...types: readonly Type[]
): given is ExpressionNode & { readonly type: Type } => isNode(given) && types.includes(given.type as Type)

/** A text that is not there yet is an empty one. */
export const getTemplateExpression = (given: Operand): ExpressionNode => given ?? buildTemplateExpression()
export const getElementUUIDForEntryElementValueExpression = (given: Operand): string | undefined => {
  // Other node types may name fields too, but the answer is given only for a node that is directly
  // an `entry-element-value`. Nothing is searched deeper in the tree.
  const uuid = isExpression(given, 'entry-element-value') ? constantOf(given.elementUUID) : undefined
  // A constant can hold any value, so whatever is not a string counts as no field.
  return typeof uuid === 'string' ? uuid : undefined
}
