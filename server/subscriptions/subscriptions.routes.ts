import { pick } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { List } from '#contract/lists'
import type { Subscription } from '#contract/subscriptions'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { getEntryKeys } from '../activities/named'
import { openActivityReadScope } from '../activities/read-scope'
import { findVisibleList, type VisibleList } from '../entries/visible-list'
import { findRecord, getId } from '../lists/records'
import { listTarget, permits, requireRight } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import {
  findFilter,
  findSubscription,
  follow,
  type SubscriptionTarget,
  subscriptions,
  unfollowForGood,
} from './subscriptions'

const namesOfList = ['id', 'uuid', 'shortId', 'name', 'resourceType', 'itemName', 'itemNamePlural'] as const
const namesOfEntry = ['id', 'uuid', 'shortId', 'listId', 'displayString'] as const

type Call = AnyCall & { user: User; path: { listAllId: AllId; filterAllId?: AllId; entryAllId?: AllId } }

function getFollowed(call: Call): SubscriptionTarget {
  const { database, user, path } = call
  const listId = getId(database, 'lists', path.listAllId)
  requireRight(call, listTarget(listId), 'getListActivities')
  if (path.entryAllId !== undefined) {
    const { id, uuid } = getEntryKeys(database, listId, path.entryAllId)
    if (!openActivityReadScope(call).seesEntry(listId, uuid))
      throw new TavrikError('NOT_FOUND', 'There is no such entry')
    return { listId, listEntryId: id }
  }
  if (path.filterAllId === undefined) return { listId }
  const filter = findFilter(database, user.id, listId, path.filterAllId)
  if (!filter) throw new TavrikError('NOT_FOUND', 'There is no such filter')
  return { listId, filterId: filter.id }
}

/** What is out of the person's sight rests, and is followed again when it comes back. */
function readAll({ database, caller, user }: AnyCall & { user: User }): Subscription[] {
  const sight = openActivityReadScope({ database, caller })
  const isSeen = ({ listId, filterId, listEntryId }: Subscription) =>
    permits(sight.reachOf(listId)?.right, 'getListActivities') &&
    (filterId === null || findFilter(database, user.id, listId, filterId)) &&
    (listEntryId === null || sight.seesEntry(listId, getEntryKeys(database, listId, listEntryId).uuid))
  const lists = new Map<number, VisibleList | undefined>()
  function describe(subscription: Subscription): Subscription {
    const { listId, filterId, listEntryId } = subscription
    if (!lists.has(listId)) lists.set(listId, findVisibleList({ database, caller }, listId))
    const sight = listEntryId === null ? undefined : lists.get(listId)
    const found = sight?.list.get(getEntryKeys(database, listId, listEntryId as number).uuid)
    const filter = filterId === null ? undefined : findFilter(database, user.id, listId, filterId)
    return {
      ...subscription,
      list: pick(findRecord(database, 'lists', listId) as List, namesOfList),
      ...(filter && { filter: pick(filter, ['id', 'name']) }),
      ...(sight && found && { listEntry: pick(sight.show(found), namesOfEntry) }),
    }
  }
  return subscriptions.findAll(database, 'userId = ? ORDER BY id', user.id).filter(isSeen).map(describe)
}

const read = (call: Call) => findSubscription(call.database, call.user.id, getFollowed(call))
const add = (call: Call) => call.write(({ now }) => follow({ ...call, now }, call.user.id, getFollowed(call)))
const remove = (call: Call) =>
  call.write(({ now }) => unfollowForGood({ ...call, now }, call.user.id, getFollowed(call)))

export default defineRoutes({
  'GET users/me/subscriptions': readAll,
  'GET users/me/subscriptions/lists/:listAllId': read,
  'POST users/me/subscriptions/lists/:listAllId': add,
  'DELETE users/me/subscriptions/lists/:listAllId': remove,
  'GET users/me/subscriptions/lists/:listAllId/filter/:filterAllId': read,
  'POST users/me/subscriptions/lists/:listAllId/filter/:filterAllId': add,
  'DELETE users/me/subscriptions/lists/:listAllId/filter/:filterAllId': remove,
  'GET users/me/subscriptions/lists/:listAllId/entries/:entryAllId': read,
  'POST users/me/subscriptions/lists/:listAllId/entries/:entryAllId': add,
  'DELETE users/me/subscriptions/lists/:listAllId/entries/:entryAllId': remove,
})
