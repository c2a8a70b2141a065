/** Who was active on which day, split by when they registered. */
import type { ActiveUser } from '#contract/staff'
import { startOfDaysAgo, writeDay } from '../parts'

const dayLength = 86_400_000

export interface Split {
  /** Whoever registered before so many days ago counts as "before". */
  registeredDays: number
  appType: string | null
  now?: Date
}

function splitter({ registeredDays, appType, now = new Date() }: Split) {
  const endOfToday = Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate() + 1) - 1
  const point = endOfToday - registeredDays * dayLength
  return {
    isWanted: ({ apps }: ActiveUser) => appType === null || apps.includes(appType),
    isBefore: ({ registered_at }: ActiveUser) => Date.parse(registered_at) <= point,
  }
}

export function countActive(users: readonly ActiveUser[], split: Split): string {
  const { isWanted, isBefore } = splitter(split)
  const wanted = users.filter(isWanted)
  const before = wanted.filter(isBefore).length
  return `Before: ${before}, After: ${wanted.length - before}, Total: ${wanted.length}`
}

/** A bar for each of the last days. The labels are days of this device, people count on their day in UTC. */
export function activeByDay(users: readonly ActiveUser[], days: number, split: Split) {
  const { isWanted, isBefore } = splitter(split)
  const labels =
    days > 0 ? Array.from({ length: days + 1 }, (_, index) => writeDay(startOfDaysAgo(days - index, split.now))) : []
  const counts = { Before: new Map<string, number>(), After: new Map<string, number>() }
  for (const user of users.filter(isWanted)) {
    const count = counts[isBefore(user) ? 'Before' : 'After']
    const day = writeDay(new Date(user.last_seen), 'UTC')
    count.set(day, (count.get(day) ?? 0) + 1)
  }
  const colors = { Before: '#3b82c4', After: '#0e9f8e' }
  return {
    labels,
    datasets: (labels.length ? (['Before', 'After'] as const) : []).map(label => ({
      label,
      backgroundColor: colors[label],
      data: labels.map(day => counts[label].get(day) ?? 0),
    })),
  }
}
