/** Rules belong to an organization, and work on lists of it. */
import { getNamedListIds } from '#shared/automations/steps'
import type { ResourceChange } from '../action'
import { type ChangeOfOrganization, defineBelongings } from '../belongings/define-belongings'
import type { Consequence } from '../consequences'
import { findOrganizationId, listTarget } from '../rights/rights'
import { automations } from './automations'
import { followMoved } from './follow-moved'

/**
 * One whose lists all came along goes with them. One that would work in two organizations is switched off, until they are
 * together again: nobody there could see or stop it.
 */
function changeOrganization(
  { database, now }: Consequence,
  { listIds, from, to }: ChangeOfOrganization,
): ResourceChange[] {
  const rules = automations.findAll(
    database,
    '(organizationId = ? OR organizationId = ? AND isTornApart) AND deprecated_at IS NULL ORDER BY id',
    from,
    to,
  )
  return rules.flatMap(before => {
    const named = getNamedListIds([before.trigger, before.actions])
    if (!named.some(id => listIds.includes(id))) return []
    const isWhole = to !== null && named.every(id => findOrganizationId(database, listTarget(id)) === to)
    const wasOn = before.active || before.isTornApart === true
    const values = isWhole
      ? { organizationId: to, active: wasOn, isTornApart: false }
      : { active: false, isTornApart: wasOn }
    const after = automations.change(database, before.id, { ...values, updated_at: now })
    return [{ resource: 'AUTOMATION', before, after }]
  })
}

export default defineBelongings({
  tables: ['automationRuns', 'begunEntries'],
  entry: {
    moved: followMoved,
    copied: 'stays',
    repeated: 'stays',
    archived: 'follows',
    restored: 'follows',
    // What is due for one that is gone fails, and says so.
    deleted: 'follows',
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: changeOrganization, deleted: 'follows' },
  folder: 'none',
})
