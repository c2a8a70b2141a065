/** Where the activities of a list or workspace lie in the store, and how those of the server enter. */
import { isEqual, keyBy } from 'es-toolkit'
import type { Activity, ActivityIdentifiers } from '#contract/activities'
import { keptLevels, passesFilter } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { listOrWorkspaceIdOf } from '#shared/places/list-or-workspace'
import type { Collaborators, Data, DataStep } from '../interfaces'
import { isOutdated } from '../storage/merge'
import { findRecord, isList, type ListSubject, type Subject } from '../sync/subjects'

const { CREATED_IN, FILTER, TYPE } = activityTypes
/** Each single one copies the collection. */
const maxOneByOne = 200

export const subjectIn: (activity: Pick<Activity, 'listId' | 'workspaceId'>) => Subject = listOrWorkspaceIdOf

const homeOf = (subject: Subject) => (isList(subject) ? 'ACTIVITIES' : 'ACTIVITIES_PER_WORKSPACE')
const resourceOf = (subject: Subject) => (isList(subject) ? 'LIST_ACTIVITY' : 'WORKSPACE_ACTIVITY')

export const findActivities = (data: Data, subject: Subject) => data.get(homeOf(subject), subject as never)
export const activitiesOf = (data: Data, subject: Subject): Activity[] =>
  Object.values(findActivities(data, subject) ?? {})
export const findActivity = (data: Data, named: ActivityIdentifiers): Activity | undefined =>
  findActivities(data, subjectIn(named))?.[named.uuid]

export function putActivity(step: DataStep, activity: Activity): void {
  const subject = subjectIn(activity)
  step.set(resourceOf(subject), { ...subject, uuid: activity.uuid } as never, activity)
}

/** Whether the copy has all that this filter lets through. */
export function areActivitiesAvailableOffline(data: Data, subject: Subject, filter: number = FILTER.NONE): boolean {
  const { wasSynchronizedAtLeastOnce, activitiesFilter } = findRecord(data, subject) ?? {}
  return Boolean(wasSynchronizedAtLeastOnce) && (activitiesFilter === FILTER.NONE || activitiesFilter === filter)
}

/** A list's copy holds no more than it keeps up to date. */
function isKept(data: Data, subject: Subject, activity: Activity): boolean {
  if (!isList(subject)) return true
  return (
    keptLevels.includes(activity.created_in) &&
    passesFilter(activity, findRecord(data, subject)?.activitiesFilter, CREATED_IN.LIST)
  )
}

export function takeActivities(step: DataStep, subject: Subject, arrived: readonly Activity[]): void {
  const held = findActivities(step, subject) ?? {}
  const taken = arrived
    .filter(activity => isKept(step, subject, activity) && !isOutdated(activity, held[activity.uuid]))
    .map(activity => (isEqual(activity, held[activity.uuid]) ? (held[activity.uuid] as Activity) : activity))
  const isMuch = taken.filter(activity => activity !== held[activity.uuid]).length > maxOneByOne
  if (isMuch) step.set(homeOf(subject), subject as never, { ...held, ...keyBy(taken, ({ uuid }) => uuid) })
  else for (const activity of taken) putActivity(step, activity)
}

/** Of these, what the copy would hold and the server has not answered with: their reader doesn't see it any more. */
export function dropUnseenActivities(
  step: DataStep,
  list: ListSubject,
  read: readonly Activity[],
  seen: ReadonlySet<string>,
): void {
  for (const { uuid, updated_at } of read) {
    const held = findActivity(step, { ...list, uuid })
    const isSame = held?.updated_at === updated_at
    if (held && isSame && !seen.has(uuid) && isKept(step, list, held))
      step.set('LIST_ACTIVITY', { ...list, uuid }, null)
  }
}

/** With an entry goes all that was said about it, but for the word that it went. */
export function dropActivitiesOfEntries(step: DataStep, listId: number, uuids: readonly string[]): void {
  const gone = new Set<unknown>(uuids)
  const goes = ({ listEntryUUID, type }: Activity) => gone.has(listEntryUUID) && type !== TYPE.DELETED_AT
  const held = activitiesOf(step, { listId })
  const going = held.filter(goes)
  if (going.length > maxOneByOne) {
    const staying = held.filter(activity => !goes(activity))
    step.set(
      'ACTIVITIES',
      { listId },
      keyBy(staying, ({ uuid }) => uuid),
    )
  } else for (const { uuid } of going) step.set('LIST_ACTIVITY', { listId, uuid }, null)
}

type Dependencies = Pick<Collaborators, 'inMemoryDb'>

export const ensureLoaded = ({ inMemoryDb }: Dependencies, subject: Subject): Promise<void> =>
  isList(subject) ? inMemoryDb.ensureListStateIsLoaded(subject) : inMemoryDb.ensureWorkspaceStateIsLoaded(subject)

export async function onActivitiesArrived(
  { inMemoryDb }: Dependencies,
  subject: Subject,
  activities: readonly Activity[],
): Promise<void> {
  if (!activities.length) return
  const take = (step: DataStep) => takeActivities(step, subject, activities)
  // A list that is kept here need not be read into memory for that.
  if (findRecord(inMemoryDb.getData(), subject)) return inMemoryDb.updateCopy(subject, [], take)
  await ensureLoaded({ inMemoryDb }, subject)
  await inMemoryDb.update(take)
}
