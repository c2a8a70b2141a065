/*
 * Places all automations under one key, each found by organization and uuid.
 */
import { definePlaces, itemOf, whole } from './places'

export default definePlaces({
  AUTOMATIONS: whole('AUTOMATIONS', { as: 'value', key: () => 'automations' }),
  AUTOMATION: itemOf('AUTOMATIONS', ['organizationId', 'uuid']),
})
