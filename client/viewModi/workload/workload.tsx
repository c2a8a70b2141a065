/**
 * `Workload`: who has how much to do, along a timeline. A row for each person, a cell for each column; what doesn't fit
 * into a working day is red and says by how many hours.
 * Knows no list: whoever shows it says who the people are, and follows their tasks with `followWorkload`.
 */
import type { DaySpan } from '#shared/dates/entry-dates'
import './workload.css'
import type { ComponentChildren, CSSProperties } from 'preact'
import { component, directive, type Observable, ObservableValue, peek, text } from '#client/core'
import { Avatar, classes, type Face, Icon, nativeScrolling, tip } from '#client/ui'
import type { TranslateValues } from '#shared/apps/app-rules'
import { scrollAlong, type TimeAxis, type TimeColumn } from './axis/time-axis'
import { isWeekend, TimeHeader } from './axis/time-header'
import { columnOfDay, daysOfColumn } from './axis/time-units'
import { TimeWindow } from './axis/time-window'
import {
  type ColumnWorkload,
  formatWorkload,
  getWorkloadCapacity,
  unassignedFakeUser,
  type WorkloadEvaluation,
  type WorkloadRules,
  type WorkloadStatistics,
  type WorkloadStats,
} from './statistics'

/**
 * The `id` is what tasks have in their `userIds`, and by it a row asks the statistics for its
 * hours.
 */
export interface WorkloadPerson extends Face {
  id: number
}
/**
 * Names a cell by its person and its days, both for the selection and for a press.
 */
export interface WorkloadCell {
  userId: number
  /** Null: their tasks without a date. */
  days: DaySpan | null
}

export interface WorkloadProps {
  /** Whoever shows it sets its `fixedWidth$` to the width of the column with the people. */
  axis: TimeAxis
  /** One row each, in this order. `unassignedPerson()` has the work that nobody has. */
  people$: Observable<readonly WorkloadPerson[]>
  statistics$: Observable<WorkloadStatistics>
  /**
   * They set a person's capacity and the colours; how a task's hours spread over its days was
   * settled by the days off given to `makeWorkloadStatistics`. Answers are kept by the identity of
   * this object, so a new one with equal values has every row worked out again.
   */
  rules$: Observable<WorkloadRules>
  /** `lines` below other rows; `bars` as high as the hours, where the workload is all there is. */
  look: 'lines' | 'bars'
  /** Above the people. */
  title: ComponentChildren
  /** What tasks are called, for texts with `entryType`. */
  nameValues?: EntryNames
  /** Of a column for tasks without a date. Without it there is none. */
  undatedWidth?: number
  /** Without it cells can only be read. */
  selectedCell$?: Observable<WorkloadCell | null>
  /**
   * Called on a click, Enter or the space bar, but only if `selectedCell$` is given.
   */
  onPressCell?: (cell: WorkloadCell) => void
}

/** The row for work that nobody has. */
export const unassignedPerson = (): WorkloadPerson => ({
  ...unassignedFakeUser,
  name: text('WORKLOAD.UNASSIGNED'),
  icon: 'user',
})

/** As `getTranslateValues` gives them. */
type EntryNames = Partial<TranslateValues>
const tasks: EntryNames = { entryType: 'task' }
/**
 * `count` comes after the names, so that one among them can't replace it.
 */
const countTasks = (count: number, names: EntryNames) => text('ENTRY_COUNT', { ...names, count })

export function getWorkloadTooltip(stats: WorkloadStats, names = tasks, formatHours = formatWorkload): string {
  // Without hours the formatted text is empty, and the brackets would stand around nothing.
  const inBrackets = (hours: number) => (hours > 0 ? `(${formatHours(hours)})` : '')
  return [
    `${countTasks(stats.entryCount, names)} ${inBrackets(stats.workload)}`,
    `${text('OPEN_ENTRIES_COUNT', { ...names, count: stats.openEntryCount })} ${inBrackets(stats.workloadOfOpenTasks)}`,
  ].join('\n')
}

/**
 * The colour of a cell as a class name. `FINE` has none, and `renderContent` compares with these
 * names to choose its icon.
 */
const looks: Readonly<Record<WorkloadEvaluation, string | false>> = {
  FINE: false,
  WARNING: 'is-warning',
  PROBLEMATIC: 'is-problematic',
}

/** Flex boxes, which the timeline places, say what they are to people who can't see them. */
const is = {
  grid: (label: string) => ({ role: 'grid', 'aria-label': label }) as const,
  row: { role: 'row' },
  rowHeader: { role: 'rowheader' },
  columnHeader: { role: 'columnheader' },
  cell: { role: 'gridcell' },
} as const

/** In pixels. Below it a cell has room for its hours only. */
const roomForCount = 100

/**
 * The outer function sets up the scroller and the values that rows share; the one it returns
 * draws. The axis and the look are read once here, and the heights follow from them.
 */
export const Workload = component<WorkloadProps>('tavrikWorkload', (props, scope) => {
  // Props declared without a `$`, such as `title`, are read here as observables with one. The
  // callback stays a plain function.
  const { people$, statistics$, rules$, selectedCell$, undatedWidth$, nameValues$, title$, onPressCell } = props
  const axis = peek(props.axis$)
  const { formatDecimalNumber } = scope.service('FormatService')
  const formatHours = (hours: number) => formatWorkload(hours, formatDecimalNumber)
  /** "50h (+10h)": by how much open tasks go beyond what a person can do there. */
  function describeHours(
    { workload, workloadOfOpenTasks }: WorkloadStats,
    days: DaySpan,
    rules: WorkloadRules,
  ): string {
    // Capacity is working days times the daily maximum. With 8 hours a day, a day with 12 hours of
    // which 10 are open gives 10 - 8 = 2: "12h (+2h)". On a day off the capacity is 0, so all open
    // hours are beyond it. A negative difference formats to nothing, which drops the brackets.
    const overload = formatHours(workloadOfOpenTasks - getWorkloadCapacity(days, rules))
    return overload ? `${formatHours(workload)} (+${overload})` : formatHours(workload)
  }
  const isBars = peek(props.look$) === 'bars'
  // Null means that nothing is selected yet, and cells can still be pressed; only undefined makes
  // them read-only.
  const isPressable = peek(selectedCell$) !== undefined
  // `parseFloat` drops the unit of the custom property: "40px" becomes 40.
  const tokenOf = (name: string) => Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name))
  const rowHeight = isBars ? 97 : tokenOf('--tav-row-table')
  const headerHeight = isBars ? 62 : rowHeight

  // The scroller and `nativeScrolling` get the same two observables, and the size of the view
  // below is read from them too.
  const viewport = { viewportWidth$: ObservableValue(0), viewportHeight$: ObservableValue(0) }
  // Only rows are virtual here: the whole canvas of the axis is one wide column. Row 0 is the
  // header, which is why there is one row more than people and why it alone has a height of its
  // own.
  const scroller = scope.service('VirtualScrollerLogic')({
    ...viewport,
    columnWidth$: axis.canvasWidth$,
    columnCount$: ObservableValue(1),
    rowHeight$: ObservableValue<number | undefined>(rowHeight),
    // The header is as high as some rows, or parts of them.
    rowCount$: scope.ComputedObservableValue(() => people$.getValue().length + 1),
    rowHeights$: ObservableValue({ indexes: [0], sizes: [headerHeight] }),
  })
  scope.own(scroller.destroy)
  // Hidden, as on a phone while somebody types above it, it has no width: what shares its axis is still in sight.
  scope.own(viewport.viewportWidth$.onChange(width => width && axis.viewportWidth$.setValue(width)))
  scrollAlong(scope, axis, scroller)
  const scrolls = directive(nativeScrolling(scope, scroller, viewport))

  // Person n is row n + 1 of the scroller. If it renders rows 5 to 12, the slice from 4 to 12
  // takes the people 4 to 11, and `index` keeps their place among all. With the header as first
  // row, `first - 1` would be -1, which `slice` counts from the end; hence the `Math.max`.
  const rows$ = scope.ComputedObservableValue(
    [people$, scroller.firstRenderedRowIndex$, scroller.lastRenderedRowIndex$],
    (people, first, last) =>
      people
        .slice(Math.max(first - 1, 0), last)
        .map((person, place) => ({ person, index: Math.max(first - 1, 0) + place })),
  )

  const Person = ({ person }: { person: WorkloadPerson }) => (
    <div class="tavrik-workload__person" {...is.rowHeader}>
      <Avatar {...person} isDecoration />
      <span class="ui-truncate" dir="auto">
        {person.name}
      </span>
    </div>
  )
  // Only the first day is compared, so a week is selected when the day it begins with was. For the
  // undated cell both sides are undefined, which matches as well, while a dated cell never matches
  // it.
  const isSelected = ({ userId, days }: WorkloadCell) => {
    const selected = selectedCell$.getValue()
    return selected ? selected.userId === userId && selected.days?.firstDay === days?.firstDay : false
  }
  const press = (cell: WorkloadCell) => () => onPressCell(cell)
  // Shared by dated and undated cells. Read-only cells get no handlers, no tab stop and no
  // selected state; cells without entries get no tooltip.
  const cellProps = (cell: WorkloadCell, stats: WorkloadStats) => ({
    role: 'gridcell' as const,
    'aria-selected': isPressable ? isSelected(cell) : undefined,
    tabIndex: isPressable ? 0 : undefined,
    onClick: isPressable ? press(cell) : undefined,
    onKeyDown: isPressable
      ? (event: KeyboardEvent) => {
          // A `div` doesn't turn these keys into clicks as a button does.
          if (event.key !== 'Enter' && event.key !== ' ') return
          // Otherwise the space bar would scroll as well.
          event.preventDefault()
          onPressCell(cell)
        }
      : undefined,
    ...(stats.entryCount > 0 && tip(getWorkloadTooltip(stats, nameValues$.getValue() ?? tasks, formatHours))),
  })

  function renderContent(stats: ColumnWorkload, column: TimeColumn, rules: WorkloadRules): ComponentChildren {
    // Decided by entries and not by hours: tasks that cost no time still show up.
    if (!stats.entryCount) return null
    const capacity = getWorkloadCapacity(column, rules)
    // How far the cell is filled: 6 of 8 hours give 75, and 12 of 8 stop at 100. A day off has no
    // capacity, so any work fills it without a division by zero.
    const share = stats.workload > 0 ? Math.min(capacity ? Math.round((stats.workload / capacity) * 100) : 100, 100) : 0
    // Done work fills the cell but doesn't colour it. With 10 hours on a day of 8, of which 3 are
    // done, the cell is full, yet the 7 open ones are 88 percent and count as fine.
    const look = looks[stats.evaluationOfOpenTasks]
    const hours = describeHours(stats, column, rules)
    const style = { '--ui-value': `${share}%` } as CSSProperties
    // From 100 pixels on, a line has the number of tasks and the hours with their overload. A
    // narrower one keeps the plain hours alone.
    if (!isBars)
      return (
        <span class={classes('tavrik-workload__line', look)} style={style}>
          {column.width >= roomForCount && countTasks(stats.entryCount, nameValues$.getValue() ?? tasks)}
          <span class="ui-push ui-truncate">{column.width >= roomForCount ? hours : formatHours(stats.workload)}</span>
        </span>
      )
    // A bar for tasks without hours has neither number nor warning, only the class `is-count`.
    // What is too much gets an icon besides its colour.
    return (
      <span
        class={classes(
          'tavrik-workload__bar',
          stats.workload > 0 ? look : 'is-count',
          share < 50 && 'tavrik-workload__bar--low',
        )}
        style={style}
      >
        {stats.workload > 0 && (
          <span>
            {look === 'is-problematic' && <Icon name="alert-triangle" />}
            {formatHours(stats.workload)}
          </span>
        )}
      </span>
    )
  }

  const WorkloadRow = component<{ person: WorkloadPerson }>('tavrikWorkloadRow', ({ person$ }, scope) => {
    // As long as columns and rules are the same objects, the statistics return the same answer
    // until one of this person's tasks changes, so changes to other people's tasks leave this
    // value as it is.
    const workload$ = scope.DistinctObservableValue(
      [person$, statistics$, axis.columns$, rules$],
      ({ id }, statistics, columns, rules) => statistics.getWorkloadOfUser(id, columns, rules),
    )
    // The statistics don't keep this answer: it goes through all tasks of the person each time it
    // is worked out.
    const undated$ = scope.ComputedObservableValue(() =>
      statistics$.getValue().getUnscheduledWorkloadForUser(person$.getValue().id),
    )
    // A button that leads to the nearest day with work before or after the columns. Its colour is
    // that of the worst day in the whole column around that day: in weeks, a Wednesday stands for
    // its week. Done tasks count here too.
    const renderFar = (day: number | null, way: 'before' | 'after') => {
      // There is no work on that side.
      if (day === null) return null
      const unit = axis.unit$.getValue()
      const isoWeekday = axis.isoWeekday$.getValue()
      const column = daysOfColumn(columnOfDay(day, unit, isoWeekday), unit, isoWeekday)
      // This doesn't go through `getWorkloadOfUser`, which keeps one answer for each person:
      // asking it for another column would push out the one for the row.
      const evaluation = statistics$
        .getValue()
        .getWorstWorkloadEvaluationForUser(person$.getValue().id, column, rules$.getValue())
      // A row of a grid holds cells, so the button sits in one. It is left out of the tab order.
      return (
        <span {...is.cell}>
          <button
            type="button"
            class={classes(`tavrik-workload__far tavrik-workload__far--${way}`, looks[evaluation])}
            tabIndex={-1}
            aria-label={text(way === 'before' ? 'WORKLOAD.EARLIER' : 'WORKLOAD.LATER')}
            onClick={() => axis.showDate(day)}
          >
            <Icon name={way === 'before' ? 'chevron-left' : 'chevron-right'} />
          </button>
        </span>
      )
    }
    return () => {
      const { id } = person$.getValue()
      const [{ columns, before, after }, rules] = [workload$.getValue(), rules$.getValue()]
      return (
        <>
          <div class="tavrik-workload__fixed" style={{ width: `${axis.fixedWidth$.getValue()}px` }}>
            <Person person={person$.getValue()} />
            {Boolean(undatedWidth$.getValue()) && (
              <div
                class="tavrik-workload__undated"
                style={{ width: `${undatedWidth$.getValue()}px` }}
                {...cellProps({ userId: id, days: null }, undated$.getValue())}
              >
                {formatHours(undated$.getValue().workload)}
              </div>
            )}
          </div>
          <TimeWindow axis={axis}>
            {axis.columns$.getValue().map((column, place) => {
              // Columns and answers are matched by place, so a column that has no answer is left
              // out.
              const stats = columns[place]
              if (!stats) return null
              // The selection and the tooltip come from `cellProps`. Days off are shaded only
              // among bars with a column for each day, since a longer column that begins on a
              // weekend isn't a day off.
              return (
                <div
                  key={column.index}
                  class={classes(
                    'tavrik-workload__cell',
                    isBars && axis.unit$.getValue() === 'day' && isWeekend(column.firstDay) && 'is-off',
                  )}
                  style={{ insetInlineStart: `${column.x}px`, width: `${column.width}px` }}
                  {...cellProps({ userId: id, days: column }, stats)}
                >
                  {renderContent(stats, column, rules)}
                </div>
              )
            })}
          </TimeWindow>
          {renderFar(before, 'before')}
          {renderFar(after, 'after')}
        </>
      )
    }
  })

  /** Of all people together. */
  const renderTotals = () => {
    const statistics = statistics$.getValue()
    const columns = axis.columns$.getValue()
    const rules = rules$.getValue()
    // Everybody counts, not just the rows in sight. The columns and rules are the same objects the
    // rows ask with, so answers that the statistics already have are used again.
    const workloads = people$.getValue().map(({ id }) => statistics.getWorkloadOfUser(id, columns, rules).columns)
    return columns.map((column, place) => (
      <div
        key={column.index}
        class="tavrik-workload__cell tavrik-workload__total"
        {...is.cell}
        style={{ insetInlineStart: `${column.x}px`, width: `${column.width}px` }}
      >
        <span class="ui-push">
          {formatHours(workloads.reduce((sum, each) => sum + (each[place]?.workload ?? 0), 0))}
        </span>
      </div>
    ))
  }
  // Drawn in the header of the `lines` look only; bars have the `TimeHeader` there.
  const Totals = component('tavrikWorkloadTotals', () => () => <TimeWindow axis={axis}>{renderTotals()}</TimeWindow>)

  // The view is as large as the viewport, and rows are moved within it: with bars, person 3 at a
  // scroll position of 200 is at 62 + 3 * 97 - 200 = 153 pixels. A row is keyed by its person, so
  // it keeps its state while others come and go.
  return () => (
    <div
      class={classes('tavrik-workload ui-scroll', isBars && 'tavrik-workload--bars')}
      {...is.grid(text('WORKLOAD.TITLE'))}
      ref={scrolls}
    >
      <div class="tavrik-workload__canvas" role="presentation">
        <div
          class="tavrik-workload__view"
          role="presentation"
          style={{
            width: `${viewport.viewportWidth$.getValue()}px`,
            height: `${viewport.viewportHeight$.getValue()}px`,
          }}
        >
          {rows$.getValue().map(({ person, index }) => (
            <div
              key={person.id}
              class="tavrik-workload__row"
              {...is.row}
              style={{
                '--tavrik-fixed-width': `${axis.fixedWidth$.getValue()}px`,
                height: `${rowHeight}px`,
                transform: `translateY(${headerHeight + index * rowHeight - scroller.scrollTop$.getValue()}px)`,
              }}
            >
              <WorkloadRow person={person} />
            </div>
          ))}
          <div
            class="tavrik-workload__row tavrik-workload__row--header"
            {...is.row}
            style={{ height: `${headerHeight}px` }}
          >
            <div class="tavrik-workload__fixed" style={{ width: `${axis.fixedWidth$.getValue()}px` }}>
              <div class="tavrik-workload__person" {...is.columnHeader}>
                {title$.getValue()}
              </div>
              {Boolean(undatedWidth$.getValue()) && (
                <div
                  class="tavrik-workload__undated"
                  {...is.columnHeader}
                  style={{ width: `${undatedWidth$.getValue()}px` }}
                >
                  {text('WORKLOAD.UNDATED')}
                </div>
              )}
            </div>
            {isBars ? <TimeHeader axis={axis} isTall /> : <Totals />}
          </div>
        </div>
      </div>
    </div>
  )
})
