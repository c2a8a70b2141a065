import { omit } from 'es-toolkit'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import type { Change } from '../action'
import { changeEntries } from '../entries/step'
import { defineCloning } from '../lists/cloning/cloning'
import { readSeenRules, recurrenceRules } from './rules'

/** Each series that has an entry in the copy goes on there, by a rule of its own. */
export default defineCloning({
  list(call, { sourceListId, targetListId, elements, entries, findCopy, copyValues }) {
    const { database, now, user } = call
    const seenIds = new Set(readSeenRules(call, sourceListId).map(({ id }) => id))
    const rules = recurrenceRules.findAll(database, 'listId = ? AND deprecated_at IS NULL ORDER BY id', sourceListId)
    const changes: Change[] = []
    changeEntries(call, step => {
      for (const rule of rules) {
        const field = elements.find(([original]) => original.id === rule.elementId)?.[1]
        const occurrences = entries.filter(({ occurrence }) => occurrence?.ruleId === rule.id)
        if (!field || !seenIds.has(rule.id) || occurrences.length === 0) continue
        const { checklists } = rule.template
        const copy = recurrenceRules.add(database, {
          ...omit(rule, ['id']),
          listId: targetListId,
          elementId: field.id,
          template: { ...copyValues(step, rule.template), ...(checklists && { checklists }), created_by: user.id },
          created_by: user.id,
          created_at: now,
          updated_at: now,
        })
        changes.push({ resource: 'RECURRENCE_RULE', after: copy as RecurrenceRule })
        for (const original of occurrences) {
          const entry = findCopy(step, original)
          if (entry && original.occurrence)
            step.put({ ...entry, occurrence: { ...original.occurrence, id: entry.id, ruleId: copy.id } })
        }
      }
    })
    return changes
  },
})
