import { type Needs, text } from '#client/core'
import { isByPerson } from '../errors/follow-queue'

/** Whoever would go without his unsent changes is told how many they are. */
export async function isSignOutConfirmed({
  TavrikStore,
  Injector,
}: Needs<'TavrikStore' | 'Injector'>): Promise<boolean> {
  const count = TavrikStore.getQueue().filter(isByPerson).length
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
