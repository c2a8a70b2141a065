/** Files come one by one, however many somebody chose: one notice tells of all that follow each other closely. */
import { isEqual } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'

/** In milliseconds. */
const maxPauseMs = 2 * 60_000

export const filesChangeOf = (changedData: object | null | undefined): ValueChange | undefined =>
  (changedData as { files?: ValueChange } | null | undefined)?.files

export const continuesFiles = (earlier: ValueChange | undefined, later: ValueChange | undefined): boolean =>
  earlier !== undefined && later !== undefined && isEqual(earlier.valueTo, later.valueFrom)

/** The notice names the last of these changes. The newest activities come first. */
export function withEarlierFiles<Id>(
  named: ReadonlySet<Id | number | undefined>,
  activities: readonly Activity[],
): ReadonlySet<Id | number | undefined> {
  const all = new Set(named)
  const latest = new Map<unknown, Activity>()
  for (const activity of activities) {
    const { id, elementId, userId, changedData, created_at = '' } = activity
    if (!filesChangeOf(changedData)) continue
    const later = latest.get(elementId)
    latest.set(elementId, activity)
    if (!later || !all.has(later.id) || later.userId !== userId) continue
    const isClose = Date.parse(later.created_at ?? '') - Date.parse(created_at) <= maxPauseMs
    if (isClose && continuesFiles(filesChangeOf(changedData), filesChangeOf(later.changedData))) all.add(id)
  }
  return all
}
