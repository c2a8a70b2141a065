/**
 * Of two names for one list or folder the later one stays. Whoever gives it hears of the other, where they had not seen that.
 */
import { type Based, baseOf } from '#contract/base'
import type { List, Renamed, Workspace } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { ReadContext } from '../rights/rights'
import type { ListChange } from './changing'

const { TYPE, CREATED_IN } = activityTypes
/** Of what is changed in a place itself, its name alone is told. */
const lastNaming = (where: string, createdIn: number) => `SELECT userId FROM activities
  WHERE ${where} AND type = ${TYPE.UPDATED_AT} AND created_in = ${createdIn} ORDER BY updated_at DESC LIMIT 1`
const namings = {
  LIST: lastNaming('listId = ?', CREATED_IN.LIST),
  WORKSPACE: lastNaming('listId IS NULL AND workspaceId = ?', CREATED_IN.WORKSPACE),
}

export function withReplacedName<Place extends List | Workspace>(
  { database, caller, payload }: ReadContext & { payload: Based },
  resource: keyof typeof namings,
  before: Place,
  { result, changes }: ListChange<Place>,
): ListChange<Place & Renamed> {
  const { values, undoes } = baseOf<{ name?: string }>(payload)
  const isUnseen = !undoes && values?.name !== undefined && ![values.name, result.name].includes(before.name)
  const isOfOther = () => database.prepare(namings[resource]).get(before.id)?.userId !== caller.user?.id
  return { result: isUnseen && isOfOther() ? { ...result, replacedName: before.name } : result, changes }
}
