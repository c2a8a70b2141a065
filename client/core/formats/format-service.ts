/**
 * `FormatService`: numbers and dates as the person writes them. The settings are read at each call, so a drawing
 * follows them.
 */
import { upperFirst } from 'es-toolkit'
import { differenceInCalendarDays } from '#shared/dates/days'
import { formatDateTime, getDateFormat } from '#shared/dates/display'
import { writeDistance } from '#shared/dates/distance'
import { type DateInput, dayLength, getUniversalDateTime } from '#shared/dates/zones'
import { getDateLocale } from '#shared/formats/languages'
import { getLocaleForDecimalFormat } from '#shared/formats/numbers'
import type { GeneralSettings } from '#shared/settings/settings'
import { text } from '../text/texts'

type MaybeDate = DateInput | null | undefined
export type FormatService = ReturnType<typeof makeFormatService>

declare module '#client/core' {
  interface Services {
    FormatService: FormatService
  }
}

const currencySigns: Readonly<Record<string, string>> = { EUR: '€', USD: '$' }
const byteUnits = {
  byte: 'byte',
  kilobyte: 'kB',
  megabyte: 'MB',
  gigabyte: 'GB',
  terabyte: 'TB',
  petabyte: 'PB',
} as const
const durationUnits = {
  minute: 'MINUTE',
  hour: 'HOUR',
  day: 'DAY',
  week: 'WEEK',
  month: 'MONTH',
  year: 'YEAR',
} as const
export function makeFormatService(
  getSettings: () => GeneralSettings,
  getTimezone: () => string | null | undefined,
  now: () => number = Date.now,
) {
  const formatDecimalNumber = (number: number): string =>
    number.toLocaleString(getLocaleForDecimalFormat(getSettings().decimalFormat))
  const getLocale = () => getDateLocale(getSettings().language ?? '')
  /** Old web views know only some of the options. */
  function inLanguage(number: number, options: Intl.NumberFormatOptions, otherwise: () => string): string {
    try {
      return new Intl.NumberFormat(getLocale(), options).format(number)
    } catch {
      return otherwise()
    }
  }

  function writeAmount(number: number, currency: string): string {
    const sign = currencySigns[currency.toUpperCase()]
    if (!sign) throw new Error(`Invalid currency code: ${currency}`)
    const amount = Math.abs(number).toFixed(Number.isInteger(number) ? 0 : 2)
    return (number < 0 ? '-' : '') + (sign === '€' ? amount + sign : sign + amount)
  }

  const read = (value: MaybeDate) => (value ? getUniversalDateTime({ timezone: getTimezone() })(value) : null)
  const write = (kind: 'date' | 'time' | 'full') => (value: MaybeDate) => {
    const date = read(value)
    return date ? formatDateTime(date, getDateFormat(kind, getSettings())) : ''
  }
  const relative = (count: number, unit: Intl.RelativeTimeFormatUnit, numeric: 'auto' | 'always' = 'always') =>
    new Intl.RelativeTimeFormat(getLocale(), { numeric }).format(count, unit)
  /** Today, tomorrow and yesterday have names. */
  const inDays = (days: number) =>
    Math.abs(days) <= 1 ? upperFirst(relative(days, 'day', 'auto')) : relative(days, 'day')
  const fromNow = (distance: number) => writeDistance(distance, getSettings().language)
  function measure(value: MaybeDate) {
    const date = read(value)
    const today = read(now())
    return date && today
      ? { days: differenceInCalendarDays(date, today), distance: date.epochMilliseconds - now() }
      : undefined
  }

  return {
    formatDecimalNumber,
    formatCompactNumber: (number: number): string =>
      inLanguage(number, { notation: 'compact', compactDisplay: 'long' }, () => formatDecimalNumber(number)),
    formatCurrency: (number: number, currency: string): string =>
      inLanguage(number, { style: 'currency', currency }, () => writeAmount(number, currency)),
    /** In the unit that is given: nothing is converted. */
    formatBytes: (number: number, unit: keyof typeof byteUnits): string =>
      // Of the short units only this one is a word, which would need its plural.
      inLanguage(number, { style: 'unit', unit, unitDisplay: unit === 'byte' ? 'long' : 'short' }, () => {
        if (!Object.hasOwn(byteUnits, unit)) throw new Error(`Invalid bytes unit: ${unit}`)
        return `${formatDecimalNumber(number)} ${byteUnits[unit]}`
      }),
    formatDuration: (number: number, unit: keyof typeof durationUnits): string =>
      inLanguage(number, { style: 'unit', unit, unitDisplay: 'long' }, () => {
        if (!Object.hasOwn(durationUnits, unit)) throw new Error(`Invalid duration unit: ${unit}`)
        return `${formatDecimalNumber(number)} ${text(`DATE_AND_TIME.DURATION_UNITS.${durationUnits[unit]}${number === 1 ? '' : 'S'}`)}`
      }),

    // Dates stand in the zone of the account, as those of entries beside them do. What is no date gives the empty text.
    formatDate: write('date'),
    formatDateTime: write('full'),
    timeLocale: write('time'),
    dateLocale: (value: MaybeDate, isTimeShown = true): string => write(isTimeShown ? 'full' : 'date')(value),
    /** Within a week of now in words: "Yesterday 14:05". */
    dateLocaleHumanized(value: MaybeDate, isTimeShown = true): string {
      const found = measure(value)
      if (!found) return ''
      const day = Math.abs(found.distance) < 7 * dayLength ? inDays(found.days) : write('date')(value)
      return isTimeShown ? `${day} ${write('time')(value)}` : day
    },
    /** Always in words: "3 months ago 14:05". Today it is "Today", and with `isTimeShown` "in 2 hours". */
    dateLocaleDurationHumanized(value: MaybeDate, isTimeShown?: boolean): string {
      const found = measure(value)
      if (!found) return ''
      const { days, distance } = found
      if (days === 0) return isTimeShown ? fromNow(distance) : inDays(0)
      const day = Math.abs(days) === 1 ? inDays(days) : fromNow(distance)
      return isTimeShown === false ? day : `${day} ${write('time')(value)}`
    },
  }
}
