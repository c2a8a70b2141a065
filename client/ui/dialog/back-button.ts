/**
 * The Back button of a phone's browser closes the front sheet before it leaves the screen.
 *
 * Each open sheet holds an entry of the history under the address of its screen. Back removes that entry, and the sheet
 * hears of it. A sheet that closes in another way takes its entry along, unless a new screen has come on top of it: then
 * the entry is passed over when the user comes back to it.
 */
import { findService, forgetLastPress, type Scope, type Stop } from '#client/core'

const mark = 'tavrikSheet'
const markOf = (state: unknown): number | undefined => (state as Record<string, number> | null)?.[mark]

/** In milliseconds: by then whoever waited for the sheet has opened the next screen, or opens none. */
const timeToMoveOn = 100

/** The sheets that hold an entry, the front one last. */
let held: { id: number; goBack(): Promise<unknown> }[] = []
/** Of the entries that sheets remove themselves. */
let ownSteps = 0
/** The next screen, when it came during such a step: that leads back to the one before, which may be archived by now. */
let cameMeanwhile: { state: unknown; address: string } | undefined
let stopWatching: Stop | undefined
/** Of sheets that opened during such a step: it would go back past an entry that is added before it ends. */
let late: typeof held = []
/** Two sheets can open within one millisecond. */
let lastId = 0
/** The entry that was passed over last. Its sheet must not remove it too: that would leave the screen. */
let passed = 0

function add(entry: (typeof held)[number]): void {
  if (ownSteps > 0) late = [...late, entry]
  else history.pushState({ ...history.state, [mark]: entry.id }, '')
}

function hear(event: PopStateEvent): void {
  const at = markOf(event.state) ?? 0
  if (at && !held.some(({ id }) => id === at)) {
    // Its sheet is gone, and what lies below has the same address.
    event.stopImmediatePropagation()
    passed = at
    history.back()
    return
  }
  if (ownSteps > 0) {
    ownSteps--
    stopWatching?.()
    if (cameMeanwhile) {
      event.stopImmediatePropagation()
      history.pushState(cameMeanwhile.state, '', cameMeanwhile.address)
      cameMeanwhile = undefined
    }
    const opened = late.filter(entry => held.includes(entry))
    late = []
    opened.forEach(add)
    return
  }
  const front = held.at(-1)
  if (!front || front.id <= at) return
  held = held.slice(0, -1)
  forgetLastPress()
  void front.goBack()
}

// Listeners of the window are called in the order in which they came, and this one has to come before the router's: that
// would begin to open the screen of an entry that is only passed over.
globalThis.addEventListener?.('popstate', hear)

/** `close` asks the sheet to go back by one page, and answers whether it is still open. */
export function holdBackButton(scope: Scope, close: () => Promise<boolean>): void {
  const entry = { id: 0, goBack }

  function push(): void {
    lastId = Math.max(Date.now(), lastId + 1)
    entry.id = lastId
    held = [...held, entry]
    add(entry)
  }
  async function goBack(): Promise<void> {
    // It may have gone to the page before, or ask about unsaved text.
    if (await close()) push()
  }
  push()
  scope.own(() => {
    if (!held.includes(entry)) return
    held = held.filter(each => each !== entry)
    setTimeout(() => {
      if (passed === entry.id) return
      // A screen that is just opening comes on top of the entry.
      const router = findService(scope, 'TavrikRouter')
      if (markOf(history.state) !== entry.id || router?.globals.transition) return
      ownSteps++
      const noteScreen = () => {
        cameMeanwhile = { state: history.state, address: location.href }
      }
      stopWatching = router?.transitionService.onSuccess({}, noteScreen) as Stop | undefined
      history.back()
    }, timeToMoveOn)
  })
}
