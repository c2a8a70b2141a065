/*
 * Edits a signed duration string as three parts: a typed number, a unit and a direction. The parts
 * are read from offset$ once, when the control is made; after that each change runs write(), which
 * joins them and sets offset$. A later change of offset$ from outside doesn't reach the parts.
 */
import './reminder-offset-control.css'
import { component, ObservableValue, peek, text } from '#client/core'
import { type Autofocus, Button, DialogToggle, Input, selectDialog } from '#client/ui'
import { splitDurationString } from '#shared/dates/durations'
import { buildDurationString, DURATION_UNITS, type DurationUnitOption, nameOfUnit } from '../date/duration-texts'

const { MINUTE, HOUR, DAY, WEEK, YEAR } = DURATION_UNITS
const units: readonly DurationUnitOption[] = [MINUTE, HOUR, DAY, WEEK, YEAR]
const directions = [
  { id: 'before', title: 'REMINDERS.OFFSET_CONTROL.IN_ADVANCE' },
  { id: 'after', title: 'REMINDERS.OFFSET_CONTROL.LATER' },
] as const

interface ReminderOffsetProps {
  offset$: ObservableValue<string | null>
  autofocus?: Autofocus
}

/** How long before or after a date: a number, a unit and a direction. Null while the number is none. */
export const ReminderOffsetControl = component<ReminderOffsetProps>(
  'tavrikReminderOffsetControl',
  ({ offset$, autofocus$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    // Without an offset the number is 0 and the unit undefined, so the control begins with 1, DAY
    // and 'before'. offset$ itself stays null until something is changed.
    const [number = 0, unitName] = splitDurationString(peek(offset$)) ?? []
    // The sign is left to direction$, so the input shows only the amount.
    const typed$ = ObservableValue(String(Math.abs(number) || 1))
    const unit$ = ObservableValue<DurationUnitOption>(units.find(({ value }) => value === unitName) ?? DAY)
    // A negative number means after the date, a positive one before it; write() uses the same
    // rule.
    const direction$ = ObservableValue<(typeof directions)[number]>(directions[number < 0 ? 1 : 0])
    // Accepts digits alone, with blanks around them: " 15 " gives 15, while "1.5", "-3" and an
    // empty input give 0, which stands for no valid number.
    const readNumber = () => (/^\s*\d+\s*$/.test(typed$.getValue()) ? Number(typed$.getValue()) : 0)

    const write = () => {
      const amount = readNumber()
      // With "15" typed and 'after' chosen, the amount 15 becomes -15 and is joined with the unit.
      // An amount of 0 never gets that far: the offset becomes null.
      const signed = peek(direction$).id === 'after' ? -amount : amount
      offset$.setValue(amount >= 1 ? buildDurationString(signed, peek(unit$).value) : null)
    }
    const chooseUnit = () =>
      selectDialog(
        dialogs,
        {
          options: units,
          key: 'value',
          getTitleForOption: (option: DurationUnitOption) => nameOfUnit(option, readNumber()),
          initialOption: peek(unit$),
          title: text('REMINDERS.OFFSET_CONTROL.UNIT_PLACEHOLDER'),
        },
        { mode: 'dropdown' },
      )
    const chooseDirection = () =>
      selectDialog(
        dialogs,
        {
          options: directions,
          key: 'id',
          getTitleForOption: ({ title }: (typeof directions)[number]) => text(title),
          initialOption: peek(direction$),
          title: text('REMINDERS.OFFSET_CONTROL.REMIND_ME'),
        },
        { mode: 'dropdown' },
      )
    // Makes the handler for either dialog. The value must be set before write(), which reads it
    // back; choosing the same one again writes nothing, so an untouched offset stays as it was.
    const take =
      <T,>(value$: ObservableValue<T>) =>
      (value: T) => {
        if (value === peek(value$)) return
        value$.setValue(value)
        write()
      }
    // The number is read while drawing, so the invalid mark and the unit's name follow what is
    // typed.
    return () => (
      <div class="tavrik-reminder-offset">
        <Input
          value$={typed$}
          label={text('REMINDERS.OFFSET_CONTROL.NUMBER')}
          autofocus={autofocus$.getValue()}
          attributes={{ inputMode: 'numeric', autocomplete: 'off', 'aria-invalid': readNumber() < 1 }}
          onChange={write}
        />
        <DialogToggle opens={chooseUnit} onResult={take(unit$)}>
          <Button size="l">{nameOfUnit(unit$.getValue(), readNumber())}</Button>
        </DialogToggle>
        <DialogToggle opens={chooseDirection} onResult={take(direction$)}>
          <Button size="l">{text(direction$.getValue().title)}</Button>
        </DialogToggle>
      </div>
    )
  },
)
