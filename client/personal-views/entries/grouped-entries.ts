/** What a view over many lists shows: which entries of which lists, in which order, and under which headings. */
import { sortBy } from 'es-toolkit'
import { type Observable, peek, type Scope } from '#client/core'
import { mapResult, openUnderNotice, type PartialResult, partialResult } from '#client/ui'
import { followPlanned, type PlannedQuestion } from '#client/viewModi/framework'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { TagAssignment } from '#contract/tags'
import type { DaySpan } from '#shared/dates/entry-dates'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { compileFilters, type LoadedSources, openEntriesOfSources, type SourcesQuestion } from './entries-of-sources'
import { type FieldsByListId, followFieldsOfLists } from './fields-of-lists'

export interface FieldsOfList {
  list: List
  listElements: readonly ListElement[]
}
export interface GroupHeading {
  id: number | string | null
  title: string
  /** Goes on behind the title. */
  detail?: string
  sortOrder?: number
}

/** Whatever the functions read is followed. */
export interface EntriesQuestion {
  lists$: Observable<readonly List[]>
  /** False while something is missing that the functions need. */
  isReady$?: Observable<boolean>
  /** Null leaves out the list. */
  getFilterTree(given: FieldsOfList): FilterTree | null
  getOrderBy?(given: FieldsOfList): OrderBy
  getGroup?(given: FieldsOfList & { listEntry: ListEntry }): GroupHeading
  /** Whether one group is loaded after the other. Those that are not complete yet then show no count. */
  isOrderedByGroup?(): boolean
  /** So many entries are loaded at a time, where only the first ones are in sight. */
  pageLength?: number
  userTagAssignments$?: Observable<readonly TagAssignment[]>
  /** Shows what repeats in these days by this field as well, before it becomes an entry. */
  planned?: { getDays(): DaySpan | null | undefined; findDateElement(given: FieldsOfList): ListElement | undefined }
}

export interface ShownGroup extends GroupHeading {
  entries: readonly ListEntry[]
  /** More of its entries are still to be loaded. */
  isIncomplete?: boolean
}

export interface GroupedEntries extends LoadedSources {
  listsById$: Observable<Readonly<Record<number, List>>>
  listElementsByListId$: Observable<FieldsByListId | null>
  /** In their order. Without headings there is one. */
  groups$: Observable<readonly ShownGroup[]>
  isGrouped: boolean
}

/** As the lists show them: in the order made by hand. */
const byHand: OrderBy = [
  { column: 'sortOrder', direction: 'asc' },
  { column: 'uuid', direction: 'asc' },
]

const keyOfOccurrence = (occurrence: ListEntry['occurrence']) =>
  occurrence ? [`${occurrence.ruleId} ${occurrence.sequence}`] : []

export function openGroupedEntries(scope: Scope, asked: EntriesQuestion): GroupedEntries {
  const { lists$, isReady$, getFilterTree, getOrderBy = () => byHand, getGroup, userTagAssignments$ } = asked
  const { isOrderedByGroup = () => false, pageLength, planned } = asked
  const { currentUser$ } = scope.service('AuthenticationService')
  const listIds$ = scope.DistinctObservableValue(() => lists$.getValue().flatMap(({ id }) => id ?? []))
  const fields$ = followFieldsOfLists(scope, listIds$)
  const listElementsByListId$ = scope.ComputedObservableValue([fields$], openUnderNotice<FieldsByListId>)

  const plannedQuestion$ = scope.ComputedObservableValue((): PlannedQuestion | null => {
    const fields = listElementsByListId$.getValue()
    const days = planned?.getDays()
    if (!planned || !fields || !days) return null
    const sources = lists$.getValue().flatMap(list => {
      const dateElement = planned.findDateElement({ list, listElements: fields[list.id] ?? [] })
      return dateElement ? [{ listId: list.id, dateElementId: dateElement.id }] : []
    })
    return { sources, days, timezone: currentUser$.getValue()?.timezone }
  })
  const planned$ = followPlanned(scope, plannedQuestion$)
  const plannedGaps$ = scope.DistinctObservableValue(() => planned$.getValue().missing)

  /** Always the same one: with another the question would count as new, and all entries be loaded again. */
  function retry(): void {
    const known = peek(fields$)
    if (known?.missing.length) known.retry()
    peek(planned$).retry()
  }
  const question$ = scope.DistinctObservableValue((): PartialResult<SourcesQuestion> | null => {
    const known = fields$.getValue()
    if (!known || isReady$?.getValue() === false) return null
    const missing = [...known.missing, ...plannedGaps$.getValue()]
    const fields = partialResult(openUnderNotice(known), { missing, retry })
    return mapResult(fields, listElementsByListId => {
      const sources = lists$.getValue().flatMap(list => {
        const listElements = listElementsByListId[list.id]
        const filter = listElements && getFilterTree({ list, listElements })
        return filter ? [{ listId: list.id, filter, orderBy: getOrderBy({ list, listElements }) }] : []
      })
      return { sources, listElementsByListId, userTagAssignments: userTagAssignments$?.getValue() }
    })
  })
  const entries = openEntriesOfSources(scope, question$, pageLength)
  const listsById$ = scope.ComputedObservableValue(
    (): Readonly<Record<number, List>> => Object.fromEntries(lists$.getValue().map(list => [list.id, list])),
  )

  /** Whoever filters means these, too. One that has become an entry shows as that alone. */
  const comingEntries$ = scope.ComputedObservableValue((): readonly ListEntry[] => {
    const coming = openUnderNotice(planned$.getValue())
    const question = question$.getValue()
    if (!coming.length || !question) return []
    const isWanted = compileFilters(openUnderNotice(question), currentUser$.getValue())
    const stored = new Set(entries.entries$.getValue().flatMap(({ occurrence }) => keyOfOccurrence(occurrence)))
    return coming.filter(entry => !stored.has(keyOfOccurrence(entry.occurrence)[0] ?? '') && isWanted(entry))
  })

  const groups$ = scope.ComputedObservableValue((): readonly ShownGroup[] => {
    const all = [...entries.entries$.getValue(), ...comingEntries$.getValue()]
    const lists = listsById$.getValue()
    const listElementsByListId = listElementsByListId$.getValue() ?? {}
    if (!getGroup) return all.length ? [{ id: 'all', title: '', entries: all }] : []
    const groupOf = (listEntry: ListEntry) => {
      const list = lists[listEntry.listId]
      return list && getGroup({ list, listElements: listElementsByListId[listEntry.listId] ?? [], listEntry })
    }
    const groups = new Map<GroupHeading['id'], GroupHeading & { entries: ListEntry[] }>()
    for (const listEntry of all) {
      const group = groupOf(listEntry)
      // Its list has just gone, and so will its entries.
      if (!group) continue
      const known = groups.get(group.id)
      if (known) known.entries.push(listEntry)
      else groups.set(group.id, { ...group, entries: [listEntry] })
    }
    const sorted = sortBy([...groups.values()], [({ sortOrder = 0 }) => sortOrder])
    const last = entries.hasMore$.getValue() && entries.lastLoaded$.getValue()
    if (!last || !pageLength) return sorted
    const complete = isOrderedByGroup() ? sorted.findIndex(({ id }) => id === groupOf(last)?.id) : 0
    return sorted.map((group, place) => ({ ...group, isIncomplete: place >= complete }))
  })

  return {
    ...entries,
    listsById$,
    listElementsByListId$,
    groups$,
    isGrouped: getGroup !== undefined,
  }
}
