/**
 * The archived entries of one list: how many there are, which pass the filter, and which are selected.
 * It knows only its own list, whichever is open on the screen.
 */
import { type Observable, ObservableValue, peek, type Scope, type Stop } from '#client/core'
import { DefaultListFilter, type ListFilter } from '#client/filters'
import { type EntryColumnSource, openEntryColumn } from '#client/viewModi/framework'
import type { List } from '#contract/lists'
import type { FilterTree } from '#shared/filters/filter-tree'

interface Counts {
  total: number
  filteredTotal: number
}

/** In milliseconds: the server is not asked at every key. */
const typingRest = 500

const onlyArchived = { allowDeprecated: true, onlyDeprecated: true } as const
const newestFirst = [{ column: 'deprecated_at', direction: 'DESC' }] as const

export function openArchivedEntries(scope: Scope, list: List) {
  const listId = list.id
  const entries = scope.service('TavrikStore').entries({ listId })
  const selection = scope.service('CollectionServiceSelectedEntries')
  const bulk = scope.service('BulkOperationService')
  const { currentUser$ } = scope.service('AuthenticationService')
  const ofArchive = { listId, deprecatedEntries: true } as const

  const makeFilter = () => DefaultListFilter({ currentUser: peek(currentUser$), list })
  const filter$ = ObservableValue<ListFilter>(makeFilter())
  const counts$ = ObservableValue<Counts>({ total: 0, filteredTotal: 0 })

  /** With which the counts were asked: restoring and deleting mean the entries that are on the screen. */
  let shownCriteria = peek(filter$).buildFilterCriteria()

  /** Pages of the same question share one count. */
  let counting: Promise<Counts> | undefined
  const forgetCounts = () => {
    counting = undefined
  }
  // These two hear of a change before the column does, which then asks anew.
  scope.own(
    entries.subscribe(({ added = [], changed = [] }) => {
      forgetCounts()
      if (!selection.getSelectAllFlag(ofArchive)) return
      // What is archived only now was not meant by "all".
      for (const { uuid, deprecated_at } of [...added, ...changed]) {
        const isShown = column.entries$.getValue().placeOf(uuid) >= 0
        if (deprecated_at && !isShown)
          selection.setSelectionOfListEntryByUuid({
            listId,
            listEntryUuid: uuid,
            isDeprecated: true,
            isSelected: false,
          })
      }
    }),
  )
  scope.own(
    entries.onReloadNeeded(() => {
      forgetCounts()
      selection.resetSelection(ofArchive)
    }),
  )

  async function count(filter: FilterTree): Promise<Counts> {
    const { total, filteredTotal } = await entries.loadAggregationsForTableView({ ...onlyArchived, filter })
    return { total, filteredTotal }
  }
  function askWith(filter: FilterTree): EntryColumnSource {
    const source: EntryColumnSource = {
      listIds: [listId],
      async loadPage({ skip, limit }) {
        counting ??= count(filter)
        const [counts, listEntries] = await Promise.all([
          counting.catch(error => {
            forgetCounts()
            throw error
          }),
          entries.load({ ...onlyArchived, filter, skip, limit, orderBy: [...newestFirst] }),
        ])
        // A later question has its own answer.
        if (peek(source$) === source) {
          counts$.setValue(counts)
          shownCriteria = filter
        }
        return { listEntries, filteredTotal: counts.filteredTotal }
      },
    }
    return source
  }
  const source$ = ObservableValue(askWith(shownCriteria))
  const column = openEntryColumn(scope, source$)
  scope.own(() => selection.resetSelection(ofArchive))

  let giveUp: Stop = () => {}
  function setFilter(filter: ListFilter): void {
    const isBeingEdited = filter === peek(filter$)
    filter$.setValue(filter)
    giveUp()
    giveUp = scope.after(isBeingEdited ? typingRest : 0, () => {
      forgetCounts()
      selection.resetSelection(ofArchive)
      source$.setValue(askWith(filter.buildFilterCriteria()))
    })
  }

  const isSelected = (uuid: string) =>
    selection.isListEntrySelected({ listId, listEntryUuid: uuid, isDeprecated: true })
  const countSelected = () =>
    selection.countSelectedListEntries({ ...ofArchive, filteredCount: counts$.getValue().filteredTotal })
  const isSelecting = () => selection.getSelectAllFlag(ofArchive) || countSelected() > 0
  /** What restoring and deleting are about: the selected ones, or all that pass the filter. */
  const countMeant = () => (isSelecting() ? countSelected() : counts$.getValue().filteredTotal)
  const areAllMeant = () => !isSelecting() || selection.getSelectAllFlag(ofArchive)
  const readMeant = () => ({
    list,
    filter: shownCriteria,
    count: countMeant(),
    listEntryUuids: isSelecting() ? selection.getSelectedListEntryUuids(ofArchive) : [],
  })
  /** As far as they have been loaded. */
  function findMovedAway(): string[] {
    const rows = column.entries$.getValue()
    const entries = Array.from({ length: rows.total }, (_, index) => rows.at(index))
    return entries.flatMap(entry => (entry?.movedTo && (!isSelecting() || isSelected(entry.uuid)) ? entry.uuid : []))
  }
  /** All that are meant come back, without those that live on elsewhere. Where there are no others, these are meant. */
  function readRestored(): Parameters<typeof bulk.restoreListEntriesViaFilter>[0] {
    const meant = readMeant()
    const movedAway = findMovedAway()
    const others = meant.count - movedAway.length
    if (!areAllMeant()) return { ...meant, shouldRestoreAll: false, movedAway: movedAway.length ? 'named' : undefined }
    if (!others) return { ...meant, listEntryUuids: movedAway, shouldRestoreAll: false, movedAway: 'named' }
    return { ...meant, count: others, shouldRestoreAll: true, movedAway: movedAway.length ? 'left' : undefined }
  }
  async function finish(action: Promise<unknown>): Promise<void> {
    await action
    selection.resetSelection(ofArchive)
    forgetCounts()
    column.reload()
  }

  return {
    column,
    filter$: filter$.readOnly() as Observable<ListFilter>,
    counts$: counts$.readOnly() as Observable<Counts>,
    setFilter,
    clearFilter: () => setFilter(makeFilter()),
    countMeant,
    countSelected,
    isSelecting,
    isSelected,
    toggle: (uuid: string) => selection.toggleListEntrySelected({ listId, listEntryUuid: uuid, isDeprecated: true }),
    areAllSelected: () => selection.areAllListEntriesSelected(ofArchive),
    selectAll: () => selection.setSelectAllFlag({ ...ofArchive, selectAll: true }),
    invert: () => selection.reverseSelection(ofArchive),
    clearSelection: () => selection.resetSelection(ofArchive),
    countRestored: () => readRestored().count,
    restore: () => finish(bulk.restoreListEntriesViaFilter(readRestored())),
    remove: () => finish(bulk.deleteListEntriesViaFilter({ ...readMeant(), shouldDeleteAll: areAllMeant() })),
  }
}
