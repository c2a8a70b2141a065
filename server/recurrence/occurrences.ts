/** The entries that stand for occurrences of a rule. An occurrence's id is that of its entry. */
import { maxBy, pick } from 'es-toolkit'
import { RRuleTemporal } from 'rrule-temporal'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { recurrence } from '#shared/constants/data-model/recurrence'
import { getZone, readMoment } from '#shared/dates/zones'
import { findCarriedFields } from '#shared/entries/carried-fields'
import { repeatEntry } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { readRules, toValue, typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { buildEntriesForOccurrences } from '#shared/recurrence/occurrences'
import type { RecurrenceRule, VirtualOccurrence } from '#shared/recurrence/rule'
import { type Occurrence, openSeries } from '#shared/recurrence/series'
import { buildRuleTemplateKeysForElements } from '#shared/recurrence/templates'
import { isDoneAmong } from '#shared/tasks/tasks'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { heldLists } from '../entries/held-lists'
import { findUserIds, listTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { recurrenceRules, recurrenceUtils, type StoredRule } from './rules'

/** A daily series gets there in 270 years. Some patterns have to be walked to a number. */
const lastSequence = 100_000

export const findRuleElement = (step: EntryStep, { listId, elementId }: RecurrenceRule): ListElement | undefined =>
  readRules(step, listId).elements.find(({ id }) => id === elementId)

export const findOccurrenceEntries = (
  step: Pick<EntryStep, 'entries'>,
  { listId, id }: Pick<RecurrenceRule, 'listId' | 'id'>,
): ListEntry[] =>
  [...(step.entries(listId)?.values() ?? [])].filter(
    ({ occurrence, deprecated_at }) => occurrence?.ruleId === id && !deprecated_at,
  )

/** What repeats of an entry. What is to come is not done yet. */
export function makeTemplate(step: EntryStep, entry: ListEntry): RecurrenceRule['template'] {
  const rules = readRules(step, entry.listId)
  const { taskData } = rules
  const elements = findCarriedFields(step, rules)
  const reopened =
    taskData &&
    isDoneAmong(entry, taskData) &&
    toValue(taskData.listElementKey, taskData.todo?.id ? [taskData.todo.id] : [])
  const checklists = entry.checklists?.map(checklist => ({
    ...checklist,
    items: checklist.items.map(item => ({ ...item, checked: false })),
  }))
  const values = pick(entry, buildRuleTemplateKeysForElements({ elements }) as (keyof EntryValues)[])
  return { ...values, ...reopened, ...(checklists && { checklists }), created_by: entry.created_by ?? null }
}

export function buildOccurrence(step: EntryStep, rule: RecurrenceRule, occurrence: Occurrence): VirtualOccurrence {
  const ruleElement = findRuleElement(step, rule)
  if (!ruleElement) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return buildEntriesForOccurrences({ rule, occurrences: [occurrence], ruleElement })[0] as VirtualOccurrence
}

const findFormer = (step: EntryStep, rule: RecurrenceRule, sequence: number): ListEntry | undefined =>
  maxBy(
    findOccurrenceEntries(step, rule).filter(({ occurrence }) => occurrence && occurrence.sequence < sequence),
    ({ occurrence }) => occurrence?.sequence ?? 0,
  )

/** Whoever has left the list would neither see it nor hear of it: the others are to see that it is nobody's. */
function keepMembers(database: Database, elements: readonly ListElement[], occurrence: VirtualOccurrence): EntryValues {
  const members = new Set(findUserIds(database, listTarget(occurrence.listId)))
  const keys = elements.filter(each => typeNameOf(each) === 'Persons').map(({ uuid }) => `${uuid}_persons` as const)
  return Object.assign(
    {},
    ...keys.map(key =>
      toValue(
        key,
        (occurrence[key] ?? []).filter(id => members.has(id)),
      ),
    ),
  )
}

/** `former`: the one before, whose reminders and followers go on with it. */
export function storeOccurrence(
  { database, step }: { database: Database; step: EntryStep },
  rule: RecurrenceRule,
  occurrence: Occurrence,
  former = findFormer(step, rule, occurrence.sequence),
): ListEntry {
  const { listId } = rule
  const { elements } = readRules(step, listId)
  const repeated = buildOccurrence(step, rule, occurrence)
  const values = { ...repeated, ...keepMembers(database, elements, repeated) }
  const entry = repeatEntry(step, { listId, uuid: createUUID(), values }, former)
  const stored = step.put({ ...entry, occurrence: { ...repeated.occurrence, id: entry.id } })
  const fields = new Map(elements.map(({ id }) => [id, id]))
  if (former) step.noteOrigin?.(stored, { entry: former, by: 'repetition', fields })
  return stored
}

/** That of an entry which comes back, unless the series has ended meanwhile, or another one has taken it. */
export function findPlaceInSeries(
  database: Database,
  step: EntryStep,
  { id, listId }: ListEntry,
  { ruleId, sequence, date, state }: Partial<NonNullable<ListEntry['occurrence']>>,
): ListEntry['occurrence'] {
  const rule = recurrenceRules.find(database, Number(ruleId))
  if (rule?.listId !== listId || rule.deprecated_at || !Number.isSafeInteger(sequence)) return null
  const isTaken = findOccurrenceEntries(step, rule).some(({ occurrence }) => occurrence?.sequence === sequence)
  if (isTaken || typeof date !== 'string' || readMoment(date, getZone('UTC')) === null) return null
  const isDone = state === recurrence.states.taskDone
  return { id, ruleId: rule.id, sequence: sequence as number, date, ...(isDone && { state }) }
}

/** An archived entry is no occurrence any more. Whoever restores it later wants it back as it was. */
export function rememberPlaces(database: Database, changes: readonly ResourceChange[]): void {
  const remember = database.prepare('INSERT OR REPLACE INTO archivedOccurrences VALUES (?, ?, ?)')
  for (const { resource, before, after } of changes)
    if (resource === 'LIST_ENTRY' && before?.occurrence && after?.deprecated_at && !after.occurrence)
      remember.run(before.listId, before.uuid, JSON.stringify(before.occurrence))
}
/** Whether somebody has archived the entry of this date, such as a delivery that was cancelled, and made no other. */
export function isGivenUp(database: Database, rule: StoredRule, sequence: number): boolean {
  const archived = database
    .prepare(
      "SELECT 1 FROM archivedOccurrences WHERE listId = ? AND occurrence ->> 'ruleId' = ? AND occurrence ->> 'sequence' = ?",
    )
    .get(rule.listId, rule.id, sequence)
  const step = { entries: (listId: number) => heldLists(database).open(listId) }
  return (
    archived !== undefined &&
    !findOccurrenceEntries(step, rule).some(({ occurrence }) => occurrence?.sequence === sequence)
  )
}
export function takeFormerPlace(database: Database, step: EntryStep, entry: ListEntry): ListEntry['occurrence'] {
  const taken = database
    .prepare('DELETE FROM archivedOccurrences WHERE listId = ? AND entryUuid = ? RETURNING occurrence')
    .get(entry.listId, entry.uuid)
  return taken ? findPlaceInSeries(database, step, entry, JSON.parse(taken.occurrence as string)) : null
}

/** The first occurrence from this number on that was not taken out of the series. */
export function findNext(rule: RecurrenceRule, from: number): Pick<StoredRule, 'nextSequence' | 'nextDate'> {
  const { sequence, date } = openSeries(RRuleTemporal, rule).findRemaining(from)
  return { nextSequence: sequence, nextDate: date === null ? null : new Date(date).toISOString() }
}

/** What becomes of a rule that goes by the calendar once this date is taken out of it. */
export function leaveOut(rule: StoredRule, { sequence, date }: Occurrence): Partial<StoredRule> {
  const exceptionDates = [...(rule.exceptionDates ?? []), new Date(date).toISOString()]
  return { exceptionDates, ...(sequence === rule.nextSequence && findNext({ ...rule, exceptionDates }, sequence)) }
}

/**
 * Only rules that go by the calendar have dates ahead. Null: it was taken out of the series, or lies behind its end.
 */
export function findDateAt(rule: RecurrenceRule, sequence: number): { date: number | null; isException?: true } {
  if (rule.deprecated_at || rule.type !== 'auto')
    throw new TavrikError('NOT_ELIGIBLE', 'The rule has no occurrences to come')
  if (sequence > lastSequence) throw new TavrikError('NOT_FOUND', 'There is no such occurrence')
  return recurrenceUtils.getOccurrenceAtSequence({ rule, sequence })
}
