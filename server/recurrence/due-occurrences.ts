import { TavrikError } from '#shared/errors/errors'
import { readAccount } from '../accounts/people'
import { log } from '../log'
import { findUserIds, listTarget } from '../rights/rights'
import type { Database, Runtime } from '../runtime'
import { findDueTime } from './due-time'
import { isGivenUp } from './occurrences'
import { recurrenceRules, type StoredRule } from './rules'

/** After a long pause the rest follows in the next rounds. */
const maxInOneRound = 50

/** Whoever made the rule. Others rely on it after this person has left: then somebody who looks after the list. */
function findMaker(database: Database, { listId, created_by }: StoredRule) {
  const place = listTarget(listId)
  const hasLeft = !created_by || !findUserIds(database, place).includes(created_by)
  const id = hasLeft ? findUserIds(database, place, 'updateListElements')[0] : created_by
  return id ? readAccount(database, id) : undefined
}

const mayBeDue =
  'deprecated_at IS NULL AND nextDate IS NOT NULL AND (dueAt IS NULL OR dueAt <= ?) AND listId IN (SELECT id FROM lists WHERE deprecated_at IS NULL)'

/** Occurrences whose time has come become entries, in the name of whoever made the rule. */
export async function storeDueOccurrences({ database, actAs, writeAs }: Runtime, now: string): Promise<void> {
  async function catchUp({ id, listId }: StoredRule): Promise<void> {
    for (let round = 0; round < maxInOneRound; round++) {
      const [rule] = recurrenceRules.findAll(database, `${mayBeDue} AND id = ?`, now, id)
      if (!rule) return
      const dueAt = findDueTime(database, rule, now)
      if (dueAt > now) {
        await writeAs({})(() => {
          recurrenceRules.change(database, id, { dueAt })
          return { result: null }
        })
        return
      }
      const user = findMaker(database, rule)
      if (!user) return
      const sequence = rule.nextSequence as number
      await actAs({ user, origin: { provider: 'recurrence' } })(
        isGivenUp(database, rule, sequence)
          ? 'CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE'
          : 'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE',
        { listId, id },
        { sequence },
      )
    }
  }
  for (const rule of recurrenceRules.findAll(database, mayBeDue, now)) {
    await catchUp(rule).catch(error => {
      // They may no longer, or the field is archived: calendars go on showing the occurrence, and anybody can make it
      // an entry.
      // Nor does a rule that can't be carried out hold up all behind it.
      if (!(error instanceof TavrikError)) log('An entry that repeats', error)
    })
  }
}
