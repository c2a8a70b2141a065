/** How a value is compared with what a filter term asks for. Upper and lower case never matter. */
import type { FilterTermModus } from '../constants/data-model/filters'
import type { ValueKind } from '../elements/element-categories'
import { TavrikError } from '../errors/errors'
import { spend, spendLetters } from '../utils/effort'

export type ValueTest = (value: unknown) => boolean
type Modes = { readonly [Modus in FilterTermModus]?: (query: unknown, treatNilAsZero: boolean) => ValueTest }

const last = { text: '', inSmallLetters: '' }
/** The terms of a filter ask the same long text one after the other: its letters are turned once for all of them. */
function toSmallLetters(text: string): string {
  spendLetters(text)
  if (text !== last.text) {
    last.inSmallLetters = text.toLowerCase()
    last.text = text
  }
  return last.inSmallLetters
}
const asText = (value: unknown) => toSmallLetters(String(value ?? ''))
const asNumber = (value: unknown) => (typeof value === 'number' ? value : Number.parseFloat(String(value)))
function asList(value: unknown): readonly unknown[] {
  const list = (value ?? []) as readonly unknown[]
  spend(1 + list.length)
  return list
}
const asMember = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() : value)

const textModes: Modes = {
  equals: query => {
    const wanted = asText(query)
    return value => asText(value) === wanted
  },
  contains: query => {
    const wanted = asText(query)
    return value => typeof value === 'string' && toSmallLetters(value).includes(wanted)
  },
  startsWith: query => {
    const wanted = asText(query)
    return value => asText(value).startsWith(wanted)
  },
  endsWith: query => {
    const wanted = asText(query)
    return value => asText(value).endsWith(wanted)
  },
  isEmpty: () => value => String(value ?? '') === '',
}

const makeMemberTest = (query: unknown) => {
  const wanted = new Set(asList(query).map(asMember))
  return { wanted, isWanted: (member: unknown) => wanted.has(asMember(member)) }
}
const listModes: Modes = {
  equals: query => {
    const { wanted, isWanted } = makeMemberTest(query)
    return value => asList(value).every(isWanted) && new Set(asList(value).map(asMember)).size === wanted.size
  },
  contains: query => {
    const { wanted, isWanted } = makeMemberTest(query)
    return value => wanted.size === 0 || asList(value).some(isWanted)
  },
  isEmpty: () => value => asList(value).length === 0,
}

const numberModes: Modes = {
  ...textModes,
  equals: query => {
    const wanted = asNumber(query)
    return value => asNumber(value) === wanted
  },
  contains: () => () => false,
  greaterOrEqual: (query, treatNilAsZero) => {
    const wanted = asNumber(query)
    return value => (treatNilAsZero || value != null) && (asNumber(value) || 0) >= wanted
  },
  lessOrEqual: (query, treatNilAsZero) => {
    const wanted = asNumber(query)
    return value => (treatNilAsZero || value != null) && (asNumber(value) || 0) <= wanted
  },
  isEmpty: () => value => value == null,
}

export interface Comparison {
  query: unknown
  primaryType: ValueKind
  modusServerName: string
  /** Without it an absent number is neither above nor below anything. */
  treatNilAsZero?: boolean
}
let isStrict = false
/** Throws for a way to compare that nobody knows, in all that is compiled. */
export function withKnownModes<T>(compile: () => T): T {
  const around = isStrict
  isStrict = true
  try {
    return compile()
  } finally {
    isStrict = around
  }
}

/** Works out once what many values are compared with. */
export function compileModus({ query, primaryType, modusServerName, treatNilAsZero = true }: Comparison): ValueTest {
  const isNumber = primaryType === 'float' || primaryType === 'integer'
  const modes = primaryType === 'array' ? listModes : isNumber ? numberModes : textModes
  const compile = Object.hasOwn(modes, modusServerName) ? modes[modusServerName as FilterTermModus] : undefined
  if (!compile && isStrict) throw new TavrikError('API_VALIDATION_FAILED', 'The filter compares in no known way')
  // No editor offers the others; a view whose filter holds one loses no entries.
  return compile ? compile(query, treatNilAsZero) : () => true
}
