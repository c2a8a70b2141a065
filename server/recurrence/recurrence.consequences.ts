/** When a task that repeats is done, the next one comes. A rule ends with its field. */
import type { ListEntry } from '#contract/entries'
import { recurrence } from '#shared/constants/data-model/recurrence'
import { archiveEntries, deleteEntries } from '#shared/entries/archive'
import type { EntryStep } from '#shared/entries/data'
import { getEntry, readRules } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { isDone } from '#shared/tasks/tasks'
import type { ResourceChange } from '../action'
import { recordActivities } from '../activities/activities.consequences'
import { followEntries } from '../belongings/follow'
import { type Consequence, defineConsequences } from '../consequences'
import { findRestricted } from '../entries/leaving'
import { changeEntries, type EntryWriteStep } from '../entries/step'
import type { VisibleList } from '../entries/visible-list'
import { isWorkedOn } from '../entries/worked-on'
import type { Database } from '../runtime'
import { bringNextOfDone } from './next-task'
import { findDateAt, findOccurrenceEntries, leaveOut, rememberPlaces } from './occurrences'
import { isHiddenOccurrence, recurrenceRules, type StoredRule } from './rules'

function repeatTask(database: Database, step: EntryStep, rule: StoredRule, before: ListEntry): void {
  const { taskData } = readRules(step, rule.listId)
  if (taskData && !isDone(before, taskData)) bringNextOfDone({ database, step }, rule, before.uuid)
}

function withAllBelow(step: EntryStep, entry: ListEntry): ListEntry[] {
  const { tree } = readRules(step, entry.listId)
  return [entry, ...(tree ? getAllChildrenOfListEntry(step, tree, entry) : [])]
}

/**
 * Who opens a task again, such as by taking back its tick, has no use for the next one that this brought: it goes,
 * unless somebody has worked on it since.
 */
function findNextToTakeBack(
  database: Database,
  step: EntryWriteStep,
  rule: StoredRule,
  before: ListEntry,
): { opened: ListEntry; next: ListEntry } | undefined {
  const { taskData } = readRules(step, rule.listId)
  const entry = getEntry(step, rule.listId, before.uuid)
  const { occurrence } = entry
  if (occurrence?.state !== recurrence.states.taskDone || !taskData || isDone(entry, taskData)) return undefined
  const [next, ...others] = findOccurrenceEntries(step, rule).filter(
    each => (each.occurrence?.sequence ?? 0) > occurrence.sequence,
  )
  if (!next || others.length || next.occurrence?.state) return undefined
  return withAllBelow(step, next).some(each => isWorkedOn(database, each)) ? undefined : { opened: entry, next }
}

function takeBack(
  step: EntryWriteStep,
  { opened: { listId, uuid }, next }: { opened: ListEntry; next: ListEntry },
): void {
  const named = { listId, listEntryUuids: withAllBelow(step, next).map(each => each.uuid) }
  archiveEntries(step, named)
  deleteEntries(step, named)
  const opened = getEntry(step, listId, uuid)
  step.put({ ...opened, occurrence: opened.occurrence && { ...opened.occurrence, state: null } })
}

function repeatTasks(consequence: Consequence): ResourceChange[] {
  const { database, user, now, changes } = consequence
  const repeating = changes.flatMap(({ resource, before, after }) => {
    if (resource !== 'LIST_ENTRY' || !before || !after?.occurrence) return []
    const where = "id = ? AND listId = ? AND type = 'task' AND deprecated_at IS NULL"
    return recurrenceRules
      .findAll(database, where, Number(after.occurrence.ruleId), after.listId)
      .map(rule => ({ rule, before }))
  })
  if (!repeating.length) return []
  const repeated = changeEntries({ database, caller: { user }, now }, step => {
    const present = repeating.filter(({ rule, before }) => step.entries(rule.listId).get(before.uuid))
    for (const { rule, before } of present) repeatTask(database, step, rule, before)
    // All are found before the first one goes, with which the others get new numbers.
    const left = present.flatMap(({ rule, before }) => findNextToTakeBack(database, step, rule, before) ?? [])
    for (const each of left) takeBack(step, each)
  }).changes
  // Others hear of the next one as of any other task. That it is taken back tells nobody anything.
  const added = repeated.filter(({ before }) => !before)
  return [...repeated, ...recordActivities({ ...consequence, changes: added }), ...followEntries(consequence, repeated)]
}

/** What was done and then put away is over: by its rule alone the calendar would plan that day anew. */
function leaveOutDone({ database, user, now, changes }: Consequence): ResourceChange[] {
  const finished = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before?.occurrence && !before.deprecated_at && after?.deprecated_at ? before : [],
  )
  if (!finished.length) return []
  return changeEntries({ database, caller: { user }, now }, step =>
    finished.flatMap(entry => {
      const { taskData } = readRules(step, entry.listId)
      const { ruleId, sequence } = entry.occurrence as NonNullable<ListEntry['occurrence']>
      const before = recurrenceRules.find(database, ruleId)
      if (!taskData || !isDone(entry, taskData) || before?.type !== 'auto' || before.deprecated_at) return []
      const { date } = findDateAt(before, sequence)
      if (date === null) return []
      const values = leaveOut(before, { sequence, date })
      const after = recurrenceRules.change(database, ruleId, { ...values, updated_at: now })
      return [{ resource: 'RECURRENCE_RULE' as const, before, after }]
    }),
  ).result
}

/** Devices have a rule while they see its field: they are to look again when that is archived or comes back. */
const followFields = ({ database, now, changes }: Consequence): ResourceChange[] =>
  changes.flatMap(({ resource, before: field, after: changed }) => {
    if (
      resource !== 'LIST_ELEMENT' ||
      !field ||
      (changed && Boolean(changed.deprecated_at) === Boolean(field.deprecated_at))
    )
      return []
    return recurrenceRules
      .findAll(database, 'listId = ? AND elementId = ? AND deprecated_at IS NULL', field.listId, field.id)
      .map(before => ({
        resource: 'RECURRENCE_RULE' as const,
        before,
        after: recurrenceRules.change(database, before.id, { updated_at: now, deprecated_at: changed ? null : now }),
      }))
  })

/** What a rule leaves out for somebody follows the entries of it that they don't see: their devices are to ask again. */
function followSight({ database, now, changes }: Consequence): ResourceChange[] {
  const ruleIds = new Set<number>()
  for (const { resource, before, after } of changes) {
    if (resource !== 'LIST_ENTRY') continue
    const { occurrence, listId } = after?.occurrence ? after : (before ?? {})
    if (!occurrence || !listId || ruleIds.has(occurrence.ruleId)) continue
    const isOther = ({ sees }: { sees: VisibleList['sees'] }) =>
      isHiddenOccurrence(sees, before) !== isHiddenOccurrence(sees, after)
    if (findRestricted(database, listId).some(isOther)) ruleIds.add(occurrence.ruleId)
  }
  return [...ruleIds].flatMap(id => {
    const before = recurrenceRules.find(database, id)
    if (!before || before.deprecated_at) return []
    return { resource: 'RECURRENCE_RULE', before, after: recurrenceRules.change(database, id, { updated_at: now }) }
  })
}

export default defineConsequences({
  record(consequence) {
    rememberPlaces(consequence.database, consequence.changes)
    return [
      ...repeatTasks(consequence),
      ...leaveOutDone(consequence),
      ...followFields(consequence),
      ...followSight(consequence),
    ]
  },
  tell({ changes, tell }) {
    const listIds = new Set(
      changes.flatMap(({ resource, after }) => (resource === 'RECURRENCE_RULE' && after?.listId) || []),
    )
    for (const id of listIds)
      tell.viewers('LIST', { id }, { messagetype: 'sync', modelName: 'recurrence-rules', listIdentifier: id })
  },
})
