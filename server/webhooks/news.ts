/** Which of a list's changes a webhook tells, as its maker sees them at that moment. */
import { chunk, isEqual, pickBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import type { User } from '#contract/users'
import type { WebhookMessage } from '#contract/webhooks'
import { passesFilter } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { type TriggerType, triggerTypes } from '#shared/constants/data-model/connections'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { findSeen } from '../activities/comments'
import { openActivityReadScope } from '../activities/read-scope'
import { findNames } from '../activities/records'
import { findVisibleList, type VisibleList } from '../entries/visible-list'
import { openInbox } from '../notifications/inbox'
import type { ReadContext } from '../rights/rights'
import type { Database } from '../runtime'
import { type TextKey, translatorIn } from '../texts'
import type { StoredWebhook } from './records'

const { FILTER, CREATED_IN } = activityTypes
const maxInOne = 100
const maxNamed = 5

interface Looking extends ReadContext {
  user: User
  sight: VisibleList
  webhook: StoredWebhook
  changes: readonly ResourceChange[]
}
type News = Pick<WebhookMessage, 'entries' | 'activities' | 'notifications'>

function findEntries(
  { changes, sight }: Looking,
  isNews: (before: ListEntry | undefined, after: ListEntry) => boolean,
): News[] {
  const uuids = changes.flatMap(change =>
    change.resource === 'LIST_ENTRY' && change.after && isNews(change.before, change.after) ? change.after.uuid : [],
  )
  const seen = [...new Set(uuids)].flatMap(uuid => sight.list.get(uuid) ?? []).filter(sight.sees)
  return chunk(seen.map(sight.show), maxInOne).map(entries => ({ entries }))
}

function findChangedEntries(looking: Looking): News[] {
  const field = looking.sight.elements.find(({ id }) => id === looking.webhook.elementId)
  if (!field) return []
  // The copies of names and titles follow others' changes.
  const valuesOf = (entry: ListEntry) =>
    pickBy(entry, (_, key) => String(key).startsWith(field.uuid) && !String(key).endsWith('_sort'))
  return findEntries(looking, (before, after) => before !== undefined && !isEqual(valuesOf(before), valuesOf(after)))
}

const findActivities =
  (filter: number) =>
  (looking: Looking): News[] => {
    const added = looking.changes.flatMap(
      change => (change.resource === 'LIST_ACTIVITY' && !change.before && change.after) || [],
    )
    const wanted = added.filter(activity => passesFilter(activity, filter, CREATED_IN.LIST))
    const seen = wanted.flatMap(({ uuid }) => findSeen(looking, { listId: looking.webhook.listId, uuid }) ?? [])
    const { showWithoutEmail } = openActivityReadScope(looking)
    return chunk(seen.map(showWithoutEmail), maxInOne).map(activities => ({ activities }))
  }

function findNotifications({ database, user, changes }: Looking): News[] {
  const inbox = openInbox({ database, caller: { user } })
  const added = changes.flatMap(change => (change.resource === 'NOTIFICATION' && !change.before && change.after) || [])
  const seen = added.filter(each => each.receiverId === user.id && inbox.sees(each)).map(each => inbox.show(each))
  return chunk(seen, maxInOne).map(notifications => ({ notifications }))
}

const triggers: Record<TriggerType, { find(looking: Looking): News[]; heading: TextKey }> = {
  [triggerTypes.NEW_ENTRIES]: { find: looking => findEntries(looking, before => !before), heading: 'WEBHOOKS.ENTRIES' },
  [triggerTypes.NEW_ACTIVITIES]: { find: findActivities(FILTER.NONE), heading: 'WEBHOOKS.ACTIVITIES' },
  [triggerTypes.NEW_NOTIFICATIONS]: { find: findNotifications, heading: 'WEBHOOKS.NOTIFICATIONS' },
  [triggerTypes.NEW_ACTIVITIES_WITH_FILTER_SYSTEM_MESSAGES]: {
    find: findActivities(FILTER.SYSTEM_MESSAGES),
    heading: 'WEBHOOKS.ACTIVITIES',
  },
  [triggerTypes.NEW_ACTIVITIES_WITH_FILTER_COMMENTS]: {
    find: findActivities(FILTER.COMMENTS),
    heading: 'WEBHOOKS.COMMENTS',
  },
  [triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT]: { find: findChangedEntries, heading: 'WEBHOOKS.CHANGES' },
}

function nameSome({ entries = [], activities = [], notifications = [] }: News): string {
  const names = [
    ...entries.map(({ displayString }) => displayString),
    ...activities.map(({ message, listEntryDisplayString }) => message ?? listEntryDisplayString),
    ...notifications.map(({ listEntryDisplayString }) => listEntryDisplayString),
  ].flatMap(name => name?.slice(0, 200) || [])
  return [...names.slice(0, maxNamed), ...(names.length > maxNamed ? ['…'] : [])].join(', ')
}

/** `changes`: those of the webhook's list. */
export function writeMessages(
  database: Database,
  user: User,
  webhook: StoredWebhook,
  changes: readonly ResourceChange[],
): WebhookMessage[] {
  const { id: webhookId, listId, triggerType, locale } = webhook
  const from = { database, caller: { user } }
  const sight = findVisibleList(from, listId)
  if (!sight) return []
  const trigger = triggers[triggerType]
  const heading = translatorIn(locale)(trigger.heading, { list: findNames(database, { listId })?.listName ?? '' })
  return trigger.find({ ...from, user, sight, webhook, changes }).map(news => ({
    uuid: createUUID(),
    webhookId,
    listId,
    triggerType,
    text: [heading, nameSome(news)].filter(Boolean).join(': '),
    ...news,
  }))
}
