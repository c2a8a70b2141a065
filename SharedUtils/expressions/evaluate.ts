/** Works out the value that a formula gives for an entry. */
import { sumBy, uniq } from 'es-toolkit'
import type { EntryMap, EntryValues, ListEntry } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import type { ExpressionType } from '../constants/data-model/expressions'
import type { TextType } from '../constants/data-model/fields'
import { getDateDisplayString } from '../dates/display'
import { toValue, typeNameOf } from '../entries/rules'
import type { EntryTest } from '../filters/context'
import type { FilterTree } from '../filters/filter-tree'
import type { DateFormat, TimeFormat } from '../formats/dates'
import type { DecimalFormat } from '../formats/numbers'
import { escapeHtml } from '../text/escape'
import { getFormattedNumberText } from '../text/numbers'
import { constantOf, type ExpressionNode, isNode } from './nodes'
import { type Fields, referencedListIdOf } from './reads'

export interface FormulaData {
  fields(listId: number): Fields | undefined
  /** Undefined where they may not be read. */
  entries(listId: number): Pick<EntryMap, 'get'> | undefined
  /** Gives the same test for the same filter. */
  matching(filter: FilterTree, listId: number): EntryTest
  decimalFormat: DecimalFormat
}

interface Scope {
  data: FormulaData
  /** The one whose formula it is. */
  entry: ListEntry
  /** The one of which something is asked. */
  reference?: ListEntry
  escape(text: string): string
}

const read = <Value>(entry: ListEntry | undefined, { uuid }: ListElement, key: string) =>
  entry?.[`${uuid}_${key}` as keyof ListEntry] as Value | null | undefined

function findEntry(node: unknown, { entry, reference }: Scope): ListEntry | undefined {
  return isNode(node) && node.type === 'references-iteration-entry' ? reference : entry
}
/** A field, and the entry whose value is meant. */
function findField(node: unknown, scope: Scope) {
  const { entryIdentifiers, elementUUID } = isNode(node) ? node : ({} as Partial<ExpressionNode>)
  const entry = findEntry(entryIdentifiers, scope)
  const element = entry && scope.data.fields(entry.listId)?.[constantOf(elementUUID) as string]
  return element && { entry, element }
}

/** Archived entries don't count. */
function findReferences({ references, filter }: ExpressionNode, { data, ...scope }: Scope): ListEntry[] {
  const field = findField(references, { data, ...scope })
  const listId = field && referencedListIdOf(field.element)
  const entries = listId === undefined ? undefined : data.entries(listId)
  if (!field || !entries) return []
  const tree = constantOf(filter) as FilterTree | undefined
  const matches = tree ? data.matching(tree, listId as number) : () => true
  return (read<string[]>(field.entry, field.element, 'references') ?? []).flatMap(uuid => {
    const entry = entries.get(uuid)
    return entry && !entry.deprecated_at && matches(entry) ? entry : []
  })
}
/** Texts that are made of texts could grow without end. */
const longestText = 50_000
function join(pieces: readonly unknown[], write: (piece: never) => unknown, separator = ''): string {
  let text = ''
  for (const [index, piece] of pieces.entries()) {
    text += (index ? separator : '') + String(write(piece as never) ?? '')
    if (text.length > longestText) return text.slice(0, longestText)
  }
  return text
}

const askEach = (node: ExpressionNode, scope: Scope): unknown[] =>
  findReferences(node, scope).map(reference => evaluate(node.iteratee, { ...scope, reference }))

const listOf = (nodes: unknown): unknown[] => (Array.isArray(nodes) ? nodes : [])
/** Empty counts as 0. */
const numberOf = (node: unknown, scope: Scope) => Number(evaluate(node, scope) ?? 0)

const aggregateNumbers: Readonly<Record<string, (numbers: readonly number[]) => number>> = {
  sum: numbers => sumBy(numbers, number => number),
  min: numbers => numbers.reduce((least, number) => Math.min(least, number)),
  max: numbers => numbers.reduce((most, number) => Math.max(most, number)),
  avg: numbers => sumBy(numbers, number => number) / numbers.length,
}
const aggregateSets: Readonly<Record<string, (sets: readonly (readonly number[])[]) => number[]>> = {
  union: sets => uniq(sets.flat()),
  intersection: sets => uniq(sets[0] ?? []).filter(id => sets.every(set => set.includes(id))),
  'symmetric-difference': sets => uniq(sets.flat()).filter(id => sets.filter(set => set.includes(id)).length === 1),
}

const evaluateByType: { readonly [Type in ExpressionType]?: (node: ExpressionNode, scope: Scope) => unknown } = {
  constant: ({ value }) => value,
  template: ({ values }, scope) => join(listOf(values), node => evaluate(node, scope)),
  // Where a number or categories are asked for.
  'entry-element-value'(node, scope) {
    const field = findField(node, scope)
    return field && (read(field.entry, field.element, 'number') ?? read(field.entry, field.element, 'categories'))
  },
  'format-textfield-element-value'({ value }, scope) {
    const field = findField(value, scope)
    const key = field && read(field.entry, field.element, 'textType') === 'html' ? 'searchText' : 'text'
    return field && scope.escape(read<string>(field.entry, field.element, key) ?? '')
  },
  'format-number-element-value'({ value }, scope) {
    const number = evaluate(value, scope) as number | null | undefined
    const listElement = findField(value, scope)?.element ?? { elementData: { format: { name: 'integer' } } }
    const { decimalFormat } = scope.data
    return number == null ? '' : scope.escape(getFormattedNumberText({ decimalFormat, number, listElement }))
  },
  'format-date-element-value'({ value, dateFormat, timeFormat, locale, timezone }, scope) {
    const field = findField(value, scope)
    if (!field) return ''
    const find = <Value>(key: string) => read<Value>(field.entry, field.element, key)
    const text = getDateDisplayString({
      startDate: find<string>('date'),
      endDate: find<string>('endDate'),
      duration: find<string>('duration'),
      hasTime: find<boolean>('hasTime'),
      timezone: constantOf(timezone) as string | undefined,
      locale: constantOf(locale) as string | undefined,
      userSettings: {
        dateFormat: (constantOf(dateFormat) ?? 'YYYY-MM-DD') as DateFormat,
        timeFormat: (constantOf(timeFormat) ?? 'HH:mm') as TimeFormat,
      },
    })
    return scope.escape(text ?? '')
  },
  'format-categories-element-value'({ value }, scope) {
    const field = findField(value, scope)
    const categories = field && read<Category[]>(field.entry, field.element, 'categories_sort')
    return scope.escape((categories ?? []).map(({ name }) => name).join(', '))
  },
  'format-entry-identifiers': ({ entryIdentifiers }, scope) => findEntry(entryIdentifiers, scope)?.id,
  'format-entry-references': (node, scope) =>
    join(
      findReferences(node, scope),
      (reference: ListEntry) => evaluate(node.iteratee, { ...scope, reference }),
      String(constantOf(node.separator) ?? ''),
    ),
  'count-entry-references': (node, scope) => findReferences(node, scope).length,
  'aggregate-entry-references-to-number'(node, scope) {
    const operator = String(constantOf(node.operator))
    const numbers = askEach(node, scope).filter(value => typeof value === 'number')
    return numbers.length || operator === 'sum' ? aggregateNumbers[operator]?.(numbers) : null
  },
  'aggregate-entry-references-to-categories': (node, scope) =>
    aggregateSets[String(constantOf(node.operator))]?.(askEach(node, scope).map(ids => listOf(ids) as number[])),
  'add-numbers': ({ addends }, scope) => sumBy(listOf(addends), node => numberOf(node, scope)),
  'subtract-numbers': ({ minuend, subtrahend }, scope) => numberOf(minuend, scope) - numberOf(subtrahend, scope),
  'multiply-numbers': ({ factors }, scope) =>
    listOf(factors).reduce<number>((product, node) => product * numberOf(node, scope), 1),
  'divide-numbers': ({ dividend, divisor }, scope) => numberOf(dividend, scope) / numberOf(divisor, scope),
  'exponentiate-number': ({ base, exponent }, scope) => numberOf(base, scope) ** numberOf(exponent, scope),
}

const evaluate = (node: unknown, scope: Scope): unknown =>
  isNode(node) ? evaluateByType[node.type]?.(node, scope) : undefined

const escapeMarkdown = (text: string) => escapeHtml(text).replace(/[\\`*_[\]{}#|~$]/g, '\\$&')
const escapes: Readonly<Record<string, Scope['escape']>> = { html: escapeHtml, markdown: escapeMarkdown }

/** Without an entry the values are those of a field for which nothing can be worked out. */
export function evaluateFormula(
  element: ListElement,
  expression: object,
  entry: ListEntry | undefined,
  data: FormulaData,
): EntryValues {
  const { uuid } = element
  const root: Readonly<Record<string, unknown>> = { ...expression }
  const find = (operand: string, write: Scope['escape'] = text => text) =>
    entry && evaluate(root[operand], { data, entry, escape: write })
  const typeName = typeNameOf(element)
  if (typeName === 'Number') {
    const number = find('number')
    return toValue(`${uuid}_number`, Number.isFinite(number) ? (number as number) : null)
  }
  if (typeName === 'Categories') return toValue(`${uuid}_categories`, listOf(find('categories')) as number[])
  const textType = (constantOf(root.textType) ?? 'plain') as TextType
  return {
    ...toValue(`${uuid}_text`, String(find('text', escapes[textType]) ?? '')),
    ...toValue(`${uuid}_textType`, textType),
  }
}
