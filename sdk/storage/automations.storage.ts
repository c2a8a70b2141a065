/*
 * Stores all automations under one key, each found by organization and uuid.
 */
import { defineStorage, itemOf, whole } from './layout'

export default defineStorage({
  AUTOMATIONS: whole('AUTOMATIONS', { as: 'value', key: () => 'automations' }),
  AUTOMATION: itemOf('AUTOMATIONS', ['organizationId', 'uuid']),
})
