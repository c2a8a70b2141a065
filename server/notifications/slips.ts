/**
 * Whoever assigns the wrong person, takes the wrong one off, or adds entries by mistake, sets it right at once. From their
 * history follows what a change of entries sets right; `fold.ts` decides what becomes of the notices.
 */
import { xor } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { ListElement } from '#contract/lists'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import type { ListEntryChange } from '../activities/entries'
import { findActivities } from '../activities/records'
import type { Consequence } from '../consequences'
import { findSubscription } from '../subscriptions/subscriptions'
import { type Happened, type Slip, spans } from './fold'

const { CREATED_AT, UPDATED_AT } = activityTypes.TYPE

/** Of more entries at once their histories don't tell. */
export const maxWithHistory = 200

const toggledIn = ({ changedData }: Activity): unknown[] => {
  const { persons } = (changedData ?? {}) as { persons?: ValueChange }
  return xor((persons?.valueFrom ?? []) as unknown[], (persons?.valueTo ?? []) as unknown[])
}

/** Whether an entry was archived so soon after it was added that nobody had to read of either. */
export const isSoonGone = ({ before, after }: Pick<ListEntryChange, 'before' | 'after'>): boolean => {
  const { created_at = '', deprecated_at } = (after?.deprecated_at ? after : before) ?? {}
  return Boolean(deprecated_at) && Date.parse(deprecated_at ?? '') - Date.parse(created_at) <= spans.takenBack
}

/** What is set right for each person, by their ids. `fields`: those of the change that hold people. */
export function findSlips(
  { database, now, user }: Pick<Consequence, 'database' | 'now' | 'user'>,
  fields: readonly ListElement[],
  entries: readonly ListEntryChange[],
): ReadonlyMap<number, Pick<Happened, 'slips' | 'goneIds'>> {
  const found = new Map<number, { slips: Slip[] }>()
  if (!user || !fields.length || !entries.length) return found
  // Above all an import that is undone.
  const isAddedByMistake = (change: ListEntryChange) =>
    !change.before?.deprecated_at &&
    change.after?.deprecated_at &&
    !change.after.movedTo &&
    change.after.created_by === user.id &&
    isSoonGone(change)
  if (entries.every(isAddedByMistake)) {
    const assigned = entries.flatMap(({ after }) => fields.flatMap(({ uuid }) => after?.[`${uuid}_persons`] ?? []))
    const goneIds = new Set(entries.flatMap(({ after }) => after?.id ?? []))
    return new Map(assigned.map(userId => [userId, { goneIds }]))
  }

  const since = new Date(Date.parse(now) - spans.takenBack).toISOString()
  for (const { before, after } of entries.length <= maxWithHistory ? entries : [])
    for (const { id: elementId, uuid } of before && after ? fields : []) {
      const present = before?.[`${uuid}_persons`] ?? []
      const toggled = xor(present, after?.[`${uuid}_persons`] ?? [])
      if (!toggled.length) continue
      const listEntryId = after?.id as number
      const recent = findActivities(
        database,
        `listEntryId = ? AND (type = ? OR elementId = ? AND type = ?) AND (userId = ? OR userId IS NULL)
          AND created_at >= ? AND created_at < ? ORDER BY id`,
        ...[listEntryId, CREATED_AT, elementId, UPDATED_AT, user.id, since, now],
      ).filter(({ userId, originProvider }) => userId || originProvider === originProviders.automation.id)
      for (const userId of toggled) {
        const at = findSlip(recent, userId, present.includes(userId))
        if (!at) continue
        const followed = { listId: after?.listId as number, listEntryId }
        const isFollowedSince = findSubscription(database, userId, followed)?.created_at === at
        const { slips = [] } = found.get(userId) ?? {}
        found.set(userId, { slips: [...slips, { listEntryId, elementId, at, isFollowedSince }] })
      }
    }
  return found
}

/** When the slip happened that is set right by assigning this person now, or by taking them off. */
function findSlip(recent: readonly Activity[], userId: number, isAssigned: boolean): string | undefined {
  const creation = recent.find(({ type }) => type === CREATED_AT)
  const updates = recent.filter(activity => toggledIn(activity).includes(userId))
  // A copy, or one date of a series, begins with the people of the first: to give it to others is no second news.
  const isFromCreation = isAssigned === (updates.length % 2 === 0)
  const slips = creation && isFromCreation ? [creation, ...updates] : updates
  // What an automation did is a slip of whoever sets it right. After an even number all is as it was: this is news.
  return slips.length % 2 ? slips.at(-1)?.created_at : undefined
}
