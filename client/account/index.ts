/** Signing in and out, and all that leads there. */
export { AccountMenu } from './account-menu'
