/** Signing in and out, and all that leads there. */
export { AccountMenu } from './account-menu'
export { AccountSheet, Desk, Problem } from './account-sheet'
export { CurrentUserAvatar, CurrentUserStatusHeader, followStatusLine } from './current-user'
export { emailError, makeAttempts, passwordError, sayError } from './say-error'
export { verifyPassword } from './verify-password'
export { showWorld } from './world'
