/** Beside the inbox: the entry that a notification is about, at the comment that was meant, with the answer begun. */
import { type Stop, text } from '#client/core'
import { closeOnEscape, leaveClosedEntry, type StateContext } from '#client/shell'
import type { Dialog } from '#client/ui'
import type { Activity } from '#contract/activities'
import type { ListEntry } from '#contract/entries'
import type { Notification } from '#contract/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'

/**
 * Finds the comment that an answer would go to. Reactions, other activities and notifications
 * without a sender or an activity give null before anything is loaded. The load gives a list, from
 * which the very comment is picked by its uuid; if it isn't there, the result is null too.
 */
async function findAnswered(
  { service }: StateContext,
  notification: Notification,
  { listId, uuid }: ListEntry,
): Promise<Activity | null> {
  const { activityType, activityUUID, senderId, notificationType } = notification
  const isComment = activityType === activityTypes.TYPE.COMMENT && notificationType !== notificationTypes.REACTION
  if (!isComment || !activityUUID || !senderId) return null
  // Without it the entry opens all the same.
  return service('TavrikStore')
    .entry({ listId, uuid })
    .loadActivities({ filter: activityTypes.FILTER.COMMENTS, targetActivityUuid: activityUUID })
    .then(
      ({ activities }) => activities.find(activity => activity.uuid === activityUUID) ?? null,
      () => null,
    )
}

/**
 * Loads the notification first, since its ids decide which dialog is made. Without a list, an
 * entry or a configured details dialog, the notification's own dialog is the fallback. If the
 * notification, the list or the entry can't be loaded, this rejects and `show` deals with it.
 */
async function makeDetails(context: StateContext): Promise<Dialog<unknown> | undefined> {
  const { service, params } = context
  const notification = await service('TavrikStore')
    .notifications()
    .loadUsingAllId({ notificationAllId: params.notificationShortId })
  const { listId, listEntryId, listEntryShortId } = notification
  const details = service('appConfig').getInContext('EntryDetailsDialog')
  if (!details || !listId || !listEntryId)
    return service('TavrikUiDialogService').createDialog('NotificationDetailsDialog', { notification })
  // Neither needs the other, so both load at once. The short id is preferred, and `listEntryId`
  // steps in where there is none.
  const [list, listEntry] = await Promise.all([
    service('WorkspacesAndListsLiveCache').getList({ id: listId }),
    service('TavrikStore')
      .entries({ listId })
      .loadEntryUsingAllId({ listEntryAllId: listEntryShortId ?? listEntryId }),
  ])
  const replyToActivity = await findAnswered(context, notification, listEntry)
  service('ApplicationEventBus').emit('tavrik-entry-opened', { list, listEntry })
  const input = { list, listEntry, replyToActivity, scrollDownInitially: replyToActivity !== null }
  return details(input)
}

/**
 * Returns at once with the function that ends it all, while the loading goes on behind it.
 */
export function openNotification(context: StateContext): Stop {
  const { service } = context
  // Set as soon as the state is being left. The closing that the returned function sets off may
  // still call `leave`, which must not navigate a second time.
  let isLeft = false
  let dialog: Dialog<unknown> | undefined
  const leave = () => {
    if (!isLeft) leaveClosedEntry(service('TavrikUrlService'), { name: 'inbox' }, [])
  }
  const scope = service('PageScope').child('notification')
  closeOnEscape(scope, leave)
  async function show(): Promise<void> {
    dialog = await makeDetails(context)
    // The user may have gone elsewhere during the loading; the dialog is then made but not opened.
    if (isLeft) return
    // It ends by being closed.
    await dialog
      ?.open({
        dockableAs: 'entryDetails',
        preferredDockMode: 'outerRight',
        // Changes of state don't close it by themselves: the function returned below does.
        shouldCloseOnStateChange: () => false,
        onClosingAnimationComplete: leave,
      })
      .catch(() => {})
  }
  // A rejection of `open` is swallowed above, so what arrives here comes from making the dialog.
  // Whoever has left already gets no toast.
  show().catch(error => {
    console.warn('A notification could not be opened', error)
    if (isLeft) return
    service('ToastService').error(text('NOTIFICATIONS.GONE'), {
      message: text('NOTIFICATIONS.GONE_WHY'),
    })
    leave()
  })
  return () => {
    isLeft = true
    scope.end()
    service('ApplicationEventBus').emit('tavrik-entry-closed')
    void dialog?.cancel('inbox:onExit')
  }
}
