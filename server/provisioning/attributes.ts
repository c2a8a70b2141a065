/**
 * Attributes of SCIM resources: how they are named, found and compared. Names count in any case, and may begin with the URN
 * of their schema. Knows nothing of people and groups.
 */
import { spend } from '#shared/utils/effort'
import { ScimError } from './scim-error'

export type DirectoryResource = Record<string, unknown>

/** `emails[type eq "work"].value` */
export interface Path {
  name: string
  /** Which members of a list are meant. */
  filter?: Filter
  subName?: string
}
export type Filter = (value: unknown) => boolean

export const isResource = (value: unknown): value is DirectoryResource =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** As the key stands in this resource, in whichever case it is asked for. */
export function keyFor(resource: DirectoryResource, name: string): string {
  const wanted = name.toLowerCase()
  return Object.keys(resource).find(key => key.toLowerCase() === wanted) ?? name
}
export function attributeOf(resource: unknown, name: string): unknown {
  if (!isResource(resource)) return undefined
  const key = keyFor(resource, name)
  return Object.hasOwn(resource, key) ? resource[key] : undefined
}

/** A filter may ask for hundreds of values, of each member of a group. */
const stepsPerValue = 25

/** All that it can mean: of a list each member, and of a member with a value that value. */
function valuesAt(resource: unknown, { name, filter, subName }: Path): unknown[] {
  const value = attributeOf(resource, name)
  spend(stepsPerValue)
  const members = [value].flat().filter(each => each !== undefined && each !== null && (filter?.(each) ?? true))
  if (subName) return members.flatMap(member => attributeOf(member, subName) ?? [])
  return members.map(member =>
    Array.isArray(value) && isResource(member) ? (attributeOf(member, 'value') ?? member) : member,
  )
}

/** These count as they are written. */
const isExact = ({ name, subName }: Path) =>
  /^(id|externalId|value|\$ref)$/i.test(subName ?? name) && !/^emails$/i.test(name)

type Comparison = (one: string | number | boolean, other: string | number | boolean) => boolean
const asTexts =
  (compare: (one: string, other: string) => boolean): Comparison =>
  (one, other) =>
    typeof one === 'string' && typeof other === 'string' && compare(one, other)
const comparisons: Readonly<Record<string, Comparison>> = {
  eq: (one, other) => one === other,
  ne: (one, other) => one !== other,
  co: asTexts((one, other) => one.includes(other)),
  sw: asTexts((one, other) => one.startsWith(other)),
  ew: asTexts((one, other) => one.endsWith(other)),
  gt: (one, other) => typeof one === typeof other && one > other,
  ge: (one, other) => typeof one === typeof other && one >= other,
  lt: (one, other) => typeof one === typeof other && one < other,
  le: (one, other) => typeof one === typeof other && one <= other,
}

const tokens = /\s*(?:"(?:[^"\\]|\\.)*"|[()[\]]|\.?[^\s()[\]"]+)/y
const maxFilterLength = 2000
const maxDepth = 20

function split(text: string): string[] {
  if (text.length > maxFilterLength) throw new ScimError(400, 'invalidFilter', 'The filter is too long')
  const found: string[] = []
  tokens.lastIndex = 0
  for (let end = 0; text.slice(end).trim(); end = tokens.lastIndex) {
    const match = tokens.exec(text)
    if (!match) throw new ScimError(400, 'invalidFilter', 'The filter can not be read')
    found.push(match[0].trim())
  }
  return found
}

/** Reads one expression from the front of the tokens, and leaves the rest. */
function makeParser(rest: string[], scimType: string) {
  const refuse = () => new ScimError(400, scimType, 'The filter can not be read')
  const isNext = (word: string) => rest[0]?.toLowerCase() === word
  const take = (word?: string): string => {
    const token = rest.shift()
    if (token === undefined || (word !== undefined && token.toLowerCase() !== word)) throw refuse()
    return token
  }

  function parsePath(depth: number): Path {
    const name = take()
    if (!/^[a-z$][\w$:.-]*$/i.test(name)) throw refuse()
    // "urn:ietf:params:scim:schemas:core:2.0:User:userName"
    const plain = name.replace(/^urn:.*:(?=[^:]+$)/i, '')
    const [first = '', subName] = plain.split('.')
    if (!isNext('[')) return { name: first, subName }
    take('[')
    const filter = parseOr(depth + 1)
    take(']')
    const behind = rest[0]?.startsWith('.') ? take().slice(1) : undefined
    return { name: first, filter, subName: behind }
  }

  function parseOne(depth: number): Filter {
    if (depth > maxDepth) throw refuse()
    if (isNext('not')) {
      take()
      const inner = parseOne(depth + 1)
      return value => !inner(value)
    }
    if (isNext('(')) {
      take()
      const inner = parseOr(depth + 1)
      take(')')
      return inner
    }
    const path = parsePath(depth)
    // `emails[type eq "work"]` alone asks whether there is one.
    const isAlone = path.filter && (!rest.length || /^(and|or|\)|\])$/i.test(rest[0] as string))
    const operator = isAlone ? 'pr' : take().toLowerCase()
    if (operator === 'pr') return resource => valuesAt(resource, path).some(value => value !== '')
    const compare = Object.hasOwn(comparisons, operator) ? comparisons[operator] : undefined
    if (!compare) throw refuse()
    const wanted = parseValue(take())
    const fold = (value: unknown) => (typeof value === 'string' && !isExact(path) ? value.toLowerCase() : value)
    return resource => {
      const values = valuesAt(resource, path)
      if (wanted === null) return (operator === 'eq') === (values.length === 0)
      // Nothing differs from everything.
      if (operator === 'ne') return values.every(value => fold(value) !== fold(wanted))
      return values.some(value => compare(fold(value) as string, fold(wanted) as string))
    }
  }

  function parseValue(token: string): string | number | boolean | null {
    try {
      return JSON.parse(/^(true|false|null)$/i.test(token) ? token.toLowerCase() : token)
    } catch {
      throw refuse()
    }
  }

  function parseJoined(word: 'and' | 'or', parse: (depth: number) => Filter, depth: number): Filter[] {
    const filters = [parse(depth)]
    while (isNext(word)) {
      take()
      filters.push(parse(depth))
    }
    return filters
  }
  function parseAnd(depth: number): Filter {
    const all = parseJoined('and', parseOne, depth)
    return value => all.every(matches => matches(value))
  }
  function parseOr(depth: number): Filter {
    const some = parseJoined('or', parseAnd, depth)
    return value => some.some(matches => matches(value))
  }
  return { parseOr, parsePath }
}

export function parseFilter(text: string): Filter {
  const rest = split(text)
  const filter = makeParser(rest, 'invalidFilter').parseOr(0)
  if (rest.length) throw new ScimError(400, 'invalidFilter', 'The filter can not be read')
  return filter
}

export function parsePath(text: string): Path {
  const rest = split(text)
  const path = makeParser(rest, 'invalidPath').parsePath(0)
  if (rest.length) throw new ScimError(400, 'invalidPath', 'The path can not be read')
  return path
}
