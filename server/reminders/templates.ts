/** A person's default reminder for a date field: every entry that gets a date there gets such a reminder. */
import { checked } from '#contract/check'
import { integer, string } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { ReminderTemplate } from '#contract/reminders'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { getVisibleList } from '../entries/visible-list'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import {
  addReminder,
  buildAlarm,
  checkOffset,
  isOver,
  openReminders,
  type ReminderChange,
  type SystemWrite,
  templates,
} from './records'

export const hasBegun = ({ date, alarmDate }: ReturnType<typeof buildAlarm>, now: string): boolean =>
  [date, alarmDate].every(time => !time || time < now)

/**
 * Not beside one that the person has set themselves, and not for a date that is over. Whoever enters something for today
 * thinks of it already; what repeats comes by itself, and rings on its day as well.
 */
export function applyTemplate(
  writing: SystemWrite,
  user: User,
  template: ReminderTemplate,
  field: Pick<ListElement, 'uuid'>,
  entry: ListEntry,
  isRepeated = false,
): ReminderChange[] {
  const { elementId, offset } = template
  const alarm = buildAlarm(entry, field, offset, user)
  const own = writing.database.prepare(
    'SELECT 1 FROM reminders WHERE entryId = ? AND elementId = ? AND userId = ? AND deprecated_at IS NULL',
  )
  const isPast = isRepeated ? isOver(entry, field, alarm, user, writing.now) : hasBegun(alarm, writing.now)
  if (isPast || entry.deprecated_at || own.get(entry.id, elementId, user.id)) return []
  return [addReminder(writing, { uuid: createUUID(), userId: user.id, elementId, offset, ...alarm }, entry)]
}

const described = { uuid: { type: ['string', 'absent'] }, offset: string, listId: integer, elementId: integer } as const

/** A field has one for each person: another one takes its place. */
export function addTemplate(
  writing: WriteContext,
  user: User,
  given: Partial<ReminderTemplate>,
  isForExisting: boolean | undefined,
) {
  const { database } = writing
  const {
    uuid = createUUID(),
    offset,
    listId,
    elementId,
  } = checked({ uuid: given.uuid, offset: given.offset, listId: given.listId, elementId: given.elementId }, described)
  const field = openReminders(writing).findDateField({ listId, elementId })
  if (!field) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  database.prepare('DELETE FROM reminderTemplates WHERE elementId = ? AND userId = ?').run(elementId, user.id)
  const result = templates.add(database, { uuid, offset: checkOffset(offset), listId, elementId, userId: user.id })
  if (!isForExisting) return { result }
  const { list, sees } = getVisibleList(writing, listId)
  return {
    result,
    changes: [...list.values()].filter(sees).flatMap(entry => applyTemplate(writing, user, result, field, entry)),
  }
}

export function getOwnTemplate(database: Database, user: User, uuid: string | number) {
  const [template] = templates.findAll(database, 'uuid = ? AND userId = ?', uuid, user.id)
  if (!template) throw new TavrikError('NOT_FOUND', 'There is no such default reminder')
  return template as ReminderTemplate & { id: number }
}
