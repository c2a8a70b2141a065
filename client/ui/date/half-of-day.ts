import { spellOutEastAsianDate } from '#shared/dates/east-asian'

/** So near to the time before, in hours, people mean the same half of the day: "8:30" instead of "7:00 PM". */
const nearby = 2
/** Whoever gives no half of the day means one in which people are up: "7" is the morning, "2" the afternoon. */
const firstHour = 7

/** The hour that is meant by "2:20" where the clock has twelve hours. What says "am" or "pm", or 14, needs no guess. */
export function guessHalfOfDay(typed: string, hour: number, hourBefore: number | undefined): number {
  if (hour < 1 || hour > 12 || /[ap]\.?\s*m?\.?\s*$/i.test(spellOutEastAsianDate(typed))) return hour
  const morning = hour % 12
  const evening = morning + 12
  const near = [morning, evening].find(each => hourBefore !== undefined && Math.abs(each - hourBefore) <= nearby)
  return near ?? (morning < firstHour ? evening : morning)
}
