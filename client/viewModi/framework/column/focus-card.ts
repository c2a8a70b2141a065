/**
 * Arrow keys select cards, and the focus goes with them. So the card is read out, and Space lifts the one that is
 * selected.
 */

/**
 * Once the card is in sight. Fields and dialogs keep the focus, and an open entry follows the selection by itself. The
 * tick of another card doesn't: Space would go on ticking that one.
 */
export function focusCard(uuid: string): void {
  const { activeElement } = document
  if (activeElement?.closest('.tavrik-ui-dialog, input:not([type=checkbox]), textarea, select, [contenteditable]'))
    return
  if (document.querySelector('.tavrik-ui-dialog--entry')) return
  const card = document.querySelector<HTMLElement>(`main .tavrik-badge[list-entry-uuid="${CSS.escape(uuid)}"]`)
  if (card !== activeElement) card?.focus({ preventScroll: true })
}
