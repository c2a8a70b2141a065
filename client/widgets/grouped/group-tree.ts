/** Groups inside of groups, with the number of entries and the hours of each. */
import { sortBy } from 'es-toolkit'
import type { EntryGroups, GroupKey } from '#contract/entry-groups'
import type { ChartAxis } from '../chart/axes'
import { collectGroups, compareValues, type GroupQuestion } from '../chart/collect-groups'

export interface Amounts {
  count: number
  hours: number
}
export interface TreeGroup extends Amounts {
  /** From the top down to it. */
  path: readonly GroupKey[]
  axis: ChartAxis
  name: string
  /** By the values of the axis that gives the colours. */
  colors: ReadonlyMap<GroupKey, Amounts>
  groups: readonly TreeGroup[]
}
export interface GroupTree extends Amounts {
  /** What the colours mean. */
  colorAxis: ChartAxis | undefined
  colors: ReadonlyMap<GroupKey, Amounts>
  groups: readonly TreeGroup[]
}
export type GroupMeasure = 'count' | 'hours'

/** Answers for one depth: of the groups themselves, and of these divided by colour. */
export interface GroupsOfDepth {
  own: EntryGroups
  colored: EntryGroups | undefined
}

const pathKey = (path: readonly (GroupKey | undefined)[]) => JSON.stringify(path)

function add(to: Map<GroupKey, Amounts>, key: GroupKey, { count, sum }: { count: number; sum: number }): void {
  const known = to.get(key) ?? { count: 0, hours: 0 }
  to.set(key, { count: known.count + count, hours: known.hours + sum })
}

/** The largest first, as long as nothing else is said. Equal ones stand by their values. */
export function buildGroupTree(
  question: Omit<GroupQuestion, 'axes'> & {
    axes: readonly ChartAxis[]
    colorAxis: ChartAxis | undefined
    measure: GroupMeasure
  },
  answers: readonly GroupsOfDepth[],
): GroupTree {
  const { axes, colorAxis, measure } = question
  interface Held extends Amounts {
    colors: Map<GroupKey, Amounts>
  }
  const held = new Map<string, Held & { path: GroupKey[] }>()
  answers.forEach(({ own, colored }, depth) => {
    const known = axes.slice(0, depth)
    for (const { values, count, sum } of collectGroups({ ...question, axes: known }, own)) {
      if (values.includes(undefined)) continue
      const path = values as GroupKey[]
      const group = held.get(pathKey(path)) ?? { path, count: 0, hours: 0, colors: new Map() }
      held.set(pathKey(path), { ...group, count: group.count + count, hours: group.hours + sum })
    }
    if (!colored || !colorAxis) return
    for (const { values, ...amounts } of collectGroups({ ...question, axes: [...known, colorAxis] }, colored)) {
      const color = values.at(-1)
      const group = held.get(pathKey(values.slice(0, -1)))
      if (group && color !== undefined) add(group.colors, color, amounts)
    }
  })
  const all = [...held.values()]
  const childrenOf = (path: readonly GroupKey[]): TreeGroup[] => {
    const axis = axes[path.length]
    if (!axis) return []
    const own = all.filter(
      group => group.path.length === path.length + 1 && path.every((value, level) => group.path[level] === value),
    )
    const inOrder = own.toSorted((a, b) => compareValues(a.path.at(-1) ?? null, b.path.at(-1) ?? null))
    return sortBy(inOrder, [group => -group[measure]]).map(group => ({
      ...group,
      axis,
      name: axis.label(group.path.at(-1) ?? null),
      groups: childrenOf(group.path),
    }))
  }
  const whole = held.get('[]')
  return {
    colorAxis,
    count: whole?.count ?? 0,
    hours: whole?.hours ?? 0,
    colors: whole?.colors ?? new Map(),
    groups: childrenOf([]),
  }
}
