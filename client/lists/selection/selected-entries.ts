/**
 * `CollectionServiceSelectedEntries`: which entries and fields are selected, list by list, and among the archived entries
 * apart from the others. "All" is a flag with exceptions, so that it also means entries that no page has loaded.
 * Always true: what appears while all are selected is no part of the selection.
 */
import { isEqual, partition } from 'es-toolkit'
import { carryOut, type Needs, ObservableValue, peek, type Stop, TavrikChangeCallbackMixin } from '#client/core'
import type { FilterTree, ListEntry } from '#contract/entries'

export type CollectionServiceSelectedEntries = ReturnType<typeof makeSelectedEntries>

declare module '#client/core' {
  interface Services {
    CollectionServiceSelectedEntries: CollectionServiceSelectedEntries
  }
}

interface OfList {
  listId: number | string
  /** The archived ones. */
  deprecatedEntries?: boolean
}
interface OfEntry {
  listId: number | string
  listEntryUuid: string
  isDeprecated?: boolean
}
interface Replacement extends OfList {
  selectedUuids: readonly string[]
  /** It is selected because it was opened. */
  isOpened?: boolean
}
interface OfElement {
  listId: number | string
  listElementUuid: string
}

interface Selection {
  selectAll: boolean
  /** The most recent one last. While all are selected: those that are not. */
  readonly entries: Set<string>
  /** Left out, too, for when they pass the filter again: until then they are none of those that are counted. */
  readonly outside: Set<string>
  /** The only one that is selected, because somebody has opened it: they have ticked nothing yet. */
  opened?: string
  readonly elements: Set<string>
  /** A tap on a card selects it, and opens nothing. */
  modeIsActive: boolean
}

const pageLength = 5000

export const selectedEntriesNeeds = [
  'CollectionService',
  'TavrikStore',
  'AuthenticationService',
  'ApplicationEventBus',
] as const

export function makeSelectedEntries(needed: Needs<(typeof selectedEntriesNeeds)[number]>) {
  const { CollectionService, TavrikStore, AuthenticationService, ApplicationEventBus } = needed
  const selections = new Map<string, Selection>()
  const changes = TavrikChangeCallbackMixin()
  /** Whoever asks in a render is asked again when anything changes. */
  const version$ = ObservableValue(0)

  function find({ listId, deprecatedEntries = false }: OfList): Selection {
    const key = `${Number(listId)} ${deprecatedEntries}`
    const known = selections.get(key)
    if (known) return known
    const selection: Selection = {
      selectAll: false,
      entries: new Set(),
      outside: new Set(),
      elements: new Set(),
      modeIsActive: false,
    }
    selections.set(key, selection)
    return selection
  }
  function read(list: OfList): Selection {
    version$.getValue()
    return find(list)
  }
  function tell(): void {
    version$.setValue(peek(version$) + 1)
    changes.triggerChange()
  }
  const ofEntry = ({ listId, isDeprecated }: OfEntry): OfList => ({ listId, deprecatedEntries: isDeprecated })

  function replace(selection: Selection, uuids: readonly string[], isOpened = false): void {
    selection.selectAll = false
    selection.opened = isOpened ? uuids[0] : undefined
    selection.entries.clear()
    selection.outside.clear()
    for (const uuid of uuids) selection.entries.add(uuid)
  }

  function resetSelection(list: OfList): void {
    replace(find(list), [])
    tell()
  }

  function holds(entry: OfEntry): boolean {
    const { selectAll, entries } = find(ofEntry(entry))
    return entries.has(entry.listEntryUuid) !== selectAll
  }
  function isListEntrySelected(entry: OfEntry): boolean {
    version$.getValue()
    return holds(entry)
  }

  /**
   * The entry that is open is selected, also one that was just added and that the filter hides. Whoever then selects
   * others means only those that they see.
   */
  function forgetHiddenOpenEntry(list: OfList): void {
    const open = peek(CollectionService.openEntry$)
    const { selectAll, entries } = find(list)
    if (selectAll || list.deprecatedEntries || !open || entries.size !== 1 || !entries.has(open.uuid)) return
    const isShown = CollectionService.indexOfEntry(open) >= 0 || findMatching(list, [open]).length > 0
    if (!isShown) entries.delete(open.uuid)
  }
  function setSelectionOfListEntryByUuid({ isSelected, ...entry }: OfEntry & { isSelected: boolean }): void {
    const selection = find(ofEntry(entry))
    const { selectAll, entries } = selection
    if (isSelected) forgetHiddenOpenEntry(ofEntry(entry))
    selection.opened = undefined
    const isMoved = entries.delete(entry.listEntryUuid)
    const isNoted = isSelected !== selectAll
    if (isNoted) entries.add(entry.listEntryUuid)
    if (!isNoted || !isMoved) tell()
  }

  function toggleListEntriesSelected({
    listEntryUuids,
    ...list
  }: OfList & { listEntryUuids: readonly string[] }): void {
    const selection = find(list)
    const { entries } = selection
    forgetHiddenOpenEntry(list)
    selection.opened = undefined
    for (const uuid of listEntryUuids) if (!entries.delete(uuid)) entries.add(uuid)
    tell()
  }

  /** What "all" pass. Nothing is left out of the archived ones. */
  const filterOf = ({ listId, deprecatedEntries }: OfList) =>
    deprecatedEntries
      ? (CollectionService.getFilterFor({ listId })?.buildFilterCriteria() ?? null)
      : CollectionService.getSelectableFilter({ listId })
  /** "All" are those in sight: what lies in a folded group is no part of them. */
  const findFolded = ({ listId, deprecatedEntries }: OfList): ReadonlySet<string> =>
    deprecatedEntries || CollectionService.getList()?.id !== Number(listId)
      ? new Set()
      : CollectionService.findFoldedEntries()

  async function resolveSelectedListEntryUuids(list: OfList): Promise<string[]> {
    if (!find(list).selectAll) return [...find(list).entries]
    const listId = Number(list.listId)
    const filter = filterOf({ ...list, listId })
    const loaded = list.deprecatedEntries
      ? await loadArchived(listId, filter)
      : await TavrikStore.entries({ listId }).loadAll({ filter })
    // Those that were left out meanwhile, too.
    const { entries } = find(list)
    return loaded.flatMap(({ uuid }) => (entries.has(uuid) ? [] : [uuid]))
  }

  async function loadArchived(listId: number, filter: FilterTree | null): Promise<ListEntry[]> {
    const loaded: ListEntry[] = []
    for (;;) {
      const page = await TavrikStore.entries({ listId }).load({
        filter,
        allowDeprecated: true,
        onlyDeprecated: true,
        skip: loaded.length,
        limit: pageLength,
      })
      loaded.push(...page)
      if (page.length < pageLength) return loaded
    }
  }

  // ---- What happens by itself
  const findMatching = (list: OfList, listEntries: readonly ListEntry[]): readonly ListEntry[] =>
    TavrikStore.entries({ listId: Number(list.listId) }).applyFilterSync({
      listEntries,
      filter: filterOf({ ...list, listId: Number(list.listId) }),
      listElements: CollectionService.getElements() ?? [],
      currentUser: peek(AuthenticationService.currentUser$),
    })
  /** Only what passes the filter counts among the entries, and so among the exceptions. */
  function leaveOut(list: OfList, appeared: readonly ListEntry[]): void {
    const { selectAll, entries } = find(list)
    if (!selectAll) return
    const matching = findMatching(list, appeared)
    for (const { uuid } of matching) entries.add(uuid)
    if (matching.length) tell()
  }
  function forget(list: OfList, gone: readonly ListEntry[]): void {
    const { entries } = find(list)
    const known = gone.filter(({ uuid }) => entries.delete(uuid))
    if (known.length) tell()
  }
  function move(given: readonly ListEntry[], isArchived: boolean): void {
    const listId = CollectionService.getList()?.id
    const moved = given.filter(entry => entry.listId === listId)
    if (listId === undefined || !moved.length) return
    forget({ listId, deprecatedEntries: !isArchived }, moved)
    leaveOut({ listId, deprecatedEntries: isArchived }, moved)
  }
  ApplicationEventBus.on('tavrik-collection-listentries-added', entries => move(entries, false))
  ApplicationEventBus.on('tavrik-collection-listentries-removed', entries => move(entries, true))

  /** Selected ones that pass the filter no more. Some views show them for a while. */
  const leaving = new Set<string>()
  /** Nobody archives what they don't see. */
  function forgetHidden(): void {
    const listId = CollectionService.getList()?.id
    if (!leaving.size || listId === undefined) return
    const visible = new Set(CollectionService.getVisibleEntries().map(({ uuid }) => uuid))
    const { selectAll, entries } = find({ listId })
    const hidden = [...leaving].filter(uuid => !visible.has(uuid) && leaving.delete(uuid))
    const forgotten = selectAll ? [] : hidden.filter(uuid => entries.delete(uuid))
    if (forgotten.length) tell()
  }
  function checkSelected(present: readonly ListEntry[]): void {
    const listId = CollectionService.getList()?.id
    if (listId === undefined) return
    const { selectAll, entries, outside } = find({ listId })
    const named = present.filter(({ listId: id, uuid }) => id === listId && (entries.has(uuid) || outside.has(uuid)))
    if (!named.length) return
    const found = new Set(findMatching({ listId }, named))
    const [matching, others] = partition(named, entry => found.has(entry))
    if (selectAll) {
      for (const { uuid } of matching) if (outside.delete(uuid)) entries.add(uuid)
      for (const { uuid } of others) if (entries.delete(uuid)) outside.add(uuid)
      tell()
      return
    }
    for (const { uuid } of matching) leaving.delete(uuid)
    for (const { uuid } of others) leaving.add(uuid)
    forgetHidden()
  }
  async function checkAllSelected(listId: number): Promise<void> {
    const { selectAll, entries } = find({ listId })
    if (selectAll || !entries.size) return
    const uuids = [...entries]
    const present = await TavrikStore.entries({ listId }).loadViaUUID({ uuids })
    const isPresent = new Set(present.map(({ uuid }) => uuid))
    // Their reader may see only some of the entries by now.
    for (const uuid of uuids) if (!isPresent.has(uuid)) leaving.add(uuid)
    checkSelected(present)
    forgetHidden()
  }
  ApplicationEventBus.on('tavrik-collection-listentries-changed', checkSelected)
  CollectionService.onVisibleEntriesChanged(forgetHidden)
  let leftOutTerms: unknown
  CollectionService.onLeftOutEntriesChanged(leftOut => {
    const listId = CollectionService.getList()?.id
    if (isEqual(leftOut?.terms, leftOutTerms)) return
    leftOutTerms = leftOut?.terms
    if (leftOut && listId !== undefined) carryOut(checkAllSelected(listId))
  })
  CollectionService.onEntryCountsChanged(tell)
  CollectionService.onSelectedFilterChanged(() => {
    const listId = CollectionService.getList()?.id
    leaving.clear()
    if (listId !== undefined) resetSelection({ listId })
  })
  let openListId: number | undefined
  let stopFollowing: Stop | undefined
  function followOpenList(): void {
    const listId = CollectionService.getList()?.id
    if (listId === openListId) return
    openListId = listId
    stopFollowing?.()
    stopFollowing =
      listId === undefined
        ? undefined
        : TavrikStore.entries({ listId }).onReloadNeeded(() => carryOut(checkAllSelected(listId)))
  }
  followOpenList()
  CollectionService.onSelectedListChanged(() => {
    const before = openListId
    followOpenList()
    if (before !== undefined && before !== openListId) setEntrySelectionModeActive({ listId: before, active: false })
  })

  function setEntrySelectionModeActive({ active, ...list }: OfList & { active: boolean }): void {
    find(list).modeIsActive = active
    tell()
  }

  return {
    onChange: changes.onChange,

    resetSelection,
    /** What was selected is not, and the other way round. */
    reverseSelection(list: OfList): void {
      const selection = find(list)
      selection.selectAll = !selection.selectAll
      selection.opened = undefined
      selection.outside.clear()
      for (const uuid of findFolded(list)) {
        if (selection.selectAll) selection.entries.add(uuid)
        else selection.entries.delete(uuid)
      }
      tell()
    },
    replaceSelection({ selectedUuids, isOpened, ...list }: Replacement): void {
      const selection = find(list)
      const isOther = selection.selectAll || !isEqual([...selection.entries], [...selectedUuids])
      const { opened } = selection
      replace(selection, selectedUuids, isOpened)
      if (isOther || opened !== selection.opened) tell()
    },
    /** Forgets everything that was selected in any list. */
    replaceSelectionGlobally(given: readonly Replacement[] = []): void {
      selections.clear()
      for (const { selectedUuids, isOpened, ...list } of given) replace(find(list), selectedUuids, isOpened)
      tell()
    },

    setSelectionOfListEntryByUuid,
    isListEntrySelected,
    toggleListEntrySelected: (entry: OfEntry): void =>
      setSelectionOfListEntryByUuid({ ...entry, isSelected: !holds(entry) }),
    /** Each of them, and tells once. */
    toggleListEntriesSelected,
    /** Beside an open entry that nobody has ticked: whoever ticks two others means those two. */
    tickListEntries({ listEntryUuids, ...list }: OfList & { listEntryUuids: readonly string[] }): void {
      const { entries, opened } = find(list)
      if (opened !== undefined) entries.delete(opened)
      toggleListEntriesSelected({ ...list, listEntryUuids })
    },
    /** Whether somebody ticked it, and not only opened it. */
    isListEntryTicked: (entry: OfEntry): boolean =>
      isListEntrySelected(entry) && find(ofEntry(entry)).opened !== entry.listEntryUuid,
    isOnlyOpened: (list: OfList): boolean => read(list).opened !== undefined,
    /** While all are selected: those that are left out. */
    getSelectedListEntryUuids: (list: OfList): string[] => [...read(list).entries],
    resolveSelectedListEntryUuids,
    /** `filteredCount`: of the entries among which all are selected; without it those of the open list. */
    countSelectedListEntries({
      filteredCount = CollectionService.countSelectableEntries(),
      ...list
    }: OfList & { filteredCount?: number }): number {
      const { selectAll, entries } = read(list)
      return selectAll ? Math.max(0, filteredCount - entries.size) : entries.size
    },
    areAllListEntriesSelected(list: OfList): boolean {
      const { selectAll, entries } = read(list)
      if (!selectAll || !entries.size) return selectAll
      const folded = findFolded(list)
      return entries.size <= folded.size && [...entries].every(uuid => folded.has(uuid))
    },
    setSelectAllFlag({
      selectAll,
      resetSelection: isReset = true,
      ...list
    }: OfList & { selectAll: boolean; resetSelection?: boolean }): void {
      const selection = find(list)
      selection.selectAll = selectAll
      selection.opened = undefined
      selection.outside.clear()
      if (isReset) selection.entries.clear()
      if (selectAll) for (const uuid of findFolded(list)) selection.entries.add(uuid)
      tell()
    },
    getSelectAllFlag: (list: OfList): boolean => read(list).selectAll,
    isEntrySelectionModeActive: (list: OfList): boolean => read(list).modeIsActive,
    setEntrySelectionModeActive,

    resetElementSelection(list: OfList): void {
      find(list).elements.clear()
      tell()
    },
    replaceElementSelection({ listId, listElementUuids }: OfList & { listElementUuids: readonly string[] }): void {
      const { elements } = find({ listId })
      elements.clear()
      for (const uuid of listElementUuids) elements.add(uuid)
      tell()
    },
    setSelectionOfListElement({ listId, listElementUuid, isSelected }: OfElement & { isSelected: boolean }): void {
      const { elements } = find({ listId })
      if (isSelected && elements.has(listElementUuid)) return
      if (isSelected) elements.add(listElementUuid)
      else elements.delete(listElementUuid)
      tell()
    },
    getSelectedListElementUuids: (list: OfList): string[] => [...read(list).elements],
    isListElementSelected: ({ listId, listElementUuid }: OfElement): boolean =>
      read({ listId }).elements.has(listElementUuid),
  }
}
