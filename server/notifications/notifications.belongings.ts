/** What people were told of an entry leads them to where it is now. */
import { pick } from 'es-toolkit'
import { aboutEntry, findNames } from '../activities/records'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { changeNotification, findNotifications, type NotificationChange, removeNotifications } from './records'

function lead(what: BelongingContext, { original, copy, fields }: Successor): NotificationChange[] {
  const { database, now, translation } = what
  const place = {
    ...findNames(database, copy),
    ...pick(aboutEntry(copy), [
      'listId',
      'listEntryId',
      'listEntryUUID',
      'listEntryShortId',
      'listEntryDisplayString',
    ] as const),
  }
  return findNotifications(database, 'listEntryId = ?', original.id as number).flatMap(before => {
    const { receiverId, activityId, elementId } = before
    if (!receiverId || !what.sees(receiverId, copy)) return []
    const comment = activityId ? translation.find('activity', activityId) : undefined
    const values = {
      ...place,
      updated_at: now,
      elementId: elementId ? (fields.get(elementId) ?? null) : elementId,
      ...(comment && { activityId: comment, activityUUID: findUuid(what, comment) }),
    }
    return [changeNotification(database, before, values)]
  })
}
const findUuid = ({ database }: BelongingContext, activityId: number) =>
  database.prepare('SELECT uuid FROM activities WHERE id = ?').get(activityId)?.uuid as string

export default defineBelongings({
  tables: ['notifications'],
  entry: {
    moved: (what, successors) => successors.flatMap(each => lead(what, each)),
    copied: 'stays',
    repeated: 'stays',
    archived: 'follows',
    restored: 'follows',
    deleted: ({ database }, entries) =>
      entries.flatMap(({ id }) => removeNotifications(database, 'listEntryId = ?', id as number)),
  },
  list: { copied: 'stays', moved: 'follows', changedOrganization: 'follows', deleted: 'follows' },
  folder: { copied: 'stays', deleted: 'follows' },
})
