import { component, directive, getLanguage, ObservableValue, text } from '#client/core'
import type { StartOfTheWeek } from '#shared/formats/dates'
import { tip } from '../marks/tooltip'
import { classes } from '../styles/classes'
import { type Days, daysBetween, isWithin, type Limits, weeksOf } from './calendar-logic'
import { rangeDrawing } from './draw-range'

type Day = Temporal.PlainDate

interface DayGridProps {
  /** A day of the month on show. */
  shown$: ObservableValue<Day>
  today: Day
  startOfTheWeek: StartOfTheWeek
  limits: Limits
  selected: readonly Day[]
  /** What a range covers, or would cover after a click on the day below the pointer. */
  covered: (hovered: Day | null) => Days | null
  onPick: (day: Day) => void
  onPickDays: (days: Days) => void
  isRangeSelection: boolean
}

export const DayGrid = component<DayGridProps>('tavrikDayGrid', (props, scope) => {
  const { shown$, today$, startOfTheWeek$, limits$, selected$, isRangeSelection$, covered, onPick, onPickDays } = props
  const hovered$ = ObservableValue<Day | null>(null)
  const drawn$ = ObservableValue<Days | null>(null)
  /** Where the arrows lead on from, and Tab comes in. */
  const reached$ = ObservableValue<Day | null>(null)
  const getEntry = () => {
    const shown = shown$.getValue()
    const isInMonth = (day: Day | null) => day?.toPlainYearMonth().equals(shown.toPlainYearMonth())
    return [reached$.getValue(), ...selected$.getValue(), today$.getValue()].find(isInMonth) ?? shown.with({ day: 1 })
  }

  const draws = directive(
    rangeDrawing(scope, {
      isOn: () => isRangeSelection$.getValue(),
      onMove: days => drawn$.setValue(days && daysBetween(...days, limits$.getValue())),
      onEnd: days => onPickDays(daysBetween(...days, limits$.getValue())),
    }),
    grid =>
      scope.listen<KeyboardEvent>(grid, 'keydown', event => {
        const next = dayByKey(event, getEntry(), startOfTheWeek$.getValue())
        if (!next) return
        event.preventDefault()
        reached$.setValue(next)
        shown$.setValue(next)
        scope.after(0, () => grid.querySelector<HTMLElement>(`[data-day="${next}"] button`)?.focus())
      }),
  )

  return () => {
    const month = shown$.getValue().toPlainYearMonth()
    const weeks = weeksOf(month, startOfTheWeek$.getValue())
    const drawn = drawn$.getValue()
    const band = isRangeSelection$.getValue() ? (drawn ?? covered(hovered$.getValue())) : null
    const selected = drawn ?? selected$.getValue()
    const entry = getEntry()
    const language = getLanguage()

    const drawDay = (day: Day) => {
      const isCovered = band && Temporal.PlainDate.compare(day, band[0]) >= 0 && Temporal.PlainDate.compare(day, band[1]) <= 0
      const isSelectable = isWithin(day, limits$.getValue())
      return (
        <td
          key={day.toString()}
          data-day={day}
          class={classes(
            'tavrik-date-picker__day',
            !day.toPlainYearMonth().equals(month) && 'tavrik-date-picker__day--outside',
            isCovered && 'tavrik-date-picker__day--covered',
            isCovered && day.equals(band[0]) && 'tavrik-date-picker__day--first',
            isCovered && day.equals(band[1]) && 'tavrik-date-picker__day--last',
          )}
          onPointerEnter={event => event.pointerType === 'mouse' && hovered$.setValue(day)}
        >
          <button
            type="button"
            tabIndex={day.equals(entry) ? 0 : -1}
            aria-pressed={selected.some(each => each.equals(day))}
            aria-current={day.equals(today$.getValue()) ? 'date' : undefined}
            aria-label={day.toLocaleString(language, { dateStyle: 'full' })}
            disabled={!isSelectable}
            onClick={() => onPick(day)}
          >
            {day.day}
          </button>
        </td>
      )
    }
    return (
      <table
        ref={draws}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its days are chosen
        role="grid"
        class={classes('tavrik-date-picker__days', isRangeSelection$.getValue() && 'tavrik-date-picker__days--range')}
        onPointerLeave={() => hovered$.setValue(null)}
      >
        <thead>
          <tr>
            <td />
            {weeks[0]?.days.map(day => (
              <th key={day.dayOfWeek} scope="col" abbr={day.toLocaleString(language, { weekday: 'long' })}>
                {day.toLocaleString(language, { weekday: 'short' }).slice(0, 2)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {weeks.map(({ number, days }) => (
            <tr key={days[0]?.toString()}>
              <th scope="row" aria-label={text('CALENDAR_WEEK', { week: number })} {...tip(text('CALENDAR_WEEK', { week: number }))}>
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

function dayByKey(event: KeyboardEvent, day: Day, { isoWeekday }: StartOfTheWeek): Day | undefined {
  const forwards = getComputedStyle(event.currentTarget as Element).direction === 'rtl' ? -1 : 1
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
