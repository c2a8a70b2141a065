/** The inbox: from the server, for which what is held here stands in. */
import { orderBy } from 'es-toolkit'
import type { LoadParamsOf } from '#contract/define'
import type { Notification, NotificationPage } from '#contract/notifications'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import { TavrikError } from '#shared/errors/errors'
import { newNotificationsOf, notificationsOf, takeNotifications, takePage } from '../activities/notifications'
import { type DataStep, defineLoaders } from '../interfaces'

export default defineLoaders(({ inMemoryDb, optimisticState, tavrikFetch, connectionChecker, command }) => {
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})

  async function load<T>(
    fromServer: () => Promise<T>,
    take: (step: DataStep, answer: T, before: readonly Notification[]) => void,
    fromDevice: () => T,
  ): Promise<T> {
    await optimisticState.initialLoad
    // An inbox that was never here would look like an empty one.
    const standIn = (error: unknown): T => {
      if (!notificationsOf(optimisticState.getData()).length) throw error
      return fromDevice()
    }
    if (!connectionChecker.isOnline()) return standIn(new TavrikError('NOT_AVAILABLE_OFFLINE'))
    const token = getToken()
    const before = notificationsOf(inMemoryDb.getData())
    try {
      const answer = await fromServer()
      // Else they are somebody's who has signed out meanwhile.
      await inMemoryDb.update(step => getToken() === token && take(step, answer, before))
      return answer
    } catch (error) {
      return standIn(error)
    }
  }

  function pageHeld({
    skip = 0,
    limit = 15,
    direction,
    ...filter
  }: LoadParamsOf<'NOTIFICATIONS', 'load'>): NotificationPage {
    const data = optimisticState.getData()
    const matching = notificationsOf(data).filter(notification =>
      doesNotificationMatchFilter(notification, filter as NotificationFilter),
    )
    const all = orderBy(matching, ['created_at', 'id'], [direction === 'asc' ? 'asc' : 'desc'])
    return {
      notifications: all.slice(skip, skip + limit),
      thereAreMoreResults: all.length > skip + limit,
      newNotificationsCount: newNotificationsOf(data).length,
    }
  }

  function getHeld(allId: unknown): Notification {
    const held = notificationsOf(optimisticState.getData()).find(({ id, shortId, uuid }) =>
      [id, shortId, uuid].includes(allId as string),
    )
    if (!held) throw new TavrikError('NOT_FOUND')
    return held
  }

  return {
    NOTIFICATIONS: {
      load(_, question) {
        // An address can't say "of none of the reminders".
        if (question.reminderIds?.length === 0) return pageHeld(question)
        const since = question.updatedOrCreatedSince
        const asked = { ...question, updatedOrCreatedSince: since instanceof Date ? since.toISOString() : since }
        return load(
          () => tavrikFetch('GET users/me/notifications', asked),
          (step, page, before) => takePage(step, before, question, page),
          () => pageHeld(question),
        )
      },
      loadUsingAllId(_, { notificationAllId }) {
        if (typeof notificationAllId !== 'number' && !(notificationAllId && typeof notificationAllId === 'string'))
          throw new TavrikError('NOT_FOUND')
        return load(
          () => tavrikFetch('GET users/me/notifications/:notificationAllId', { notificationAllId }),
          (step, notification) => takeNotifications(step, [notification]),
          () => getHeld(notificationAllId),
        )
      },
    },
    MINIMAL_NEW_NOTIFICATIONS: {
      async load() {
        await optimisticState.initialLoad
        if (!inMemoryDb.getData().get('MINIMAL_NEW_NOTIFICATIONS', {}))
          await command('syncMinimalNewNotifications', undefined)
        return newNotificationsOf(optimisticState.getData())
      },
    },
  }
})
