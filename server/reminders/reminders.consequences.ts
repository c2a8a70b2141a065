/**
 * Reminders follow the dates of their entries and the time zones of their owners, who hear of whatever becomes of one.
 */
import { groupBy, memoize, partition } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { ReminderTemplate } from '#contract/reminders'
import type { User } from '#contract/users'
import { typeNameOf } from '#shared/entries/rules'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import { findConcerned, findPlacedPublicLists } from '../accesses/records'
import { findRestrictedAccesses } from '../accesses/restricted'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { withoutVanished } from '../activities/lasting'
import { findAside } from '../aside'
import { type Consequence, defineConsequences } from '../consequences'
import { heldLists } from '../entries/held-lists'
import { findRestricted } from '../entries/leaving'
import { findRecord } from '../lists/records'
import { changeNotification, findNotifications } from '../notifications/records'
import type { Tell } from '../runtime'
import { alarm } from './alarm.service'
import {
  buildAlarm,
  changeReminder,
  findEntryOf,
  isOver,
  openReminders,
  type ReminderChange,
  type ReminderRow,
  reminders,
  templates,
} from './records'
import { applyTemplate, hasBegun } from './templates'

/** In milliseconds: for so long after its time a reminder is told of in any case, once what it is about is there again. */
const staysNewsFor = 7 * 24 * 60 * 60_000
/** Of more changes at once a person hears only that they are to load anew. */
const maxNamed = 20

function makeFollowing(consequence: Consequence) {
  const { database } = consequence
  const ownerOf = memoize((userId: number) => {
    const user = readAccount(database, userId) as User
    return { user, ...openReminders({ database, caller: { user } }) }
  })
  const dateFieldsOf = memoize((listId: number) =>
    heldLists(database)
      .open(listId)
      .elements.filter(element => typeNameOf(element) === 'Date'),
  )

  const templatesOf = memoize((elementId: number) => templates.findAll(database, 'elementId = ?', elementId))
  const findPartialReaders = memoize(
    (listId: number) => new Set(findRestrictedAccesses(database, listId).map(({ userId }) => userId)),
  )

  function rebuild(row: ReminderRow, entry = findEntryOf(database, row)): ResourceChange[] {
    const field = dateFieldsOf(row.listId).find(({ id }) => id === row.elementId)
    const built = field && entry && buildAlarm(entry, field, row.offset as string, ownerOf(row.userId).user)
    return built && built.date !== row.date ? [changeReminder(consequence, row, built)] : []
  }

  /** Whoever changes a date does not notice what the reminders of others make of it. */
  const runFor = (
    { userId, listId }: Pick<ReminderRow, 'userId' | 'listId'>,
    follow: () => ResourceChange[],
  ): ResourceChange[] =>
    findAside(
      { about: 'A reminder that follows a date', whose: `${userId} ${listId}`, changes: 1, writesTo: database },
      follow,
      [],
    )

  /** To whoever sees only some entries, one that comes into sight is new, with the date that it has had all along. */
  const isNewTo = ({ userId, listId }: ReminderTemplate, before: ListEntry | undefined): boolean =>
    !before || ownerOf(userId).sight.reachOf(listId)?.someEntries?.sees(before) === false

  function followDates(before: ListEntry | undefined, after: ListEntry, isRepeated: boolean): ResourceChange[] {
    return dateFieldsOf(after.listId).flatMap(field => {
      const [was, is] = [before, after].map(entry => entry?.[`${field.uuid}_date`] ?? null)
      const ofEntry = 'entryId = ? AND elementId = ? AND deprecated_at IS NULL'
      const rows = was === is ? [] : reminders.findAll(database, ofEntry, after.id as number, field.id)
      const concerned = is
        ? templatesOf(field.id as number).filter(
            ({ userId }) => was !== is || findPartialReaders(after.listId).has(userId),
          )
        : []
      const made = concerned.flatMap(template =>
        runFor(template, () => {
          const { user, sight, findDateField } = ownerOf(template.userId)
          const isMeant = findDateField(template) && sight.seesEntry(after.listId, after.uuid)
          // A date that was over got no reminder: what is prolonged is like what gets its first date.
          const wasPast = () =>
            was !== is && hasBegun(buildAlarm(before as ListEntry, field, template.offset, user), consequence.now)
          return isMeant && (!was || wasPast() || isNewTo(template, before))
            ? applyTemplate(consequence, user, template, field, after, isRepeated)
            : []
        }),
      )
      return [...rows.flatMap(row => runFor(row, () => rebuild(row, after))), ...made]
    })
  }

  const taskDataOf = memoize((listId: number) => {
    const list = findRecord(database, 'lists', listId)
    return list && getTaskData({ list, listElements: heldLists(database).open(listId).elements })
  })
  /** Its notifications say whether it is done. Whoever has ticked it off has nothing more to read there. */
  const renewNotices = (reminderId: number, isDone: boolean): ResourceChange[] =>
    findNotifications(database, 'reminderId = ?', reminderId).map(each =>
      changeNotification(database, each, {
        updated_at: consequence.now,
        ...(isDone && { isRead: true, isNew: false }),
      }),
    )

  /** Whoever was called to a task by its date is not called on once it is done. */
  function followCompletion(before: ListEntry | undefined, after: ListEntry): ResourceChange[] {
    const taskData = before && taskDataOf(after.listId)
    if (!taskData || !isDone(after, taskData) || isDone(before, taskData)) return []
    const overdue =
      'entryId = ? AND elementId IS NOT NULL AND activated_at IS NOT NULL AND checked_at IS NULL AND deprecated_at IS NULL'
    return reminders
      .findAll(database, overdue, after.id as number)
      .flatMap(row => [
        changeReminder(consequence, row, { checked_at: consequence.now }),
        ...renewNotices(row.id, true),
      ])
  }

  function isStillNews(row: ReminderRow): boolean {
    if (row.alarmDate && Date.parse(row.alarmDate) > Date.parse(consequence.now) - staysNewsFor) return true
    const field = dateFieldsOf(row.listId).find(({ id }) => id === row.elementId)
    if (!field) return false
    const entry = findEntryOf(database, row)
    return entry !== undefined && !isOver(entry, field, row, ownerOf(row.userId).user, consequence.now)
  }
  /** What fell due in the archive was told to nobody. */
  const ringAgain = (place: 'listId' | 'entryId', id: number, archivedAt: string): ResourceChange[] =>
    reminders
      .findAll(
        database,
        `${place} = ? AND activated_at >= ? AND checked_at IS NULL AND deprecated_at IS NULL`,
        id,
        archivedAt,
      )
      .filter(isStillNews)
      .map(row => changeReminder(consequence, row, { activated_at: null }))

  return (change: ResourceChange): ResourceChange[] => {
    if (change.resource === 'LIST' && change.before?.deprecated_at && change.after && !change.after.deprecated_at)
      return ringAgain('listId', change.after.id, change.before.deprecated_at)
    if (change.resource === 'LIST_ENTRY' && change.after) {
      const { before, after, origin } = change
      const archivedAt = after.deprecated_at ? undefined : before?.deprecated_at
      return [
        ...followDates(before, after, origin?.by === 'repetition'),
        ...followCompletion(before, after),
        ...(archivedAt ? ringAgain('entryId', after.id as number, archivedAt) : []),
      ]
    }
    if (
      change.resource === 'CURRENT_USER' &&
      change.before &&
      change.after &&
      change.before.timezone !== change.after.timezone
    ) {
      const waiting = 'elementId IS NOT NULL AND activated_at IS NULL AND checked_at IS NULL AND NOT isPostponement'
      return ownerOf(change.after.id)
        .findRows(waiting)
        .flatMap(row => rebuild(row))
    }
    if (
      change.resource !== 'REMINDER' ||
      !change.before ||
      !change.after ||
      change.before.checked_at === change.after.checked_at
    )
      return []
    return renewNotices(change.after.id, Boolean(change.after.checked_at))
  }
}

function actionOf({ before, after }: ReminderChange) {
  if (after.deprecated_at) return 'delete'
  if (!before) return 'create'
  return after.activated_at && !before.activated_at ? 'activate' : 'update'
}

function tellOwner(
  { database, tell }: Consequence & { tell: Tell },
  userId: number,
  changes: readonly ReminderChange[],
): void {
  const push = { messagetype: 'push', modelName: 'reminders' } as const
  const named = changes.filter(change => changes.length <= maxNamed || actionOf(change) === 'activate')
  if (named.length < changes.length) tell.user(userId, { ...push, data: null })
  for (const change of named)
    tell.user(userId, caller => {
      const own = openReminders({ database, caller })
      return own.findOwn(change.after.uuid)
        ? { ...push, action: actionOf(change), data: own.tell(change.after) }
        : undefined
    })
}

/**
 * Whose reminders rest from now on, or no longer: the entry was archived or restored, or it left or entered their sight.
 */
function findOwnersOfResting({ database, changes }: Consequence): Set<number> {
  const changed = new Map<number, { before: ListEntry; after: ListEntry }>()
  for (const { resource, before, after } of changes) {
    if (resource !== 'LIST_ENTRY' || !before || !after) continue
    const isResting = Boolean(before.deprecated_at) !== Boolean(after.deprecated_at)
    const id = after.id as number
    if (isResting || changed.has(id) || findRestrictedAccesses(database, after.listId).length)
      changed.set(id, { before: changed.get(id)?.before ?? before, after })
  }
  const restrictedOf = memoize((listId: number) => findRestricted(database, listId))
  function isConcerned({ entryId, userId }: ReminderRow): boolean {
    const { before, after } = changed.get(entryId) as { before: ListEntry; after: ListEntry }
    const sight = restrictedOf(after.listId).find(each => each.userId === userId)
    const isShown = (entry: ListEntry) => !entry.deprecated_at && (sight?.sees(entry) ?? true)
    return isShown(before) !== isShown(after)
  }
  const findAmong = (ids: Iterable<number>, among: string) => {
    const given = JSON.stringify([...ids])
    return given === '[]' ? [] : reminders.findAll(database, `deprecated_at IS NULL AND ${among}`, given)
  }
  const ofEntries = findAmong(changed.keys(), 'entryId IN (SELECT value FROM json_each(?))')
  const ofOthers = findAmong(findConcerned(database, changes), 'userId IN (SELECT value FROM json_each(?))')
  const inPublicLists = findAmong(
    findPlacedPublicLists(changes),
    'entryId IN (SELECT id FROM entries WHERE listId IN (SELECT value FROM json_each(?)))',
  )
  return new Set([...ofEntries.filter(isConcerned), ...ofOthers, ...inPublicLists].map(({ userId }) => userId))
}

export default defineConsequences({
  record: consequence => withoutVanished(consequence.changes).flatMap(makeFollowing(consequence)),
  tell(consequence) {
    const { runtime, changes, causeOf, tell } = consequence
    const own = changes.filter((change): change is ReminderChange => change.resource === 'REMINDER')
    if (own.length) alarm(runtime).wake()
    // Whoever changes one has it. What follows from another change is news to that device as well.
    const [chosen, followed] = partition(own, change => causeOf(change) !== undefined)
    for (const [some, voice] of [
      [chosen, tell],
      [followed, runtime.tell],
    ] as const)
      for (const [userId, ofOne] of Object.entries(groupBy(some, ({ after }) => after.userId)))
        tellOwner({ ...consequence, tell: voice }, Number(userId), ofOne)

    for (const userId of findOwnersOfResting(consequence))
      tell.user(userId, { messagetype: 'push', modelName: 'reminders', data: null })
  },
})
