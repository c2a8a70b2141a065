import type { EntryValues, ListEntry } from '#contract/entries'
import { getEntry, readRules } from '#shared/entries/rules'
import { changeValues } from '#shared/entries/update'
import type { ResourceChange } from '../action'
import { changeEntries } from '../entries/step'
import type { WriteContext } from '../rights/rights'

/**
 * Gives every entry of a list, archived ones too, its values in a new field. Those for which there are none stay as
 * they are.
 */
export const fillEntries = (
  writing: WriteContext,
  listId: number,
  findValues: (entry: ListEntry) => EntryValues | undefined,
): ResourceChange[] =>
  changeEntries(writing, step => {
    const rules = readRules(step, listId)
    for (const entry of [...step.entries(listId).values()]) {
      const values = findValues(entry)
      // Through a mirror, one entry's change may have reached the next.
      if (values) changeValues(step, rules, getEntry(step, listId, entry.uuid), values)
    }
  }).changes
