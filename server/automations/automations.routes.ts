import type { Automation } from '#contract/automations'
import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { readOrganizationActivities } from '../activities/feeds'
import type { ReadContext } from '../rights/rights'
import { defineRoutes } from '../routes'
import { automations, findAllSeen, getSeen, may } from './automations'

const named = (path: Record<'organizationId' | 'automationUUID', AllId>) => ({
  organizationId: Number(path.organizationId),
  uuid: String(path.automationUUID),
})

const readHistory = (
  from: ReadContext,
  organizationId: number,
  of: readonly Automation[],
  page: { limit?: number; skip?: number },
) =>
  readOrganizationActivities(from, organizationId, page, {
    conditions: ["content ->> '$.changedData.automation.uuid' IN (SELECT value FROM json_each(?))"],
    values: [JSON.stringify(of.map(({ uuid }) => uuid))],
  })

export default defineRoutes({
  'GET users/me/automations': call => ({ automations: findAllSeen(call) }),
  /** Of those that the person looks after, also the deleted ones. */
  'GET organizations/:organizationId/automations/activities'({ path, query, ...from }) {
    const organizationId = Number(path.organizationId)
    const own = automations
      .findAll(from.database, 'organizationId = ?', organizationId)
      .filter(automation => may(from, automation, 'seeHistory'))
    return readHistory(from, organizationId, own, query)
  },
  'GET organizations/:organizationId/automations/:automationUUID': call => ({
    automation: getSeen(call, named(call.path)),
  }),
  'GET organizations/:organizationId/automations/:automationUUID/activities'({ path, query, ...from }) {
    const automation = getSeen(from, named(path))
    if (!may(from, automation, 'seeHistory')) throw new TavrikError('FORBIDDEN')
    return readHistory(from, automation.organizationId, [automation], query)
  },
  'POST organizations/:organizationId/automations/:automationUUID': ({ act, path, body }) =>
    act('CREATE_AUTOMATION', named(path), body),
  'PUT organizations/:organizationId/automations/:automationUUID': ({ act, path, body }) =>
    act('UPDATE_AUTOMATION', named(path), body),
  'PUT organizations/:organizationId/automations/:automationUUID/reset': ({ act, path }) =>
    act('RESET_AUTOMATION_ERRORS', named(path), {}),
  'DELETE organizations/:organizationId/automations/:automationUUID': ({ act, path }) =>
    act('DEPRECATE_AUTOMATION', named(path), {}),
})
