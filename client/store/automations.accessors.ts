import type { Automation } from '#contract/automations'
import type { IdentifiersFor } from '#contract/define'
import { type Blocks, type RecordChanges, unconcerned } from './building-blocks'

const all = { resource: 'AUTOMATIONS', identifiers: {} } as const

const makeAutomationAccessors = ({ makeLoaders, makeSubscribe, makeActionBuilder }: Blocks) => ({
  automations: () => ({
    ...makeLoaders('AUTOMATIONS', {}, ['load', 'loadActivities']),
    subscribe: makeSubscribe({ ...all, transform: ({ changes }) => changes as RecordChanges<Automation> }),
  }),
  automation: ({ organizationId, uuid }: IdentifiersFor<'AUTOMATION'>) => ({
    ...makeLoaders('AUTOMATION', { organizationId, uuid }, ['load', 'loadActivities']),
    subscribe: makeSubscribe<Automation>({
      ...all,
      transform: ({ changes }) =>
        (changes as RecordChanges<Automation>).changed?.find(
          each => each.organizationId === organizationId && each.uuid === uuid,
        ) ?? unconcerned,
    }),
    create: makeActionBuilder({ organizationId, uuid }, 'CREATE_AUTOMATION'),
    update: makeActionBuilder({ organizationId, uuid }, 'UPDATE_AUTOMATION'),
    deprecate: makeActionBuilder({ organizationId, uuid }, 'DEPRECATE_AUTOMATION'),
    reset: makeActionBuilder({ organizationId, uuid }, 'RESET_AUTOMATION_ERRORS'),
  }),
})
export default makeAutomationAccessors

declare module '#client/store' {
  interface AccessorAreas {
    automations: ReturnType<typeof makeAutomationAccessors>
  }
}
