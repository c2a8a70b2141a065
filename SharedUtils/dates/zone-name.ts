import { getZone } from './zones'

/** "Central European Time", in the language of whoever reads it. */
export const nameZone = (timezone: string, language: string): string =>
  new Intl.DateTimeFormat(language, { timeZone: timezone, timeZoneName: 'longGeneric' })
    .formatToParts()
    .find(({ type }) => type === 'timeZoneName')?.value ?? timezone

const halfYear = 183 * 86_400_000
/** Whether the two show the same time all year round. */
export function haveSameClock(one: string | null | undefined, other: string | null | undefined, now: number): boolean {
  const offsets = [one, other].map(timezone => {
    const { wallClock } = getZone(timezone)
    return [now, now + halfYear].map(moment => wallClock(moment) - moment).join()
  })
  return offsets[0] === offsets[1]
}
