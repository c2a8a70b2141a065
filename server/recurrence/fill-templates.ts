import { isEqual } from 'es-toolkit'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import type { ResourceChange } from '../action'
import type { WriteContext } from '../rights/rights'
import { recurrenceRules } from './rules'

/** What comes later in a series gets the values of a new field as well: its entries are made from the template. */
export const fillTemplates = (
  { database, now }: Pick<WriteContext, 'database' | 'now'>,
  listId: number,
  findValues: (template: ListEntry) => EntryValues | undefined,
): ResourceChange[] =>
  recurrenceRules
    .findAll(database, 'listId = ? AND deprecated_at IS NULL', listId)
    .flatMap((before): ResourceChange[] => {
      const template = { ...before.template, ...findValues(before.template as ListEntry) } as RecurrenceRule['template']
      if (isEqual(template, before.template)) return []
      const after = recurrenceRules.change(database, before.id, { template, updated_at: now })
      return [{ resource: 'RECURRENCE_RULE', before, after }]
    })
