import { component, ObservableValue, peek, text } from '#client/core'
import { DatePicker, type DateTime, DateTimeInput, DurationInput, type RangeSelectionMode } from '#client/ui'
import { toISODateString } from '#shared/dates/days'
import { getUniversalDateTime } from '#shared/dates/zones'
import { answerOf, storeEmptyAnswer } from '../answer'
import type { ControlProps } from '../control-view'
import { findWrong } from '../problems'
import { Question } from '../question'

/** A day, a moment or a span, in the zone of whoever answers. */
export const DateControl = component<ControlProps>('tavrikFormViewDateInputControl', ({ control$, entry$ }, scope) => {
  const { read, write } = answerOf(control$, entry$)
  const { timezone } = peek(scope.service('AuthenticationService').currentUser$) ?? {}
  const toMoment = getUniversalDateTime({ timezone })
  const open = (key: 'date' | 'endDate') => {
    const stored = peek(scope.ComputedObservableValue(() => read(key)))
    return ObservableValue<DateTime | null>(stored ? toMoment(stored) : null)
  }
  const start$ = open('date')
  const end$ = open('endDate')
  const duration$ = ObservableValue<string | null>(
    peek(scope.ComputedObservableValue(() => read('duration'))) ?? (peek(control$).showDuration ? '1 day' : null),
  )
  const mode$ = ObservableValue<RangeSelectionMode>('selectStartDate')

  const save = () => {
    const { showHasTime = false, showEndDate, showDuration } = peek(control$)
    const toStored = (date: DateTime | null) =>
      date ? toISODateString({ date: date.epochMilliseconds, hasTime: showHasTime, timezone: date.timeZoneId }) : null
    write({
      date: toStored(peek(start$)),
      endDate: showEndDate ? toStored(peek(end$)) : null,
      duration: showDuration && !showEndDate && peek(start$) ? peek(duration$) : null,
      hasTime: showHasTime,
    })
  }
  for (const each$ of [start$, end$, duration$]) scope.own(each$.onChange(save))
  storeEmptyAnswer(scope, control$, { date: null })

  const error$ = scope.ComputedObservableValue(() => findWrong(control$, entry$))
  return () => {
    const { showHasTime, showEndDate, showDuration, showInlinePicker } = control$.getValue()
    const drawInput = (value$: ObservableValue<DateTime | null>, label: string, mode: RangeSelectionMode) => (
      <DateTimeInput
        value$={value$}
        label={label}
        showLabel={showEndDate === true}
        showTime={showHasTime === true}
        showNativePickerIcons={!showInlinePicker}
        onFocus={() => mode$.setValue(mode)}
      />
    )
    return (
      <Question control$={control$} error$={error$}>
        {drawInput(start$, text('UI.DATE.START'), 'selectStartDate')}
        {showEndDate && drawInput(end$, text('UI.DATE.END'), 'selectEndDate')}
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
