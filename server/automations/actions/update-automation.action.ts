import type { Automation, AutomationAction } from '#contract/automations'
import { baseOf } from '#contract/base'
import { joinActions } from '#shared/automations/join-actions'
import { mergeValues } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { withReplacedName } from '../../lists/replaced-name'
import { endLent } from '../../rights/lent'
import { changeAutomation, checkSteps } from '../automations'

const areNamed = (actions: readonly unknown[]): actions is AutomationAction[] =>
  actions.every(action => typeof (action as AutomationAction | null)?.uuid === 'string')

export default defineAction('UPDATE_AUTOMATION', call => {
  const change = changeAutomation(call, before => {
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
    const words = mergeValues(before, { name, description }, baseOf(call.payload))
    return { ...words, ...switched, ...steps, ...(steps && { stepsBy: call.user.id }) }
  })
  return withReplacedName(call.payload, change.changes[0]?.before as Automation, change)
})
