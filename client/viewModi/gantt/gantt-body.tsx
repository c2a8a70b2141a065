/** The bars of a timeline and all that lies around them, over the rows of its table. */
import type { DaySpan } from '#shared/dates/entry-dates'
import './gantt-view.css'
import { formatDay, getValueText } from '#client/controls'
import { carryOut, component, directive, type Observable, ObservableValue, peek, TavRepeat, text } from '#client/core'
import { openOccurrence } from '#client/lists/card'
import { classes, Icon, tip } from '#client/ui'
import { appearInSteps } from '#client/viewModi/framework'
import type { TableController } from '#client/viewModi/table'
import { isWeekend, scrollAlong, TimeWindow, yearOf } from '#client/viewModi/workload'
import type { ListEntry } from '#contract/entries'
import { addToDay, isCalendarUnit, splitDurationString } from '#shared/dates/durations'
import { getDaysOfEntry } from '#shared/dates/entry-dates'
import { findColorfulCategory } from '#shared/lists/colorful-entries'
import { getTaskProgress } from '#shared/tasks/tasks'
import { DependencyArrows, type DependencyDrag, followArrows } from './dependency-arrows'
import { hullOf } from './entry-index'
import type { BarDrag, GanttController } from './gantt-controller'
import { type HoveredCell, pointers } from './pointers'
import { type EntryInSight, followRows } from './rows-in-sight'
import { boxOf, boxOfMilestone, styleOf } from './shapes'

interface GanttBodyProps {
  gantt: GanttController
  table: TableController
}

/** In pixels. A title in less room would be no more than its first letters, and a bar nothing but its two ends. */
const [roomForTitle, roomForGrips] = [44, 32]

/** Rows whose bars come in one frame. */
const maxNewRows = 8

/** To the grid of the table, the whole plan is one cell. */
const cell = { role: 'gridcell' } as const

/**
 * The setup runs through once and ends with the function that renders. Both props are read a
 * single time with peek, so a later value of gantt$ or table$ is not taken up here. The inner
 * components read the observables of the two with getValue instead, and render again when those
 * change.
 */
export const GanttBody = component<GanttBodyProps>('tavrikGanttViewBody', ({ gantt$, table$ }, scope) => {
  const gantt = peek(gantt$)
  const table = peek(table$)
  // The controller finds rows and folded branches through this table. When the body ends it gets
  // null again, upon which showRow does nothing and shownEntries$ lists all entries.
  gantt.table$.setValue(table)
  scope.own(() => gantt.table$.setValue(null))
  const { axis, index$, drag$, critical$, dateElement$, secondaryDateElement$, dependenciesElement$ } = gantt
  const { scroller, heights, columns$, cellContext$, taskData$, list$, listElements$ } = table

  // ---- One scroll position for the timeline, the table, and whatever else scrolls along
  const fixedWidth$ = scope.ComputedObservableValue(() =>
    columns$.getValue().reduce((sum, { width }) => sum + width, 0),
  )
  // Columns of 350, 100 and 150 pixels make a fixed width of 600. The axis has to know it beside
  // the width of the viewport, because the columns cover that much of the timeline.
  scope.own(fixedWidth$.stream(width => axis.fixedWidth$.setValue(width)))
  scope.own(scroller.viewportWidth$.stream(width => axis.viewportWidth$.setValue(width)))
  scrollAlong(scope, axis, scroller)
  // Where the last jump to today ended. It is undefined until the first jump, and staysAtToday is
  // false for as long.
  let leftOfToday: number | undefined
  function showToday(): void {
    axis.showToday({ allowAnimation: false })
    leftOfToday = peek(axis.scrollLeft$)
  }
  // Before it is painted, or it would be seen to jump there.
  scope.own(ObservableValue.when(axis.viewportWidth$, showToday))
  // The columns find their widths once the page has measured itself, and may cover today then. Browsers round positions.
  const staysAtToday = () => leftOfToday !== undefined && Math.abs(peek(axis.scrollLeft$) - leftOfToday) < 1
  // A plan that still stands where the jump left it jumps again, and one that somebody has
  // scrolled stays. With 1200 remembered, a position of 1200.4 counts as unmoved and 1230 does
  // not.
  scope.own(axis.fixedWidth$.onChange(() => staysAtToday() && showToday()))

  /** Whoever selects one more entry, here or elsewhere, sees it. */
  const selectedEntries = scope.service('CollectionServiceSelectedEntries')
  // The selection as the last run of the effect found it. It starts empty, so a single entry that
  // was selected before the body came is shown as well.
  let selected: ReadonlySet<string> = new Set()
  scope.createEffect(() => {
    const next = new Set(selectedEntries.getSelectedListEntryUuids({ listId: gantt.listId }))
    // Going from a to a and b shows b. Going from a to a, b and c leaves the scroll position
    // alone, and so does taking entries out, since nothing is added then.
    const added = [...next].filter(uuid => !selected.has(uuid))
    selected = next
    const [only] = added
    if (only && added.length === 1) scope.after(0, () => gantt.showRow(only))
  })

  const rows = followRows(scope, table)
  // Of 20 new rows, 8, then 8, then 4 get their shapes. Marks reads rows.rows$ itself and does not
  // wait for these steps.
  const rowsWithShapes$ = appearInSteps(scope, rows.rows$, { keyOf: ({ uuid }) => uuid, mostPerFrame: maxNewRows })
  const hovered$ = ObservableValue.withOptions<HoveredCell | null>(null, { distinctUntilChanged: true })
  // Shared between the handling of the pointer and the arrows, and read by Hovered, which draws
  // its cell as a ghost while this is set.
  const pulled$ = ObservableValue<DependencyDrag | null>(null)
  const arrows = followArrows(scope, { gantt, table, rows, pulled$ })
  const followsPointer = directive(pointers(scope, { gantt, table, hovered$, pulled$ }))

  // ---- What a bar looks like
  const hasColors = scope.service('appConfig').get('supportsListAddon.colorfulEntries')
  // The category of the entry itself wins over those of its parents. Where none has a color, or
  // the app has no colorful entries, the background color of the list's icon serves, then the
  // icon's own color, then grey.
  const colorOf = (entry: ListEntry): string => {
    const list = list$.getValue()
    const own = list.iconBackgroundColor ?? list.iconColor ?? 'grey'
    if (!hasColors) return own
    const index = index$.getValue()
    const above = table.subentries.getParentUuids(entry).toReversed()
    // Parents that the index does not find drop out, because flatMap turns them into nothing. A
    // category without colorHex does not end the search either.
    for (const each of [entry, ...above.flatMap(uuid => index.find(uuid) ?? [])]) {
      const category = findColorfulCategory({ list, listElements: listElements$.getValue(), listEntry: each })
      if (category?.colorHex) return category.colorHex
    }
    return own
  }
  const tipOf = (entry: ListEntry, more?: string) => {
    const element = dateElement$.getValue()
    const date = getValueText({ entry, element, context: cellContext$.getValue() })
    // An empty date, a missing addition and the false of an entry off the critical path are
    // filtered out below, so the tip has no blank lines.
    const lines = [entry.displayString, date, more, critical$.getValue().has(entry.uuid) && text('CRITICAL_PATH')]
    return tip(lines.filter(Boolean).join('\n'))
  }
  /** Below the bar that somebody holds: where it would land. */
  const renderLanding = (entry: ListEntry, drag: BarDrag | null) => {
    // Zero days count as no landing, so the hint goes away once the bar is back at its own day.
    // Bars that merely go along differ from drag.entry and show no hint.
    if (!drag?.days || drag.entry.uuid !== entry.uuid) return null
    const element = dateElement$.getValue()
    const context = cellContext$.getValue()
    return (
      <span class="ui-tooltip tavrik-gantt-view__landing">
        {getValueText({ entry: gantt.entryAfter(entry, drag), element, context })}
      </span>
    )
  }
  const isMilestone = (entry: ListEntry) => entry[`${dependenciesElement$.getValue().uuid}_milestone`] === true
  const progressOf = (entry: ListEntry) => {
    const index = index$.getValue()
    // Children that the index does not know are left out of the progress. The entry itself is
    // handed over too, ahead of them.
    const children = table.subentries.getChildUuids(entry).flatMap(uuid => index.find(uuid) ?? [])
    return getTaskProgress({ taskData: taskData$.getValue(), listEntries: [entry, ...children] }).percentage
  }

  // There is one for each row, kept by uuid while row$ brings new positions. waiting$ and
  // secondIndex are constants declared further down, which works because they are first read when
  // a row renders, after the setup of the body is through. Reading them directly in that setup
  // above their declaration would throw.
  const EntryShapes = component<{ row$: Observable<EntryInSight> }>('tavrikGanttViewEntry', ({ row$ }, scope) => {
    // A row outside drag.moving gets null however far the drag goes. The hull, the bar and the
    // lags take the drag from here and not from drag$, so they agree on whether the row is on its
    // way.
    const dragOfRow$ = scope.ComputedObservableValue(() => {
      const drag = drag$.getValue()
      return drag?.moving.has(row$.getValue().uuid) ? drag : null
    })
    /** With the own days as they would be after the drop. */
    const hull$ = scope.DistinctObservableValue((): DaySpan | null => {
      const [{ entry, uuid }, index, drag] = [row$.getValue(), index$.getValue(), dragOfRow$.getValue()]
      // With nothing below the entry its own bar already shows the whole span.
      if (!index.hasBranch(uuid)) return null
      const own = index.getDays(entry)
      // Own days 10 to 14 and a drag of 3 days become 13 to 17 when the whole bar moves, 10 to 17
      // when the end is pulled, and 13 to 14 when the start is. An entry without days stays null
      // and adds nothing to the hull.
      const moved = own && {
        firstDay: own.firstDay + (drag && drag.mode !== 'endDate' ? drag.days : 0),
        lastDay: own.lastDay + (drag && drag.mode !== 'startDate' ? drag.days : 0),
      }
      return hullOf([moved, index.getHullBelow(uuid)])
    })
    // The values of data-gantt-pull are the modes of a bar drag, plus one for a new dependency.
    // The bar around these elements carries the value for moving it whole, so each of them needs a
    // value of its own.
    const renderGrips = () =>
      gantt.canEdit$.getValue() && (
        <>
          <i class="tavrik-gantt-view__grip" data-gantt-pull="startDate" />
          <i class="tavrik-gantt-view__grip tavrik-gantt-view__grip--end" data-gantt-pull="endDate" />
          <i class="tavrik-gantt-view__link" data-gantt-pull="dependency" {...tip(text('GANTT.ADD_DEPENDENCY'))} />
        </>
      )

    const renderBar = (row: EntryInSight, days: DaySpan, color: string) => {
      const { entry, uuid } = row
      const isCritical = critical$.getValue().has(uuid)
      const drag = dragOfRow$.getValue()
      // A milestone that covers several days fails this test and goes on to be drawn as a bar. A
      // diamond shows neither progress nor title, so its tip has to say what it is.
      if (gantt.isDiamond(entry, days)) {
        return (
          <span
            class={classes(
              'tavrik-gantt-view__milestone',
              isCritical && 'tavrik-gantt-view__milestone--critical',
              drag && 'is-held',
            )}
            data-color={color}
            data-gantt-entry={uuid}
            data-gantt-pull={gantt.canEdit$.getValue() ? 'both' : undefined}
            style={styleOf(boxOfMilestone(axis, days.firstDay, row, drag))}
            {...(!drag && tipOf(entry, text('MILESTONE')))}
          >
            {renderLanding(entry, drag)}
            {gantt.canEdit$.getValue() && <i class="tavrik-gantt-view__link" data-gantt-pull="dependency" />}
          </span>
        )
      }
      // The width decides the look: a bar of 20 pixels is narrow, one of 40 is not but has no
      // title yet, and from 44 on the title is there. The box already includes the drag, so this
      // can change while somebody pulls an edge.
      const box = boxOf(axis, days, row, { drag })
      const progress = progressOf(entry)
      return (
        <span
          class={classes(
            'ui-event ui-event--line tavrik-gantt-view__bar',
            isCritical && 'tavrik-gantt-view__bar--critical',
            box.width < roomForGrips && 'tavrik-gantt-view__bar--narrow',
            table.selection.isSelected(uuid) && 'is-selected',
            drag && 'is-held',
          )}
          data-color={color}
          data-gantt-entry={uuid}
          data-gantt-pull={gantt.canEdit$.getValue() ? 'both' : undefined}
          style={{ ...styleOf(box), '--ui-value': `${progress}%`, '--tavrik-begins': `${box.left}px` }}
          {...(!drag && tipOf(entry))}
        >
          {box.width >= roomForTitle && (
            <span class="ui-event__title ui-truncate" dir="auto">
              {entry.displayString}
            </span>
          )}
          {renderGrips()}
          {renderLanding(entry, drag)}
        </span>
      )
    }
    const renderHull = (row: EntryInSight, color: string) => {
      // These days are already those after the drop, which is why boxOf gets no drag here. The
      // hull therefore moves by whole days while the bar follows the pointer.
      const hull = hull$.getValue()
      if (!hull) return null
      return <span class="tavrik-gantt-view__hull" data-color={color} style={styleOf(boxOf(axis, hull, row))} />
    }
    /** As in calendars, a press asks what is to become of the date. */
    const renderPlanned = (row: EntryInSight, color: string) =>
      (gantt.planned$.getValue().get(row.uuid) ?? []).flatMap(entry => {
        // A planned entry without days is left out. The others become buttons without words, so
        // their tip takes the name from the entry of the row.
        const days = index$.getValue().getDays(entry)
        if (!days) return []
        return (
          <button
            key={entry.uuid}
            type="button"
            tabIndex={-1}
            class="ui-event ui-event--line tavrik-gantt-view__bar tavrik-gantt-view__planned"
            data-color={color}
            style={styleOf(boxOf(axis, days, row))}
            onClick={() => void openOccurrence(scope, entry, peek(list$))}
            {...tipOf({ ...entry, displayString: row.entry.displayString })}
          />
        )
      })
    /** After the end of what others wait for, or before it where they may begin earlier. */
    const renderLags = (row: EntryInSight, days: DaySpan) =>
      (waiting$.getValue().get(row.uuid) ?? []).flatMap(source => {
        // The lag is kept with the entry that waits. Its tags are keyed by the uuid of what it
        // waits for, which is this row.
        const lag = source[`${dependenciesElement$.getValue().uuid}_tags`]?.[row.uuid]?.lag
        const [number, unit] = splitDurationString(lag) ?? []
        // Nothing is drawn for a lag that cannot be split, that is zero, or whose unit is no
        // calendar unit.
        if (!number || !unit || !isCalendarUnit(unit)) return []
        // With day 100 as the last, a lag of 3 days gives 103 and so the range 101 to 103. A lag
        // of -2 days gives 98 and the range 99 to 100, which lies over the end of the bar.
        const other = addToDay(days.lastDay, number, unit) ?? days.lastDay
        const range = {
          firstDay: Math.min(days.lastDay, other) + 1,
          lastDay: Math.max(days.lastDay, other),
        }
        const box = boxOf(axis, range, row, { insetY: 0, insetX: 0, minWidth: 5 })
        const drag = dragOfRow$.getValue()
        // boxOf is not told of the drag here, so the distance is added by hand. Pulling the start
        // leaves the end where it is, and the lag with it.
        const left = box.left + (drag && drag.mode !== 'startDate' ? drag.distance : 0)
        return (
          <span
            key={source.uuid}
            class="tavrik-gantt-view__lag"
            style={styleOf({ ...box, left, width: Math.max(box.width - 1, 5) })}
          />
        )
      })

    return () => {
      const row = row$.getValue()
      const { entry, uuid } = row
      // secondDays reads the index with peek. It is this getValue that lets the row render again
      // when entries or fields change, its second date included.
      const index = index$.getValue()
      const days = index.getDays(entry)
      const color = colorOf(entry)
      const secondary = secondaryDateElement$.getValue()
      const second = secondary && secondIndex.getDays(entry, secondary, table.subentries.isEntryCollapsed(uuid))
      return (
        <>
          {second && (
            <span class="tavrik-gantt-view__second" style={styleOf(boxOf(axis, second, row, { insetY: 1 }))} />
          )}
          {days && renderLags(row, days)}
          {renderHull(row, color)}
          {renderPlanned(row, color)}
          {days && renderBar(row, days, color)}
        </>
      )
    }
  })

  /** Who waits for an entry, and for some time more than it takes. */
  const waiting$ = scope.ComputedObservableValue(() => {
    // If A waits for B with a lag of 3 days, the map holds A under the uuid of B. renderLags looks
    // up its own row there and finds all that wait for it.
    const index = index$.getValue()
    const tags = `${dependenciesElement$.getValue().uuid}_tags` as const
    const waiting = new Map<string, ListEntry[]>()
    for (const dependencies of index.dependencies())
      for (const { source, target } of dependencies) {
        const entry = index.find(source)
        // A dependency without a lag leaves no time to draw, and a source that the index does not
        // find has no tags to read.
        if (!entry?.[tags]?.[target]?.lag) continue
        waiting.set(target, [...(waiting.get(target) ?? []), entry])
      }
    return waiting
  })
  const secondIndex = secondDays(gantt)

  // ---- What runs through all rows
  const milestones$ = scope.ComputedObservableValue(() => {
    const index = index$.getValue()
    // These are all entries and not just those of the rows in sight, so a line stays when the row
    // of its milestone is folded away or scrolled off.
    return gantt.entries.entries$.getValue().flatMap(entry => {
      const days = isMilestone(entry) && index.getDays(entry)
      return days ? { entry, day: days.lastDay } : []
    })
  })
  const renderMilestoneLines = () => {
    const columns = axis.columns$.getValue()
    const first = columns[0]?.firstDay ?? 0
    const last = columns.at(-1)?.lastDay ?? 0
    const drag = drag$.getValue()
    return milestones$.getValue().flatMap(({ entry, day }) => {
      // Lines outside the columns that are drawn now are skipped. Without columns both bounds are
      // 0.
      if (day < first || day > last) return []
      const way = drag?.moving.has(entry.uuid) && drag.mode !== 'startDate' ? drag.distance : 0
      // The line stands in the middle of its day: between 200 and 240 pixels that is 220, and 250
      // once the milestone has been dragged by 30. Pulling the start does not move it, since it
      // marks the last day.
      const x = (axis.getX(day) + axis.getX(day + 1)) / 2 + way
      return (
        <span
          key={entry.uuid}
          class="tavrik-gantt-view__milestone-line"
          data-color={colorOf(entry)}
          style={{ insetInlineStart: `${x}px` }}
        />
      )
    })
  }
  // At least one pixel, or today would vanish on a scale where a day is narrower than that.
  const widthOfDay = (day: number) => Math.max(axis.getX(day + 1) - axis.getX(day), 1)
  // The look is part of the key because one day can be a weekend, today and the landing at once.
  const renderDay = (day: number, look: string) => (
    <span
      key={look + day}
      class={`tavrik-gantt-view__day ${look}`}
      style={{ insetInlineStart: `${axis.getX(day)}px`, width: `${widthOfDay(day)}px` }}
    />
  )
  const Background = component('tavrikGanttViewBackground', () => () => {
    // Words stand there then, and no stripe runs through them.
    if (!gantt.entries.entries$.getValue().length) return null
    const columns = axis.columns$.getValue()
    const first = columns[0]?.firstDay ?? 0
    const last = columns.at(-1)?.lastDay ?? 0
    // On a scale with less than 4 pixels a day the weekends are left out. Today and the landing
    // keep their stripes.
    const hasDays = axis.widthPerDay$.getValue() >= 4
    // Both ends count: 100 to 106 makes seven days, from 100 + 0 to 100 + 6.
    const weekends = hasDays ? Array.from({ length: last - first + 1 }, (_, day) => first + day).filter(isWeekend) : []
    const drag = drag$.getValue()
    const dragged = drag && index$.getValue().getDays(drag.entry)
    // For days 10 to 14 and a drag of 2, pulling the end marks day 16, and the other modes mark
    // day 12. The check below compares with null, since a landing on day 0 would be falsy.
    const landing = dragged && (drag.mode === 'endDate' ? dragged.lastDay : dragged.firstDay) + drag.days
    return (
      <TimeWindow axis={axis} class="tavrik-gantt-view__background">
        {columns.map(({ index, x, width }) => (
          <span key={index} class="tavrik-gantt-view__line" style={{ insetInlineStart: `${x + width}px` }} />
        ))}
        {weekends.map(day => renderDay(day, 'is-weekend'))}
        {renderDay(axis.today$.getValue(), 'is-today')}
        {landing !== null && renderDay(landing, 'is-landing')}
        {renderMilestoneLines()}
      </TimeWindow>
    )
  })

  const Hovered = component('tavrikGanttViewHovered', () => () => {
    const cell = hovered$.getValue()
    const pulled = pulled$.getValue()
    // While a bar is dragged, the landing stripe of the background shows the day instead.
    if (!cell || drag$.getValue()) return null
    const days = { firstDay: cell.day, lastDay: cell.day }
    const place = { top: cell.top, height: heights.entry }
    // A ghost has the usual box of a bar, as a hint of the one that could lie there. Over an entry
    // that has its date, the whole cell is filled without insets.
    const isGhost = pulled !== null || !cell.hasDate
    return (
      <span
        class={classes('tavrik-gantt-view__hovered', isGhost && 'is-ghost')}
        style={styleOf(boxOf(axis, days, place, isGhost ? {} : { insetX: 0, insetY: 0, minWidth: 1 }))}
      />
    )
  })

  // ---- Bars that lie out of sight
  /** By the day, since a bar can lie beside what is in sight of its column. */
  const daysInSight$ = scope.DistinctObservableValue(() => {
    // The columns cover the beginning of the viewport, so sight starts a fixed width later. Edges
    // at 10.4 and 20.3 give the days 10 to 20, as a day partly in sight counts. An edge at exactly
    // 20 gives 19, because day 20 begins there.
    const left = axis.scrollLeft$.getValue()
    return {
      first: Math.floor(axis.getDay(left + axis.fixedWidth$.getValue())),
      last: Math.ceil(axis.getDay(left + axis.viewportWidth$.getValue())) - 1,
    }
  })
  // The marks lie outside the window that scrolls, so they take the scroll position off
  // themselves. A row at 440, scrolled by 100 under a header of 40, has its mark at 300.
  const Marks = component('tavrikGanttViewMarks', () => () => {
    const { first, last } = daysInSight$.getValue()
    const index = index$.getValue()
    return (
      <>
        {rows.rows$.getValue().map(({ entry, uuid, top, height }) => {
          // The entry's own days come first, and what lies below it stands in where it has none.
          const days = index.getDays(entry) ?? index.getHullBelow(uuid)
          // With days 100 to 130 in sight, a bar from 90 to 99 lies before them. One from 98 to
          // 100 still has a day in sight and needs no mark.
          const way = days && (days.lastDay < first ? 'before' : days.firstDay > last ? 'after' : null)
          // A bar that somebody brings into sight lies over its mark.
          if (!way || drag$.getValue()?.moving.has(uuid)) return null
          // The mark names the edge nearer to what is in sight, while a press on it goes to the
          // first day.
          const day = way === 'before' ? days.lastDay : days.firstDay
          // The year is compared with that of the visible edge on the same side, and is written
          // out just where the two differ.
          const isInOtherYear = yearOf(day) !== yearOf(way === 'before' ? first : last)
          // The row's own bar can be out of sight while its hull still reaches in, and the mark
          // then lies over that hull.
          const hull = index.hasBranch(uuid) ? hullOf([days, index.getHullBelow(uuid)]) : null
          const isOverHull = hull !== null && hull.lastDay >= first && hull.firstDay <= last
          return (
            <button
              key={uuid}
              type="button"
              tabIndex={-1}
              class={classes(`tavrik-gantt-view__mark tavrik-gantt-view__mark--${way}`, isOverHull && 'is-over-hull')}
              style={{ top: `${top - scroller.scrollTop$.getValue() - heights.header}px`, height: `${height}px` }}
              onClick={() => axis.showDate(days.firstDay)}
            >
              {way === 'before' && <Icon name="chevron-left" />}
              {formatDay(day, { day: 'numeric', month: 'short', ...(isInOtherYear && { year: 'numeric' }) })}
              {way === 'after' && <Icon name="chevron-right" />}
            </button>
          )
        })}
      </>
    )
  })

  /** Rows count from the upper edge of the table, and the bars from that of the first row. */
  const scrollTop$ = scope.ComputedObservableValue(() => scroller.scrollTop$.getValue() + heights.header)
  // List and field are read at the moment of the press and are not followed while the dialog is
  // open.
  const openDependency = (sourceListEntry: ListEntry, targetListEntry: ListEntry) =>
    carryOut(
      scope
        .service('TavrikUiDialogService')
        .createDialog('DependencySettingsDialog', {
          list: peek(list$),
          listElement: peek(dependenciesElement$),
          sourceListEntry,
          targetListEntry,
        })
        .open(),
    )

  return () => {
    const fixedWidth = fixedWidth$.getValue()
    // With a viewport of 0 and columns of 600 pixels this is -600, hence the lower bound of 0 in
    // the style.
    const width = scroller.viewportWidth$.getValue() - fixedWidth
    // One header height goes off at the top and one at the bottom, in line with the one frozen row
    // on either side that showRow reckons with.
    const height = scroller.viewportHeight$.getValue() - 2 * heights.header
    return (
      <div
        class="tavrik-gantt-view__body"
        {...cell}
        ref={followsPointer}
        style={{
          insetInlineStart: `${fixedWidth}px`,
          top: `${heights.header}px`,
          width: `${Math.max(width, 0)}px`,
          height: `${Math.max(height, 0)}px`,
        }}
      >
        <Background />
        <TimeWindow axis={axis} scrollTop$={scrollTop$} class="tavrik-gantt-view__shapes">
          <Hovered />
          <TavRepeat each$={rowsWithShapes$} by="uuid">
            {row$ => <EntryShapes row$={row$} />}
          </TavRepeat>
          <DependencyArrows {...arrows} onPress={openDependency} />
        </TimeWindow>
        <Marks />
      </div>
    )
  }
})

/** When the second date of an entry is, and of a folded branch all of them together. */
function secondDays({ index$, axis }: GanttController) {
  // The timezone is read without following it. A change still reaches the rows, because it also
  // leads to a new index.
  const daysOf = (listEntry: ListEntry, listElement: { uuid: string }) =>
    getDaysOfEntry({ listEntry, listElement, timezone: peek(axis.timezone$) })
  return {
    getDays(entry: ListEntry, element: { uuid: string }, isFolded: boolean): DaySpan | null {
      const own = daysOf(entry, element)
      if (!isFolded) return own
      // For a folded branch the entry's own days may be null and still go in, so the dates below
      // it show even where it has none itself.
      return hullOf([own, ...[...peek(index$).below(entry.uuid)].map(each => daysOf(each, element))])
    },
  }
}
