/** A template is looked at long after it was made. Its dates move along, by whole weeks, so that weekdays stay. */
import type { EntryValues } from '#contract/entries'
import { changeDate } from '#shared/dates/change-date'
import { typeNameOf } from '#shared/entries/rules'
import { readElements } from '../elements/elements'
import { heldLists } from '../entries/held-lists'
import type { Act, Database } from '../runtime'

export function moveDates(act: Act, database: Database, listId: number, days: number): void {
  const dates = readElements(database, listId).filter(element => typeNameOf(element) === 'Date')
  for (const entry of [...heldLists(database).open(listId).values()]) {
    if (entry.deprecated_at) continue
    const moved = dates.flatMap(({ uuid }) => {
      if (!entry[`${uuid}_date`]) return []
      const value = {
        date: entry[`${uuid}_date`],
        endDate: entry[`${uuid}_endDate`],
        duration: entry[`${uuid}_duration`],
        hasTime: entry[`${uuid}_hasTime`],
      }
      const change = changeDate(value as never, { type: 'move', days }, 'UTC') ?? {}
      return Object.entries(change).map(([key, changed]) => [`${uuid}_${key}`, changed])
    })
    if (moved.length) act('UPDATE_LIST_ENTRY', { listId, uuid: entry.uuid }, Object.fromEntries(moved) as EntryValues)
  }
}
