/**
 * A change that the server has refused stays until the person tries again or drops it. He is asked about one at a time.
 */
import { isCancel, type Needs, text } from '#client/core'
import type { Dialog } from '#client/ui'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { Decision } from './action-failed.dialog'
import { describeError } from './error-words'

/** Whoever wanted to show a failure himself has gone with the page that knew the secret. */
export const isForTheShell = ({ error, manualErrorHandling, missingSecrets }: QueuedAction): boolean =>
  Boolean(error && (!manualErrorHandling || missingSecrets))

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
  decision: Decision,
): Promise<unknown> =>
  decision.is === 'drop'
    ? dropOrSayWhy(needed, uuid)
    : needed.TavrikStore.retryAction({ uuid, secrets: decision.secrets })

export function askAboutFailedActions(needed: Needs<'TavrikStore' | 'Injector'>): void {
  const { TavrikStore, Injector } = needed
  const findFirst = () => TavrikStore.getQueue().find(isForTheShell)
  let asked: { uuid: string; dialog?: Dialog<Decision> } | undefined

  async function ask(action: QueuedAction): Promise<void> {
    const { uuid } = action
    const question: NonNullable<typeof asked> = { uuid }
    asked = question
    try {
      const details = await TavrikStore.getActionErrorDetails({ uuid }).catch(() => ({}))
      if (findFirst()?.uuid === uuid) {
        question.dialog = Injector.get('TavrikUiDialogService').createDialog('ActionFailedDialog', { action, details })
        await carryOut(needed, uuid, await question.dialog.open())
      }
    } catch (reason) {
      // A dialog that can't be loaded is tried with the next change of the queue.
      if (!isCancel(reason)) return console.error('A failed change could not be shown', reason)
    } finally {
      asked = undefined
    }
    follow()
  }

  function follow(): void {
    const first = findFirst()
    // Somebody has decided in another window.
    if (asked && asked.uuid !== first?.uuid) void asked.dialog?.cancel('decided')
    if (!asked && first) void ask(first)
  }

  TavrikStore.onQueueChange(follow)
  follow()
}
