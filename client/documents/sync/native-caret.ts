/**
 * Browsers tell a moment late where a key has put the caret. Whoever draws the text in between would put it back: the next
 * letters would tear a sentence apart, and nothing would be cut.
 */
export const readNativeCaret = () => globalThis.document?.dispatchEvent(new Event('selectionchange'))
