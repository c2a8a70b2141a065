/**
 * The vocabulary of searches in the lucene style: their trees, operators, and the tests of one value against one term.
 * It knows nothing of records and never reads search text: the page parses that, and an evaluator says what a field
 * means.
 */
import { TavrikError } from '../errors/errors'

/** Whatever else a parser notes on a node (boosts, a leading minus, quotes) has no effect. */
export interface LuceneNode {
  left?: LuceneNode | null
  operator?: string
  right?: LuceneNode | null
  field?: string
  term?: string | null
  term_min?: string | null
  term_max?: string | null
  inclusive_min?: boolean
  inclusive_max?: boolean
}
export type LuceneQuery = LuceneNode | null | undefined
export type LuceneFieldNode = LuceneNode & { field: string }
export type ValueTest = (value: unknown) => boolean

/** The field where the text named none, and the operator where it wrote none. */
export const LUCENE_IMPLICIT_KEYWORD = '<implicit>'

export interface LuceneOperator {
  compare(left: boolean, right: boolean): boolean
  /** A left side that is not met decides alone. */
  earlyReturn: boolean
}
const and: LuceneOperator = { compare: (left, right) => left && right, earlyReturn: true }
const andNot: LuceneOperator = { compare: (left, right) => left && !right, earlyReturn: true }
export const LUCENE_OPERATORS: Readonly<Record<string, LuceneOperator>> = {
  OR: { compare: (left, right) => left || right, earlyReturn: false },
  AND: and,
  'AND NOT': andNot,
  'OR NOT': { compare: (left, right) => left || !right, earlyReturn: false },
  NOT: andNot,
  [LUCENE_IMPLICIT_KEYWORD]: and,
}

export interface LuceneEvaluator<Test> {
  empty: Test
  field(node: LuceneFieldNode): Test
  join(left: Test, operator: LuceneOperator, right: Test): Test
}

/** Walks the whole tree before any record is looked at, so a fault is found where no record would get to. */
export function compileLuceneTree<Test>(node: LuceneQuery, evaluator: LuceneEvaluator<Test>): Test {
  if (!node || Object.keys(node).length === 0) return evaluator.empty
  if (node.operator) {
    if (!Object.hasOwn(LUCENE_OPERATORS, node.operator))
      throw new TavrikError('BAD_REQUEST', `Invalid operator: ${node.operator}`)
    return evaluator.join(
      compileLuceneTree(node.left, evaluator),
      LUCENE_OPERATORS[node.operator] as LuceneOperator,
      compileLuceneTree(node.right, evaluator),
    )
  }
  if (node.left) return compileLuceneTree(node.left, evaluator)
  if (!node.field) throw new TavrikError('BAD_REQUEST', 'Invalid query expression')
  return evaluator.field(node as LuceneFieldNode)
}

/** The test of one record. What an empty query matches is the caller's own rule. */
export function compileLuceneTest<Item>(
  query: LuceneQuery,
  { field, isEmptyMet }: { field(node: LuceneFieldNode): (item: Item) => boolean; isEmptyMet: boolean },
): (item: Item) => boolean {
  return compileLuceneTree<(item: Item) => boolean>(query, {
    empty: () => isEmptyMet,
    field,
    join:
      (left, { compare, earlyReturn }, right) =>
      item => {
        const isLeftMet = left(item)
        return (isLeftMet || !earlyReturn) && compare(isLeftMet, right(item))
      },
  })
}

const never: ValueTest = () => false
const lowerText = (value: unknown) => String(value ?? '').toLowerCase()

/** A star counts at the ends of the term only. */
export function getLuceneStringFilter({ term }: LuceneNode): ValueTest {
  const written = lowerText(term)
  if (!written) return never
  const hasOpenStart = written.startsWith('*')
  const hasOpenEnd = written.endsWith('*')
  const text = written.slice(Number(hasOpenStart), hasOpenEnd ? -1 : undefined)
  if (hasOpenStart === hasOpenEnd) return value => lowerText(value).includes(text)
  return hasOpenStart ? value => lowerText(value).endsWith(text) : value => lowerText(value).startsWith(text)
}

export function getLuceneBooleanFilter({ term }: LuceneNode): ValueTest {
  const written = lowerText(term)
  return written === 'true' || written === 'false' ? value => value === (written === 'true') : never
}

type Comparator = (value: number, other: number) => boolean
/** Longer signs first. */
const signs: readonly (readonly [string, Comparator])[] = [
  ['>=', (value, other) => value >= other],
  ['<=', (value, other) => value <= other],
  ['>', (value, other) => value > other],
  ['<', (value, other) => value < other],
]
export function parseLuceneRelationalOperator(text: string): { comparator: Comparator; value: string } {
  for (const [sign, comparator] of signs)
    if (text.startsWith(sign)) return { comparator, value: text.slice(sign.length) }
  return { comparator: (value, other) => value === other, value: text.replace(/^=/, '') }
}

/** NaN, on any side, meets nothing. */
export function getLuceneNumberRangeFilter(
  range: { min: number; max: number } & Pick<LuceneNode, 'inclusive_min' | 'inclusive_max'>,
) {
  const { min, max, inclusive_min, inclusive_max } = range
  const isSaid = typeof inclusive_min === 'boolean' && typeof inclusive_max === 'boolean'
  const hasMin = isSaid && inclusive_min
  const hasMax = isSaid && inclusive_max
  return (value: number): boolean => (hasMin ? value >= min : value > min) && (hasMax ? value <= max : value < max)
}

/** `read` answers NaN for what is no number. */
export const makeLuceneNumberFilter =
  (read: (value: unknown) => number) =>
  (node: LuceneNode): ValueTest => {
    if (node.term_min) {
      const isInside = getLuceneNumberRangeFilter({ ...node, min: read(node.term_min), max: read(node.term_max) })
      return value => isInside(read(value))
    }
    const { comparator, value: rest } = parseLuceneRelationalOperator(String(node.term ?? ''))
    const number = read(rest)
    return Number.isNaN(number) ? never : value => comparator(read(value), number)
  }

/** Browsers take the 30th of February for a day in March. */
function isDay(text: string): boolean {
  const time = Date.parse(text)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text)
}

/** Only dates in ISO form: what browsers make of other texts, such as "room 5", differs and is never meant. */
export function readInstant(value: unknown): number {
  if (typeof value === 'number') return value
  if (value instanceof Date) return value.getTime()
  const [text, day] = /^(\d{4}(?:-\d\d(?:-\d\d)?)?)(?:(?<=-\d\d-\d\d)[T ].+)?$/.exec(String(value)) ?? []
  return text && day && isDay(day) ? Date.parse(text) : Number.NaN
}

/** Nobody looks for what is more than any number. */
function readNumber(value: unknown): number {
  const number = Number.parseFloat(String(value))
  return Number.isFinite(number) ? number : Number.NaN
}

export const getLuceneNumberFilter = makeLuceneNumberFilter(readNumber)
export const getLuceneDateFilter = makeLuceneNumberFilter(readInstant)
