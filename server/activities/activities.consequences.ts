/**
 * History is written in the same commit as what it tells of, whichever action did that; and with it the notifications
 * that follow.
 */
import { groupBy, memoize, partition } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { isChatActivity } from '#shared/filters/chat-activities'
import type { ResourceChange } from '../action'
import { type Cause, type Consequence, defineConsequences } from '../consequences'
import { heldLists } from '../entries/held-lists'
import { findRecords } from '../lists/records'
import { notifyOf } from '../notifications/notify'
import type { Database } from '../runtime'
import { type Draft, describeEntryChanges, type ListEntryChange } from './entries'
import { withoutVanished } from './lasting'
import { describeOrganizationChange } from './organizations'
import { describePlaceChange } from './places'
import { promptList, promptSeldom } from './prompts'
import { addActivity, countFurther, findNames, isActivityChange } from './records'

const listIdOf = ({ before, after }: ListEntryChange) => ((after ?? before) as ListEntry).listId

/**
 * What comes with a new list is no news of its own, nor that all entries are written anew with a field that is copied
 * or deleted.
 */
function findQuietLists(database: Database, changes: readonly ResourceChange[]) {
  const whole = new Set<unknown>(findRecords(database, 'lists', 'isBuilding = 1').map(({ id }) => id))
  const entries = new Set<unknown>()
  for (const change of changes) {
    if (change.resource === 'LIST' && !change.before) whole.add(change.after?.id)
    if (change.resource !== 'LIST_ELEMENT') continue
    const { before, after } = change
    if (before?.elementcategory !== after?.elementcategory) entries.add((after ?? before)?.listId)
  }
  return { whole, entries }
}

function draftActivities(
  consequence: Consequence,
  namesOfList: (listId: number) => ReturnType<typeof findNames>,
): Draft[] {
  const { database, changes, causeOf, user } = consequence
  const quiet = findQuietLists(database, changes)
  const newWorkspaces = changes.flatMap(change =>
    change.resource === 'WORKSPACE' && !change.before ? change.after?.id : [],
  )
  const drafts: Draft[] = []
  const byCause = new Map<Cause | undefined, ListEntryChange[]>()
  for (const change of changes) {
    if (change.resource === 'LIST_ENTRY') {
      const others = byCause.get(causeOf(change)) ?? []
      byCause.set(causeOf(change), others)
      others.push(change)
      continue
    }
    // Lists go and come back with their workspace, which says so once.
    if (
      change.resource === 'LIST' &&
      ['DEPRECATE_WORKSPACE', 'RESTORE_WORKSPACE'].includes(causeOf(change)?.action ?? '')
    )
      continue
    drafts.push(...describeOrganizationChange(consequence, change).map(activity => ({ activity })))
    const isOwnAccess = change.resource === 'ACCESS' && change.after?.userId === user?.id
    for (const activity of describePlaceChange(database, change)) {
      const isNewPlace = activity.listId
        ? quiet.whole.has(activity.listId)
        : newWorkspaces.includes(activity.workspaceId as number)
      if (!(isNewPlace && (isOwnAccess || change.resource === 'LIST_ELEMENT'))) drafts.push({ activity })
    }
  }
  const nameList = (listId: number) => ({
    name: namesOfList(listId)?.listName,
    shortId: namesOfList(listId)?.listShortId,
  })
  const ofEntries = [...byCause].flatMap(([cause, caused]) =>
    Object.values(groupBy(caused, listIdOf)).flatMap(ofList => {
      const listId = listIdOf(ofList[0] as ListEntryChange)
      const listType = quiet.whole.has(listId) || quiet.entries.has(listId) ? undefined : namesOfList(listId)?.listType
      return listType
        ? describeEntryChanges({ list: heldLists(database).open(listId), listType, changes: ofList, cause, nameList })
        : []
    }),
  )
  return [...drafts, ...ofEntries]
}

/** Of all that one write changed, or of what a consequence of it has made. */
export function recordActivities(consequence: Consequence): ResourceChange[] {
  const { database, causeOf } = consequence
  const changes = withoutVanished(consequence.changes)
  const namesOfList = memoize((listId: number) => findNames(database, { listId }))
  const [continued, drafts] = partition(
    draftActivities({ ...consequence, changes }, namesOfList),
    ({ activity, entries = [] }) => activity.isBulk === true && entries.some(each => causeOf(each)?.isContinued),
  )
  const recorded = drafts.flatMap(({ activity, ...draft }) => {
    const names = activity.listId ? namesOfList(activity.listId) : findNames(database, activity)
    return names ? { change: addActivity(consequence, activity, names, draft), ...draft } : []
  })
  const written = changes.filter(isActivityChange).map(change => ({ change }))
  return [
    ...continued.flatMap(({ activity }) => countFurther(consequence, activity) ?? []),
    ...recorded.flatMap(({ change, isPart }) => (isPart ? [] : change)),
    ...notifyOf(consequence, [...written, ...recorded]),
  ]
}

export default defineConsequences({
  record: recordActivities,
  tell({ runtime, changes, tell }) {
    const activities = changes.filter(isActivityChange).map(({ after }) => after)
    const moved = changes.flatMap(({ resource, before, after }) =>
      resource === 'LIST' && before && after && before.workspaceId !== after.workspaceId ? after.id : [],
    )
    const urgent = new Set([
      ...activities.filter(activity => isChatActivity({ activity })).map(({ listId }) => listId),
      ...moved,
    ])
    for (const id of urgent) if (id) promptList(tell, id)
    for (const { listId } of activities) if (listId && !urgent.has(listId)) promptSeldom(runtime)(listId)
    for (const id of new Set(activities.flatMap(({ listId, workspaceId }) => (!listId && workspaceId) || [])))
      tell.viewers('WORKSPACE', { id }, { messagetype: 'sync', modelName: 'activities', workspaceIdentifier: id })
  },
})
