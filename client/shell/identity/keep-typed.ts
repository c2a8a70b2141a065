import { delay } from 'es-toolkit'
import type { Needs } from '#client/core'
import { hasUnsavedText } from '../updates/unsaved-text'

/** In milliseconds. A field that is left has made its change by then, or makes none. */
const longestCommit = 2000

/** What stands in the field in hand joins the queue while its user is still signed in. */
export async function keepTyped({ onQueueChange }: Needs<'TavrikStore'>['TavrikStore']): Promise<void> {
  const field = document.activeElement
  if (!hasUnsavedText() || !(field instanceof HTMLElement) || field === document.body) return
  let stop = () => {}
  const queued = new Promise(resolve => {
    stop = onQueueChange(resolve)
  })
  field.blur()
  // In a window in the background no browser tells the field.
  if (!document.hasFocus())
    for (const type of ['blur', 'focusout']) field.dispatchEvent(new FocusEvent(type, { bubbles: type === 'focusout' }))
  await Promise.race([queued, delay(longestCommit)])
  stop()
}
