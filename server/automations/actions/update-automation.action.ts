import { defineAction } from '../../action'
import { changeAutomation, checkSteps } from '../automations'

export default defineAction('UPDATE_AUTOMATION', call =>
  changeAutomation(call, before => {
    const { name, description, active, trigger, actions } = call.payload
    // One whose list is gone can still be switched off.
    const steps =
      (trigger ?? actions) &&
      checkSteps(call, before.organizationId, {
        trigger: trigger ?? before.trigger,
        actions: actions ?? before.actions,
      })
    return { name, description, active, ...steps, ...(steps && { stepsBy: call.user.id }) }
  }),
)
