import { idsOf } from '../../accesses/records'
import { defineConsequences } from '../../consequences'
import { remembered } from '../../core/remembered'
import { calendarSync } from './calendar-sync.service'

declare module '../../runtime' {
  interface Caller {
    /** It writes what a calendar already knows. */
    isCalendarSync?: boolean
  }
}

const findConnected = remembered(
  ['calendarSyncs'],
  database => new Set(idsOf(database, 'SELECT listId AS id FROM calendarSyncs')),
)

export default defineConsequences({
  schedule({ runtime, database, changes, caller }) {
    if (caller.isCalendarSync) return
    const connected = findConnected(database, 0)
    if (!connected.size) return
    const listIds = new Set(
      changes.flatMap(({ resource, before, after }) =>
        resource === 'LIST_ENTRY' ? ((after ?? before)?.listId ?? []) : [],
      ),
    )
    for (const listId of listIds) if (connected.has(listId)) calendarSync(runtime).syncSoon(listId)
  },
})
