import { component, getLanguage, ObservableValue, peek, type Scope, text, writeWithName } from '#client/core'
import { type DecimalFormat, decimalFormats, decimalPatterns, joinThousands, tidyNumber } from '#shared/formats/numbers'
import type { BoundControl, BoundInside } from '../controls/bound'
import { fieldAround } from '../field/field-around'
import { DecimalFormatContext } from './decimal-format'
import { Input, type InputProps } from './input'
import { SignKey } from './sign-key'

const decimalFormatOf = (scope: Scope): DecimalFormat =>
  scope.find(DecimalFormatContext)?.getValue() ?? formatOfLanguage(getLanguage())

function formatOfLanguage(language: string): DecimalFormat {
  const hasComma = new Intl.NumberFormat(language).format(0.5).includes(',')
  return hasComma ? decimalFormats.DECIMAL_COMMA : decimalFormats.DECIMAL_POINT
}

/**
 * Null for an empty text, undefined for one that is no number. What is none in this person's format may be one in the
 * other: the number keys of many phones have only a comma, whatever language somebody reads.
 */
export function readNumber(typed: string, format: DecimalFormat): number | null | undefined {
  const trimmed = tidyNumber(typed.trim())
  if (!trimmed) return null
  const [hasPoint, hasComma] = [decimalPatterns.POINT.test(trimmed), decimalPatterns.COMMA.test(trimmed)]
  if (!hasPoint && !hasComma) return undefined
  const isComma = format === decimalFormats.DECIMAL_COMMA ? hasComma : !hasPoint
  const plain = isComma ? trimmed.replaceAll('.', '').replace(',', '.') : trimmed.replaceAll(',', '')
  const number = Number(plain)
  return Number.isFinite(number) && plain !== '.' ? number : undefined
}

/**
 * Whoever copies an amount copies its sign, too. A sign alone is no number, and one of another currency no amount. At home
 * "MX$" is written "$".
 */
export function withoutUnit(typed: string, unit = ''): string {
  const sign = typed.includes(unit) ? unit : (/\p{Sc}$/u.exec(unit)?.[0] ?? unit)
  const rest = typed.replace(sign || /\p{Lu}{0,3}\p{Sc}/u, '')
  return rest.trim() ? rest : typed
}

/** As people would type it: without marks between the thousands. */
export const writeNumber = (number: number | null | undefined, format: DecimalFormat): string =>
  number === null || number === undefined
    ? ''
    : String(number).replace('.', format === decimalFormats.DECIMAL_COMMA ? ',' : '.')

interface NumberInputProps extends Pick<InputProps, 'label' | 'placeholder' | 'isDisabled' | 'autofocus'> {
  min?: number
  max?: number
  /** Stands behind the number. It may be typed with it, too. */
  unit?: string | undefined
  /** Not for yen: there "1,250" is more than a thousand for everybody. */
  hasDecimals?: boolean
  onCommit?: (number: number | null) => void
  /** What was typed before and is no number. It stands here again, and still has to be mended. */
  draft?: string | undefined
  onDraft?: (typed: string | undefined) => void
}

/** A number, read as this person writes decimals. Null while it is empty or says something else. */
export const NumberInput = component<BoundInside<number | null> & NumberInputProps>(
  'tavrikUiNumberInput',
  (props, scope) => {
    const { value$, onChange, min$, max$, unit$, onCommit, onDraft } = props
    function read(): number | null | undefined {
      const typed = withoutUnit(typed$.getValue(), unit$.getValue())
      return readNumber(props.hasDecimals$.getValue() === false ? joinThousands(typed) : typed, decimalFormatOf(scope))
    }
    const write = () => writeNumber(value$.getValue(), decimalFormatOf(scope))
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
      problem$: scope.ComputedObservableValue(() => problemOf(read(), { min: min$.getValue(), max: max$.getValue() })),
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
        {unit$.getValue() && <span class="ui-muted">{unit$.getValue()}</span>}
      </Input>
    )
  },
) as BoundControl<number | null, NumberInputProps>

const decimals: InputProps['attributes'] = { inputMode: 'decimal', autocomplete: 'off' }

/** What is wrong with a number, in words. An empty one is no problem here. */
export function problemOf(
  number: number | null | undefined,
  { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY },
): string | undefined {
  if (number === undefined) return text('UI.FIELD.NOT_A_NUMBER')
  if (number === null) return undefined
  if (number < min) return writeWithName(text('AGGREGATION_MODI.MIN'), min)
  return number > max ? writeWithName(text('AGGREGATION_MODI.MAX'), max) : undefined
}
