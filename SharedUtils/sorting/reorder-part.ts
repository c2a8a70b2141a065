/**
 * All items with some of them in another order. Whatever the user did not see keeps its place, and what somebody took
 * away meanwhile does not come back.
 */
export function reorderPart<T>(all: readonly T[], part: readonly T[]): T[] {
  const present = new Set(all)
  const ordered = [...new Set(part)].filter(item => present.has(item))
  const moved = new Set(ordered)
  let next = 0
  return all.map(item => (moved.has(item) ? (ordered[next++] as T) : item))
}
