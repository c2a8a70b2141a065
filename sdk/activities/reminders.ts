import type { Reminder } from '#contract/reminders'
import type { Collaborators } from '../interfaces'

const kinds = { create: 'added', update: 'changed', delete: 'removed', activate: 'activated' } as const
export type ReminderEvent = keyof typeof kinds

/** The store keeps no reminders: pages do, and hear what became of one. Without one they are to load all anew. */
export function emitReminderEvent(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  action: ReminderEvent | undefined,
  reminder: Reminder | null,
): void {
  const changes = reminder && action ? { [kinds[action]]: [reminder] } : ({ reloadNeeded: true } as const)
  emitEvent({ name: 'resourceChanged', resource: 'REMINDERS', identifiers: {}, changes })
}
