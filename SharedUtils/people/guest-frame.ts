/**
 * The preview of a published list is a frame of the same host, where its owner is signed in. It must show what strangers
 * see: so it takes no token, sends no cookie, and keeps its store to itself and in memory.
 */

/** The frame's name. It stays while people go from list to list in there. */
export const guestFrameName = 'tavrik-guest'

/** Never in a worker: such a frame has its store in the page. */
export const isGuestFrame = (): boolean =>
  'document' in globalThis &&
  globalThis.window.name === guestFrameName &&
  globalThis.window.parent !== globalThis.window
