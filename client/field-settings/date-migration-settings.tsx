/*
 * Lets people choose the order of day, month and year and the notation of the time with which
 * texts are read as dates. The caller owns parameters$ and finds the outcome there: setup fills it
 * with valid values before the first render, and later choices are merged into it. The titles of
 * the options show the present moment in each notation, so people compare real dates instead of
 * patterns.
 */
import { FieldPair } from '#client/controls'
import { component, type ObservableValue, peek, text } from '#client/core'
import { Field, Select } from '#client/ui'
import type { MigrationParameters } from '#contract/elements'

type DateOrder = NonNullable<MigrationParameters['dateFormat']>

/**
 * The first part is the same as the value, and parts tells writeDay how to lay out the example.
 * For 15 April 2019, 'month' gives 04/15/2019 and 'year' gives 2019/04/15.
 */
const dateOrders = [
  { value: 'month', titleKey: 'CONTROLS.DATE.MIGRATION.MONTH_FIRST_FORMAT', parts: ['month', 'day', 'year'] },
  { value: 'day', titleKey: 'CONTROLS.DATE.MIGRATION.DAY_FIRST_FORMAT', parts: ['day', 'month', 'year'] },
  { value: 'year', titleKey: 'CONTROLS.DATE.MIGRATION.YEAR_FIRST_FORMAT', parts: ['year', 'month', 'day'] },
] as const satisfies { value: DateOrder; titleKey: string; parts: readonly DateOrder[] }[]
const timeFormats = ['no_time', 'h:mm A', 'HH:mm'] as const

const examples = [
  ...['15/04/2019', '04/15/2019', '2019/04/15', '15th April 2019', '2019 April 15'],
  ...['Friday, April 15, 2019', '2019-04-15T16:47'],
]

function writeDay(parts: readonly DateOrder[], day: Date): string {
  // getMonth counts from 0, hence the 1 that is added. Padding keeps two digits: 5 April 2019 with
  // the day first becomes 05/04/2019.
  const digits = {
    year: String(day.getFullYear()),
    month: String(day.getMonth() + 1).padStart(2, '0'),
    day: String(day.getDate()).padStart(2, '0'),
  }
  return parts.map(part => digits[part]).join('/')
}
/**
 * A quarter to five in the afternoon reads 4:45 PM or 16:45. The cycle h23 makes midnight 00:00
 * and not 24:00, and the fixed locale 'en' keeps AM and PM whatever language the texts have.
 */
const writeTime = (format: (typeof timeFormats)[number], now: Date): string =>
  format === 'no_time'
    ? text('CONTROLS.DATE.MIGRATION.NO_TIME_FORMAT')
    : new Intl.DateTimeFormat('en', {
        hour: format === 'HH:mm' ? '2-digit' : 'numeric',
        minute: '2-digit',
        hourCycle: format === 'HH:mm' ? 'h23' : 'h12',
      }).format(now)

/** How texts are to be read as dates. */
export const DateMigrationSettings = component<{ parameters$: ObservableValue<MigrationParameters> }>(
  'tavrikDateMigrationSettings',
  ({ parameters$ }, scope) => {
    // Taken once, so that the examples don't change from one render to the next.
    const now = new Date()
    const own = peek(scope.service('AuthenticationService').userSettings$).dateFormat
    // "1.2.27" is February for whoever writes the day first.
    const ownOrder = ({ D: 'day', M: 'month', Y: 'year' } as const)[own.charAt(0) as 'D' | 'M' | 'Y']
    const { dateFormat, timeFormat } = peek(parameters$)
    // A value that isn't offered gives way to a default, so both selects start with one of their
    // options. Empty parameters of somebody who writes DD.MM.YYYY become 'day' and 'no_time'.
    parameters$.setValue({
      dateFormat: dateOrders.find(({ value }) => value === dateFormat)?.value ?? ownOrder,
      timeFormat: timeFormats.find(format => format === timeFormat) ?? 'no_time',
    })
    // Merges into the latest value, since setValue replaces the whole object: choosing a time must
    // not lose the order of the date.
    const change = (changes: MigrationParameters) => parameters$.setValue({ ...peek(parameters$), ...changes })
    return () => {
      const parameters = parameters$.getValue()
      return (
        <div class="ui-field">
          <FieldPair>
            <Field label={text('PROFILE.SETTINGS.DATE_FORMAT')}>
              <Select
                value={parameters.dateFormat}
                options={dateOrders.map(({ value, titleKey, parts }) => ({
                  value,
                  title: text(titleKey, { example: writeDay(parts, now) }),
                }))}
                onChange={dateFormat => change({ dateFormat })}
              />
            </Field>
            <Field label={text('PROFILE.SETTINGS.TIME_FORMAT')}>
              <Select
                value={parameters.timeFormat}
                options={timeFormats.map(value => ({ value, title: writeTime(value, now) }))}
                onChange={timeFormat => change({ timeFormat })}
              />
            </Field>
          </FieldPair>
          <span class="ui-field__hint">
            {text('CONTROLS.DATE.MIGRATION.EXAMPLES', { examples: examples.join(' · ') })}
          </span>
        </div>
      )
    }
  },
)
