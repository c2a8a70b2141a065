/** Says that somebody signed in or out elsewhere, one thing at a time. The page goes on only when that was read. */
import { type Needs, text } from '#client/core'
import { isByPerson } from '../errors/follow-queue'
import type { OutsideChange } from './held-user'
import { keepTyped } from './keep-typed'
import { leaveForSignIn } from './next-state'
import { emptyDevice } from './sign-out'

/** Says itself that all devices are signed out, and leads to the sign-in. */
const newPasswordScreen = 'passwordresetFinish'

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

  const isOn = (state: string) => TavrikRouter.globals.current.name === state
  const hasLeft = (state: string) =>
    new Promise<void>(resolve => {
      if (!isOn(state)) return resolve()
      const stop = TavrikRouter.transitionService.onSuccess({}, () => {
        stop()
        resolve()
      })
    })

  async function signedOut(): Promise<void> {
    const hasNewPassword = isOn(newPasswordScreen)
    // None where they have signed out in another window: that has asked for it before, and may have dropped it.
    const token = TavrikStore.accessToken().get()
    if (token) await keepTyped(TavrikStore)
    const count = TavrikStore.getQueue().filter(isByPerson).length
    const nextState = TavrikRouter.urlService.url()
    // What the server sent leaves the device. What it has not received waits for the user's return, and nothing more is
    // taken from this page. Whoever has signed in elsewhere meanwhile stays.
    const present = TavrikStore.accessToken().get()
    if (!present || present === token) await emptyDevice(() => TavrikStore.internalLogout(), { Injector })
    await Injector.get('TavrikLanguageService').isReady()
    if (hasNewPassword) {
      await hasLeft(newPasswordScreen)
      return location.reload()
    }
    await alert(
      text('AUTHENTICATION_DIALOGS.LOGGED_OUT'),
      text('AUTHENTICATION_DIALOGS.LOGGED_OUT_MESSAGE', { count }),
      text('AUTHENTICATION_DIALOGS.LOGIN_AGAIN'),
    )
    leaveForSignIn(TavrikRouter, { nextState })
  }

  async function say(change: OutsideChange): Promise<void> {
    if (change.is === 'signed-out') return signedOut()
    // A guest whose password does not count any more: the page that comes asks for it again.
    if (change.is === 'locked') return location.reload()
    await keepTyped(TavrikStore)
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
