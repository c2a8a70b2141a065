/** From the counts of each list to the parts of one chart. */
import { sumBy } from 'es-toolkit'
import type { EntryGroups, GroupKey, GroupSource } from '#contract/entry-groups'
import type { List, ListElement } from '#contract/lists'
import type { ChartAxis } from './axes'
import { collectGroups, compareValues, type GroupQuestion, isGrouping } from './collect-groups'

export interface ChartPart {
  value: GroupKey
  label: string
  color: string
}
export interface ChartData {
  /** A bar, point or slice each. */
  parts: readonly ChartPart[]
  /** Bars are divided by them again. */
  layers: readonly ChartPart[]
  /** For each layer, or for the only one, an amount for each part. Null: there is nothing to work one out from. */
  amounts: readonly (readonly (number | null)[])[]
  /** What each layer holds altogether, where that is less than its amounts: a task of two people stands in two parts. */
  totals?: readonly number[]
  /** The number field behind the amounts of each layer, which says how they are written. */
  fields?: readonly (ListElement | undefined)[]
}
type Fields = GroupQuestion['fields']

/** What each list is asked for these axes. Undefined: the list has nothing to do with the first. */
export function groupingsFor(
  axes: readonly ChartAxis[],
  list: List,
  elements: readonly ListElement[],
): Pick<GroupSource, 'groupBy'> | undefined {
  const asked = axes.map(axis => axis.ask(list, elements))
  if (asked[0] === null) return undefined
  return { groupBy: asked.flatMap(each => (each && isGrouping(each) ? each : [])) }
}

/** The same without the first axis, where entries can have several values there. */
export function groupingsOfTotals(
  [first, ...others]: readonly ChartAxis[],
  list: List,
  elements: readonly ListElement[],
): Pick<GroupSource, 'groupBy'> | undefined {
  const asked = first?.ask(list, elements)
  return asked && isGrouping(asked) && asked.by === 'field' ? groupingsFor(others, list, elements) : undefined
}

interface Input extends GroupQuestion {
  groups: EntryGroups
  /** The answer to the question for totals. */
  wholes?: EntryGroups
  measure: 'count' | 'sum'
}

/** Without the traces of adding parts. */
const round = (amount: number) => Math.round(amount * 100) / 100
export const totalOf = ({ totals, amounts }: ChartData, layer: number): number =>
  totals?.[layer] ?? round(sumBy(amounts[layer] ?? [], amount => amount ?? 0))

/** Null: there is nothing to draw. */
export function makeChartData({ groups, wholes = {}, measure, ...question }: Input): ChartData | null {
  const [first, second] = question.axes
  if (!first) return null
  const parts = new Set<GroupKey>()
  const layers = new Map<GroupKey, Map<GroupKey, number>>()
  for (const group of collectGroups(question, groups)) {
    const [part, layer] = group.values
    if (part === undefined) continue
    parts.add(part)
    if (second && layer === undefined) continue
    const amounts = layers.get(layer ?? null) ?? new Map<GroupKey, number>()
    layers.set(layer ?? null, amounts)
    amounts.set(part, (amounts.get(part) ?? 0) + group[measure])
  }
  if (!layers.size) return null
  function inOrderOf(axis: ChartAxis | undefined, values: Iterable<GroupKey>): GroupKey[] {
    const placeOf = axis?.placeOf ?? (() => 0)
    return [...values].sort((a, b) => placeOf(a) - placeOf(b) || compareValues(a, b))
  }
  const describe = (axis: ChartAxis, values: Iterable<GroupKey>): ChartPart[] =>
    inOrderOf(axis, values).map((value, index) => ({
      value,
      label: axis.label(value),
      color: axis.color(value, index),
    }))
  const totals = collectGroups({ ...question, axes: question.axes.slice(1) }, wholes)
  const holdsSomething = (part: GroupKey) => [...layers.values()].some(amounts => amounts.get(part))
  // Entries without a value there say something only where they add something.
  const described = describe(first, parts).filter(({ value }) => value !== null || holdsSomething(value))
  const inOrder = inOrderOf(second, layers.keys())
  return {
    parts: described,
    layers: second ? describe(second, inOrder) : [],
    amounts: inOrder.map(layer => described.map(({ value }) => round(layers.get(layer)?.get(value) ?? 0))),
    ...(totals.length && {
      totals: inOrder.map(layer =>
        round(sumBy(totals, group => ((group.values[0] ?? null) === layer ? group[measure] : 0))),
      ),
    }),
  }
}

/** The lists whose entries can have these values, one for each axis. */
export const listsWith = (
  axes: readonly ChartAxis[],
  values: readonly GroupKey[],
  lists: readonly List[],
  fields: Fields,
) =>
  lists.filter(list =>
    axes.every((axis, level) => {
      const asked = axis.ask(list, fields[list.id] ?? [])
      return asked !== null && (isGrouping(asked) || asked.all === values[level])
    }),
  )
