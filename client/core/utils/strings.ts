import { escapeRegExp, groupBy } from 'es-toolkit'
import { readSearchedText } from '#shared/search/searched-text'

/** Whether any of the texts holds what somebody looks for, who may have left out its accents. */
export function anyStringMatches(strings: readonly (string | null | undefined)[], query: string): boolean {
  const wanted = query.toLowerCase()
  return strings.some(string => string != null && readSearchedText(string)(wanted).includes(wanted))
}

/**
 * What is called just so comes first, then what holds a word that begins with it. Enter takes the first: "In" gave a task
 * to Hugo Lemoine, not to Inès.
 */
export function closestFirst<T>(
  found: readonly T[],
  query: string,
  namesOf: (one: T) => readonly (string | null | undefined)[],
): readonly T[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return found
  const begins = new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(wanted)}`, 'u')
  const distanceOf = (name: string | null | undefined) => {
    const read = name ? readSearchedText(name)(wanted) : ''
    return read === wanted ? 0 : begins.test(read) ? 1 : 2
  }
  const atDistance = groupBy(found, one => Math.min(...namesOf(one).map(distanceOf)))
  return [0, 1, 2].flatMap(distance => atDistance[distance] ?? [])
}
