/**
 * Whoever sees only some entries of a list can change one so that it is none of these, as with handing it over. They are told
 * why it goes, and can take that back.
 */
import { sumBy } from 'es-toolkit'
import { carryOut, type Needs, peek, text } from '#client/core'
import type { OutOfSight } from '#contract/store'
import { textEllipsis } from '#shared/formats/entries'

const uniqueKey = 'tavrik-out-of-sight'
/** In milliseconds. */
const [readingTime, decidingTime] = [4000, 8000]

type OutOfSightNeeds = Needs<'AuthenticationService' | 'TavrikStore' | 'ToastService'>

export function makeOutOfSightToast({ AuthenticationService, TavrikStore, ToastService }: OutOfSightNeeds) {
  let told: readonly OutOfSight[] = []
  return async function tellOutOfSight(left: OutOfSight): Promise<void> {
    // The server may answer before the page has noted what it did.
    await TavrikStore.whenChangesAreNoted()
    // Those that follow each other, as after a time without a connection, are told together.
    const present = peek(ToastService.toasts$).find(toast => toast.uniqueKey === uniqueKey)
    told = [...(present ? told : []), left]
    present?.dismiss()
    const steps = told.map(({ action }) => action).reverse()
    // Where another window made the change, undo is there. Guests are nobody whose change could be told from others'.
    const canUndo = AuthenticationService.isAuthenticated() && steps.every(TavrikStore.canDiscard)
    async function undo(): Promise<void> {
      for (const step of steps) await TavrikStore.discard(step)
    }
    const count = sumBy(told, each => each.count)
    ToastService.create({
      title:
        count === 1
          ? text('LIST.OUT_OF_SIGHT_ONE', { name: left.title || textEllipsis })
          : text('LIST.OUT_OF_SIGHT_MANY', { count }),
      uniqueKey,
      timeout: canUndo ? decidingTime : readingTime,
      // Many that change at once have an offer of their own.
      offersUndo: true,
      ...(canUndo && {
        showCustomButton: true,
        customButtonText: text('LIST.UNDO'),
        onCustomButtonClicked: () => carryOut(undo()),
      }),
    })
  }
}
