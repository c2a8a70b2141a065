import type { IdentifiersFor } from '#contract/define'
import type { Reminder } from '#contract/reminders'
import type { Blocks, RecordChanges } from './building-blocks'

interface ReminderChanges extends RecordChanges<Reminder> {
  /** They have just fallen due. */
  activated?: readonly Reminder[]
}

const makeReminderAccessors = ({ makeSubscribe, makeActionBuilder }: Blocks) => ({
  reminder: ({ uuid }: IdentifiersFor<'REMINDER'>) => ({
    create: makeActionBuilder({ uuid }, 'CREATE_REMINDER'),
    update: makeActionBuilder({ uuid }, 'UPDATE_REMINDER'),
    deprecate: makeActionBuilder({ uuid }, 'DEPRECATE_REMINDER'),
  }),
  reminders: () => ({
    subscribe: makeSubscribe({
      resource: 'REMINDERS',
      identifiers: {},
      transform: ({ changes }) => changes as ReminderChanges,
    }),
  }),
})
export default makeReminderAccessors

declare module '#client/store' {
  interface AccessorAreas {
    reminders: ReturnType<typeof makeReminderAccessors>
  }
}
