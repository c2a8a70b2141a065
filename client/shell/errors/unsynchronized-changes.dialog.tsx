/*
 * Lists the changes that wait in the queue, and lets the user send a failed one again, drop it, or
 * write to support about all of them. The dialog follows the queue and works out the status of
 * each row from the whole queue and the connection, as only the next change in line counts as
 * being sent. Each row then fetches the details of its own error.
 */
import './errors.css'
import { component, copyToClipboard, peek, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogFooter,
  DialogHeader,
  defineDialog,
  Empty,
  ListRow,
  ListSection,
} from '#client/ui'
import type { ActionErrorDetails, QueuedAction } from '#contract/store'
import { apps } from '#shared/apps/apps'
import { shorten } from '#shared/text/shorten'
import { getTranslatedErrorMessage } from './error-words'
import { dropOrSayWhy } from './failed-actions'
import { followQueue } from './follow-queue'
import { findFileName, findStatus, findTyped, nameChange, writeSupportMail } from './queued-changes'

/** Mail programs cut off what is longer. */
const maxMailLength = 1800

/** Every change that the server does not have yet, and how it stands. */
export const UnsynchronizedChangesDialog = defineDialog(
  'UnsynchronizedChangesDialog',
  { isForm: false, size: 'medium' },
  (_, scope) => {
    const { isOnline$, getConnection } = scope.service('TavrikStore')
    const { supportEmail, appType } = scope.service('globals')
    const queue$ = followQueue(scope)

    async function writeToSupport() {
      const { getFullname, currentUser } = scope.service('AuthenticationService')
      const mail = writeSupportMail({
        app: apps[appType].name,
        queue: peek(queue$),
        connection: getConnection(),
        fullname: getFullname(currentUser),
      })
      // The encoded length counts, because a mail link carries the body percent-encoded. A
      // quotation mark becomes %22, so 1000 characters with 500 quotation marks among them take
      // 2000 and are over the limit, and the JSON of the queue is full of them.
      if (encodeURIComponent(mail.body).length > maxMailLength) {
        await copyToClipboard(mail.body).then(
          () => (mail.body = text('QUEUE.PASTE_HERE')),
          // Then as much as fits.
          () => {},
        )
      }
      // Has to come after the copying, which may have replaced the body with the request to paste
      // it.
      scope.service('TavrikUrlService').openMail({ to: supportEmail, ...mail })
    }

    return () => {
      const queue = queue$.getValue()
      const isOnline = isOnline$.getValue()
      return (
        <>
          <DialogHeader title={text('UNSYNCHRONIZED_CHANGES')} />
          <DialogContent>
            {queue.length ? (
              <ListSection footer={text('QUEUE.HINT')}>
                {queue.map(action => (
                  <QueuedChange key={action.uuid} action={action} status={findStatus(action, queue, isOnline)} />
                ))}
              </ListSection>
            ) : (
              <Empty icon="cloud-check" title={text('QUEUE.EMPTY')} />
            )}
          </DialogContent>
          {supportEmail && (
            <DialogFooter>
              <Button onPress={() => void writeToSupport()}>{text('QUEUE.WRITE_TO_SUPPORT')}</Button>
            </DialogFooter>
          )}
        </>
      )
    }
  },
)

const QueuedChange = component<{ action: QueuedAction; status: ReturnType<typeof findStatus> }>(
  'tavrikQueuedChange',
  ({ action$, status$ }, scope) => {
    const needed = { TavrikStore: scope.service('TavrikStore'), Injector: scope.service('Injector') }
    // Read once is enough: the list uses the uuid as the key of the row, so a row never passes to
    // another change.
    const { uuid } = peek(action$)
    // Asked for again whenever the action changes, and only if it failed. If the details cannot be
    // had, the row just goes without a reason and keeps its buttons.
    const details$ = scope.AsyncComputedObservableValue(
      [action$],
      ({ error }) => (error ? needed.TavrikStore.getActionErrorDetails({ uuid }).catch(() => undefined) : undefined),
      undefined as ActionErrorDetails | undefined,
    )
    return () => {
      const action = action$.getValue()
      // A change that failed only for want of a connection is QUEUED while offline. It can be
      // dropped but not tried again, since the store sends it by itself. One that was refused, say
      // with NOT_FOUND, has no status unless it belongs to a transaction, and shows its reason and
      // both buttons.
      const status = status$.getValue()
      const details = details$.getValue()
      return (
        <ListRow title={nameChange(action)} right={status && text(status)}>
          <span class="ui-row__sub" dir="auto">
            {shorten(findTyped(action) || findFileName(action) || action.about?.title)}
          </span>
          {!status && details && <span class="ui-field__error">{getTranslatedErrorMessage(details)}</span>}
          {action.error && (
            <span class="tavrik-queued-change__answers">
              {status !== 'QUEUED' && (
                <Button size="s" onPress={() => void needed.TavrikStore.retryAction({ uuid })}>
                  {text('BUTTONS.TRY_AGAIN')}
                </Button>
              )}
              <Button size="s" kind="quiet-danger" onPress={() => void dropOrSayWhy(needed, uuid)}>
                {text('ACTION_FAILED.DROP')}
              </Button>
            </span>
          )}
        </ListRow>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UnsynchronizedChangesDialog: typeof UnsynchronizedChangesDialog
  }
}
