/**
 * Keeps the groups of a table while its entries change. A change costs as much as its group is long, and the groups are
 * many, not as much as the table.
 */
import type { ListEntry } from '#contract/entries'
import { type EntryChanges, findChanges } from '#shared/sorting/entry-changes'
import type { EntryOrder } from '#shared/sorting/entry-order'
import { type GroupingContext, groupEntries, readGroupValues, type TableViewGroup } from './groups'

export function makeEntryGrouping(grouping: Omit<GroupingContext, 'users'>, order: EntryOrder) {
  const { elements } = grouping
  let present: readonly ListEntry[] = []
  /** The innermost groups, by what their entries have in common. */
  let leaves = new Map<string, readonly ListEntry[]>()
  const valuesOf = (entry: ListEntry) => readGroupValues(entry, elements)

  function divideAnew(entries: readonly ListEntry[]): void {
    const next = new Map<string, ListEntry[]>()
    for (const entry of entries) {
      const values = valuesOf(entry)
      const leaf = next.get(values)
      if (leaf) leaf.push(entry)
      else next.set(values, [entry])
    }
    leaves = next
  }

  /** False where an entry is not where its order says, such as while the pages of a list still come. */
  function change({ removed, added }: EntryChanges): boolean {
    for (const entry of removed) {
      const values = valuesOf(entry)
      const leaf = leaves.get(values) ?? []
      const place = order.findPlace(leaf, entry)
      if (leaf[place] !== entry) return false
      if (leaf.length === 1) leaves.delete(values)
      else leaves.set(values, leaf.toSpliced(place, 1))
    }
    for (const entry of added) {
      const values = valuesOf(entry)
      const leaf = leaves.get(values) ?? []
      leaves.set(values, leaf.toSpliced(order.findPlace(leaf, entry), 0, entry))
    }
    return true
  }

  /** One entry stands for all of its group. */
  function buildGroups(wanted: ListEntry | null): readonly TableViewGroup[] {
    const byFirst = new Map([...leaves.values()].map(leaf => [leaf[0] as ListEntry, leaf]))
    if (wanted && !leaves.has(valuesOf(wanted))) byFirst.set(wanted, [])
    const examples = [...byFirst.keys()]
    const fill = (group: TableViewGroup): TableViewGroup => {
      if (group.subGroups) return { ...group, subGroups: group.subGroups.map(fill) }
      const [example] = group.topLevelEntries ?? []
      return { ...group, topLevelEntries: example ? byFirst.get(example) : [] }
    }
    return groupEntries(examples, { ...grouping, users: peopleIn(examples, elements) }).map(fill)
  }

  return {
    /**
     * Takes all entries of the table, in their order. Gives the groups of the first level, or the root group alone.
     * `wanted` would belong to a group that is there also while it is empty.
     */
    update(entries: readonly ListEntry[], wanted: ListEntry | null = null): readonly TableViewGroup[] {
      if (!elements.length) return groupEntries(entries, { ...grouping, users: [] })
      const changes = findChanges(present, entries)
      present = entries
      if (!changes || !change(changes)) divideAnew(entries)
      return buildGroups(wanted)
    },
  }
}

/** Entries carry the people whom they name. */
function peopleIn(entries: readonly ListEntry[], elements: GroupingContext['elements']): GroupingContext['users'] {
  const people = new Map<number, { id: number; displayname: string }>()
  for (const { uuid } of elements) {
    for (const entry of entries) {
      const named = entry[`${uuid}_persons_sort` as `${string}_persons_sort`] ?? []
      for (const person of named as { id: number; displayname: string }[]) people.set(person.id, person)
    }
  }
  return [...people.values()]
}
