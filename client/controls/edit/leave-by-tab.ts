import type { Scope } from '#client/core'

const isPlainTab = ({ key, shiftKey, ctrlKey, altKey, metaKey, defaultPrevented }: KeyboardEvent) =>
  key === 'Tab' && !(shiftKey || ctrlKey || altKey || metaKey || defaultPrevented)

interface PickerOverCell {
  /** Answers whether Tab leads on to the next cell. */
  onTab: () => boolean | undefined
  close: () => void
}

/** Tab in the last text field of a dialog means the next cell; Shift and Tab lead to the buttons below. */
export function leaveByTabBehindFields(
  scope: Scope,
  { isLast, onTab, close }: PickerOverCell & { isLast: (field: HTMLInputElement) => boolean },
): void {
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const { target } = event
    if (!isPlainTab(event) || !(target instanceof HTMLInputElement && isLast(target)) || !onTab()) return
    event.preventDefault()
    close()
  })
}

/**
 * For a cell that can hold several entries and stays open for the next: Tab right behind a choice means the next cell.
 * After any other key or press it walks through the buttons. Call the answer when something was chosen.
 */
export function leaveByTabBehindChoice(scope: Scope, { onTab, close }: PickerOverCell): () => void {
  let hasJustChosen = false
  const handle = (event: Event) => {
    const isLeaving = hasJustChosen && event instanceof KeyboardEvent && isPlainTab(event)
    hasJustChosen = false
    if (!isLeaving || !onTab()) return
    event.preventDefault()
    event.stopPropagation()
    close()
  }
  // Before the dialog keeps the focus inside.
  scope.listen(document, 'keydown', handle, { capture: true })
  scope.listen(document, 'pointerdown', handle, { capture: true })
  // The letters of the next name may be held for its search, and then no key is heard here.
  scope.listen(document, 'input', handle, { capture: true })
  return () => {
    hasJustChosen = true
  }
}
