import './date.css'
import {
  component,
  getLocale,
  type Observable,
  ObservableValue,
  peek,
  type Scope,
  tavrikIsOnMobile,
  text,
  uniqueName,
} from '#client/core'
import { formatDateTime } from '#shared/dates/display'
import { readDay } from '#shared/exchange/read-day'
import { readTime, splitTime } from '#shared/exchange/read-time'
import { internalDateFormat, timeFormats } from '#shared/formats/dates'
import { FormContext } from '../field/form'
import { Icon } from '../icons/icon'
import { Input } from '../input/input'
import { classes } from '../styles/classes'
import { type DateTime, moveTo } from './calendar-logic'
import { dateSettingsOf } from './date-settings'
import { guessHalfOfDay } from './half-of-day'
import { nowFor, rememberTime } from './now'

interface DateTimeInputProps {
  value$: ObservableValue<DateTime | null>
  label: string
  showLabel?: boolean
  showTime?: boolean
  /** Where a day may do without a time: false until one is typed, and again when it is taken away. */
  hasTime$?: ObservableValue<boolean>
  /** Where a time can be added to the day: true once one was typed behind it. */
  isTimeAdded$?: ObservableValue<boolean>
  /** The other end of a span: a time alone is one of its day. */
  other$?: ObservableValue<DateTime | null>
  /** The calendar beside it sets this one. */
  active?: boolean
  /** Where no calendar stands beside it, that of the browser helps. Phones and tablets always have their own. */
  showNativePickerIcons?: boolean
  onFocus?: () => void
}

/** Over a cell, by a keyboard of their own. What the device has for dates would not take it. */
const hasBegunToType = () =>
  [...document.querySelectorAll<HTMLInputElement>('input[data-takes-no-text]')].some(({ value }) => value !== '')

/** One date, typed in the person's own format. A new day keeps the time, and a new time the day. */
export const DateTimeInput = component<DateTimeInputProps>('tavrikUiDateTimeInput', (props, scope) => {
  const { value$, label$, showLabel$, showTime$, hasTime$, active$, showNativePickerIcons$, onFocus } = props
  const { isTimeAdded$ } = props
  const isTimeOptional = peek(hasTime$) !== undefined
  const canAddTime = peek(isTimeAdded$) !== undefined
  const split = (typed: string) => (canAddTime || showTime$.getValue() ? splitTime(typed) : { day: typed })
  const present = () => value$.getValue() ?? props.other$.getValue() ?? nowFor(scope)
  const getLastTime = rememberTime(value$, scope)
  /** The present moment that stands there for want of a time says nothing about the one that is meant. */
  let isTimeKnown = peek(showTime$) === true && peek(hasTime$) !== false && !isPresent(peek(value$), nowFor(scope))
  const findHour = () => (isTimeKnown ? peek(value$)?.hour : undefined)
  /** Of the value that is typed over: each key changes the present one. */
  let hourBefore = findHour()
  const isDeviceUsed = tavrikIsOnMobile && !hasBegunToType()
  const isNative = () => isDeviceUsed || showNativePickerIcons$.getValue()
  const meant = (clock: Clock, typed: string): Clock =>
    isNative() || dateSettingsOf(scope).timeFormat !== timeFormats.CLOCK_12
      ? clock
      : { ...clock, hour: guessHalfOfDay(typed, clock.hour, hourBefore) }
  /** A time beside it would become one of today, and what was typed for the day would be gone. */
  const isDayUnread$ = ObservableValue(false)
  let clockToCome: Clock | undefined
  const date: Part = {
    type: 'date',
    example: value => formatDateTime(value, dateSettingsOf(scope).dateFormat),
    write: value => date.example(value),
    read: typed => {
      if (!typed.trim()) return null
      const { day: typedDay, time: clock } = split(typed)
      const { dateFormat } = dateSettingsOf(scope)
      const today = nowFor(scope).toPlainDate().toString()
      const day = readDay(typedDay, { dateFormat, today, language: getLocale(), isSeen: true })
      const value = day ? moveTo(getLastTime(), Temporal.PlainDate.from(day)) : undefined
      const known = clock ? meant(clock, typed) : clockToCome
      return value && known ? at(value, known) : value
    },
    onUnreadable: isUnreadable => isDayUnread$.setValue(isUnreadable),
    onTyped(typed) {
      isDayUnread$.setValue(typed.trim() !== '' && date.read(typed) === undefined)
      if (!split(typed).time || !date.read(typed)) return
      isTimeKnown = true
      if (isTimeOptional) hasTime$.setValue(true)
      if (canAddTime) isTimeAdded$.setValue(true)
    },
  }
  const time: Part = {
    type: 'time',
    example: value => formatDateTime(value, dateSettingsOf(scope).timeFormat),
    write: value => (isTimeOptional && !hasTime$.getValue() ? '' : time.example(value)),
    read: typed => {
      const clock = readTime(typed)
      const isWaiting = isDayUnread$.getValue()
      clockToCome = isWaiting && clock ? meant(clock, typed) : undefined
      return isWaiting ? undefined : clock && at(present(), meant(clock, typed))
    },
    // It waits for the day, where people look for what is wrong.
    isReadable: typed => readTime(typed) !== undefined,
    onTyped(typed) {
      if (readTime(typed)) isTimeKnown = true
      if (isTimeOptional && (!typed.trim() || readTime(typed))) hasTime$.setValue(Boolean(typed.trim()))
    },
  }
  return () => {
    const label = label$.getValue()
    const draw = (part: Part, name: string) => {
      const Field = isNative() ? NativeField : TypedField
      const begin = () => {
        hourBefore = findHour()
        onFocus()
      }
      return <Field value$={value$} part={part} label={name} example={part.example(nowFor(scope))} onFocus={begin} />
    }
    return (
      <div
        class={classes(
          'tavrik-ui-date-time-input',
          active$.getValue() && 'tavrik-ui-date-time-input--active',
          showLabel$.getValue() && 'tavrik-ui-date-time-input--has-label',
          showNativePickerIcons$.getValue() && 'tavrik-ui-date-time-input--has-icons',
        )}
      >
        {showLabel$.getValue() && <span class="tavrik-ui-date-time-input__label">{label}</span>}
        {draw(date, text('UI.DATE.DATE', { name: label }))}
        {showTime$.getValue() && draw(time, text('UI.DATE.TIME', { name: label }))}
      </div>
    )
  }
})

const isPresent = (value: DateTime | null, now: DateTime) =>
  value !== null && Math.abs(value.epochMilliseconds - now.epochMilliseconds) < 60_000

interface Clock {
  hour: number
  minute: number
}
const at = (value: DateTime, clock: Clock): DateTime =>
  value.with({ ...clock, second: 0, millisecond: 0, microsecond: 0, nanosecond: 0 })

interface Part {
  type: 'date' | 'time'
  example: (value: DateTime) => string
  write: (value: DateTime) => string
  /** Null for none, undefined for what can't be read. */
  read: (typed: string) => DateTime | null | undefined
  /** Where something can be right and not count yet. */
  isReadable?: (typed: string) => boolean
  /** Before it counts. */
  onTyped?: (typed: string) => void
  /** Of the fields of browsers, which don't say what stands there. */
  onUnreadable?: (isUnreadable: boolean) => void
}
interface FieldProps {
  value$: ObservableValue<DateTime | null>
  part: Part
  label: string
  example: string
  onFocus: () => void
}

const textOf = (value: DateTime | null, { write }: Part) => (value ? write(value) : '')

interface Reading {
  isUnreadable$: Observable<boolean>
  /** Nobody is interrupted while they type. */
  isWrong$: Observable<boolean>
  example$: Observable<string>
}
/** The form around it is not saved with what can't be read. Answers with what to say, once that is due. */
function reportUnreadable(scope: Scope, { isUnreadable$, isWrong$, example$ }: Reading) {
  const problem$ = scope.ComputedObservableValue(() =>
    isUnreadable$.getValue() ? text('UI.DATE.UNREADABLE', { example: example$.getValue() }) : undefined,
  )
  const form = scope.find(FormContext)
  if (form) scope.own(form.registerErrorMessage(uniqueName('tavrik-typed-date'), problem$))
  return () => (isWrong$.getValue() || form?.showErrors$.getValue() ? problem$.getValue() : undefined)
}

const drawProblem = (problem: string | undefined) =>
  problem && (
    <span class="ui-field__error" role="alert">
      {problem}
    </span>
  )

/** Follows every key, since Enter may save before the field is left. What can't be read stays there to be mended. */
const TypedField = component<FieldProps>('tavrikTypedDate', ({ value$, part$, label$, example$, onFocus }, scope) => {
  const read = (typed: string) => part$.getValue().read(typed)
  const written = () => textOf(value$.getValue(), part$.getValue())
  const typed$ = ObservableValue(written())
  const isWrong$ = ObservableValue(false)
  const isUnreadable$ = scope.ComputedObservableValue(() => {
    const typed = typed$.getValue()
    const isReadable = part$.getValue().isReadable?.(typed) ?? read(typed) !== undefined
    return typed.trim() !== '' && !isReadable
  })
  const shownProblem = reportUnreadable(scope, { isUnreadable$, isWrong$, example$ })
  /** What the typing takes the place of. "3.1. 14 - 17 Uhr" is a day of 2014 for a moment, which nobody means. */
  let before = peek(value$)
  let isTakenBack = false
  function takeBack(): void {
    isTakenBack = true
    value$.setValue(before)
    isTakenBack = false
  }
  scope.own(
    value$.onChange(value => {
      if (isTakenBack) return
      const meant = read(typed$.getValue())
      if (value && meant ? value.equals(meant) : value === meant) return
      before = value
      typed$.setValue(written())
    }),
  )
  /** A dialog that opens with the caret here is typed into at once: the new date takes the place of the old one. */
  const focus = () => {
    const input = document.activeElement
    before = peek(value$)
    if (input instanceof HTMLInputElement && input.value === textOf(peek(value$), peek(part$))) input.select()
    onFocus()
  }
  return () => (
    <>
      <Input
        value$={typed$}
        label={label$.getValue()}
        placeholder={example$.getValue()}
        attributes={{ inputMode: 'numeric', autocomplete: 'off', 'aria-invalid': Boolean(shownProblem()) }}
        onChange={typed => {
          const value = read(typed)
          isWrong$.setValue(false)
          part$.getValue().onTyped?.(typed)
          if (value !== undefined) value$.setValue(value)
          else if (typed.trim()) takeBack()
        }}
        onCommit={typed => {
          if (peek(isUnreadable$)) isWrong$.setValue(true)
          else if (read(typed) === undefined && typed.trim()) return
          else typed$.setValue(written())
        }}
        onFocus={focus}
      />
      {drawProblem(shownProblem())}
    </>
  )
})

/** With the picker of the device. */
const NativeField = component<FieldProps>('tavrikNativeDate', ({ value$, part$, label$, onFocus }, scope) => {
  // Its order is that of the browser, whatever the person's settings say.
  const example$ = scope.ComputedObservableValue(() =>
    part$.getValue().type === 'date'
      ? new Date().toLocaleDateString(undefined, { year: 'numeric', month: '2-digit', day: '2-digit' })
      : new Date().toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' }),
  )
  /** For the browser a date without its year is none, and it tells of no change. */
  const isUnreadable$ = ObservableValue(false)
  const isWrong$ = ObservableValue(false)
  const shownProblem = reportUnreadable(scope, { isUnreadable$, isWrong$, example$ })
  const look = ({ validity }: HTMLInputElement) => {
    if (peek(isUnreadable$) !== validity.badInput) part$.getValue().onUnreadable?.(validity.badInput)
    isUnreadable$.setValue(validity.badInput)
  }
  /** Somebody who types 2026 passes the years 2, 20 and 202: taken then, they would change under the hands. */
  let unfinished: string | undefined
  /** A time that waits for its day. */
  let waiting: string | undefined
  const take = (typed: string) => {
    const next = part$.getValue().read(typed)
    part$.getValue().onTyped?.(typed)
    if (next !== undefined) value$.setValue(next)
    waiting = next === undefined ? typed : undefined
  }
  scope.own(
    value$.onChange(() => {
      waiting = undefined
    }),
  )
  return () => {
    const { type, write } = part$.getValue()
    const held = value$.getValue()
    const value = held && write(held) ? held : null
    const stored = value ? formatDateTime(value, type === 'date' ? internalDateFormat : timeFormats.CLOCK_24) : ''
    return (
      <>
        <span class="ui-input tavrik-ui-date-time-input__native">
          {!value && <Icon name={type === 'date' ? 'calendar' : 'clock'} />}
          <input
            type={type}
            class={classes(!value && `tavrik-ui-date-time-input__${type}--empty`)}
            // Drawn anew with what is stored, it would lose what has been typed of the year.
            value={unfinished ?? waiting ?? stored}
            aria-label={label$.getValue()}
            onFocus={onFocus}
            onInput={event => {
              look(event.currentTarget)
              const typed = event.currentTarget.value
              unfinished = type === 'date' && typed.startsWith('0') ? typed : undefined
              if (unfinished === undefined) take(typed)
            }}
            onKeyUp={event => {
              isWrong$.setValue(false)
              look(event.currentTarget)
            }}
            onBlur={event => {
              look(event.currentTarget)
              isWrong$.setValue(true)
              if (unfinished !== undefined) take(unfinished)
              unfinished = undefined
            }}
          />
        </span>
        {drawProblem(shownProblem())}
      </>
    )
  }
})
