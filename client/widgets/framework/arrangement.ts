/**
 * The widgets of one dashboard while people change them. Many small changes become one save, and what arrives meanwhile
 * takes nothing away from them.
 */
import { debounce, isEqual } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { changeWidgets, findWidgetChanges } from '#shared/views/changed-widgets'
import { arrange, compact, readTile, rise, settleNew, type Tile, writeTile } from './grid-layout'
import type { WidgetRecord } from './widgets'

/** In milliseconds. */
const afterChange = 500

type Widgets = readonly WidgetRecord[]

export interface WidgetArrangement {
  widgets$: Observable<readonly WidgetRecord[]>
  tiles$: Observable<readonly Tile[]>
  update(uuid: string, updates: Partial<WidgetRecord>): void
  remove(uuid: string): void
  add(widget: WidgetRecord): void
  place(tiles: readonly Tile[]): void
  compact(): void
}

interface Input {
  /** As they are stored. */
  stored$: Observable<readonly WidgetRecord[]>
  alwaysCompact$: Observable<boolean>
  /** Only what differs from before is to be stored: others change the rest. */
  save: (widgets: readonly WidgetRecord[], before: readonly WidgetRecord[]) => void
}

/**
 * What a dashboard shows until somebody changes it. It is made anew on every device: with the same uuids two people change
 * the same widgets, and none takes away what the other has begun.
 */
export const makeUsual = (dashboardUuid: string, widgets: Widgets): Widgets =>
  widgets.map((widget, place) => ({
    ...widget,
    uuid: `${dashboardUuid.slice(0, -2)}${String(place).padStart(2, '0')}`,
  }))

export function openArrangement(scope: Scope, { stored$, alwaysCompact$, save }: Input): WidgetArrangement {
  let stored = peek(stored$)
  const widgets$ = ObservableValue<readonly WidgetRecord[]>(stored)
  const saveSoon = debounce(() => {
    const widgets = peek(widgets$)
    if (isEqual(widgets, stored)) return
    const before = stored
    stored = widgets
    save(widgets, before)
  }, afterChange)
  scope.own(saveSoon.flush)
  scope.listen(window, 'beforeunload', saveSoon.flush)
  // What the widgets themselves only hand over when the page goes.
  scope.listen(window, 'pagehide', saveSoon.flush)
  scope.own(
    stored$.onChange(next => {
      if (isEqual(next, stored)) return
      const merged = changeWidgets(next, findWidgetChanges(stored, peek(widgets$)), stored) as Widgets
      stored = next
      widgets$.setValue(merged)
      if (!isEqual(merged, next)) saveSoon()
    }),
  )
  const tiles$ = scope.DistinctObservableValue(() => arrange(widgets$.getValue().map(readTile)))

  function change(widgets: readonly WidgetRecord[]): void {
    widgets$.setValue(widgets)
    saveSoon()
  }
  function place(tiles: readonly Tile[]): void {
    const places = new Map(tiles.map(tile => [tile.uuid, tile]))
    const present = new Map(peek(tiles$).map(tile => [tile.uuid, tile]))
    change(
      peek(widgets$).map(widget => {
        const tile = places.get(widget.uuid)
        return tile && !isEqual(tile, present.get(widget.uuid)) ? { ...widget, ...writeTile(tile) } : widget
      }),
    )
  }
  const compactAll = () => place(compact(peek(tiles$)))
  const closeGaps = () => peek(alwaysCompact$) && place(rise(peek(tiles$)))
  return {
    widgets$,
    tiles$,
    update(uuid, updates) {
      change(peek(widgets$).map(widget => (widget.uuid === uuid ? { ...widget, ...updates } : widget)))
    },
    add(widget) {
      change([...peek(widgets$), widget])
      if (peek(alwaysCompact$)) place(settleNew(peek(tiles$), widget.uuid))
    },
    remove(uuid) {
      change(peek(widgets$).filter(widget => widget.uuid !== uuid))
      closeGaps()
    },
    place(tiles) {
      place(tiles)
      closeGaps()
    },
    compact: compactAll,
  }
}
