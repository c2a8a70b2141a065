import { delay } from 'es-toolkit'
import type { Needs } from '#client/core'
import { canReload } from '../updates/unsaved-text'

type Store = Pick<Needs<'TavrikStore'>['TavrikStore'], 'getQueue' | 'onQueueChange' | 'whenChangesAreNoted'>

/** In milliseconds. A field that is left has made its change by then, or makes none. */
const maxCommitMs = 2000

/** What stands in the field in hand joins the queue while its user is still signed in. */
export async function keepTyped({ getQueue, onQueueChange, whenChangesAreNoted }: Store): Promise<void> {
  const field = document.activeElement
  if (canReload() || !(field instanceof HTMLElement) || field === document.body) return
  // Others may be sent or refused meanwhile.
  const earlier = new Set(getQueue().map(({ uuid }) => uuid))
  const isQueued = () => getQueue().some(({ uuid }) => !earlier.has(uuid))
  let stop = () => {}
  const queued = new Promise<void>(resolve => {
    stop = onQueueChange(() => isQueued() && resolve())
  })
  field.blur()
  // In a window in the background no browser tells the field.
  if (!document.hasFocus())
    for (const type of ['blur', 'focusout']) field.dispatchEvent(new FocusEvent(type, { bubbles: type === 'focusout' }))
  // Notes are left by a press elsewhere: their own tools take the focus, too.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await Promise.race([queued, delay(maxCommitMs)])
  // On a busy device a change may still be on its way to the store, and another one have joined the queue before it.
  await whenChangesAreNoted()
  for (let turn = 0; turn < 10 && !isQueued(); turn++) await whenChangesAreNoted()
  stop()
}
