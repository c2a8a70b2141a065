import type { AllId, IdentifiersFor } from '#contract/define'
import type { NewRecurrenceRule } from '#contract/recurrence'
import type { Blocks } from './building-blocks'

/** Whoever follows rules listens for "tavrik-recurrence-rules-might-be-outdated". */
const makeRecurrenceAccessors = ({ makeLoader, makeActionBuilder }: Blocks) => ({
  recurrenceRules: ({ listId }: IdentifiersFor<'RECURRENCE_RULES'>) => ({
    load: makeLoader('load', 'RECURRENCE_RULES', { listId }),
    create: (payload: { elementId: number; entryId: AllId; rule: NewRecurrenceRule }) =>
      makeActionBuilder({ listId }, 'CREATE_RECURRENCE_RULE')(payload),
  }),

  recurrenceRule({ listId, id }: IdentifiersFor<'RECURRENCE_RULE'>) {
    const identifiers = { listId, id }
    return {
      load: makeLoader('load', 'RECURRENCE_RULE', identifiers, 'short'),
      getVirtualOccurrenceAtSequence: makeLoader('getVirtualOccurrenceAtSequence', 'RECURRENCE_RULE', identifiers),
      createException: makeActionBuilder(identifiers, 'CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE'),
      createOccurrence: makeActionBuilder(identifiers, 'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE'),
      deprecateOccurrence: makeActionBuilder(identifiers, 'DEPRECATE_RECURRENCE_RULE_OCCURRENCE'),
      deprecate: makeActionBuilder(identifiers, 'DEPRECATE_RECURRENCE_RULE'),
    }
  },
})
export default makeRecurrenceAccessors

declare module '#client/store' {
  interface AccessorAreas {
    recurrence: ReturnType<typeof makeRecurrenceAccessors>
  }
}
