/** Lists that nobody has given a colour are told apart by one each, in turn. */
import { minBy } from 'es-toolkit'
import type { List } from '#contract/lists'

const colors = ['#fa8b1d', '#439ba1', '#6e40e2', '#007aff', '#ed008a', '#3ba744', '#ffc600'] as const

/** The first of those that the fewest of these lists have. */
export function nextListColor(lists: readonly Pick<List, 'iconColor'>[]): string {
  const countOf = (color: string) => lists.filter(({ iconColor }) => iconColor === color).length
  return minBy([...colors], countOf) ?? colors[0]
}
