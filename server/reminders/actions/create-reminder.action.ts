import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { defineAction } from '../../action'
import { getEntryKeys } from '../../activities/named'
import { getVisibleList } from '../../entries/visible-list'
import { listTarget, requireRight } from '../../rights/rights'
import { readTime } from '../moments'
import { addReminder, alarmAt, buildAlarm, changeReminder, checkOffset, openReminders } from '../records'

export default defineAction('CREATE_REMINDER', call => {
  const { database, user, now, identifiers, payload } = call
  const { listId, entryId, elementId } = payload
  requireRight(call, listTarget(listId), neededRights.CREATE_REMINDER)
  const entry = getVisibleList(call, listId).getEntry(getEntryKeys(database, listId, entryId).uuid)
  const own = { uuid: identifiers.uuid, userId: user.id }
  if (!elementId) {
    const alarmDate = readTime('alarmDate', payload.alarmDate)
    const added = addReminder(call, { ...own, ...alarmAt(alarmDate, alarmDate) }, entry)
    return { result: added.after, changes: [added] }
  }

  const { findDateField, findRows } = openReminders(call)
  const field = findDateField({ listId, elementId })
  if (!field) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const offset = checkOffset(payload.offset)
  // A date has one for each person: their default may have made one meanwhile.
  const replaced = findRows('entryId = ? AND elementId = ?', entryId, elementId).map(row =>
    changeReminder(call, row, { deprecated_at: now }),
  )
  const added = addReminder(call, { ...own, elementId, offset, ...buildAlarm(entry, field, offset, user) }, entry)
  return { result: added.after, changes: [...replaced, added] }
})
