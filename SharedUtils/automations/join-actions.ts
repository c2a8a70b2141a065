import { isEqual } from 'es-toolkit'
import type { AutomationAction } from '#contract/automations'

type Actions = readonly AutomationAction[]

/** The steps as they are edited here, with what colleagues have saved of the others since they were read. */
export function joinActions(before: Actions, edited: Actions, stored: Actions): Actions {
  const [formerByUuid, storedByUuid] = [before, stored].map(
    actions => new Map(actions.map(action => [action.uuid, action])),
  ) as [Map<string, AutomationAction>, Map<string, AutomationAction>]
  // Those of a save that arrived although its answer did not.
  const isHere = ({ uuid }: AutomationAction) => edited.some(action => action.uuid === uuid)
  const isUntouched = (action: AutomationAction) => isEqual(action, formerByUuid.get(action.uuid))
  return [
    ...edited.flatMap(action => (isUntouched(action) ? (storedByUuid.get(action.uuid) ?? []) : action)),
    ...stored.filter(action => !formerByUuid.has(action.uuid) && !isHere(action)),
  ]
}
