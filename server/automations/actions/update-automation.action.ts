import type { AutomationAction } from '#contract/automations'
import { joinActions } from '#shared/automations/join-actions'
import { defineAction } from '../../action'
import { endLent } from '../../rights/lent'
import { changeAutomation, checkSteps } from '../automations'

const areNamed = (actions: readonly unknown[]): actions is AutomationAction[] =>
  actions.every(action => typeof (action as AutomationAction | null)?.uuid === 'string')

export default defineAction('UPDATE_AUTOMATION', call =>
  changeAutomation(call, before => {
    const { name, description, active, trigger, actions: given, seenActions: seen } = call.payload
    const actions =
      given && seen && areNamed(given) && areNamed(seen) ? joinActions(seen, given, before.actions) : given
    // One whose list is gone can still be switched off.
    const steps =
      (trigger ?? actions) &&
      checkSteps(
        call,
        before.organizationId,
        { trigger: trigger ?? before.trigger, actions: actions ?? before.actions },
        before,
      )
    if (steps) endLent(call.database, 'automationId', before.id)
    // Whoever switches it decides anew.
    const switched = active === undefined ? {} : { active, isTornApart: false }
    return { name, description, ...switched, ...steps, ...(steps && { stepsBy: call.user.id }) }
  }),
)
