/*
 * Lets people edit a duration as a number in a text field and a unit in a dropdown. duration$
 * holds the truth: parts$ splits it, and both controls write it back as one string. The typed text
 * is kept apart in typed$, so that half-finished input can stand in the field until it is
 * committed.
 */
import { component, getLanguage, ObservableValue, peek, text } from '#client/core'
import { nameDurationUnit, splitDurationString } from '#shared/dates/durations'
import { Button } from '../button/button'
import { DialogToggle } from '../dialog/toggle'
import { Input } from '../input/input'
import { selectDialog } from '../select/select-dialogs'

const units = ['minute', 'hour', 'day', 'week', 'month', 'year'] as const
type Unit = (typeof units)[number]

/** A number of the chosen unit, or hours and minutes: a lesson of "1:30" takes 90 minutes, not 1 day. */
function readTyped(typed: string): { number: number; unit?: Unit } {
  const [, hours, minutes] = /^\s*(\d{1,3}):([0-5]\d)\s*$/.exec(typed) ?? []
  // The hours are tested as text, so "0:45" counts too and gives 45 minutes. Text without a
  // leading number gives NaN.
  return hours
    ? { number: Number(hours) * 60 + Number(minutes), unit: 'minute' }
    : { number: Number.parseInt(typed, 10) }
}

const nameOf = (unit: Unit, number: number) => nameDurationUnit(unit, number, getLanguage())

/** A length of time, stored as "2 weeks" would be: "2 week". */
export const DurationInput = component<{ duration$: ObservableValue<string | null> }>(
  'tavrikDurationInput',
  ({ duration$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const parts$ = scope.ComputedObservableValue(() => {
      const [number = 1, unit] = splitDurationString(duration$.getValue()) ?? []
      // A unit that isn't on the list becomes undefined, and then a plain number is not stored
      // until a unit is chosen.
      return { number, unit: units.find(each => each === unit) }
    })
    const typed$ = ObservableValue(String(peek(parts$).number))
    const read = () => readTyped(typed$.getValue())
    const write = () => typed$.setValue(String(peek(parts$).number))
    // Rewrites the field only for another number: "1:30" is stored as "90 minute" and reads as 90
    // as well, so it stays as typed until the commit writes "90".
    scope.own(parts$.onChange(({ number }) => number !== read().number && write()))

    const type = () => {
      const { number, unit = peek(parts$).unit } = read()
      // NaN and 0 fail the comparison, so an emptied field leaves the stored duration alone, and
      // the commit brings its number back.
      if (unit && number >= 1) duration$.setValue(`${number} ${unit}`)
    }
    const chooseUnit = () => {
      const { number, unit } = peek(parts$)
      const getTitleForOption = (option: Unit) => nameOf(option, number)
      const title = text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER')
      return selectDialog<Unit>(
        dialogs,
        { options: units, getKeyForOption: option => option, getTitleForOption, initialOption: unit, title },
        { mode: 'dropdown' },
      )
    }
    return () => {
      const { number, unit } = parts$.getValue()
      return (
        <>
          <Input
            value$={typed$}
            label={text('UI.DATE.DURATION')}
            attributes={{ inputMode: 'numeric', autocomplete: 'off' }}
            onChange={type}
            onCommit={write}
          />
          <DialogToggle opens={chooseUnit} onResult={chosen => duration$.setValue(`${number} ${chosen}`)}>
            <Button size="l">{unit ? nameOf(unit, number) : text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER')}</Button>
          </DialogToggle>
        </>
      )
    }
  },
)
