/** How notifications enter the store. The list of new ones follows each of them. */
import { isEqual, keyBy, sortBy } from 'es-toolkit'
import type { LoadParamsOf } from '#contract/define'
import type { MinimalNotification, Notification, NotificationPage } from '#contract/notifications'
import type { Person } from '#contract/people'
import { countsAsNew, senderFieldsOf, toMinimal } from '#shared/activities/notification-states'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import type { Collaborators, Data, DataStep } from '../interfaces'
import { isOutdated } from '../storage/merge'

/** When a device holds more at its start, only the newest stay. */
const maxKept = 1000
const keptAfterTrimming = 200
const pageLength = 200

export const notificationsOf = (data: Data): Notification[] => Object.values(data.get('NOTIFICATIONS', {}) ?? {})
export const newNotificationsOf = (data: Data): readonly MinimalNotification[] =>
  data.get('MINIMAL_NEW_NOTIFICATIONS', {}) ?? []

export function setNewNotifications(step: DataStep, minimal: readonly MinimalNotification[]): void {
  const sorted = sortBy(minimal, ['id'])
  if (!isEqual(sorted, step.get('MINIMAL_NEW_NOTIFICATIONS', {}))) step.set('MINIMAL_NEW_NOTIFICATIONS', {}, sorted)
}

export function putNotifications(step: DataStep, notifications: readonly Notification[]): void {
  if (!notifications.length) return
  for (const notification of notifications) {
    const identifiers = { id: notification.id }
    if (!isEqual(notification, step.get('NOTIFICATION', identifiers)))
      step.set('NOTIFICATION', identifiers, notification)
  }
  const ids = new Set(notifications.map(({ id }) => id))
  const others = newNotificationsOf(step).filter(({ id }) => !ids.has(id))
  setNewNotifications(step, [...others, ...notifications.filter(countsAsNew).map(toMinimal)])
}

export const takeNotifications = (step: DataStep, arrived: readonly Notification[]): void =>
  putNotifications(
    step,
    arrived.filter(notification => !isOutdated(notification, step.get('NOTIFICATION', { id: notification.id }))),
  )

/**
 * The page of an inbox, without what stood among these when it was asked for and is no longer there: the person may not
 * see its place any more, or it was taken back.
 */
export function takePage(
  step: DataStep,
  before: readonly Notification[],
  { skip, limit, direction, isDeprecated, ...narrowed }: LoadParamsOf<'NOTIFICATIONS', 'load'>,
  { notifications, thereAreMoreResults }: NotificationPage,
): void {
  takeNotifications(step, notifications)
  // Where a held one lies and whether it was read may be outdated: it need not be gone because it does not match.
  if (direction === 'asc' || Object.values(narrowed).some(criterion => criterion !== undefined)) return
  const ids = notifications.map(({ id }) => id)
  const newest = skip ? Math.max(...ids) : Number.POSITIVE_INFINITY
  const oldest = thereAreMoreResults ? Math.min(...ids) : 0
  const gone = new Set<number>()
  for (const held of before) {
    const isMissing = held.id > oldest && held.id < newest && !ids.includes(held.id)
    if (!isMissing || !doesNotificationMatchFilter(held, { isDeprecated } as NotificationFilter)) continue
    if (step.get('NOTIFICATION', { id: held.id }) !== held) continue
    step.set('NOTIFICATION', { id: held.id }, null)
    gone.add(held.id)
  }
  // The list of new ones may have come when they were still there.
  setNewNotifications(
    step,
    newNotificationsOf(step).filter(({ id }) => !gone.has(id)),
  )
}

type InboxSources = Pick<Collaborators, 'inMemoryDb' | 'tavrikFetch'>

async function dropUnseenIn({ inMemoryDb, tavrikFetch }: InboxSources, isDeprecated: boolean): Promise<void> {
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})
  const token = getToken()
  const before = notificationsOf(inMemoryDb.getData()).filter(held =>
    doesNotificationMatchFilter(held, { isDeprecated } as NotificationFilter),
  )
  if (!before.length) return
  const oldest = Math.min(...before.map(({ id }) => id))
  const seen: Notification[] = []
  for (let isLast = false; !isLast; ) {
    const asked = { isDeprecated, skip: seen.length, limit: pageLength }
    const page = await tavrikFetch('GET users/me/notifications', asked)
    seen.push(...page.notifications)
    isLast = !page.thereAreMoreResults || page.notifications.some(({ id }) => id <= oldest)
  }
  const page = { notifications: seen, thereAreMoreResults: false, newNotificationsCount: 0 }
  // Else they are somebody's who has signed out meanwhile.
  await inMemoryDb.update(step => getToken() === token && takePage(step, before, { isDeprecated }, page))
}

/**
 * Lets go of what the person may not see any more. The server tells of none of these, and a device that nobody opens the
 * inbox on would show them offline.
 */
async function dropUnseenNotifications(sources: InboxSources): Promise<void> {
  for (const isDeprecated of [false, true]) await dropUnseenIn(sources, isDeprecated)
}

/**
 * After something may have gone, or come unseen. First what is held: whoever loads meanwhile would get back what is gone,
 * as something that was read.
 */
export async function renewInbox(sources: InboxSources & Pick<Collaborators, 'command' | 'emitEvent'>): Promise<void> {
  try {
    await sources.command('syncMinimalNewNotifications', undefined)
    await dropUnseenNotifications(sources)
  } finally {
    const changes = { reloadNeeded: true } as const
    sources.emitEvent({ name: 'resourceChanged', resource: 'NOTIFICATIONS', identifiers: {}, changes })
  }
}

/** They hold copies of names and pictures, for which the server calls none of them changed. */
export function renameSenders(step: DataStep, people: ReadonlyMap<number, Person>): void {
  for (const held of notificationsOf(step)) {
    const sender = people.get(held.senderId ?? 0)
    if (sender) step.set('NOTIFICATION', { id: held.id }, { ...held, ...senderFieldsOf(sender) })
  }
}

type PlaceOfNotice = Pick<Notification, 'listEntryId' | 'listId' | 'workspaceId'>

/** These have left the person's sight, or are gone: the server tells no more of them, and does not count them. */
export function dropNotifications(step: DataStep, isGone: (place: PlaceOfNotice) => boolean): void {
  for (const { id } of notificationsOf(step).filter(isGone)) step.set('NOTIFICATION', { id }, null)
  const counted = newNotificationsOf(step)
  if (counted.some(isGone))
    setNewNotifications(
      step,
      counted.filter(minimal => !isGone(minimal)),
    )
}

/**
 * All new ones. Held ones that say otherwise were read, or marked unread, elsewhere: so much is known of them until
 * they are loaded again.
 */
export function takeAllNewNotifications(step: DataStep, minimal: readonly MinimalNotification[]): void {
  const ids = new Set(minimal.map(({ id }) => id))
  for (const held of notificationsOf(step)) {
    const isNew = ids.has(held.id)
    if (countsAsNew(held) !== isNew)
      step.set('NOTIFICATION', { id: held.id }, { ...held, isNew, isRead: !isNew, deprecated_at: null })
  }
  setNewNotifications(step, minimal)
}

export function trimNotifications(step: DataStep): void {
  const held = notificationsOf(step)
  if (held.length <= maxKept) return
  const newest = sortBy(held, ['id']).slice(-keptAfterTrimming)
  step.set(
    'NOTIFICATIONS',
    {},
    keyBy(newest, ({ id }) => id),
  )
}
