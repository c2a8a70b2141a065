/*
 * Keeps rules in line with their entries when those move or are deleted, and when a list is
 * copied. If the last occurrence of a series moves, a new rule in the other list takes over and
 * the old one ends; a copied list gets rules of its own beside the old ones. Deleting the last
 * trace of a task series ends its rule. Entries are written through a step of changeEntries, rules
 * straight to the database, and each handler hands back the changes of rules for its caller.
 */
import { groupBy, memoize, omit, uniqBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ResourceChange } from '../action'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { heldLists } from '../entries/held-lists'
import { changeEntries, type EntryWriteStep } from '../entries/step'
import { copyHoldsOfWords, endHolds } from '../files/holds'
import type { Database } from '../runtime'
import { findOccurrenceEntries, makeTemplate } from './occurrences'
import { readSeenRules, recurrenceRules, type StoredRule, templateOf } from './rules'

/**
 * The copy belongs to whoever causes it, not to the maker of the old rule, and to nobody where
 * there is no user.
 */
const addRule = ({ database, now, user }: BelongingContext, rule: Omit<StoredRule, 'id'>): StoredRule =>
  recurrenceRules.add(database, { ...rule, created_by: user?.id ?? null, created_at: now, updated_at: now })

/** Once for all series that move: the list can be long. */
const findRepeating = (step: EntryWriteStep, listId: number): ListEntry[] =>
  [...step.entries(listId).values()].filter(({ occurrence, deprecated_at }) => occurrence && !deprecated_at)
/**
 * Meant for entries with an occurrence, as findRepeating gives them: without one this is NaN.
 */
const ruleIdOf = ({ occurrence }: ListEntry): number => Number(occurrence?.ruleId)

/** The series goes on where its last occurrence is, by a rule of that list. */
function moveSeries(
  what: BelongingContext,
  step: EntryWriteStep,
  rule: StoredRule,
  /** The entries of the series that have not moved. */
  left: readonly ListEntry[],
  successors: readonly Successor[],
): ResourceChange[] {
  const { database, now } = what
  const ofRule = successors.filter(({ original }) => original.occurrence?.ruleId === rule.id)
  // There is no initial value, so `ofRule` must not be empty. It isn't, as `moved` takes its rules
  // from these same successors.
  const last = ofRule.reduce((one, other) =>
    (other.original.occurrence?.sequence ?? 0) > (one.original.occurrence?.sequence ?? 0) ? other : one,
  )
  // Undefined where the date field has no counterpart in the other list: the series then stays as
  // it is.
  const elementId = last.fields.get(rule.elementId)
  // If 3 and 5 move and 4 stays, the series moves and 4 becomes a plain entry. If 6 stays, it
  // outranks 5 and nothing happens. With none left this is true.
  const isLast = left.every(({ occurrence }) => (occurrence?.sequence ?? 0) < (last.original.occurrence?.sequence ?? 0))
  if (elementId === undefined || !isLast) return []
  const { listId } = last.copy
  // `dueAt` was worked out for the old list, so the new rule starts without it. The next sequence
  // and date go along, and numbering continues.
  const copy = addRule(what, {
    ...omit(rule, ['id', 'dueAt']),
    listId,
    elementId,
    template: makeTemplate(step, last.copy),
  })
  copyHoldsOfWords(
    database,
    { holder: 'entries', holderId: last.original.id as number },
    templateOf(copy),
    copy.template,
  )
  for (const { original, copy: entry } of ofRule)
    if (original.occurrence) {
      // Sequence, date and state stay; only the ids change to those of the new entry and rule.
      const occurrence = { ...original.occurrence, id: entry.id, ruleId: copy.id }
      // What the step holds goes before the copy that was handed in, or a change made to the entry
      // since would be lost.
      step.put({ ...(step.entries(listId).get(entry.uuid) ?? entry), occurrence })
    }
  // Those that stay are entries like any other.
  for (const entry of left) step.put({ ...entry, occurrence: null })
  // Changed only once the copy exists, which is made from the rule as it was before it ended.
  const ended = recurrenceRules.change(database, rule.id, { deprecated_at: now, updated_at: now })
  return [
    { resource: 'RECURRENCE_RULE', before: rule, after: ended },
    { resource: 'RECURRENCE_RULE', after: copy },
  ]
}

/**
 * The join counts a remembered place only while its archived entry still exists.
 */
const isAnyLeft = `SELECT 1 FROM archivedOccurrences JOIN entries USING (listId)
  WHERE listId = ? AND uuid = entryUuid AND occurrence ->> 'ruleId' = ?`
/** A task that repeats when it is done comes from the one before: where none is left, also in the archive, nothing of it is. */
function forgetSeries(database: Database, deleted: readonly ListEntry[], now: string): ResourceChange[] {
  // An entry archived before it was deleted has no occurrence any more; its rule is then found by
  // the remembered place.
  const findFormer = database.prepare(
    "SELECT occurrence ->> 'ruleId' AS ruleId FROM archivedOccurrences WHERE listId = ? AND entryUuid = ?",
  )
  // A set, so that ten deleted entries of one series lead to one check. Entries of no series leave
  // an undefined, which is skipped below.
  const ruleIds = new Set(
    deleted.map(({ occurrence, listId, uuid }) => occurrence?.ruleId ?? findFormer.get(listId, uuid)?.ruleId),
  )
  return [...ruleIds].flatMap(id => {
    const before = id ? recurrenceRules.find(database, Number(id)) : undefined
    // Rules of other types go on without any entry, since their dates don't depend on the one
    // before.
    if (before?.type !== 'task' || before.deprecated_at) return []
    const step = { entries: (listId: number) => heldLists(database).open(listId) }
    if (findOccurrenceEntries(step, before).length || database.prepare(isAnyLeft).get(before.listId, before.id))
      return []
    endHolds(database, templateOf(before))
    // Devices learn by its time that it has ended.
    const after = recurrenceRules.change(database, before.id, { template: {}, updated_at: now, deprecated_at: now })
    return [{ resource: 'RECURRENCE_RULE', before, after }]
  })
}

export default defineBelongings({
  tables: ['recurrenceRules', 'archivedOccurrences'],
  entry: {
    moved(what, successors) {
      const { database } = what
      // One successor for each rule is enough here; moveSeries gathers the rest. Entries outside
      // any series collapse into one and drop out, as do rules that have ended or belong to
      // another list.
      const named = uniqBy(successors, ({ original }) => original.occurrence?.ruleId).flatMap(({ original }) => {
        const rule = original.occurrence && recurrenceRules.find(database, Number(original.occurrence.ruleId))
        return rule && !rule.deprecated_at && rule.listId === original.listId ? rule : []
      })
      if (!named.length) return []
      const { result, changes } = changeEntries(what, step => {
        // Grouped once for each list, at the first series that needs it. That stays right for the
        // later ones, since moveSeries takes only entries of its own rule out of their series.
        const leftIn = memoize((listId: number) => groupBy(findRepeating(step, listId), ruleIdOf))
        return named.flatMap(rule => moveSeries(what, step, rule, leftIn(rule.listId)[rule.id] ?? [], successors))
      })
      return [...result, ...changes]
    },
    copied: 'stays',
    repeated: 'follows',
    archived: 'stays',
    restored: 'stays',
    deleted: ({ database, now }, entries) => forgetSeries(database, entries, now),
  },
  list: {
    /** Each series that has an entry in the copy goes on there, by a rule of its own. */
    copied(call, { sourceListId, targetListId, elements, entries, findCopy, copyValues }) {
      const { database, now, user } = call
      // Rules that the caller can't see are not copied, though their entries may be.
      const seenIds = new Set(readSeenRules(call, sourceListId).map(({ id }) => id))
      const rules = recurrenceRules.findAll(database, 'listId = ? AND deprecated_at IS NULL ORDER BY id', sourceListId)
      const changes: ResourceChange[] = []
      changeEntries(call, step => {
        for (const rule of rules) {
          const field = elements.find(([original]) => original.id === rule.elementId)?.[1]
          const occurrences = entries.filter(({ occurrence }) => occurrence?.ruleId === rule.id)
          // The copied entries of a series that is skipped here get no new occurrence from this
          // handler.
          if (!field || !seenIds.has(rule.id) || occurrences.length === 0) continue
          const { checklists } = rule.template
          // Unlike in a move, the old rule stays as it is, so both series go on independently.
          const copy = recurrenceRules.add(database, {
            ...omit(rule, ['id', 'dueAt']),
            listId: targetListId,
            elementId: field.id,
            template: { ...copyValues(step, rule.template), ...(checklists && { checklists }), created_by: user.id },
            created_by: user.id,
            created_at: now,
            updated_at: now,
          })
          copyHoldsOfWords(database, templateOf(rule), templateOf(copy), copy.template)
          changes.push({ resource: 'RECURRENCE_RULE', after: copy })
          for (const original of occurrences) {
            const entry = findCopy(step, original)
            // Without a copy of this entry there is nothing to link; the rest of the series is
            // still linked.
            if (entry && original.occurrence)
              step.put({ ...entry, occurrence: { ...original.occurrence, id: entry.id, ruleId: copy.id } })
          }
        }
      })
      return changes
    },
    moved: 'follows',
    changedOrganization: 'follows',
    deleted: 'follows',
  },
  folder: 'none',
})
