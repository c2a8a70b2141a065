import { defineAction } from '../../action'
import { changeAutomation } from '../automations'

export default defineAction('DEPRECATE_AUTOMATION', call => changeAutomation(call, () => ({ deprecated_at: call.now })))
