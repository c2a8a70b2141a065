/**
 * When the next one of a series becomes an entry: with its first reminder, or as soon as its day begins for anybody who
 * sees it. Until then calendars show it by its rule, since an entry tells people, runs automations, and no longer follows
 * when the rule changes.
 */
import { maxBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ReminderTemplate } from '#contract/reminders'
import { getStartDate } from '#shared/dates/entry-dates'
import { dayAt, getZone } from '#shared/dates/zones'
import { buildEntriesForOccurrences } from '#shared/recurrence/occurrences'
import { readAccount } from '../accounts/people'
import { type HeldList, heldLists } from '../entries/held-lists'
import { findReadScope } from '../entries/visible-list'
import { buildAlarm, reminders, templates } from '../reminders/records'
import { findUserIds, listTarget } from '../rights/rights'
import type { Database } from '../runtime'
import { findOccurrenceEntries } from './occurrences'
import type { StoredRule } from './rules'

/** Who wants to hear of each day a year before must not fill the list of all others. */
const maxAhead = 10

type Reminding = Pick<ReminderTemplate, 'userId' | 'offset'>

/** Those that the next one takes over from the last, and the ones that people have set for all dates of the field. */
function findRemindersOfNext(database: Database, list: HeldList, rule: StoredRule, now: string): Reminding[] {
  const { listId, elementId } = rule
  const ofField = 'listId = ? AND elementId = ? AND "offset" IS NOT NULL'
  const defaults = templates.findAll(database, ofField, listId, elementId)
  // Without any the list need not be read.
  const live = `${ofField} AND deprecated_at IS NULL`
  if (!defaults.length && !reminders.findAll(database, `${live} LIMIT 1`, listId, elementId).length) return []

  const sequenceOf = ({ occurrence }: ListEntry) => occurrence?.sequence ?? 0
  const former = findOccurrenceEntries({ entries: () => list }, rule).filter(
    entry => sequenceOf(entry) < (rule.nextSequence as number),
  )
  if (former.filter(({ occurrence }) => (occurrence?.date ?? '') > now).length >= maxAhead) return []
  const last = maxBy(former, sequenceOf)
  const own = last ? reminders.findAll(database, `${live} AND entryId = ?`, listId, elementId, last.id as number) : []
  return [...(own as Reminding[]), ...defaults.filter(({ userId }) => !own.some(each => each.userId === userId))]
}

export function findDueTime(database: Database, rule: StoredRule, now: string): string {
  const { listId, elementId, nextSequence, nextDate } = rule
  const list = heldLists(database).open(listId)
  const ruleElement = list.elements.find(({ id }) => id === elementId)
  const occurrences = [{ sequence: nextSequence as number, date: Date.parse(nextDate as string) }]
  const [next] = ruleElement ? buildEntriesForOccurrences({ rule, occurrences, ruleElement }) : []
  if (!ruleElement || !next) return nextDate as string
  const entry = next as unknown as ListEntry

  const zones = database
    .prepare('SELECT DISTINCT timezone FROM users WHERE id IN (SELECT value FROM json_each(?))')
    .all(JSON.stringify(findUserIds(database, listTarget(listId)))) as { timezone: string | null }[]
  const beginnings = zones.map(({ timezone }) => {
    const zone = getZone(timezone ?? rule.timezone)
    const start = getStartDate({ listEntry: entry, listElement: ruleElement, timezone: zone.id }) as number
    return new Date(zone.startOf(dayAt(zone.wallClock(start)))).toISOString()
  })
  const alarms = findRemindersOfNext(database, list, rule, now).flatMap(({ userId, offset }) => {
    const user = readAccount(database, userId)
    const sight = user && findReadScope({ database, caller: { user } }, list)
    const isSeen = sight?.sees(entry) && sight.elements.includes(ruleElement)
    return (user && isSeen && buildAlarm(entry, ruleElement, offset, user).alarmDate) || []
  })
  return [...beginnings, ...alarms].sort()[0] ?? (nextDate as string)
}
