import { TavrikError } from '#shared/errors/errors'
import { readAccount } from '../accounts/people'
import { log } from '../log'
import type { Runtime } from '../runtime'
import { recurrenceRules, type StoredRule } from './rules'

/** After a long pause the rest follows in the next rounds. */
const maxInOneRound = 50

/** Occurrences whose time has come become entries, in the name of whoever made the rule. */
export async function storeDueOccurrences({ database, actAs }: Runtime, now: string): Promise<void> {
  const isDue =
    'deprecated_at IS NULL AND nextDate <= ? AND listId IN (SELECT id FROM lists WHERE deprecated_at IS NULL)'
  async function catchUp({ id, listId, created_by }: StoredRule): Promise<void> {
    const user = created_by ? readAccount(database, created_by) : undefined
    for (let round = 0; user && round < maxInOneRound; round++) {
      const [due] = recurrenceRules.findAll(database, `${isDue} AND id = ?`, now, id)
      if (!due) return
      await actAs({ user, origin: { provider: 'recurrence' } })(
        'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE',
        { listId, id },
        { sequence: due.nextSequence as number },
      )
    }
  }
  for (const rule of recurrenceRules.findAll(database, isDue, now)) {
    await catchUp(rule).catch(error => {
      // They may no longer, or the field is archived: calendars go on showing the occurrence, and anybody can make it
      // an entry.
      // Nor does a rule that can't be carried out hold up all behind it.
      if (!(error instanceof TavrikError)) log('An entry that repeats', error)
    })
  }
}
