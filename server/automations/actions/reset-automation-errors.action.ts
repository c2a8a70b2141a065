import { defineAction } from '../../action'
import { changeAutomation } from '../automations'

export default defineAction('RESET_AUTOMATION_ERRORS', call =>
  changeAutomation(call, () => ({ consecutiveErrorCount: 0 })),
)
