/** Apart from all that is done with a caret: every page needs this one at its start. */
export const isSomeKindOfInput = (element: Element): boolean => element.matches('input, textarea, [contenteditable]')
