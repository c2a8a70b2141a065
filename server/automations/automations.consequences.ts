/**
 * What becomes of a rule stands in the history of its organization, and is told to all who see it, or saw it until
 * then.
 */
import { isEqual, pick } from 'es-toolkit'
import type { Automation } from '#contract/automations'
import { activityTypes } from '#shared/constants/data-model/activities'
import { findConcerned } from '../accesses/records'
import type { ResourceChange } from '../action'
import { addActivity, type NewActivity } from '../activities/records'
import { defineConsequences } from '../consequences'
import { automations, findViewerIds } from './automations'
import runner from './runner.service'
import { scheduleRuns } from './runs'

const { TYPE, CREATED_IN } = activityTypes
const written = ['name', 'description', 'trigger', 'actions'] as const

const ownOf = (changes: readonly ResourceChange[]) =>
  changes.flatMap(({ resource, before, after }) => (resource === 'AUTOMATION' && after ? { before, after } : []))

function describe(before: Automation | undefined, automation: Automation): Pick<NewActivity, 'type' | 'changedData'>[] {
  if (!before || automation.deprecated_at)
    return [{ type: before ? TYPE.DEPRECATED_AUTOMATION : TYPE.CREATED_AUTOMATION, changedData: { automation } }]
  const updated = { type: TYPE.UPDATED_AUTOMATION, changedData: { automation: before, updatedAutomation: automation } }
  const switched = {
    type: automation.active ? TYPE.ACTIVATED_AUTOMATION : TYPE.DEACTIVATED_AUTOMATION,
    changedData: { automation },
  }
  return [
    ...(isEqual(pick(before, written), pick(automation, written)) ? [] : [updated]),
    ...(before.active === automation.active ? [] : [switched]),
  ]
}

export default defineConsequences({
  record(consequence) {
    return ownOf(consequence.changes).flatMap(({ before, after }) =>
      describe(before, after).map(told =>
        addActivity(consequence, {
          ...told,
          created_in: CREATED_IN.ORGANIZATION,
          organizationId: after.organizationId,
        }),
      ),
    )
  },
  schedule: scheduleRuns,
  tell({ runtime, database, changes, tell }) {
    if (changes.some(({ resource }) => resource === 'LIST_ENTRY')) runner(runtime).wake()
    // Whether a rule can go on follows from the rights of whoever saved it.
    const rules = [
      ...ownOf(changes).flatMap(({ before, after }) => (before ? [before, after] : after)),
      ...[...findConcerned(database, changes)].flatMap(id =>
        automations.findAll(database, 'stepsBy = ? AND deprecated_at IS NULL', id),
      ),
    ]
    for (const id of new Set(rules.flatMap(rule => findViewerIds(database, rule))))
      tell.user(id, { messagetype: 'sync', modelName: 'automations' })
  },
})
