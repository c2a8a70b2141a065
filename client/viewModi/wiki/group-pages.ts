/** How the pages of a wiki stand in its navigation. Works on entries that are sorted already. */

import { groupBy, sortBy } from 'es-toolkit'
import { joinNames } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf, subentryPathToDepth } from '#shared/entries/subentry-paths'
import { isCategories, isPersons, isSubentries } from './wiki-settings'

export interface PageGroup {
  groupName: string
  /** Stays the same while entries come and go. */
  id: string
  /** In a tree: the page at its top. */
  listEntry?: ListEntry
  /** In a tree all that lies below it, a parent before its own children. */
  children: readonly ListEntry[]
  /** While a filter is on: whether the page at the top passes it. */
  matchesFilter?: boolean
  /** While a filter is on: how many pages there are without it. */
  total?: number
}

interface GroupingRequest {
  listEntries: readonly ListEntry[]
  listElement: ListElement
  nameOf(entry: ListEntry): string
  words: { unassigned: string; noValue: string }
  /** Absent while no filter is on. */
  isMatch?: ((entry: ListEntry) => boolean) | undefined
}

interface StoredCategory {
  id: number
  name: string
  sortOrder?: number
}

const byNumber = (one: number, other: number) => one - other

function groupByTree({ listEntries, listElement, nameOf }: GroupingRequest): PageGroup[] {
  const keys = subentryKeysOf(listElement)
  const depthOf = (entry: ListEntry) => subentryPathToDepth(entry[keys.path])
  const lowest = listEntries.reduce((least, entry) => Math.min(least, depthOf(entry)), Number.POSITIVE_INFINITY)
  const byUuid = new Map(listEntries.map(entry => [entry.uuid, entry]))
  const isPlaced = new Set<string>()
  function findBelow(entry: ListEntry): ListEntry[] {
    // Once each, whatever stored trees say.
    const children = (entry[keys.references] ?? []).flatMap(uuid => {
      const child = isPlaced.has(uuid) ? undefined : byUuid.get(uuid)
      isPlaced.add(uuid)
      return child ?? []
    })
    const inOrder = sortBy(children, [
      child => child[keys.path] ?? '\uffff',
      child => child[keys.sortOrder] ?? Number.POSITIVE_INFINITY,
    ])
    return inOrder.flatMap(child => [child, ...findBelow(child)])
  }
  return listEntries
    .filter(entry => depthOf(entry) === lowest)
    .map(listEntry => ({
      groupName: nameOf(listEntry),
      id: listEntry.uuid,
      listEntry,
      children: findBelow(listEntry),
    }))
}

/** Entries that hold the same ids in the same order, those with one id first. */
function groupByIds(listEntries: readonly ListEntry[], idsOf: (entry: ListEntry) => readonly number[]) {
  const groups = Object.values(groupBy(listEntries, entry => `-${idsOf(entry).join()}`)).map(children => ({
    ids: idsOf(children[0] as ListEntry),
    children,
  }))
  const single = groups
    .filter(({ ids }) => ids.length === 1)
    .sort((one, other) => byNumber(Number(one.ids), Number(other.ids)))
  return [...single, ...groups.filter(({ ids }) => ids.length !== 1)]
}

function groupByCategories({ listEntries, listElement, words }: GroupingRequest): PageGroup[] {
  const stored = (listElement.elementData?.predefinedCategories ?? []) as readonly StoredCategory[]
  const byId = new Map(stored.map(category => [category.id, category]))
  const groups = groupByIds(listEntries, entry => (entry[`${listElement.uuid}_categories`] ?? []) as number[])
  const ranked = groups.map(({ ids, children }) => {
    const categories = ids.flatMap(id => byId.get(id) ?? [])
    return {
      groupName: ids.length ? joinNames(categories.map(({ name }) => name)) : words.noValue,
      id: ids.length ? `categories_${ids.join()}` : 'no_categories',
      children,
      sortOrder: ids.length ? categories.reduce((sum, { sortOrder = 0 }) => sum + sortOrder, 0) : -1,
    }
  })
  return sortBy(ranked, ['sortOrder'])
}

function groupByPersons({ listEntries, listElement, words }: GroupingRequest): PageGroup[] {
  const groups = groupByIds(listEntries, entry => (entry[`${listElement.uuid}_persons`] ?? []) as number[])
  return groups.map(({ ids, children }) => {
    const users = (children[0]?.[`${listElement.uuid}_persons_sort` as `${string}_value`] ??
      []) as unknown as readonly {
      id: number
      displayname?: string
    }[]
    const names = ids.flatMap(id => users.find(user => user.id === id)?.displayname ?? [])
    return {
      groupName: ids.length ? joinNames(names) : words.unassigned,
      id: ids.length ? `person_${ids.join()}` : 'person_-1',
      children,
    }
  })
}

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
const initialOf = (name: string): string => letters.segment(name)[Symbol.iterator]().next().value?.segment ?? ''

function groupByTitle({ listEntries, nameOf }: GroupingRequest): PageGroup[] {
  const groups = Object.entries(groupBy(listEntries, entry => initialOf(nameOf(entry))))
  return groups
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([id, children]) => ({ groupName: id.toUpperCase(), id, children }))
}

/** None is left out, also where nothing in it passes the filter. */
export function groupListEntriesByElement(request: GroupingRequest): readonly PageGroup[] {
  const { listElement, listEntries, isMatch } = request
  if (!listEntries.length) return []
  const group = isSubentries(listElement)
    ? groupByTree
    : isCategories(listElement)
      ? groupByCategories
      : isPersons(listElement)
        ? groupByPersons
        : groupByTitle
  const groups = group(request)
  if (!isMatch) return groups
  return groups.map(each => ({
    ...each,
    children: each.children.filter(isMatch),
    total: each.children.length,
    ...(each.listEntry && { matchesFilter: isMatch(each.listEntry) }),
  }))
}

/** Whether the filter leaves anything of it. */
export const isGroupShown = ({ children, listEntry, matchesFilter }: PageGroup): boolean =>
  children.length > 0 || (listEntry !== undefined && matchesFilter !== false)
