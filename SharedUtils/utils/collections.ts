/** Sorting, moving, comparing and rebuilding records and lists of them. */
import { isPlainObject, memoize } from 'es-toolkit'

/** Ordinary values come first, then null, absent and unreadable ones. */
const classOf = (value: unknown) => (value === null ? 1 : value === undefined ? 2 : Number.isNaN(value) ? 3 : 0)
/** Moments of the date library refuse to be read as numbers. */
const asNumber = (value: unknown) =>
  value instanceof Object && 'epochMilliseconds' in value ? Number(value.epochMilliseconds) : Number(value)

/** Kept, because making a collator costs as much as thousands of comparisons. */
const comparatorFor = memoize((locale: string | undefined) => {
  const { compare } = new Intl.Collator(locale)
  return (value: unknown, other: unknown): number => {
    if (value === other) return 0
    if (typeof value === 'string' && typeof other === 'string') return compare(value, other)
    const difference = classOf(value) - classOf(other) || asNumber(value) - asNumber(other)
    return difference > 0 ? 1 : difference < 0 ? -1 : 0
  }
})
/** Without a locale the one of this machine holds: where two machines must agree, name it. */
export const compareAscending = (value: unknown, other: unknown, locale?: string): number =>
  comparatorFor(locale)(value, other)

type Criterion<T> = ((element: T) => unknown) | (keyof T & string)
/** A function compares the criterion's values itself. */
type Order = 'asc' | 'desc' | ((value: never, other: never) => number)
const asList = <T>(value: T | readonly T[] | undefined): readonly T[] =>
  value === undefined ? [] : Array.isArray(value) ? value : [value as T]

/**
 * A sorted copy. The first criterion that tells two elements apart decides; elements that none tells apart keep their
 * order.
 */
export function localeAwareOrderBy<T>(
  collection: readonly T[] | Readonly<Record<string, T>> | null | undefined,
  criteria?: Criterion<T> | readonly Criterion<T>[],
  orders?: Order | readonly Order[],
  locale?: string,
): T[] {
  const wanted = asList(criteria)
  const readers = (wanted.length ? wanted : [(element: T) => element]).map(criterion =>
    typeof criterion === 'function' ? criterion : (element: T) => element[criterion],
  )
  const comparators = readers.map((_, index) => {
    const order = asList(orders)[index]
    if (typeof order === 'function') return order as (value: unknown, other: unknown) => number
    const compare = comparatorFor(locale)
    return order === 'desc' ? (value: unknown, other: unknown) => compare(other, value) : compare
  })
  const rows = Object.values(collection ?? {}).map(element => ({ element, values: readers.map(read => read(element)) }))
  rows.sort((row, other) => {
    let result = 0
    for (let index = 0; index < comparators.length && !result; index++)
      result = comparators[index]?.(row.values[index], other.values[index]) ?? 0
    return result
  })
  return rows.map(row => row.element)
}

/** Puts the object directly behind the anchor, or first where no element is the anchor. Changes the list in place. */
export function addObjectToArrayInFrontOfAnchor<T>(
  array: T[],
  object: T,
  beforeAnchorIdentifier: unknown,
  identifier = 'id' as keyof T,
): void {
  array.splice(array.findIndex(element => element[identifier] === beforeAnchorIdentifier) + 1, 0, object)
}

/**
 * Takes an element to the place directly behind the anchor, or to the first one. Changes the list in place; numbering
 * it again is left to the caller.
 */
export function moveObjectInArrayInFrontOfAnchor<T>(
  array: T[],
  objectToSortIdentifier: unknown,
  beforeAnchorIdentifier: unknown,
  identifier = 'id' as keyof T,
): void {
  const index = array.findIndex(element => element[identifier] === objectToSortIdentifier)
  if (index < 0) return
  const [moved] = array.splice(index, 1) as [T]
  addObjectToArrayInFrontOfAnchor(array, moved, beforeAnchorIdentifier, identifier)
}

/** What came, what went and what changed its place. Elements without an identifier neither come nor go. */
export function diffArrayWithObjects<T extends object>(
  newArray: readonly (T | null)[],
  oldArray: readonly (T | null)[],
  getIdentifier: keyof T | ((element: T) => unknown) = 'id' as keyof T,
) {
  const read = typeof getIdentifier === 'function' ? getIdentifier : (element: T) => element[getIdentifier]
  const positionsIn = (array: readonly (T | null)[]) => {
    const positions = new Map<unknown, number>()
    array.forEach((element, index) => {
      if (element && !positions.has(read(element))) positions.set(read(element), index)
    })
    return positions
  }
  const newPositions = positionsIn(newArray)
  const oldPositions = positionsIn(oldArray)
  const missingIn = (positions: Map<unknown, number>) => (element: T | null) =>
    element !== null && Boolean(read(element)) && !positions.has(read(element))

  const moves = oldArray.flatMap((element, fromIndex) => {
    const toIndex = element ? newPositions.get(read(element)) : undefined
    return element && toIndex !== undefined && toIndex !== fromIndex
      ? [[String(read(element)), { fromIndex, toIndex }] as const]
      : []
  })
  return {
    addedArrayElements: newArray.filter(missingIn(oldPositions)) as T[],
    removedArrayElements: oldArray.filter(missingIn(newPositions)) as T[],
    changedPositionMap: Object.fromEntries(moves) as Record<string, { fromIndex: number; toIndex: number }>,
  }
}

type Path = readonly (string | number)[]
interface Replacement<T, Result> {
  input: T
  condition(value: unknown): boolean
  replace(value: never): Result
}

/** Nothing inside a match is searched, nor inside files, dates and other objects of their own kind. */
function findPathsToMatches(input: unknown, condition: (value: unknown) => boolean, path: Path = []): Path[] {
  if (condition(input)) return [path]
  if (Array.isArray(input))
    return input.flatMap((value, index) => findPathsToMatches(value, condition, [...path, index]))
  if (isPlainObject(input))
    return Object.entries(input).flatMap(([key, value]) => findPathsToMatches(value, condition, [...path, key]))
  return []
}
type Container = Record<string | number, unknown>
const valueAt = (input: unknown, path: Path) => path.reduce((value, key) => (value as Container)[key], input)

/** Copies what lies on the way to the changed places, once each; the rest is shared with the input. */
function withValuesAt<T>(input: T, paths: readonly Path[], values: readonly unknown[]): T {
  const copies = new Set<unknown>()
  const ownCopy = (value: unknown) => {
    if (copies.has(value)) return value as Container
    const copy = (Array.isArray(value) ? [...value] : { ...(value as object) }) as Container
    copies.add(copy)
    return copy
  }
  const result = ownCopy(input)
  paths.forEach((path, index) => {
    let place = result
    for (const key of path.slice(0, -1)) {
      const inner = ownCopy(place[key])
      place[key] = inner
      place = inner
    }
    place[path.at(-1) as string] = values[index]
  })
  return result as T
}

/** The input with every match replaced, at any depth; an input that matches itself comes back as it is. */
export function replaceValuesThatMatchRecursively<T>({ input, condition, replace }: Replacement<T, unknown>): T {
  const paths = findPathsToMatches(input, condition)
  if (!paths[0]?.length) return input
  return withValuesAt(
    input,
    paths,
    paths.map(path => replace(valueAt(input, path) as never)),
  )
}

/** The same for replacements that take time. All begin at once. */
export async function asyncReplaceValuesThatMatchRecursively<T>({
  input,
  condition,
  replace,
}: Replacement<T, Promise<unknown>>): Promise<T> {
  const paths = findPathsToMatches(input, condition)
  if (!paths[0]?.length) return input
  return withValuesAt(input, paths, await Promise.all(paths.map(path => replace(valueAt(input, path) as never))))
}

/** Roughly what a value takes when it is stored. What holds itself counts once. */
export function sizeOfObjectInBytes(value: unknown): number {
  const holders = new Set<unknown>()
  const sizeOf = (value: unknown): number => {
    if (typeof value === 'string') return 2 * value.length
    if (typeof value === 'boolean') return 4
    if (typeof value === 'number') return 8
    if (typeof value !== 'object' || value === null || holders.has(value)) return 0
    holders.add(value)
    let size = 0
    for (const [name, field] of value instanceof Map ? value : Object.entries(value))
      size += sizeOf(name) + sizeOf(field)
    holders.delete(value)
    return size
  }
  return sizeOf(value)
}
