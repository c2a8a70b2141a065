/** Alarms of single people. They go by the dates of their entry, so they go on wherever these do. */
import type { User } from '#contract/users'
import { createUUID } from '#shared/utils/random'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { heldLists } from '../entries/held-lists'
import { addReminder, buildAlarm, changeReminder, isOver, type ReminderRow, reminders } from './records'

const findOf = ({ database }: BelongingContext, { original }: Successor): ReminderRow[] =>
  reminders.findAll(database, 'entryId = ? AND deprecated_at IS NULL', original.id as number)

/** One for a date that has no field there rests on the archived entry. */
const moveAlong = (what: BelongingContext, successor: Successor): ResourceChange[] =>
  findOf(what, successor).flatMap(row => {
    const { copy, fields } = successor
    const elementId = row.elementId === null ? null : fields.get(row.elementId)
    if (elementId === undefined || !what.sees(row.userId, copy)) return []
    const place = { listId: copy.listId, entryId: copy.id, entryUuid: copy.uuid }
    return [changeReminder(what, row, { ...place, elementId })]
  })

/** So long before the next date. One for a certain time was for that time. */
const repeat = (what: BelongingContext, successor: Successor): ResourceChange[] =>
  findOf(what, successor).flatMap(({ userId, elementId, offset }) => {
    const { copy } = successor
    const field = heldLists(what.database)
      .open(copy.listId)
      .elements.find(({ id }) => id === elementId)
    if (!field || !offset || !what.sees(userId, copy)) return []
    const user = readAccount(what.database, userId) as User
    const alarm = buildAlarm(copy, field, offset, user)
    // Nobody is called to what is over: with another date it is waiting again. What is still to come rings late rather
    // than never, such as when the server stood still.
    const checked_at = isOver(copy, field, alarm, user, what.now) ? what.now : null
    return [addReminder(what, { uuid: createUUID(), userId, elementId, offset, ...alarm, checked_at }, copy)]
  })

export default defineBelongings({
  tables: ['reminders', 'reminderTemplates'],
  entry: {
    moved: (what, successors) => successors.flatMap(each => moveAlong(what, each)),
    copied: 'stays',
    repeated: (what, successors) => successors.flatMap(each => repeat(what, each)),
    archived: 'follows',
    restored: 'follows',
    deleted: 'follows',
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: 'none',
})
