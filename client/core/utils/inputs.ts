/** Apart from all that is done with a caret: every page needs this one at its start. */
export const isSomeKindOfInput = (element: Element): boolean => element.matches('input, textarea, [contenteditable]')

/**
 * Whether keys pressed here belong to a text. A field can wait for its first key, as over the selected cell of a table:
 * until then nobody types in it.
 */
export const isTypingIn = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  !target.hasAttribute('data-takes-no-text') &&
  (target.isContentEditable ||
    target.matches(
      'textarea, select, input:not([type=checkbox], [type=radio], [type=button], [type=submit], [type=range])',
    ))
