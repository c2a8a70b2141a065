/**
 * Each page holds a lock of this name, followed by the path of a script of its build: the service worker then keeps
 * that build.
 */
export const buildLock = 'tavrik-build '

/** The cache, and the file in it, that name the build whose worker was the last to install. */
export const latestBuild = '/latest-build'
/** Lies beside it for each language that was shown here: the service worker keeps the texts of these. */
export const noteOfLanguage = (language: string): string => `/languages/${language}`
