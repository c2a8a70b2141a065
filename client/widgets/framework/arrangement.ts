/**
 * The widgets of one dashboard while people change them. Many small changes become one save, and what arrives meanwhile
 * takes nothing away from them.
 */
import { debounce, isEqual } from 'es-toolkit'
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import { arrange, compact, readTile, rise, settleNew, type Tile, writeTile } from './grid-layout'
import type { WidgetRecord } from './widgets'

/** In milliseconds. */
const afterChange = 500
/** In milliseconds: so long somebody else's save may have been on its way that knew nothing of ours. */
const crossing = 3000

type Widgets = readonly WidgetRecord[]
const byUuid = (all: Widgets) => new Map(all.map(widget => [widget.uuid, widget]))

export interface Arrangement {
  widgets$: Observable<readonly WidgetRecord[]>
  tiles$: Observable<readonly Tile[]>
  update(uuid: string, updates: Partial<WidgetRecord>): void
  remove(uuid: string): void
  add(widget: WidgetRecord): void
  place(tiles: readonly Tile[]): void
  compact(): void
}

interface Given {
  /** As they are stored. */
  stored$: Observable<readonly WidgetRecord[]>
  alwaysCompact$: Observable<boolean>
  save: (widgets: readonly WidgetRecord[]) => void
}

/** What others did to the stored ones, with the own changes on top. */
export function mergeWidgets(
  before: readonly WidgetRecord[],
  own: readonly WidgetRecord[],
  stored: readonly WidgetRecord[],
): WidgetRecord[] {
  const [was, mine] = [byUuid(before), byUuid(own)]
  const kept = stored.flatMap(widget => {
    const held = mine.get(widget.uuid)
    if (!held) return was.has(widget.uuid) ? [] : widget
    return isEqual(held, was.get(widget.uuid)) ? widget : held
  })
  const known = byUuid(stored)
  return [...kept, ...own.filter(({ uuid }) => !known.has(uuid) && !was.has(uuid))]
}

/**
 * Home is saved with all of its widgets, as is a dashboard that had none of its own: a save that crossed ours puts back what
 * we changed. Those widgets stay as we saved them.
 */
function keepSaved(before: Widgets, saved: Widgets, next: Widgets): WidgetRecord[] {
  const [was, mine, now] = [byUuid(before), byUuid(saved), byUuid(next)]
  const isPutBack = ({ uuid }: WidgetRecord) =>
    !isEqual(mine.get(uuid), was.get(uuid)) && isEqual(now.get(uuid), was.get(uuid))
  return [
    ...next.flatMap(widget => (isPutBack(widget) ? (mine.get(widget.uuid) ?? []) : widget)),
    ...saved.filter(widget => !now.has(widget.uuid) && isPutBack(widget)),
  ]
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

export function openArrangement(scope: Scope, { stored$, alwaysCompact$, save }: Given): Arrangement {
  let stored = peek(stored$)
  const widgets$ = ObservableValue<readonly WidgetRecord[]>(stored)
  let replaced: { at: number; widgets: Widgets }[] = []
  const isRecent = ({ at }: { at: number }) => Date.now() - at < crossing
  const saveSoon = debounce(() => {
    const widgets = peek(widgets$)
    if (isEqual(widgets, stored)) return
    replaced = [...replaced.filter(isRecent), { at: Date.now(), widgets: stored }]
    stored = widgets
    save(widgets)
  }, afterChange)
  scope.own(saveSoon.flush)
  scope.listen(window, 'beforeunload', saveSoon.flush)
  // What the widgets themselves only hand over when the page goes.
  scope.listen(window, 'pagehide', saveSoon.flush)
  scope.own(
    stored$.onChange(next => {
      if (isEqual(next, stored)) return
      let merged = mergeWidgets(stored, peek(widgets$), next)
      // Exactly as before: our change was undone or refused.
      const isTakenBack = replaced.some(({ widgets }) => isEqual(widgets, next))
      if (!isTakenBack) for (const { widgets } of replaced.filter(isRecent)) merged = keepSaved(widgets, stored, merged)
      stored = next
      widgets$.setValue(merged)
      if (!isEqual(merged, next)) saveSoon()
    }),
  )
  const tiles$ = scope.ComputedObservableValue(() => arrange(widgets$.getValue().map(readTile)), {
    distinctUntilChanged: true,
  })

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
