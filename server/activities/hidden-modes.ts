/** Organizations can hide what people did, for each kind of feed. Then it tells only what they said. */
import type { ActivityMode } from '#shared/constants/data-model/activities'
import { organizations } from '../organizations/records'
import type { AccessTarget } from '../rights/rights'
import { findOrganizationAround } from '../rights/rights'
import type { Database } from '../runtime'

export const hidesActions = (
  database: Database,
  organizationId: number | null | undefined,
  mode: ActivityMode,
): boolean =>
  organizationId != null && organizations.find(database, organizationId)?.settings.hideActivitiesInMode?.[mode] === true

export const hidesActionsIn = (database: Database, place: AccessTarget, mode: ActivityMode): boolean =>
  hidesActions(database, findOrganizationAround(database, place), mode)
