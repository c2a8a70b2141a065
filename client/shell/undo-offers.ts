/**
 * Notices that offer to take back what they tell of. Whoever presses that takes back the very step, as the keys would: these
 * go on with the one before it, and what others have done since stays.
 */
import { carryOut, type Needs, peek, text } from '#client/core'
import type { Toast } from '#client/ui'

type UndoNeeds = Needs<'TavrikStore' | 'ToastService'>

interface UndoOffer {
  title: string
  message?: string | undefined
  /** Without one, that of the last change, once this has arrived. */
  step?: string | undefined
  after?: Promise<unknown>
  /** Where the page knows better than the store what takes it back. It is no step of its own. */
  instead?: () => Promise<unknown>
}

/** What they offer may be what is taken back now: pressed after it, they would do that twice. */
export function dismissUndoOffers({ ToastService }: Needs<'ToastService'>): void {
  for (const toast of peek(ToastService.toasts$)) if (toast.offersUndo) toast.dismiss()
}

export function offerUndo({ TavrikStore, ToastService }: UndoNeeds, offer: UndoOffer): Toast {
  const { title, message, instead, after = Promise.resolve() } = offer
  const step = after.then(() => offer.step ?? TavrikStore.getLastStep())
  async function takeBack(): Promise<void> {
    const taken = await step
    if (taken) await TavrikStore.discard(taken, instead)
  }
  function onPress(): void {
    dismissUndoOffers({ ToastService })
    carryOut(takeBack())
  }
  return ToastService.success(title, {
    ...(message && { message }),
    action: { title: text('BUTTONS.UNDO'), isUndo: true, onPress },
  })
}
