/*
 * Draws one month as a table of days that people pick by click, by keys or, in range mode, by
 * dragging. The month's texts are written once in page$, so a redraw for a moving pointer only
 * compares ISO strings. The hovered day and the span being drawn are kept here, while picks go out
 * through callbacks and the selection comes in from the parent. Keys set shown$, so a step over
 * the edge of the month turns the page.
 */
import { component, directive, getLocale, ObservableValue, text } from '#client/core'
import type { StartOfTheWeek } from '#shared/formats/dates'
import { tip } from '../marks/tooltip'
import { classes } from '../styles/classes'
import { type DateLimits, type DaySpan, daysBetween, isWithin, weeksOf } from './calendar-logic'
import { rangeDrawing } from './draw-range'

type Day = Temporal.PlainDate

interface DayGridProps {
  /** A day of the month on show. */
  shown$: ObservableValue<Day>
  today: Day
  startOfTheWeek: StartOfTheWeek
  limits: DateLimits
  selected: readonly Day[]
  /** What a range covers, or would cover after a click on the day below the pointer. */
  covered: (hovered: Day | null) => DaySpan | null
  onPick: (day: Day) => void
  onPickDays: (days: DaySpan) => void
  isRangeSelection: boolean
}

export const DayGrid = component<DayGridProps>('tavrikDayGrid', (props, scope) => {
  const { shown$, today$, startOfTheWeek$, limits$, selected$, isRangeSelection$, covered, onPick, onPickDays } = props
  const hovered$ = ObservableValue<Day | null>(null)
  // Outranks both the hovered day and the selection while it is set; null hands the drawing back
  // to them.
  const drawn$ = ObservableValue<DaySpan | null>(null)
  /** Where the arrows lead on from, and Tab comes in. */
  const reached$ = ObservableValue<Day | null>(null)
  // The one day that Tab can reach: out of the day reached last, the selection and today, the
  // first that lies in the month on show. With 31 January reached and February on show, the
  // reached day is passed over; with no candidate left, the 1st takes its place.
  const getEntry = () => {
    const shown = shown$.getValue()
    const isInMonth = (day: Day | null) => day?.toPlainYearMonth().equals(shown.toPlainYearMonth())
    return [reached$.getValue(), ...selected$.getValue(), today$.getValue()].find(isInMonth) ?? shown.with({ day: 1 })
  }

  /** All that is the same wherever the pointer is: writing dates takes longer than a frame has time for. */
  const month$ = scope.ComputedObservableValue(() => shown$.getValue().toPlainYearMonth().toString())
  // Hangs on the month as a string, because two strings for one month are equal while
  // toPlainYearMonth() gives a new object each time.
  const page$ = scope.ComputedObservableValue(() =>
    writeMonth(Temporal.PlainYearMonth.from(month$.getValue()), startOfTheWeek$.getValue(), getLocale()),
  )

  const draws = directive(
    rangeDrawing(scope, {
      isOn: () => isRangeSelection$.getValue(),
      // Null passes through and clears the preview. On release rangeDrawing calls this with null
      // before onEnd, so the preview is gone when the pick goes out.
      onMove: days => drawn$.setValue(days && daysBetween(...days, limits$.getValue())),
      onEnd: days => onPickDays(daysBetween(...days, limits$.getValue())),
    }),
    grid =>
      scope.listen<KeyboardEvent>(grid, 'keydown', event => {
        // Steps from the same day that Tab enters; other keys are left to the browser. The new
        // day's button may exist only once another month is drawn, hence the focus waits for a
        // timer.
        const next = dayByKey(event, getEntry(), startOfTheWeek$.getValue())
        if (!next) return
        event.preventDefault()
        reached$.setValue(next)
        shown$.setValue(next)
        scope.after(0, () => grid.querySelector<HTMLElement>(`[data-day="${next}"] button`)?.focus())
      }),
  )

  return () => {
    const { weekdays, weeks } = page$.getValue()
    const drawn = drawn$.getValue()
    // ISO dates with four-digit years sort as text in the order of time, so drawDay can compare
    // strings. Outside range mode both ends stay undefined and no day is covered.
    const [first, last] = (isRangeSelection$.getValue() && (drawn ?? covered(hovered$.getValue()))?.map(String)) || []
    const selected = (drawn ?? selected$.getValue()).map(String)
    const entry = String(getEntry())
    const today = String(today$.getValue())

    // rangeDrawing and the key listener both find a day by data-day, so it has to stay the plain
    // ISO date.
    const drawDay = ({ day, iso, name, isOutside }: WrittenDay) => (
      <td
        key={iso}
        data-day={iso}
        class={classes(
          'tavrik-date-picker__day',
          isOutside && 'tavrik-date-picker__day--outside',
          first && last && iso >= first && iso <= last && 'tavrik-date-picker__day--covered',
          iso === first && 'tavrik-date-picker__day--first',
          iso === last && 'tavrik-date-picker__day--last',
        )}
        onPointerEnter={event => event.pointerType === 'mouse' && hovered$.setValue(day)}
      >
        <button
          type="button"
          tabIndex={iso === entry ? 0 : -1}
          aria-pressed={selected.includes(iso)}
          // In a range the next press sets its end.
          data-enter-submits={selected.includes(iso) && !isRangeSelection$.getValue() ? '' : undefined}
          aria-current={iso === today ? 'date' : undefined}
          aria-label={name}
          disabled={!isWithin(day, limits$.getValue())}
          onClick={() => onPick(day)}
        >
          {day.day}
        </button>
      </td>
    )
    return (
      <table
        ref={draws}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its days are chosen
        role="grid"
        style={{ '--weeks': weeks.length }}
        class={classes('tavrik-date-picker__days', isRangeSelection$.getValue() && 'tavrik-date-picker__days--range')}
        onPointerLeave={() => hovered$.setValue(null)}
      >
        <thead>
          <tr>
            <td />
            {weekdays.map(({ short, long }) => (
              <th key={long} scope="col" abbr={long}>
                {short}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {weeks.map(({ number, days }) => (
            <tr key={days[0]?.iso}>
              <th
                scope="row"
                aria-label={text('CALENDAR_WEEK', { week: number })}
                {...tip(text('CALENDAR_WEEK', { week: number }))}
              >
                {number}
              </th>
              {days.map(drawDay)}
            </tr>
          ))}
        </tbody>
      </table>
    )
  }
})

interface WrittenDay {
  day: Day
  iso: string
  name: string
  isOutside: boolean
}

function writeMonth(month: Temporal.PlainYearMonth, start: StartOfTheWeek, language: string) {
  // Date.parse reads a bare ISO date as midnight UTC, so the formatters must write in UTC too: in
  // New York, 2027-01-08 would otherwise be named 7 January.
  const writer = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, { ...options, timeZone: 'UTC' })
  const full = writer({ dateStyle: 'full' })
  const long = writer({ weekday: 'long' })
  const short = writer({ weekday: 'short' })
  const write = (day: Day): WrittenDay => {
    const iso = day.toString()
    return { day, iso, name: full.format(Date.parse(iso)), isOutside: day.month !== month.month }
  }
  const weeks = weeksOf(month, start).map(({ number, days }) => ({ number, days: days.map(write) }))
  // Taken from the first week, so the headings follow the chosen start of the week by themselves.
  const weekdays =
    weeks[0]?.days.map(({ iso }) => ({
      short: short.format(Date.parse(iso)).slice(0, 2),
      long: long.format(Date.parse(iso)),
    })) ?? []
  return { weeks, weekdays }
}

/**
 * Undefined for a key that moves nothing. Months are clipped at their end: PageDown on 31 January
 * gives 28 or 29 February.
 */
function dayByKey(event: KeyboardEvent, day: Day, { isoWeekday }: StartOfTheWeek): Day | undefined {
  const forwards = getComputedStyle(event.currentTarget as Element).direction === 'rtl' ? -1 : 1
  // Days since the week began: for a Wednesday (3) in a week from Sunday (7), (3 - 7 + 7) % 7 = 3,
  // so Home goes back 3 days and End goes 3 ahead, to Saturday.
  const inWeek = (day.dayOfWeek - isoWeekday + 7) % 7
  const steps: Partial<Record<string, Temporal.DurationLike>> = {
    ArrowRight: { days: forwards },
    ArrowLeft: { days: -forwards },
    ArrowDown: { days: 7 },
    ArrowUp: { days: -7 },
    PageDown: { months: 1 },
    PageUp: { months: -1 },
    Home: { days: -inWeek },
    End: { days: 6 - inWeek },
  }
  const step = steps[event.key]
  return step ? day.add(step) : undefined
}
