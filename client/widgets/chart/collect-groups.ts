/** What the lists answered, with the values that all of them share. */
import type { EntryGroups, Grouping, GroupKey } from '#contract/entry-groups'
import type { List, ListElement } from '#contract/lists'
import type { ChartAxis } from './axes'

export interface GroupQuestion {
  axes: readonly ChartAxis[]
  lists: readonly List[]
  fields: Readonly<Record<number, readonly ListElement[]>>
}
export interface CollectedGroup {
  /** One for each axis; undefined where the list knows nothing of it. */
  values: (GroupKey | undefined)[]
  count: number
  sum: number
}

export const isGrouping = (asked: Grouping | { all: GroupKey }): asked is Grouping => 'by' in asked

export const collectGroups = ({ axes, lists, fields }: GroupQuestion, groups: EntryGroups): CollectedGroup[] =>
  lists.flatMap(list => {
    const elements = fields[list.id] ?? []
    const asked = axes.map(axis => axis.ask(list, elements))
    return (groups[list.id] ?? []).map(({ keys, count, sum }) => {
      const rest = [...keys]
      const values = axes.map((axis, level) => {
        const way = asked[level]
        if (!way) return undefined
        return isGrouping(way) ? axis.read(rest.shift() ?? null, elements) : way.all
      })
      return { values, count, sum }
    })
  })

/** Numbers before texts, and what has no value last. */
export function compareValues(a: GroupKey, b: GroupKey): number {
  if (a === b) return 0
  if (a === null || b === null) return a === null ? 1 : -1
  if (typeof a !== typeof b) return typeof a === 'number' ? -1 : 1
  return a < b ? -1 : 1
}
