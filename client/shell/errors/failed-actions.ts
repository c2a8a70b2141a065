/**
 * A change that the server has refused stays until the person tries again or drops it. They are asked about one at a
 * time.
 */
import { delay } from 'es-toolkit'
import { isCancel, type Needs, peek, text } from '#client/core'
import type { Dialog } from '#client/ui'
import type { QueuedAction } from '#contract/store'
import { errorKeyOf, TavrikError } from '#shared/errors/errors'
import type { Decision } from './action-failed.dialog'
import { describeError } from './error-words'
import { whenTypingPauses } from './typing-pause'

/** A chat shows which of its comments were not sent. That of an entry or a list that is gone is opened by nobody. */
const isChatGone = ({ action, error }: QueuedAction): boolean =>
  action.includes('_COMMENT') && errorKeyOf(error?.code) === 'NOT_FOUND'

/** Whoever wanted to show a failure themselves can have gone with the page that knew the secret. */
export const isForTheShell = (action: QueuedAction): boolean =>
  Boolean(action.error && (!action.manualErrorHandling || action.missingSecrets || isChatGone(action)))

export const dropOrSayWhy = (
  { TavrikStore, Injector }: Needs<'TavrikStore' | 'Injector'>,
  uuid: string,
): Promise<unknown> =>
  TavrikStore.dropAction({ uuid }).catch(error =>
    Injector.get('ToastService').error(text('ACTION_FAILED.NOT_DROPPED'), {
      message: describeError(TavrikError.from(error)),
    }),
  )

export const carryOut = (
  needed: Needs<'TavrikStore' | 'Injector'>,
  uuid: string,
  decision: Exclude<Decision, { is: 'wait' }>,
): Promise<unknown> =>
  decision.is === 'drop'
    ? dropOrSayWhy(needed, uuid)
    : needed.TavrikStore.retryAction({ uuid, secrets: decision.secrets })

/** The store sends it by itself as soon as there is a connection. */
const failedOffline = ({ error }: QueuedAction): boolean => errorKeyOf(error?.code) === 'NOT_AVAILABLE_OFFLINE'
/** Its requests got lost on a bad line, and nobody waits: the store sends it again by itself, a few times. */
const gotLost = (action: QueuedAction): boolean =>
  (action.availableOffline || action.waitForServerResponse === false) && failedOffline(action)
const untilSentAgainMs = 60_000

export function askAboutFailedActions(needed: Needs<'TavrikStore' | 'Injector'>): void {
  const { TavrikStore, Injector } = needed
  /** The user knows of these. */
  const waiting = new Set(
    TavrikStore.getQueue()
      .filter(failedOffline)
      .map(({ uuid }) => uuid),
  )
  /** Of those, the ones that the store has sent again. */
  const resent = new Set<string>()
  const findFirst = () =>
    TavrikStore.getQueue().find(
      action =>
        isForTheShell(action) &&
        !(waiting.has(action.uuid) && failedOffline(action)) &&
        !(gotLost(action) && !peek(TavrikStore.isOnline$)),
    )
  let asked: { uuid: string; dialog?: Dialog<Decision> } | undefined

  async function ask(action: QueuedAction): Promise<void> {
    const { uuid } = action
    const question: NonNullable<typeof asked> = { uuid }
    asked = question
    try {
      if (gotLost(action)) await delay(untilSentAgainMs)
      await whenTypingPauses()
      const details = await TavrikStore.getActionErrorDetails({ uuid }).catch(() => ({}))
      if (findFirst()?.uuid === uuid) {
        question.dialog = Injector.get('TavrikUiDialogService').createDialog('ActionFailedDialog', { action, details })
        const decision = await question.dialog.open()
        if (decision.is === 'wait') {
          waiting.add(uuid)
          // What would follow on it comes hours later, in the middle of something else: a new view opens, say.
          Injector.get('TavrikUiDialogService').leaveSubmittedDialogs()
          await TavrikStore.letActionWait({ uuid })
        } else await carryOut(needed, uuid, decision)
      }
    } catch (reason) {
      // A dialog that can't be loaded is tried with the next change of the queue.
      if (!isCancel(reason)) return console.error('A failed change could not be shown', reason)
    } finally {
      asked = undefined
    }
    follow()
  }

  /** What fails again although there is a connection is sent by nobody any more. */
  function forgetThoseThatFailedAgain(): void {
    for (const { uuid, error } of TavrikStore.getQueue()) {
      if (!waiting.has(uuid)) continue
      if (!error) resent.add(uuid)
      else if (resent.delete(uuid) && peek(TavrikStore.isOnline$)) waiting.delete(uuid)
    }
  }

  function follow(): void {
    forgetThoseThatFailedAgain()
    const first = findFirst()
    // Somebody has decided in another window.
    if (asked && asked.uuid !== first?.uuid) void asked.dialog?.cancel('decided')
    if (!asked && first) void ask(first)
  }

  TavrikStore.onQueueChange(follow)
  follow()
}
