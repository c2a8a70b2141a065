import { component, getLocale, type Observable, ObservableValue, peek, text } from '#client/core'
import { DatePicker, type DateTime, DateTimeInput, DurationInput, type RangeSelectionMode } from '#client/ui'
import { toISODateString } from '#shared/dates/days'
import { nameZone } from '#shared/dates/zone-name'
import { getUniversalDateTime } from '#shared/dates/zones'
import { answerOf, storeEmptyAnswer } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

/** A day, a moment or a span, in the zone of whoever answers. */
export const DateControl = component<ControlProps>('tavrikFormViewDateInputControl', ({ control$, entry$ }, scope) => {
  const { read, write } = answerOf(control$, entry$)
  const authentication = scope.service('AuthenticationService')
  const { timezone } = peek(authentication.currentUser$) ?? {}
  const toMoment = getUniversalDateTime({ timezone })
  const open = (key: 'date' | 'endDate') => {
    const stored = peek(scope.ComputedObservableValue(() => read(key)))
    return ObservableValue<DateTime | null>(stored ? toMoment(stored) : null)
  }
  const start$ = open('date')
  const end$ = open('endDate')
  /** Whoever names a day only has named no time: the present one would be stored as theirs. */
  const hadTime = peek(scope.ComputedObservableValue(() => read('hasTime'))) === true
  const openHasTime = (date$: Observable<DateTime | null>) => ObservableValue(hadTime && peek(date$) !== null)
  const startHasTime$ = openHasTime(start$)
  const endHasTime$ = openHasTime(end$)
  const duration$ = ObservableValue<string | null>(
    peek(scope.ComputedObservableValue(() => read('duration'))) ?? (peek(control$).showDuration ? '1 day' : null),
  )
  const mode$ = ObservableValue<RangeSelectionMode>('selectStartDate')

  const save = () => {
    const { showHasTime, showEndDate, showDuration } = peek(control$)
    const hasStartTime = peek(startHasTime$)
    const hasEndTime = showEndDate === true && peek(endHasTime$)
    const hasTime = showHasTime === true && (hasStartTime || hasEndTime)
    const start = peek(start$)
    const end = showEndDate ? peek(end$) : null
    const toStored = (date: DateTime | null) =>
      date ? toISODateString({ date: date.epochMilliseconds, hasTime, timezone: date.timeZoneId }) : null
    // One time is good for both days.
    write({
      date: toStored(start && end && !hasStartTime ? start.withPlainTime(end.toPlainTime()) : start),
      endDate: toStored(start && end && !hasEndTime ? end.withPlainTime(start.toPlainTime()) : end),
      duration: showDuration && !showEndDate && peek(start$) ? peek(duration$) : null,
      hasTime,
    })
  }
  for (const each$ of [start$, end$, duration$, startHasTime$, endHasTime$]) scope.own(each$.onChange(save))
  storeEmptyAnswer(scope, control$, { date: null })

  const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))
  /** A guest's "14:30" can be 22:30 where the host reads it, so the form says whose time it is. */
  const describeZone = (): string | undefined => {
    const moment = startHasTime$.getValue() ? start$.getValue() : endHasTime$.getValue() && end$.getValue()
    if (!moment || !authentication.isGuest()) return undefined
    return text('FORM.YOUR_TIME_ZONE', { zone: nameZone(moment.timeZoneId, getLocale()) })
  }
  return () => {
    const { showHasTime, showEndDate, showDuration, showInlinePicker } = control$.getValue()
    const drawInput = (
      value$: ObservableValue<DateTime | null>,
      hasTime$: ObservableValue<boolean>,
      label: string,
      mode: RangeSelectionMode,
    ) => (
      <DateTimeInput
        value$={value$}
        other$={showEndDate ? (value$ === start$ ? end$ : start$) : undefined}
        label={label}
        showLabel={showEndDate === true}
        showTime={showHasTime === true}
        hasTime$={hasTime$}
        showNativePickerIcons={!showInlinePicker}
        onFocus={() => mode$.setValue(mode)}
      />
    )
    return (
      <Question control$={control$} error$={error$} hint={showHasTime ? describeZone() : undefined}>
        {drawInput(start$, startHasTime$, text('UI.DATE.START'), 'selectStartDate')}
        {showEndDate && drawInput(end$, endHasTime$, text('UI.DATE.END'), 'selectEndDate')}
        {showDuration && !showEndDate && (
          <div class="tavrik-question__range">
            <DurationInput duration$={duration$} />
          </div>
        )}
        {showInlinePicker && (
          <DatePicker
            startDate$={start$}
            endDate$={end$}
            isRangeSelection={showEndDate === true}
            selectionMode$={mode$}
          />
        )}
      </Question>
    )
  }
})
