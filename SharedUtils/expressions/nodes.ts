/**
 * The nodes that formulas are made of: what each one gives, and of which operands it is made. Whoever builds, checks or
 * evaluates an expression goes by this table.
 */
import { isPlainObject } from 'es-toolkit'
import { type ExpressionType, expressions } from '../constants/data-model/expressions'
import { textTypes } from '../constants/data-model/fields'
import type { FieldTypeName } from '../elements/element-categories'
import { isFilterTree } from '../filters/check-tree'

export interface ExpressionNode {
  readonly type: ExpressionType
  readonly [operand: string]: unknown
}

const isText = (value: unknown) => typeof value === 'string'
const isOneOf = (values: object) => (value: unknown) => Object.values(values).includes(value)

interface Kind {
  /** Fields whose values can stand for it. */
  readonly fields?: readonly FieldTypeName[]
  /** Fixed values that can stand for it. */
  readonly fits?: (value: unknown) => boolean
}
const kinds = {
  textValue: {},
  numberValue: {},
  categoriesValue: {},
  template: {},
  /** Of a text that is put together. */
  piece: { fits: isText },
  entry: {},
  text: { fields: ['Textfield'] },
  number: { fields: ['Number'], fits: value => value === null || Number.isFinite(value) },
  date: { fields: ['Date'] },
  categories: { fields: ['Categories'], fits: value => Array.isArray(value) && value.every(Number.isInteger) },
  references: { fields: ['References', 'Subentries', 'Dependencies'] },
} as const satisfies Record<string, Kind>
export type KindName = keyof typeof kinds
export const kindsByName: Readonly<Record<KindName, Kind>> = kinds

export type Operand =
  | { readonly kind: KindName; readonly isList?: true /** Asked of each referenced entry. */; readonly ofEach?: true }
  | { readonly fits: (value: unknown) => boolean }

interface NodeType {
  readonly gives: KindName
  /** Any of them may be missing: what it would give is then empty. */
  readonly operands: Readonly<Record<string, Operand>>
}

const references = { kind: 'references' } as const
const filter = { fits: isFilterTree } as const
const isTextUpTo = (most: number) => (value: unknown) => typeof value === 'string' && value.length <= most
/** Formats are written for each entry, letter by letter. */
const format = { fits: isTextUpTo(100) } as const
const separator = { fits: isTextUpTo(10_000) } as const
const number = { kind: 'number' } as const
const numbers = { ...number, isList: true } as const

export const nodeTypes: { readonly [Type in ExpressionType]?: NodeType } = {
  'textfield-element-value': {
    gives: 'textValue',
    operands: { text: { kind: 'template' }, textType: { fits: isOneOf(textTypes) } },
  },
  'number-element-value': { gives: 'numberValue', operands: { number } },
  'categories-element-value': { gives: 'categoriesValue', operands: { categories: { kind: 'categories' } } },
  template: { gives: 'template', operands: { values: { kind: 'piece', isList: true } } },
  'formula-iteration-entry': { gives: 'entry', operands: {} },
  'references-iteration-entry': { gives: 'entry', operands: {} },
  'format-textfield-element-value': { gives: 'piece', operands: { value: { kind: 'text' } } },
  'format-number-element-value': { gives: 'piece', operands: { value: number } },
  'format-date-element-value': {
    gives: 'piece',
    operands: { value: { kind: 'date' }, dateFormat: format, timeFormat: format, locale: format, timezone: format },
  },
  'format-categories-element-value': { gives: 'piece', operands: { value: { kind: 'categories' } } },
  'format-entry-identifiers': { gives: 'piece', operands: { entryIdentifiers: { kind: 'entry' } } },
  'format-entry-references': {
    gives: 'piece',
    operands: { references, iteratee: { kind: 'template', ofEach: true }, separator, filter },
  },
  'count-entry-references': { gives: 'number', operands: { references, filter } },
  'aggregate-entry-references-to-number': {
    gives: 'number',
    operands: {
      references,
      operator: { fits: isOneOf(expressions.NUMBER_AGGREGATION_OPERATORS) },
      iteratee: { ...number, ofEach: true },
      filter,
    },
  },
  'aggregate-entry-references-to-categories': {
    gives: 'categories',
    operands: {
      references,
      operator: { fits: isOneOf(expressions.ARRAY_AGGREGATION_OPERATORS) },
      iteratee: { kind: 'categories', ofEach: true },
      filter,
    },
  },
  'add-numbers': { gives: 'number', operands: { addends: numbers } },
  'subtract-numbers': { gives: 'number', operands: { minuend: number, subtrahend: number } },
  'multiply-numbers': { gives: 'number', operands: { factors: numbers } },
  'divide-numbers': { gives: 'number', operands: { dividend: number, divisor: number } },
  'exponentiate-number': { gives: 'number', operands: { base: number, exponent: number } },
}

/** What a formula of a field gives. Fields of other types have none. */
export const kindOfFormula: { readonly [Name in FieldTypeName]?: KindName } = {
  Textfield: 'textValue',
  Number: 'numberValue',
  Categories: 'categoriesValue',
}

export const isNode = (value: unknown): value is ExpressionNode =>
  isPlainObject(value) && typeof (value as { type?: unknown }).type === 'string'
/** What a fixed operand holds. */
export const constantOf = (node: unknown): unknown =>
  isNode(node) && node.type === 'constant' ? node.value : undefined
