/**
 * Whether people have worked on an entry since: changed a value, commented, ticked a step, added a file or a subtask. A new
 * position, another number and what is worked out are no work, nor is what was taken back.
 */
import { groupBy, isEqual, partition } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Database } from '../runtime'

const { TYPE } = activityTypes
/** That it came, went, or may be begun. */
const noWork: readonly number[] = [
  TYPE.CREATED_AT,
  TYPE.IMPORTED_AT,
  TYPE.COPIED_AT,
  TYPE.DEPRECATED_AT,
  TYPE.RESTORED_AT,
  TYPE.ALL_DEPENDENCIES_ARE_DONE,
]

/** Automations have no `userId`. */
const ofPeople = `SELECT type, elementId, content FROM activities
  WHERE listEntryId = ? AND created_at > ? AND userId IS NOT NULL AND userId IS NOT ? AND deprecated_at IS NULL ORDER BY id`
/** Of hundreds that change at once, only the history of their list tells. Where some are restored, all get new numbers. */
const ofMany = `SELECT 1 FROM activities WHERE listId = ? AND listEntryId IS NULL AND isBulk = 1
  AND type = ${TYPE.BULK_COUNT} AND instr(content, 'areRestored') = 0
  AND created_at = ? AND userId IS NOT NULL AND userId IS NOT ?`

interface Since {
  /** Else since it was made. */
  since?: string | undefined
  /** Whose own work does not count. */
  except?: number | undefined
}

export function isWorkedOn(
  database: Database,
  { id, listId, created_at = '', updated_at = '', updated_by }: ListEntry,
  { since = created_at, except }: Since = {},
): boolean {
  const told = database.prepare(ofPeople).all(id, since, except ?? null)
  const work = told.filter(({ type }) => !noWork.includes(type as number))
  const [values, others] = partition(work, ({ type }) => type === TYPE.UPDATED_AT)
  if (others.length || Object.values(groupBy(values, ({ elementId }) => String(elementId))).some(isLasting)) return true
  return (
    updated_by !== except &&
    updated_at > since &&
    database.prepare(ofMany).get(listId, updated_at, except ?? null) !== undefined
  )
}

/** Whether a value is another one after all these changes of it. */
function isLasting(changes: readonly { content?: unknown }[]): boolean {
  const told = changes.map(({ content }) => (JSON.parse(String(content)) as Activity).changedData ?? {})
  const [first, last] = [told[0], told.at(-1)] as [Record<string, ValueChange>, Record<string, ValueChange>]
  return Object.entries(last).some(([key, { valueTo }]) => !first[key] || !isEqual(first[key].valueFrom, valueTo))
}
