/**
 * Each page holds a lock of this name, followed by the path of a script of its build: the service worker then keeps
 * that build.
 */
export const buildLock = 'tavrik-build '
