import { memoize } from 'es-toolkit'
import { getLocale } from '#client/core'
import { dayLength } from '#shared/dates/zones'

/** A timeline writes hundreds of them in every frame. */
const formatterOf = memoize((key: string) => {
  const [language, options] = JSON.parse(key) as [string, Intl.DateTimeFormatOptions]
  return new Intl.DateTimeFormat(language, { ...options, timeZone: 'UTC', calendar: 'gregory' })
})
/** `day`: counted from 1970. */
export const formatDay = (day: number, options: Intl.DateTimeFormatOptions): string =>
  formatterOf(JSON.stringify([getLocale(), options])).format(day * dayLength)
