/**
 * Whether loading the page anew could cost somebody a word. No form has to say so itself: every field counts that was
 * typed into and still stands there with text in it.
 */

/** Fields that somebody has typed into. */
export const typedInto = new Set<HTMLElement>()

const textOf = (field: HTMLElement) => ('value' in field ? String(field.value) : (field.textContent ?? ''))

export function noteTyping({ target }: Event): void {
  if (
    !(target instanceof HTMLElement) ||
    target.matches('[type=checkbox], [type=radio], [type=range], [type=search], select')
  )
    return
  for (const field of typedInto) if (!field.isConnected) typedInto.delete(field)
  typedInto.add(target)
}

const hasUnsavedText = (): boolean => [...typedInto].some(field => field.isConnected && textOf(field).trim() !== '')

/**
 * Asks those, too, for whom the browser would ask, such as a message whose files are not sent yet: whoever then stays in this
 * page would wait for ever for the next one.
 */
export const canReload = (): boolean =>
  !hasUnsavedText() && dispatchEvent(new Event('beforeunload', { cancelable: true }))
