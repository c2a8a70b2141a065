import { dayAt, dayLength, getZone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import { readAccount } from '../accounts/people'
import { log } from '../log'
import { findUserIds, listTarget } from '../rights/rights'
import type { Database, Runtime } from '../runtime'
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

/** In the rule's zone: what is due at half past six has to be there when people begin at four. */
function findEndOfDay({ timezone }: StoredRule, now: string): string {
  const zone = getZone(timezone ?? 'UTC')
  return new Date(zone.startOf(dayAt(zone.wallClock(Date.parse(now))) + 1) - 1).toISOString()
}

/** Occurrences whose day has come become entries, in the name of whoever made the rule. */
export async function storeDueOccurrences({ database, actAs }: Runtime, now: string): Promise<void> {
  const isDue =
    'deprecated_at IS NULL AND nextDate <= ? AND listId IN (SELECT id FROM lists WHERE deprecated_at IS NULL)'
  async function catchUp(rule: StoredRule): Promise<void> {
    const { id, listId } = rule
    const user = findMaker(database, rule)
    const endOfDay = findEndOfDay(rule, now)
    for (let round = 0; user && round < maxInOneRound; round++) {
      const [due] = recurrenceRules.findAll(database, `${isDue} AND id = ?`, endOfDay, id)
      if (!due) return
      const sequence = due.nextSequence as number
      await actAs({ user, origin: { provider: 'recurrence' } })(
        isGivenUp(database, due, sequence)
          ? 'CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE'
          : 'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE',
        { listId, id },
        { sequence },
      )
    }
  }
  // Wherever the day is longest, it ends before that.
  const latest = new Date(Date.parse(now) + 2 * dayLength).toISOString()
  for (const rule of recurrenceRules.findAll(database, isDue, latest)) {
    await catchUp(rule).catch(error => {
      // They may no longer, or the field is archived: calendars go on showing the occurrence, and anybody can make it
      // an entry.
      // Nor does a rule that can't be carried out hold up all behind it.
      if (!(error instanceof TavrikError)) log('An entry that repeats', error)
    })
  }
}
