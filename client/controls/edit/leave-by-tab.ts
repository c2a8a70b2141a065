import type { Scope } from '#client/core'

interface PickerOverCell {
  /** Answers whether Tab leads on to the next cell. */
  onTab: () => boolean | undefined
  /** What was typed has found somebody or something, and is done with. */
  hasChosen: () => boolean
  close: () => void
}

/**
 * Tab in the search of a picker that stands over a cell means the next cell, as behind a text, and not the button below
 * the choices: Shift and Tab lead there. Words that chose nothing yet stay.
 */
export function leaveByTab(scope: Scope, { onTab, hasChosen, close }: PickerOverCell): void {
  scope.listen<KeyboardEvent>(document, 'keydown', event => {
    const { key, target, shiftKey, ctrlKey, altKey, metaKey, defaultPrevented } = event
    if (key !== 'Tab' || shiftKey || ctrlKey || altKey || metaKey || defaultPrevented) return
    if (!(target instanceof HTMLInputElement && target.role === 'combobox')) return
    if ((target.value && !hasChosen()) || !onTab()) return
    event.preventDefault()
    close()
  })
}
