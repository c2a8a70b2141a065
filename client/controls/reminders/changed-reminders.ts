/*
 * Compares two states of a set of reminders by UUID and returns those whose firing or completion
 * differs.
 */
import type { Reminder } from '#contract/reminders'

type Compared = Pick<Reminder, 'uuid' | 'alarmDate' | 'offset' | 'checked_at'>

/**
 * Compares moments, not spellings: 08:00Z and 09:00+01:00 are the same. Null, undefined and an
 * empty time all count as none.
 */
const momentOf = (time: string | null | undefined) => (time ? Date.parse(time) : null)
const isSame = (one: Compared, other: Compared) =>
  momentOf(one.alarmDate) === momentOf(other.alarmDate) &&
  (one.offset ?? null) === (other.offset ?? null) &&
  momentOf(one.checked_at) === momentOf(other.checked_at)

/** Those that came, went or fire otherwise. Another title alone is no change. */
export function findChangedReminders<T extends Compared>(before: readonly T[], after: readonly T[]): T[] {
  const without = (all: readonly T[]) => {
    const byUuid = new Map(all.map(reminder => [reminder.uuid, reminder]))
    return (reminder: T) => {
      const other = byUuid.get(reminder.uuid)
      return !other || !isSame(reminder, other)
    }
  }
  // A reminder that changed is returned twice, first as it was and then as it is; one that came or
  // went only once.
  return [...before.filter(without(after)), ...after.filter(without(before))]
}
