/** Works out the value that a formula gives for an entry. */
import { mapValues, omit, pick } from 'es-toolkit'
import type { EntryMap, EntryValues, ListEntry } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import type { ExpressionType } from '../constants/data-model/expressions'
import type { TextType } from '../constants/data-model/fields'
import { toISODateString } from '../dates/days'
import { getDateDisplayString } from '../dates/display'
import { addToMoment, type DurationUnit } from '../dates/durations'
import { getZone, readMoment } from '../dates/zones'
import { elementcategoriesById } from '../elements/element-categories'
import { hasFormula } from '../elements/elements'
import { toValue, typeNameOf } from '../entries/rules'
import type { EntryTest } from '../filters/context'
import type { FilterTree } from '../filters/filter-tree'
import type { DateFormat, TimeFormat } from '../formats/dates'
import type { DecimalFormat } from '../formats/numbers'
import { escapeHtml } from '../text/escape'
import { addNumbers, getLastingNumberText, withoutBinaryRest } from '../text/numbers'
import { withoutMarkup } from '../text/without-markup'
import { spend, spendLetters } from '../utils/effort'
import { constantOf, type ExpressionNode, isNode } from './nodes'
import { type Fields, findNamedField, referencedListIdOf } from './reads'

/**
 * The evaluator's access to lists, entries and filters goes through this object, and evaluation is
 * synchronous. What a formula needs must therefore be at hand before it starts.
 */
export interface FormulaData {
  fields(listId: number): Fields | undefined
  /** Undefined where they may not be read. */
  entries(listId: number): Pick<EntryMap, 'get'> | undefined
  /** Gives the same test for the same filter. */
  matching(filter: FilterTree, listId: number): EntryTest
  decimalFormat: DecimalFormat
  /** Where an expression names entries by other nodes than a formula does. */
  find?(node: ExpressionNode): ListEntry | undefined
  /** For what happens at a moment. */
  triggeredAt?: string
  timezone?: string | null
}

/**
 * Handed down through the recursion and not changed in place. A step that needs another
 * `reference` or `escape` spreads it into a new object, so sibling nodes don't see each other's
 * settings.
 */
interface Scope {
  data: FormulaData
  /** The one whose formula it is. */
  entry?: ListEntry
  /** The one of which something is asked. */
  reference?: ListEntry
  /**
   * Applied by the nodes that write texts, numbers, dates and category names. The value of a
   * `constant` node doesn't pass through it, so the fixed parts of a template stand in the result
   * as they were given.
   */
  escape(text: string): string
  /** In letters. */
  maxTextLength: number
}

/**
 * Values lie flat on the entry under the field's uuid and a name: the number of a field `hours` is
 * under `hours_number`. The type is asserted and not checked, so the caller must ask for the type
 * that belongs to the key.
 */
const read = <Value>(entry: ListEntry | undefined, { uuid }: ListElement, key: string) =>
  entry?.[`${uuid}_${key}` as keyof ListEntry] as Value | null | undefined

/**
 * The two iteration nodes are answered from the scope, other nodes by `data.find` if there is one.
 * Outside of an iteratee `reference` is not set, so a references iteration entry gives undefined
 * there.
 */
function findEntry(node: unknown, { data, entry, reference }: Scope): ListEntry | undefined {
  if (!isNode(node)) return undefined
  if (node.type === 'formula-iteration-entry') return entry
  return node.type === 'references-iteration-entry' ? reference : data.find?.(node)
}
/** A field, and the entry whose value is meant. */
function findField(node: unknown, scope: Scope) {
  // What is no node is read as one without operands. Both lookups then find nothing, and the
  // result is undefined instead of an error.
  const { entryIdentifiers, elementUUID } = isNode(node) ? node : ({} as Partial<ExpressionNode>)
  const entry = findEntry(entryIdentifiers, scope)
  // The field is looked up in the list of the entry just found. In an iteratee that is the list of
  // the reference, which can be another one than that of the formula.
  const element = entry && findNamedField(scope.data.fields(entry.listId), constantOf(elementUUID))
  return element && { entry, element }
}

/** Archived entries count as long as a field holds them: a finished job stays on its invoice. */
function findReferences({ references, filter }: ExpressionNode, { data, ...scope }: Scope): ListEntry[] {
  // `references` doesn't hold the entries. It names a field, and the uuids are read from the value
  // of that field further down.
  const field = findField(references, { data, ...scope })
  const listId = field && referencedListIdOf(field.element)
  const entries = listId === undefined ? undefined : data.entries(listId)
  // An unknown field, a field that refers to no list and a list that may not be read all give an
  // empty array. A count is then 0 and joined text is empty.
  if (!field || !entries) return []
  const tree = constantOf(filter) as FilterTree | undefined
  // The test is fetched once, before the loop. Without a filter every entry passes.
  const matches = tree ? data.matching(tree, listId as number) : () => true
  const uuids = read<string[]>(field.entry, field.element, 'references') ?? []
  // Counted before the lookup, so uuids that lead to no entry cost as much as the others.
  spend(uuids.length)
  // Keeps the order in which the field holds the uuids, and a uuid that stands there twice gives
  // its entry twice. Missing entries and those that the filter refuses drop out.
  return uuids.flatMap(uuid => {
    const entry = entries.get(uuid)
    return entry && matches(entry) ? entry : []
  })
}
/** To write one takes as long as many other nodes. */
const stepsPerDate = 50
const stepsPerNumber = 50
/** In letters. Texts of formulas that are made of texts could grow without end. */
const maxFormulaLength = 10_000
/** The same, for what is written once. A field takes less, and refuses more with a word. */
const maxWrittenLength = 2_000_000
function join(
  { maxTextLength }: Scope,
  pieces: readonly unknown[],
  write: (piece: never) => unknown,
  separator = '',
): string {
  let text = ''
  for (const [index, piece] of pieces.entries()) {
    // The separator goes before each piece but the first, so 'a' and 'b' with ', ' give 'a, b'. A
    // piece that gives null or undefined adds nothing itself, but its separator stays.
    const written = (index ? separator : '') + String(write(piece as never) ?? '')
    spendLetters(written)
    text += written
    // Checked after each piece so that the remaining ones are not evaluated once the text is full.
    // A text of exactly the maximum length is not cut.
    if (text.length > maxTextLength) return text.slice(0, maxTextLength)
  }
  return text
}

/**
 * `entry` stays the same while `reference` changes with each turn. In nested aggregates the inner
 * one sets its own `reference`, so a references iteration entry means the nearest enclosing one.
 */
const askEach = (node: ExpressionNode, scope: Scope): unknown[] =>
  findReferences(node, scope).map(reference => evaluate(node.iteratee, { ...scope, reference }))

const listOf = (nodes: unknown): unknown[] => (Array.isArray(nodes) ? nodes : [])
/** What people have not filled in counts as 0. What could not be worked out is no number. */
function numberOf(node: unknown, scope: Scope): number {
  const value = evaluate(node, scope)
  if (value !== undefined && value !== null) return Number(value)
  // An operand that was left out of the tree is no node and counts as 0.
  if (!isNode(node)) return 0
  const field = node.type === 'entry-element-value' ? findField(node, scope)?.element : undefined
  // An empty field that people fill in gives 0, so 90 less that field is 90. An empty field with a
  // formula gives NaN, as does a field that is not found. NaN passes through the arithmetic, and
  // `evaluateFormula` ends it as null.
  return field && !hasFormula(field) ? 0 : Number.NaN
}

const aggregateNumbers: Readonly<Record<string, (numbers: readonly number[]) => number>> = {
  sum: addNumbers,
  // `reduce` has no start value here and throws on an empty array. The caller must not ask for
  // `min` or `max` without numbers, and it checks that before the call.
  min: numbers => numbers.reduce((least, number) => Math.min(least, number)),
  max: numbers => numbers.reduce((most, number) => Math.max(most, number)),
  avg: numbers => addNumbers(numbers) / numbers.length,
}
/**
 * For the sets [1, 2] and [2, 3] the counts are 1, 2 and 1. The union is then [1, 2, 3], the
 * intersection [2] and the symmetric difference [1, 3]. With more than two sets the last one means
 * the members that stand in exactly one of them.
 */
const aggregateSets: Readonly<Record<string, (sets: readonly (readonly number[])[]) => number[]>> = {
  union: sets => [...countSets(sets).keys()],
  intersection: sets => membersOf(sets, sets.length),
  'symmetric-difference': sets => membersOf(sets, 1),
}
/** In how many of them each member stands. */
function countSets(sets: readonly (readonly number[])[]): Map<number, number> {
  const counts = new Map<number, number>()
  for (const set of sets) {
    spend(set.length)
    // `new Set` makes a member that is repeated within one set count once. Otherwise [2, 2] and
    // [3] would give 2 a count of two and place it in the intersection. A Map keeps the order of
    // first insertion, which becomes the order of the results.
    for (const id of new Set(set)) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  return counts
}
const membersOf = (sets: readonly (readonly number[])[], wanted: number) =>
  [...countSets(sets)].flatMap(([id, count]) => (count === wanted ? id : []))

interface DateValue {
  date?: string | null
  endDate?: string | null
  hasTime?: boolean | null
  duration?: string | null
}
/**
 * A date can come from three places: written out in the node, moved by a duration, or stored in a
 * field of an entry. Any node of another type is treated as naming a field, and its parts are
 * undefined if none is found.
 */
function readDate(node: unknown, scope: Scope): DateValue {
  if (!isNode(node)) return {}
  const { triggeredAt, timezone } = scope.data
  if (node.type === 'date-element-value') {
    const value = mapValues(pick(node, ['date', 'endDate', 'hasTime', 'duration']), constantOf) as DateValue
    // The moment of the trigger is no constant, so its date has to be filled in from
    // `triggeredAt`. `hasTime` and the timezone decide how that moment is written as a date.
    const isNow = isNode(node.date) && node.date.type === 'automation-trigger-timestamp'
    if (!isNow || !triggeredAt) return value
    return { ...value, date: toISODateString({ date: Date.parse(triggeredAt), hasTime: value.hasTime, timezone }) }
  }
  if (node.type === 'add-duration-to-date-element-value') {
    // Calls itself for the inner value, so durations can be nested and add up. `hasTime` is taken
    // out because `move` needs it both to read and to write the date.
    const { hasTime, ...value } = readDate(node.value, scope)
    // Without a duration the date is moved by 0 days.
    const { amount = 0, unit = 'day' } = (constantOf(node.duration) ?? {}) as { amount?: number; unit?: DurationUnit }
    const zone = getZone(timezone)
    const move = (date: string | null | undefined) => {
      const moment = date ? readMoment(date, zone, hasTime) : null
      // A date that is missing or can't be read stays null through both steps, so a value without
      // an end date gets none.
      const later = moment === null ? null : addToMoment(moment, amount, unit, zone)
      return later === null ? null : toISODateString({ date: later, hasTime, timezone })
    }
    return { ...value, hasTime, date: move(value.date), endDate: move(value.endDate) }
  }
  const field = findField(node, scope)
  const find = <Value>(key: string) => field && read<Value>(field.entry, field.element, key)
  return {
    date: find<string>('date'),
    endDate: find<string>('endDate'),
    hasTime: find<boolean>('hasTime'),
    duration: find<string>('duration'),
  }
}

/**
 * Types that are not listed give undefined in `evaluate`. Whole field values such as
 * `date-element-value` are among them: `evaluateValue` and `readDate` take those apart.
 */
const evaluateByType: { readonly [Type in ExpressionType]?: (node: ExpressionNode, scope: Scope) => unknown } = {
  constant: ({ value }) => value,
  template: ({ values }, scope) => join(scope, listOf(values), node => evaluate(node, scope)),
  // Where a number or categories are asked for.
  'entry-element-value'(node, scope) {
    const field = findField(node, scope)
    // `??` lets a number of 0 stand. The categories are read only if there is no number.
    return field && (read(field.entry, field.element, 'number') ?? read(field.entry, field.element, 'categories'))
  },
  'format-textfield-element-value'({ value }, scope) {
    const field = findField(value, scope)
    const text = (field && read<string>(field.entry, field.element, 'text')) ?? ''
    spendLetters(text)
    const isHtml = field && read(field.entry, field.element, 'textType') === 'html'
    // Compares the function itself, so this works only while the scope holds the very function
    // from `escapes`. HTML that goes into HTML is returned whole, since escaping would show its
    // tags as text and cutting could end inside one.
    if (isHtml && scope.escape === escapes.html) return text
    return field && scope.escape((isHtml ? withoutMarkup(withAddresses(text)) : text).slice(0, scope.maxTextLength))
  },
  'format-number-element-value'({ value }, scope) {
    const number = evaluate(value, scope) as number | null | undefined
    // A number that is calculated in place, such as a sum, belongs to no field and has no format
    // of its own. It is written in the integer format.
    const listElement = findField(value, scope)?.element ?? { elementData: { format: { name: 'integer' } } }
    const { decimalFormat } = scope.data
    spend(stepsPerNumber)
    // Divided by nothing it is endless.
    return Number.isFinite(number) ? scope.escape(getLastingNumberText({ decimalFormat, number, listElement })) : ''
  },
  'format-date-element-value'({ value, dateFormat, timeFormat, locale, timezone }, scope) {
    const { date, ...rest } = readDate(value, scope)
    spend(stepsPerDate)
    const text = getDateDisplayString({
      startDate: date,
      ...rest,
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
    // The categories with their names are under `categories_sort`. The key `categories`, used for
    // calculating, holds numbers.
    const categories = (field && read<Category[]>(field.entry, field.element, 'categories_sort')) ?? []
    spend(categories.length)
    return scope.escape(join(scope, categories, ({ name }: Category) => name, ', '))
  },
  'format-entry-identifiers': ({ entryIdentifiers }, scope) => findEntry(entryIdentifiers, scope)?.id,
  'format-entry-references': (node, scope) =>
    join(
      scope,
      findReferences(node, scope),
      (reference: ListEntry) => evaluate(node.iteratee, { ...scope, reference }),
      String(constantOf(node.separator) ?? ''),
    ),
  'count-entry-references': (node, scope) => findReferences(node, scope).length,
  'aggregate-entry-references-to-number'(node, scope) {
    const operator = String(constantOf(node.operator))
    // Empty values are left out here and don't count as 0, unlike in `numberOf`: the average of 4,
    // nothing and 8 is 6, not 4.
    const numbers = askEach(node, scope).filter((value): value is number => Number.isFinite(value))
    // Guards the entries of `aggregateNumbers` that can't take an empty list: `min` and `max`
    // would throw and `avg` would divide by zero. Only `sum` is passed an empty one. An unknown
    // operator gives undefined.
    return numbers.length || operator === 'sum' ? aggregateNumbers[operator]?.(numbers) : null
  },
  'aggregate-entry-references-to-categories': (node, scope) =>
    aggregateSets[String(constantOf(node.operator))]?.(askEach(node, scope).map(ids => listOf(ids) as number[])),
  'add-numbers': ({ addends }, scope) => addNumbers(listOf(addends).map(node => numberOf(node, scope))),
  'subtract-numbers': ({ minuend, subtrahend }, scope) =>
    addNumbers([numberOf(minuend, scope), -numberOf(subtrahend, scope)]),
  'multiply-numbers': ({ factors }, scope) =>
    listOf(factors).reduce<number>((product, node) => product * numberOf(node, scope), 1),
  'divide-numbers': ({ dividend, divisor }, scope) => numberOf(dividend, scope) / numberOf(divisor, scope),
  'exponentiate-number': ({ base, exponent }, scope) => numberOf(base, scope) ** numberOf(exponent, scope),
}

function evaluate(node: unknown, scope: Scope): unknown {
  // Each visit counts, even of an operand that is missing, so the effort grows with the tree and
  // with the references for which an iteratee is evaluated again.
  spend(1)
  return isNode(node) ? evaluateByType[node.type]?.(node, scope) : undefined
}

/** Where only words are left, a link says where it led. */
const withAddresses = (html: string): string =>
  html.replace(/<a [^<>]*>[^<>]*<\/a>/gi, link => {
    const [, address = ''] = /href="([^"]*)"/i.exec(link) ?? []
    // A link whose text already ends with its address stays as it is, so the address doesn't
    // appear twice. Without an `href` the address is empty, the test holds too, and nothing is
    // added.
    return link.endsWith(`${address}</a>`) ? link : `${link} (${address})`
  })
/**
 * Escaping comes first. In the other order the line break tags would be escaped along with the
 * text.
 */
const linesToMarkup = (text: string) => escapeHtml(text).replaceAll('\n', '<br>')
const escapeMarkdown = (text: string) => escapeHtml(text).replace(/[\\`*_[\]{}#|~$]/g, '\\$&')
/**
 * Plain text has no entry. The lookup then gives undefined, and callers fall back to a function
 * that returns the text unchanged.
 */
const escapes: Readonly<Record<string, Scope['escape']>> = { html: linesToMarkup, markdown: escapeMarkdown }

/** Without an entry the values are those of a field for which nothing can be worked out. */
export function evaluateFormula(
  element: ListElement,
  expression: object,
  entry: ListEntry | undefined,
  data: FormulaData,
): EntryValues {
  const { uuid } = element
  // The root node is not evaluated itself. Its operands are picked by the type of the field, so
  // `number`, `categories` or `text` is read whatever the root calls itself.
  const root: Readonly<Record<string, unknown>> = { ...expression }
  const find = (operand: string, write: Scope['escape'] = text => text) =>
    entry && evaluate(root[operand], { data, entry, escape: write, maxTextLength: maxFormulaLength })
  const typeName = typeNameOf(element)
  if (typeName === 'Number') {
    const number = find('number')
    // NaN and the endless results of a division by zero are both stored as null.
    return toValue(`${uuid}_number`, Number.isFinite(number) ? withoutBinaryRest(number as number) : null)
  }
  if (typeName === 'Categories') return toValue(`${uuid}_categories`, listOf(find('categories')) as number[])
  const textType = (constantOf(root.textType) ?? 'plain') as TextType
  return {
    ...toValue(`${uuid}_text`, String(find('text', escapes[textType]) ?? '')),
    ...toValue(`${uuid}_textType`, textType),
  }
}

const plainScope = (data: FormulaData): Scope => ({
  data,
  escape: text => text,
  maxTextLength: maxWrittenLength,
})
/** A text in which values of entries stand. */
export const evaluateText = (node: unknown, data: FormulaData): string => String(evaluate(node, plainScope(data)) ?? '')

/** The field whose value it takes over as it is. */
export function findSource(value: unknown, data: FormulaData): ListElement | undefined {
  // A number field gets its value wrapped in a `number-element-value`, so one layer is taken off.
  // Below it only a bare `entry-element-value` counts: with a calculation around it the value is
  // not taken over as it is.
  const node = isNode(value) && value.type === 'number-element-value' ? value.number : value
  return isNode(node) && node.type === 'entry-element-value' ? findField(node, plainScope(data))?.element : undefined
}

/** What a value node stands for, by the names that values have in such a field. */
export function evaluateValue(node: unknown, data: FormulaData): Readonly<Record<string, unknown>> {
  const scope = plainScope(data)
  if (!isNode(node)) return {}
  const { text, textType, number, references } = node
  switch (node.type) {
    case 'textfield-element-value': {
      // The type is needed before the text, because it decides how the values inside are escaped.
      const type = (constantOf(textType) ?? 'plain') as TextType
      return { text: String(evaluate(text, { ...scope, escape: escapes[type] ?? scope.escape }) ?? ''), textType: type }
    }
    case 'number-element-value': {
      const value = evaluate(number, scope)
      return { number: Number.isFinite(value) ? withoutBinaryRest(value as number) : null }
    }
    case 'link-element-value':
      return { link: String(evaluate(node.link, scope) ?? '') }
    case 'date-element-value':
    case 'add-duration-to-date-element-value':
      return { ...readDate(node, scope) }
    case 'references-element-value': {
      const isList = isNode(references) && references.type === 'entry-references-array'
      // Entries that are not found drop out of the list. If the operand is no array of entries,
      // the result is undefined and the next line uses the constant, or an empty list.
      const entries = isList ? listOf(references.values).flatMap(each => findEntry(each, scope)?.uuid ?? []) : undefined
      return { references: entries ?? constantOf(references) ?? [] }
    }
    case 'entry-element-value': {
      const field = findField(node, scope)
      // The definition of the field's category names the parts of its value. Each name gets a key,
      // with undefined where the entry holds nothing. Without a field the result has no keys.
      const names = field
        ? Object.keys(elementcategoriesById[field.element.elementcategory].businessDataDefinition)
        : []
      return Object.fromEntries(names.map(name => [name, field && read(field.entry, field.element, name)]))
    }
    default:
      // Checkboxes, categories, persons and the like are fixed.
      return mapValues(omit(node, ['type']), constantOf)
  }
}
