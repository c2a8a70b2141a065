import { groupBy } from 'es-toolkit'
import { compileDistance } from '#shared/search/closest'
import { readSearchedText } from '#shared/search/searched-text'

/** Whether any of the texts holds what somebody looks for, who may have left out its accents. */
export function anyStringMatches(strings: readonly (string | null | undefined)[], query: string): boolean {
  const wanted = query.toLowerCase()
  return strings.some(string => string != null && readSearchedText(string)(wanted).includes(wanted))
}

/** Those first that are called just so, then those in which a word begins with it. */
export function closestFirst<T>(
  found: readonly T[],
  query: string,
  namesOf: (one: T) => readonly (string | null | undefined)[],
): readonly T[] {
  if (!query.trim()) return found
  const distanceOf = compileDistance(query)
  const atDistance = groupBy(found, one => Math.min(...namesOf(one).map(distanceOf)))
  return [0, 1, 2].flatMap(distance => atDistance[distance] ?? [])
}
