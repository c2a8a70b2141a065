import { delay } from 'es-toolkit'
import { type Needs, text } from '#client/core'
import { isByPerson } from '../errors/follow-queue'

/** In milliseconds. With a connection a change that was just made needs no question: it is sent by then. */
const maxSendingMs = 1000

async function countUnsent({ TavrikStore }: Needs<'TavrikStore'>): Promise<number> {
  // With this answer the page knows all that other windows have made.
  await TavrikStore.isQueueEmpty()
  const isOnItsWay = () => TavrikStore.getQueue().some(action => isByPerson(action) && !action.error)
  if (isOnItsWay() && TavrikStore.isOnline()) {
    let stop = () => {}
    const sent = new Promise<void>(resolve => {
      stop = TavrikStore.onQueueChange(() => isOnItsWay() || resolve())
    })
    await Promise.race([sent, delay(maxSendingMs)])
    stop()
  }
  return TavrikStore.getQueue().filter(isByPerson).length
}

/** Whoever would go without their unsent changes is told how many they are. */
export async function isSignOutConfirmed(needed: Needs<'TavrikStore' | 'Injector'>): Promise<boolean> {
  const { Injector } = needed
  const count = await countUnsent(needed)
  if (!count) return true
  await Injector.get('TavrikLanguageService').isReady()
  return Injector.get('TavrikConfirmService').confirmAsBoolean({
    title: text('SIGN_OUT.TITLE', { count }),
    text: text('SIGN_OUT.TEXT', { count }),
    okButtonText: text('SIGN_OUT.DROP'),
    okButtonClass: 'tavrik-button--danger',
    cancelButtonText: text('SIGN_OUT.STAY'),
  })
}

/**
 * What the browser does not delete stays for whoever uses this device next. So the user hears of it, and can try again.
 */
export async function emptyDevice(empty: () => Promise<unknown>, { Injector }: Needs<'Injector'>): Promise<void> {
  try {
    await empty()
  } catch (error) {
    console.error('The device was not emptied', error)
    await Injector.get('TavrikLanguageService').isReady()
    const triesAgain = await Injector.get('TavrikConfirmService').confirmAsBoolean({
      title: text('SIGN_OUT.LEFT.TITLE'),
      text: text('SIGN_OUT.LEFT.TEXT'),
      okButtonText: text('BUTTONS.TRY_AGAIN'),
      cancelButtonText: text('BUTTONS.CONTINUE'),
    })
    if (triesAgain) await emptyDevice(empty, { Injector })
  }
}
