/** Automations wait for the server: nobody is to count on a rule of which it has not heard. */
import type { IdentifiersFor } from '#contract/define'
import { type Data, defineHandlers } from '../interfaces'
import { takeAutomation } from '../storage/take-automations'

interface OnAutomation {
  identifiers: IdentifiersFor<'AUTOMATION'>
  payload?: { name?: string }
}
const taken = (what: string) => ({
  merge: takeAutomation,
  getErrorMessage: (data: Data, { identifiers, payload }: OnAutomation) => ({
    translateId: `STORE.ERROR_MESSAGES.${what}_AUTOMATION_FAILED`,
    translateValues: { name: payload?.name ?? data.get('AUTOMATION', identifiers)?.name ?? '' },
  }),
})
const pathOf = ({ organizationId, uuid }: OnAutomation['identifiers']) => ({ organizationId, automationUUID: uuid })

export default defineHandlers(() => ({
  CREATE_AUTOMATION: {
    ...taken('SAVE'),
    save: ({ ask, identifiers, payload }) =>
      ask('POST organizations/:organizationId/automations/:automationUUID', payload, pathOf(identifiers)),
  },
  UPDATE_AUTOMATION: {
    ...taken('SAVE'),
    save: ({ ask, identifiers, payload }) =>
      ask('PUT organizations/:organizationId/automations/:automationUUID', payload, pathOf(identifiers)),
  },
  DEPRECATE_AUTOMATION: {
    ...taken('DEPRECATE'),
    save: ({ ask, identifiers }) =>
      ask('DELETE organizations/:organizationId/automations/:automationUUID', pathOf(identifiers)),
  },
  RESET_AUTOMATION_ERRORS: {
    ...taken('RESET'),
    save: ({ ask, identifiers }) =>
      ask('PUT organizations/:organizationId/automations/:automationUUID/reset', pathOf(identifiers)),
  },
}))
