/** Says that somebody signed in or out elsewhere, one thing at a time. The page goes on only when that was read. */
import { delay } from 'es-toolkit'
import { type Needs, text } from '#client/core'
import { isByPerson } from '../errors/follow-queue'
import { hasUnsavedText } from '../updates/unsaved-text'
import type { OutsideChange } from './held-user'
import { leaveForSignIn } from './next-state'

/** A field that is left has made its change by then, or makes none. */
const longestCommit = 2000

export function makeOutsideAlerts({
  TavrikStore,
  TavrikRouter,
  Injector,
}: Needs<'TavrikStore' | 'TavrikRouter' | 'Injector'>) {
  let isOpen = false
  const alert = (title: string, message: string, okButtonText: string) =>
    Injector.get('TavrikConfirmService')
      .alert({ title, text: message, okButtonText })
      .catch(() => {})

  /** What stands in the field in hand joins the queue while that is still his. */
  async function keepTyped(): Promise<void> {
    const field = document.activeElement
    if (!hasUnsavedText() || !(field instanceof HTMLElement)) return
    let stop = () => {}
    const queued = new Promise(resolve => {
      stop = TavrikStore.onQueueChange(resolve)
    })
    field.blur()
    await Promise.race([queued, delay(longestCommit)])
    stop()
  }

  async function signedOut(): Promise<void> {
    await keepTyped()
    const count = TavrikStore.getQueue().filter(isByPerson).length
    const nextState = TavrikRouter.urlService.url()
    // What the server sent leaves the device. What it has not received waits for the person's return.
    await Promise.all([TavrikStore.internalLogout(), Injector.get('TavrikLanguageService').isReady()])
    await alert(
      text('AUTHENTICATION_DIALOGS.LOGGED_OUT'),
      text('AUTHENTICATION_DIALOGS.LOGGED_OUT_MESSAGE', { count }),
      text('AUTHENTICATION_DIALOGS.LOGIN_AGAIN'),
    )
    leaveForSignIn(TavrikRouter, { nextState })
  }

  async function say(change: OutsideChange): Promise<void> {
    if (change.is === 'signed-out') return signedOut()
    const goOn = text('AUTHENTICATION_DIALOGS.CONTINUE_AS_USER', { user: change.user.fullname })
    if (change.is === 'signed-in')
      await alert(text('AUTHENTICATION_DIALOGS.LOGGED_IN'), text('AUTHENTICATION_DIALOGS.LOGGED_IN_MESSAGE'), goOn)
    else {
      const message = text('AUTHENTICATION_DIALOGS.USER_CHANGED_MESSAGE', { previousUser: change.previous.fullname })
      await alert(text('AUTHENTICATION_DIALOGS.USER_CHANGED'), message, goOn)
    }
    // The store has put away what belonged to the one before, when the other came.
    location.reload()
  }

  return {
    isOpen: () => isOpen,
    tell(change: OutsideChange): void {
      if (isOpen) return
      isOpen = true
      void say(change).finally(() => {
        isOpen = false
      })
    },
  }
}
