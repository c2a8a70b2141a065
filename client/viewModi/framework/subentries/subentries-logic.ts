/**
 * What a view knows of the tree that a Subentries field makes of its entries: how deep each of them lies, which
 * branches are folded, and how deep the dragged one would land. It renders nothing and saves nothing.
 *
 *     const subentries = SubentriesLogic({ filteredEntries$, subentriesElement$ })
 *     scope.own(subentries.destroy)
 */
import { batch, type Observable, ObservableValue, peek, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { subentryKeysOf, subentryPathToDepth } from '#shared/entries/subentry-paths'
import { validateParameters } from '#shared/utils/validate'
import { type DepthLimits, depthAtPointer, depthLimitsBetween, limitDepth } from './depths'

export type SubentriesLogic = ReturnType<typeof SubentriesLogic>

export interface SubentriesLogicConfig {
  /** In the order of the tree. */
  filteredEntries$: Observable<readonly ListEntry[]>
  /** Without a field no entry has parents or children. */
  subentriesElement$: Observable<ListElement | null | undefined>
  showHierachyInPrimaryElement$?: Observable<boolean>
  /** Their uuids. A view can keep them from one visit to the next. */
  collapsedEntryUuids$?: ObservableValue<readonly string[]>
  /** After a pause over it a dragged entry opens a folded branch, or folds an open one. */
  autoOpen?: boolean
  autoCollapse?: boolean
  /** Only what lies below it is shown. */
  parentEntry$?: Observable<ListEntry | null>
  parentEntryIsTheFirstRenderedEntry$?: Observable<boolean>
  dragAndDropEnabled$?: Observable<boolean>
  /** In pixels. Without it no level is too deep to be drawn. */
  availableWidth$?: Observable<number>
  directionOfWriting$?: Observable<'ltr' | 'rtl'>
  /** Left for an entry, however deep it lies. */
  minWidthOfDomElements?: number
  insetPerLevel?: number
  paddingLeft?: number
}

const observable = { type: 'object', customCheck: ObservableValue.isObservable } as const
const optionalObservable = {
  type: ['object', 'absent'],
  customCheck: (given: unknown) => given === undefined || ObservableValue.isObservable(given),
} as const
const parameters = {
  filteredEntries$: observable,
  subentriesElement$: observable,
  showHierachyInPrimaryElement$: optionalObservable,
  collapsedEntryUuids$: optionalObservable,
  parentEntry$: optionalObservable,
  parentEntryIsTheFirstRenderedEntry$: optionalObservable,
  dragAndDropEnabled$: optionalObservable,
  availableWidth$: optionalObservable,
  directionOfWriting$: optionalObservable,
  autoOpen: { type: 'boolean', default: true },
  autoCollapse: { type: 'boolean', default: false },
  minWidthOfDomElements: { type: 'number', default: 100 },
  insetPerLevel: { type: 'number', default: 25 },
  paddingLeft: { type: 'number', default: 0 },
} as const

/** In milliseconds: how long an entry is held over a branch before it opens, and how often that shows. */
const autoToggle = { after: 750, every: 7.5 }

interface Drag {
  entry: ListEntry
  startX: number
  /** It was folded for the drag, and opens again behind it. */
  wasOpen: boolean
}
interface DropPlace {
  limits: DepthLimits
  /** The entry right before it. */
  anchor: ListEntry | null
}

export function SubentriesLogic(config: SubentriesLogicConfig) {
  const { autoOpen, autoCollapse, minWidthOfDomElements, insetPerLevel, paddingLeft } = validateParameters(
    config as never,
    parameters,
  )
  const { filteredEntries$, subentriesElement$ } = config
  const scope = new Scope('SubentriesLogic')
  const collapsedEntryUuids$ = config.collapsedEntryUuids$ ?? ObservableValue<readonly string[]>([])
  const parentEntry$ = config.parentEntry$ ?? ObservableValue<ListEntry | null>(null)
  const isParentShown$ = config.parentEntryIsTheFirstRenderedEntry$ ?? ObservableValue(false)
  const direction$ = config.directionOfWriting$ ?? ObservableValue<'ltr' | 'rtl'>('ltr')

  // ---- The tree as the values of its entries say it
  const keys$ = scope.ComputedObservableValue(() => {
    const element = subentriesElement$.getValue()
    return element ? subentryKeysOf(element) : null
  })
  const valuesOf = (entry: ListEntry | null | undefined, name: 'parents' | 'references'): readonly string[] => {
    const keys = keys$.getValue()
    return (keys && entry?.[keys[name]]) ?? []
  }
  const getParentUuids = (entry: ListEntry | null | undefined) => valuesOf(entry, 'parents')
  const getChildUuids = (entry: ListEntry | null | undefined) => valuesOf(entry, 'references')
  const depthOf = (entry: ListEntry | null | undefined): number => {
    const keys = keys$.getValue()
    return subentryPathToDepth(keys && entry?.[keys.path])
  }
  const baseDepth$ = scope.ComputedObservableValue(() => {
    const parent = parentEntry$.getValue()
    return parent ? depthOf(parent) + Number(!isParentShown$.getValue()) : 0
  })
  const visualDepthOf = (entry: ListEntry | null | undefined) => depthOf(entry) - baseDepth$.getValue()
  const maxVisualDepth$ = scope.ComputedObservableValue(() => {
    const width = config.availableWidth$?.getValue()
    if (width === undefined) return Number.POSITIVE_INFINITY
    return Math.max(1, Math.round((width - minWidthOfDomElements) / insetPerLevel))
  })

  // ---- Folded branches
  const collapsed$ = scope.ComputedObservableValue(() => new Set(collapsedEntryUuids$.getValue()))
  const filtered$ = scope.ComputedObservableValue(() => new Set(filteredEntries$.getValue().map(({ uuid }) => uuid)))
  const isEntryCollapsed = (uuid: string) => collapsed$.getValue().has(uuid)
  const collapseEntry = (uuid: string) => {
    if (!peek(collapsed$).has(uuid)) collapsedEntryUuids$.setValue([...peek(collapsedEntryUuids$), uuid])
  }
  const openCollapsedEntry = (uuid: string) => {
    if (!peek(collapsed$).has(uuid)) return
    collapsedEntryUuids$.setValue(peek(collapsedEntryUuids$).filter(collapsed => collapsed !== uuid))
  }
  const rejectEntriesWithCollapsedParents = (entries: readonly ListEntry[]): readonly ListEntry[] => {
    const collapsed = collapsed$.getValue()
    if (!collapsed.size) return entries
    return entries.filter(entry => !getParentUuids(entry).some(uuid => collapsed.has(uuid)))
  }

  // ---- Dragging
  const drag$ = ObservableValue<Drag | null>(null)
  /** None while the pointer is where nothing can be dropped. */
  const place$ = ObservableValue<DropPlace | null>(null)
  const pointerX$ = ObservableValue(0)
  const pointerDepth$ = scope.ComputedObservableValue((): number | null => {
    const drag = drag$.getValue()
    const place = place$.getValue()
    if (!drag || !place) return null
    const forwards = (pointerX$.getValue() - drag.startX) * (direction$.getValue() === 'rtl' ? -1 : 1)
    return depthAtPointer(visualDepthOf(drag.entry), forwards, insetPerLevel)
  })
  const targetDepth$ = scope.ComputedObservableValue((): number | null => {
    const depth = pointerDepth$.getValue()
    const place = place$.getValue()
    const drag = drag$.getValue()
    if (depth === null || !place) return null
    const limited = limitDepth(depth, place.limits)
    const parent = parentEntry$.getValue()
    // Nothing lands beside the entry whose branch this is.
    return isParentShown$.getValue() && drag?.entry.uuid !== parent?.uuid ? Math.max(limited, 1) : limited
  })
  const placeBetween = (dragged: ListEntry, previous?: ListEntry | null, next?: ListEntry | null): DropPlace => ({
    limits: depthLimitsBetween(peek(subentriesElement$), peek(baseDepth$), { dragged, previous, next }),
    anchor: previous ?? null,
  })

  const dragAndDropHooks = {
    dragStart({ draggedEntry, x }: { draggedEntry: ListEntry; x: number }): void {
      batch(() => {
        const wasOpen = !peek(collapsed$).has(draggedEntry.uuid)
        if (wasOpen) collapseEntry(draggedEntry.uuid)
        const shown = rejectEntriesWithCollapsedParents(peek(filteredEntries$))
        const index = shown.findIndex(({ uuid }) => uuid === draggedEntry.uuid)
        pointerX$.setValue(x)
        drag$.setValue({ entry: draggedEntry, startX: x, wasOpen })
        place$.setValue(placeBetween(draggedEntry, shown[index - 1], index < 0 ? undefined : shown[index + 1]))
      })
    },
    /** Where the pointer is, which chooses the depth. */
    dragMoveAlong: (x: number): void => pointerX$.setValue(x),
    dragMoveBetween({
      previousEntry,
      nextEntry,
      movedToAnotherContainer = false,
    }: {
      previousEntry?: ListEntry | null
      nextEntry?: ListEntry | null
      movedToAnotherContainer?: boolean
    }): void {
      const drag = peek(drag$)
      if (!drag) return
      batch(() => {
        if (movedToAnotherContainer) drag$.setValue({ ...drag, startX: peek(pointerX$) })
        place$.setValue(placeBetween(drag.entry, previousEntry, nextEntry))
      })
    },
    dragMoveInvalidTarget: (): void => place$.setValue(null),
    dragEnd(): void {
      const drag = peek(drag$)
      batch(() => {
        if (drag?.wasOpen) openCollapsedEntry(drag.entry.uuid)
        drag$.setValue(null)
        place$.setValue(null)
      })
    },
  }

  // ---- A branch that opens or folds while an entry is held over it
  const toggling$ = ObservableValue<{ uuid: string; progress: number } | null>(null)
  let toggling: Scope | undefined
  const cancelToggle = () => {
    toggling?.end()
    toggling = undefined
    if (peek(toggling$)) toggling$.setValue(null)
  }
  function scheduleToggle(uuid: string, toggle: (uuid: string) => void): void {
    if (peek(toggling$)?.uuid === uuid) return
    cancelToggle()
    const began = performance.now()
    const life = scope.child('toggling')
    toggling = life
    toggling$.setValue({ uuid, progress: 0 })
    life.every(autoToggle.every, () => {
      toggling$.setValue({ uuid, progress: Math.min((performance.now() - began) / autoToggle.after, 1) })
    })
    life.after(autoToggle.after, () => {
      cancelToggle()
      toggle(uuid)
    })
  }
  const followToggling = (pointerDepth: number | null, place: DropPlace | null, collapsed: ReadonlySet<string>) => {
    const anchor = place?.anchor
    if (!anchor || pointerDepth === null) return cancelToggle()
    const isCollapsed = collapsed.has(anchor.uuid)
    if (autoCollapse && !isCollapsed && pointerDepth < place.limits.min) scheduleToggle(anchor.uuid, collapseEntry)
    else if (autoOpen && isCollapsed && pointerDepth >= place.limits.max)
      scheduleToggle(anchor.uuid, openCollapsedEntry)
    else cancelToggle()
  }
  if (autoOpen || autoCollapse) scope.own(ObservableValue.onChange([pointerDepth$, place$, collapsed$], followToggling))

  return {
    getSubentriesElement: () => subentriesElement$.getValue(),
    getParentUuids,
    getChildUuids,
    doesEntryHaveChildren: (entry: ListEntry) => getChildUuids(entry).length > 0,
    doesEntryHaveParents: (entry: ListEntry) => getParentUuids(entry).length > 0,

    isEntryCollapsed,
    collapseEntry,
    openCollapsedEntry,
    toggleEntryCollapsed: (uuid: string) =>
      peek(collapsed$).has(uuid) ? openCollapsedEntry(uuid) : collapseEntry(uuid),
    openAllEntries: () => collapsedEntryUuids$.setValue([]),
    collapseAllEntries: () => {
      const parents = peek(filteredEntries$).filter(entry => getChildUuids(entry).length)
      collapsedEntryUuids$.setValue(parents.map(({ uuid }) => uuid))
    },
    rejectEntriesWithCollapsedParents,

    isAutoToggleActiveForEntry: (uuid: string) => toggling$.getValue()?.uuid === uuid,
    getAutoToggleProgress: () => toggling$.getValue()?.progress ?? 0,
    shouldShowSubentriesToggle: (entry: ListEntry) => getChildUuids(entry).some(uuid => filtered$.getValue().has(uuid)),
    getIconClassNamesForSubentriesToggle(uuid: string): string {
      if (!isEntryCollapsed(uuid)) return 'ti ti-arrow-open'
      if (toggling$.getValue()?.uuid === uuid) return 'ti ti-spinner fa-spin'
      return direction$.getValue() === 'rtl' ? 'ti ti-scroll-left' : 'ti ti-scroll-right'
    },
    shouldShowHierachyInPrimaryElement: () => config.showHierachyInPrimaryElement$?.getValue() ?? false,
    getDirectionOfWriting: () => direction$.getValue(),

    shouldShowMaxVisualDepthExceededIndicator: ({ listEntry }: { listEntry: ListEntry }) =>
      visualDepthOf(listEntry) > maxVisualDepth$.getValue(),
    getTitleForMaxVisualDepthExceededIndictor: ({ listEntry }: { listEntry: ListEntry }) =>
      `+${visualDepthOf(listEntry) - maxVisualDepth$.getValue()}`,

    isDragAndDropEnabled: () => config.dragAndDropEnabled$?.getValue() ?? false,
    dragAndDropHooks,
    /** The dragged entry stands where it would land. */
    getInsetForEntry({ listEntry }: { listEntry: ListEntry }): string {
      const target = drag$.getValue()?.entry.uuid === listEntry.uuid ? targetDepth$.getValue() : null
      const level = target ?? Math.min(visualDepthOf(listEntry), maxVisualDepth$.getValue())
      return `${Math.max(level * insetPerLevel + paddingLeft, 0)}px`
    },
    getInsetPerLevel: () => insetPerLevel,
    getTargetDepth: () => targetDepth$.getValue(),
    getMinTargetDepth: () => place$.getValue()?.limits.min ?? null,
    getMaxTargetDepth: () => place$.getValue()?.limits.max ?? null,
    getDraggedEntry: () => drag$.getValue()?.entry ?? null,
    getParentEntry: () => parentEntry$.getValue(),
    isParentEntryTheFirstRenderedEntry: () => isParentShown$.getValue(),

    getDepthForListEntry: ({ listEntry }: { listEntry: ListEntry }) => depthOf(listEntry),
    getVisualDepthForListEntry: ({ listEntry }: { listEntry: ListEntry }) => visualDepthOf(listEntry),
    visualDepthToActualDepth: (visualDepth: number) => visualDepth + baseDepth$.getValue(),
    destroy: () => scope.end(),
  }
}
