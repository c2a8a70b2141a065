import { component, getLanguage, ObservableValue, peek, type Scope, text, writeWithName } from '#client/core'
import { readTypedNumber, writeNumber as writeForReading } from '#shared/exchange/read-number'
import { type CurrencyFormat, getCurrencyOf } from '#shared/formats/currencies'
import { type DecimalFormat, decimalFormats } from '#shared/formats/numbers'
import type { BoundControl, BoundInside } from '../controls/bound'
import { fieldAround } from '../field/field-around'
import { DecimalFormatContext } from './decimal-format'
import { Input, type InputProps } from './input'
import { SignKey } from './sign-key'

/** How the person at this screen writes decimals. */
export const decimalFormatOf = (scope: Scope): DecimalFormat =>
  scope.find(DecimalFormatContext)?.getValue() ?? formatOfLanguage(getLanguage())

function formatOfLanguage(language: string): DecimalFormat {
  const hasComma = new Intl.NumberFormat(language).format(0.5).includes(',')
  return hasComma ? decimalFormats.DECIMAL_COMMA : decimalFormats.DECIMAL_POINT
}

/** As people would type it. `currency`: that of its field, which reads it again. */
export const writeNumber = (
  number: number | null | undefined,
  format: DecimalFormat,
  currency?: CurrencyFormat | undefined,
): string => writeForReading(number, { hasDecimalComma: format === decimalFormats.DECIMAL_COMMA, currency })

interface NumberInputProps extends Pick<InputProps, 'label' | 'placeholder' | 'isDisabled' | 'autofocus'> {
  min?: number
  max?: number
  /** Its sign stands behind the number. It may be typed with it, too. */
  currency?: CurrencyFormat | undefined
  /** "6:30" is six and a half. */
  isHours?: boolean
  onCommit?: (number: number | null) => void
  /** What was typed before and is no number. It stands here again, and still has to be mended. */
  draft?: string | undefined
  onDraft?: (typed: string | undefined) => void
}

/** A number, read as this person writes decimals. Null while it is empty or says something else. */
export const NumberInput = component<BoundInside<number | null> & NumberInputProps>(
  'tavrikUiNumberInput',
  (props, scope) => {
    const { value$, onChange, min$, max$, currency$, isHours$, onCommit, onDraft } = props
    const getUnit = () => {
      const currency = currency$.getValue()
      return currency && getCurrencyOf(currency).symbol
    }
    /** Null for an empty text, undefined for one that is no number. */
    function read(): number | null | undefined {
      const typed = typed$.getValue()
      if (!typed.trim()) return null
      return readTypedNumber(typed, {
        hasDecimalComma: decimalFormatOf(scope) === decimalFormats.DECIMAL_COMMA,
        currency: currency$.getValue(),
        isHours: isHours$.getValue(),
      })
    }
    const write = () => writeNumber(value$.getValue(), decimalFormatOf(scope), currency$.getValue())
    const draft = peek(props.draft$)
    const typed$ = ObservableValue(draft ?? write())
    function take(): void {
      const number = read()
      value$.setValue(number ?? null)
      onChange(value$.getValue())
      onDraft(number === undefined ? typed$.getValue() : undefined)
    }
    // In another language it can be one after all.
    if (draft !== undefined && read() !== undefined) take()
    scope.own(
      value$.onChange(number => {
        if (number !== (read() ?? null)) typed$.setValue(write())
      }),
    )
    fieldAround(scope)?.follow({
      isEmpty$: scope.ComputedObservableValue(() => !typed$.getValue()),
      problem$: scope.ComputedObservableValue(() =>
        problemOf(read(), { min: min$.getValue(), max: max$.getValue() }, decimalFormatOf(scope)),
      ),
    })
    return () => (
      <Input
        value$={typed$}
        label={props.label$.getValue()}
        placeholder={props.placeholder$.getValue()}
        isDisabled={props.isDisabled$.getValue()}
        autofocus={props.autofocus$.getValue()}
        attributes={decimals}
        onChange={take}
        onCommit={() => onCommit(value$.getValue())}
      >
        {(min$.getValue() ?? -1) < 0 && <SignKey />}
        {getUnit() && <span class="ui-muted">{getUnit()}</span>}
      </Input>
    )
  },
) as BoundControl<number | null, NumberInputProps>

const decimals: InputProps['attributes'] = { inputMode: 'decimal', autocomplete: 'off' }

/** What is wrong with a number, in words. An empty one is no problem here. */
export function problemOf(
  number: number | null | undefined,
  { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY },
  format = formatOfLanguage(getLanguage()),
): string | undefined {
  if (number === undefined) return text('UI.FIELD.NOT_A_NUMBER')
  if (number === null) return undefined
  if (number < min) return writeWithName(text('AGGREGATION_MODI.MIN'), writeNumber(min, format))
  return number > max ? writeWithName(text('AGGREGATION_MODI.MAX'), writeNumber(max, format)) : undefined
}
