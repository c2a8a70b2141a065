/** When a link with a password ends: at the beginning of a day, as the user's clock has it. */
export type Expiry = 'never' | 'seven-days' | 'thirty-days' | 'custom'
type DateTime = Temporal.ZonedDateTime

const days: Partial<Record<Expiry, number>> = { 'seven-days': 7, 'thirty-days': 30 }
export const expiries: readonly Expiry[] = ['never', 'seven-days', 'thirty-days', 'custom']
export const getDaysOf = (expiry: Expiry): number | undefined => days[expiry]

export const getTomorrow = (now: DateTime): DateTime => now.add({ days: 1 }).startOfDay()

export function findEnd(expiry: Expiry, custom: DateTime, now: DateTime): DateTime | null {
  const count = days[expiry]
  if (count) return now.add({ days: count }).startOfDay()
  return expiry === 'custom' ? custom.startOfDay() : null
}

/** Of a link that is there already. */
export function describeEnd(expires_at: string | null | undefined, now: number): 'none' | 'later' | 'soon' | 'over' {
  if (!expires_at) return 'none'
  const left = Date.parse(expires_at) - now
  if (left < 0) return 'over'
  return left < 86_400_000 ? 'soon' : 'later'
}
