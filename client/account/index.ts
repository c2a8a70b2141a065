/** Signing in and out, and all that leads there. */
export { AccountMenu } from './account-menu'
export { CurrentUserAvatar, CurrentUserProfile, CurrentUserStatusHeader, followStatusLine } from './current-user'
export { QrCode } from './qr-code'
