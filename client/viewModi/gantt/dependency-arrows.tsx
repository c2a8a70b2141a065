/** Who waits for whom, as arrows between the bars in sight. */
import { component, type Observable, type Scope, text } from '#client/core'
import { classes, tip } from '#client/ui'
import type { TableController } from '#client/viewModi/table'
import type { ListEntry } from '#contract/entries'
import { type DependencyType, dependencyTypes } from '#shared/constants/data-model/fields'
import type { DaySpan } from '#shared/dates/entry-dates'
import { getDependencyType, makeSchedule } from '#shared/entries/schedule'
import { subentryKeysOf } from '#shared/entries/subentry-paths'
import { anchorOf, arrowHead, arrowPath, type BarBox, isAtStart } from './arrows'
import { type Dependency, hullOf } from './entry-index'
import type { BarDrag, GanttController } from './gantt-controller'
import type { RowsInSight } from './rows-in-sight'
import { boxOf, boxOfMilestone } from './shapes'

/** A new dependency, while somebody pulls it from the entry that is to wait. */
export interface DependencyDrag {
  source: ListEntry
  target: ListEntry | null
  /** On the canvas. */
  x: number
  /** Where the pointer is. A target without a date gets it. */
  day: number
}

interface Arrow {
  id: string
  d: string
  head: string
  look: string
  tooltip: string
  source: ListEntry
  target: ListEntry | null
}

interface ArrowInputs {
  gantt: GanttController
  table: TableController
  rows: RowsInSight
  pulled$: Observable<DependencyDrag | null>
}

const datesMoved = (days: { s: number; f: number } | undefined, uuid: string, drag: BarDrag | null) => {
  if (!days || !drag?.moving.has(uuid)) return days
  return {
    s: days.s + (drag.mode === 'endDate' ? 0 : drag.days),
    f: days.f + (drag.mode === 'startDate' ? 0 : drag.days),
  }
}

export function followArrows(scope: Scope, { gantt, table, rows, pulled$ }: ArrowInputs) {
  const { axis, index$, drag$, critical$, dateElement$, dependenciesElement$, subentriesElement$ } = gantt
  const { scroller, subentries, heights } = table
  const schedule$ = scope.ComputedObservableValue([dateElement$, dependenciesElement$, axis.timezone$], makeSchedule)

  /** The entry, or the folded parent that hides it. */
  const findShown = (entry: ListEntry): ListEntry | undefined => {
    const folded = entry[subentryKeysOf(subentriesElement$.getValue()).parents]?.find(subentries.isEntryCollapsed)
    return folded === undefined ? entry : index$.getValue().find(folded)
  }
  /** Those of which a part may be in sight: not all above it, nor all below. */
  const near$ = scope.ComputedObservableValue(() => {
    const index = index$.getValue()
    const indexes = rows.indexes$.getValue()
    const first = scroller.firstRenderedRowIndex$.getValue()
    const last = scroller.lastRenderedRowIndex$.getValue()
    const placeOf = (uuid: string) => {
      const own = indexes.get(uuid)
      if (own !== undefined) return own
      const entry = index.find(uuid)
      return indexes.get((entry && findShown(entry)?.uuid) ?? '')
    }
    const found: Dependency[] = []
    for (const dependencies of index.dependencies())
      for (const dependency of dependencies) {
        const from = placeOf(dependency.source)
        const to = placeOf(dependency.target)
        if (from === undefined || to === undefined) continue
        if (Math.max(from, to) >= first && Math.min(from, to) <= last) found.push(dependency)
      }
    return found
  })

  interface Side {
    box: BarBox
    isReplaced: boolean
  }
  function sideOf(entry: ListEntry, drag: BarDrag | null, days: DaySpan | null): Side | undefined {
    const index = index$.getValue()
    const shown = findShown(entry)
    const row = shown && rows.indexes$.getValue().get(shown.uuid)
    if (!shown || row === undefined || !days) return undefined
    const isReplaced = shown !== entry
    const usesHull = isReplaced || (subentries.isEntryCollapsed(shown.uuid) && index.hasBranch(shown.uuid))
    const drawn = usesHull ? hullOf([index.getDays(shown), index.getHullBelow(shown.uuid)]) : days
    if (!drawn) return undefined
    const place = { top: scroller.getOffsetY(row), height: heights.entry }
    const own = drag?.moving.has(entry.uuid) ? drag : null
    const isDiamond = !usesHull && gantt.isDiamond(entry, drawn)
    return {
      box: isDiamond ? boxOfMilestone(axis, drawn.firstDay, place, own) : boxOf(axis, drawn, place, { drag: own }),
      isReplaced,
    }
  }

  function describe(source: ListEntry, target: ListEntry, type: DependencyType): string {
    const note = source[`${dependenciesElement$.getValue().uuid}_tags`]?.[target.uuid]?.text
    const names = { entryA: source.displayString ?? '', entryB: target.displayString ?? '' }
    return [
      text('DEPENDENCIES.IS_DEPENDENT_ON', names),
      text(dependencyTypes[type].titleTranslateId),
      ...(typeof note === 'string' && note ? [note] : []),
    ].join('\n')
  }

  function build(source: ListEntry, target: ListEntry, drag: BarDrag | null, dayOfTarget?: number): Arrow | undefined {
    const index = index$.getValue()
    if (findShown(source) === findShown(target)) return undefined
    const wanted = dayOfTarget === undefined ? null : { firstDay: dayOfTarget, lastDay: dayOfTarget }
    const from = sideOf(source, drag, index.getDays(source))
    const to = sideOf(target, drag, index.getDays(target) ?? wanted)
    if (!from || !to) return undefined
    const type = getDependencyType(source, dependenciesElement$.getValue(), target.uuid)
    const isSourceStart = isAtStart(type[0])
    const isTargetStart = isAtStart(type[1])
    const tipPoint = anchorOf(from.box, isSourceStart)
    const end = anchorOf(to.box, isTargetStart)
    const { spareDays, daysOf } = schedule$.getValue()
    const own = datesMoved(daysOf(source), source.uuid, drag)
    const theirs = datesMoved(daysOf(target), target.uuid, drag)
    const critical = critical$.getValue()
    return {
      id: `${source.uuid}-${target.uuid}`,
      d: arrowPath(type, tipPoint, end, heights.entry),
      head: arrowHead(tipPoint, isSourceStart),
      look: classes(
        spareDays(source, target, own, theirs) < 0 && 'tavrik-gantt-view__arrow--invalid-timing',
        (from.isReplaced || to.isReplaced) && 'tavrik-gantt-view__arrow--points-to-or-from-hull',
        critical.has(source.uuid) && critical.has(target.uuid) && 'tavrik-gantt-view__arrow--critical-path',
      ),
      tooltip: describe(source, target, type),
      source,
      target,
    }
  }

  const arrows$ = scope.ComputedObservableValue(() => {
    const index = index$.getValue()
    const drag = drag$.getValue()
    return near$.getValue().flatMap(({ source, target }) => {
      const one = index.find(source)
      const other = index.find(target)
      return (one && other && build(one, other, drag)) ?? []
    })
  })
  const pulledArrow$ = scope.ComputedObservableValue((): Arrow | undefined => {
    const pulled = pulled$.getValue()
    if (!pulled) return undefined
    const { source, target, x, day } = pulled
    const isVirtual = 'tavrik-gantt-view__arrow--virtual'
    if (target) {
      const arrow = build(source, target, null, day)
      return arrow && { ...arrow, look: `${arrow.look} ${isVirtual}` }
    }
    const side = sideOf(source, null, index$.getValue().getDays(source))
    if (!side) return undefined
    const start = anchorOf(side.box, true)
    return {
      id: 'dependency-dnd--no-target',
      source,
      target,
      tooltip: '',
      look: isVirtual,
      d: `M${start.x - 5},${start.y} L${Math.min(x, start.x - 20)},${start.y}`,
      head: arrowHead(start, true),
    }
  })
  return { arrows$, pulledArrow$ }
}

interface ArrowsProps extends ReturnType<typeof followArrows> {
  onPress: (source: ListEntry, target: ListEntry) => void
}

export const DependencyArrows = component<ArrowsProps>(
  'tavrikGanttViewArrows',
  ({ arrows$, pulledArrow$, onPress }) =>
    () => {
      const pulled = pulledArrow$.getValue()
      return (
        <svg class="tavrik-gantt-view__arrows ui-drawing" aria-hidden="true">
          {[...arrows$.getValue(), ...(pulled ? [pulled] : [])].map(
            ({ id, d, head, look, tooltip, source, target }) => (
              // Whoever has no pointer changes it in the entry's own field.
              // biome-ignore lint/a11y/noStaticElementInteractions: the drawing is hidden from screen readers
              <g
                key={id}
                class={`tavrik-gantt-view__arrow ${look}`}
                {...tip(tooltip)}
                onClick={target ? () => onPress(source, target) : undefined}
              >
                <path class="tavrik-gantt-view__arrow-grip" d={d} />
                <path d={d} />
                <polygon points={head} />
              </g>
            ),
          )}
        </svg>
      )
    },
)
