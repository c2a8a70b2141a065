import './date.css'
import { component, getLocale, ObservableValue, peek, text } from '#client/core'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { Button } from '../button/button'
import { classes } from '../styles/classes'
import {
  type DateLimits,
  type DateTime,
  findCoveredDays,
  isWithin,
  pickDay,
  pickDays,
  type RangeSelectionMode,
  yearsAround,
} from './calendar-logic'
import { dateSettingsOf } from './date-settings'
import { DayGrid } from './day-grid'
import { nowFor, rememberTime } from './now'

/** What a page of the calendar offers to choose. */
export type PickerSelectionMode = 'day' | 'month' | 'year'

interface DatePickerProps extends DateLimits {
  startDate$: ObservableValue<DateTime | null>
  endDate$?: ObservableValue<DateTime | null>
  isRangeSelection?: boolean
  /** Which end the next click sets. */
  selectionMode$?: ObservableValue<RangeSelectionMode>
  /** The finest page: with `month`, a month is all there is to choose. */
  pickerSelectionMode?: PickerSelectionMode
}

const steps = { day: { months: 1 }, month: { years: 1 }, year: { years: 12 } } as const
const coarser = { day: 'month', month: 'year', year: undefined } as const

/** The calendar in which people choose a day, or a range of days. Its title leads to months and years. */
export const DatePicker = component<DatePickerProps>('tavrikDatePicker', (props, scope) => {
  const { startDate$, endDate$, isRangeSelection$, selectionMode$, pickerSelectionMode$, minDate$, maxDate$ } = props
  const finestPage = peek(pickerSelectionMode$) ?? 'day'
  const limits: DateLimits = { minDate: peek(minDate$), maxDate: peek(maxDate$) }
  const today = nowFor(scope).toPlainDate()
  const getLastTime = rememberTime(startDate$, scope)
  const page$ = ObservableValue<PickerSelectionMode>(finestPage)

  const isRange = () => Boolean(isRangeSelection$.getValue())
  const getMode = () => (isRange() && selectionMode$.getValue()) || 'selectStartDate'
  const getChosen = () => ({ startDate: startDate$.getValue() ?? null, endDate: endDate$.getValue() ?? null })
  const getEdited = () => (getMode() === 'selectEndDate' && endDate$.getValue()) || startDate$.getValue()

  /** A day of the month, year or dozen of years on show. */
  const shown$ = ObservableValue(today)
  scope.createEffect(() => shown$.setValue(getEdited()?.toPlainDate() ?? today))

  const set = ({ startDate, endDate }: ReturnType<typeof getChosen>) => {
    startDate$.setValue(startDate)
    if (isRange()) endDate$.setValue(endDate)
  }
  const pick = (day: Temporal.PlainDate) => set(pickDay(getChosen(), day, getMode(), getLastTime()))
  const write = (options: Intl.DateTimeFormatOptions, date = shown$.getValue()) =>
    date.toLocaleString(getLocale(), options)

  const titleOf = {
    day: () => write({ month: 'long', year: 'numeric' }),
    month: () => String(shown$.getValue().year),
    year: () => [yearsAround(shown$.getValue().year)].map(years => `${years[0]} – ${years[11]}`).join(),
  }
  /** Months or years, from which one comes to a finer page. */
  const drawDozen = (
    names: readonly string[],
    isSelected: (index: number) => boolean | undefined,
    onPress: (index: number) => void,
  ) => (
    <div class="tavrik-date-picker__dozen">
      {names.map((name, index) => (
        <button key={name} type="button" aria-pressed={Boolean(isSelected(index))} onClick={() => onPress(index)}>
          {name}
        </button>
      ))}
    </div>
  )
  const draw = {
    day: () => (
      <DayGrid
        shown$={shown$}
        today={today}
        startOfTheWeek={getStartOfTheWeek(dateSettingsOf(scope).startOfTheWeek)}
        limits={limits}
        isRangeSelection={isRange()}
        selected={[startDate$.getValue(), isRange() && endDate$.getValue()].flatMap(date =>
          date ? [date.toPlainDate()] : [],
        )}
        covered={hovered => findCoveredDays(getChosen(), getMode(), hovered)}
        onPick={pick}
        onPickDays={days => set(pickDays(getChosen(), days, nowFor(scope).timeZoneId))}
      />
    ),
    month: () => {
      const shown = shown$.getValue()
      const months = Array.from({ length: 12 }, (_, index) =>
        write({ month: 'long' }, shown.with({ day: 1, month: index + 1 })),
      )
      const edited = getEdited()
      return drawDozen(
        months,
        index => edited?.year === shown.year && edited.month === index + 1,
        index => {
          shown$.setValue(shown.with({ month: index + 1 }))
          if (finestPage === 'month') pick(peek(shown$))
          else page$.setValue('day')
        },
      )
    },
    year: () => {
      const years = yearsAround(shown$.getValue().year)
      return drawDozen(
        years.map(String),
        index => getEdited()?.year === years[index],
        index => {
          shown$.setValue(shown$.getValue().with({ year: years[index] }))
          page$.setValue('month')
        },
      )
    },
  }

  return () => {
    const page = page$.getValue()
    const go = (direction: 1 | -1) => {
      const step = Temporal.Duration.from(steps[page])
      shown$.setValue(shown$.getValue().add(direction > 0 ? step : step.negated()))
    }
    return (
      <div class={classes('tavrik-date-picker', `tavrik-date-picker--${page}`)}>
        <div class="tavrik-date-picker__head">
          <Button
            kind="quiet"
            class="tavrik-date-picker__title"
            aria-live="polite"
            onPress={() => page$.setValue(coarser[page] ?? finestPage)}
          >
            {titleOf[page]()}
          </Button>
          {isWithin(today, limits) && (
            <Button kind="quiet" size="s" onPress={() => pick(today)}>
              {text('DATE_AND_TIME.TODAY')}
            </Button>
          )}
          <Button kind="quiet" icon="chevron-left" label={text('UI.DATE.PREVIOUS')} repeats onPress={() => go(-1)} />
          <Button kind="quiet" icon="chevron-right" label={text('UI.DATE.NEXT')} repeats onPress={() => go(1)} />
        </div>
        {draw[page]()}
      </div>
    )
  }
})
