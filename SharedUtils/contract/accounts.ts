/** Signing in, and what belongs to an account: addresses, password, second factor, settings. */
import { actions, carries, requests, string, type } from '#contract/define'
import { fullnameMaximumLength, type User } from '#contract/users'
import { isTimezone } from '#contract/values'
import { validUsernameRegex } from '#shared/formats/usernames'
import type { SettingsChange } from '#shared/settings/chat-settings'
import type { StoredSettings } from '#shared/settings/settings'
import { replaceDiacriticsWithAsciiCharacters } from '#shared/text/ascii'
import { isEmailAddress } from '#shared/text/email-address'

export interface EmailAddress {
  id: number
  shortId: string
  email: string
  isPrimary: boolean
  isVerified: boolean
}

/** What the server knows of a person besides the names. */
export interface AccountFields {
  shortId: string
  displayname: string
  initials: string
  /** The short id of the file that is the person's picture. */
  imageLink: string | null
  /** Shown rather than the initials. */
  isImagePreferred: boolean
  emails: EmailAddress[]
  timezone: string | null
  /** What the person has chosen, without defaults. Changes are merged by top-level key. */
  settings: StoredSettings
  appInstances: { appType: string }[]
  isTwoFactorAuthenticationEnabled: boolean
  /** The person never chose one, and does not know it. */
  isPasswordGenerated: boolean
  isSuperAdmin: boolean
  created_at: string
  /** Null while somebody is invited and has not come yet. */
  registered_at: string | null
  /** Its organization has shut the account: nobody gets in, and it reaches nothing, until it is opened again. */
  deactivated_at?: string | null
  deprecated_at: string | null
}
export type Account = User & AccountFields

declare module '#contract/users' {
  interface User extends Partial<AccountFields> {}
}

/** What others see of a person. */
export type PublicUser = Pick<
  Account,
  'id' | 'uuid' | 'shortId' | 'username' | 'fullname' | 'displayname' | 'initials' | 'imageLink' | 'isImagePreferred'
>

export interface SignedIn {
  token: string
  user: User
}

/** A password opens one list or workspace to everybody who knows it. */
export interface PasswordAccess {
  uuid: string
  name: string
  resourceType: 'List' | 'Workspace'
  resourceId: number
  roleId: string
}

/** What people change of themselves. A user name may be typed with accents, and is kept without. */
export const profileFields = {
  fullname: {
    type: ['string', 'absent'],
    customCheck: (name?: string) => name === undefined || (name.trim() !== '' && name.length <= fullnameMaximumLength),
  },
  username: {
    type: ['string', 'absent'],
    customCheck: (name?: string) =>
      name === undefined || validUsernameRegex.test(replaceDiacriticsWithAsciiCharacters(name)),
  },
  initials: {
    type: ['string', 'absent'],
    customCheck: (letters?: string) => letters === undefined || /^\S{1,4}$/u.test(letters),
  },
  /** Null takes the picture away. A new one is uploaded. */
  imageLink: { type: ['null', 'absent'] },
  isImagePreferred: { type: ['boolean', 'absent'] },
} as const

/** Longer ones would cost work, and nobody types them. */
const secret = { type: 'string', isSecret: true, max: 1000 } as const
const optionalSecret = { type: ['string', 'absent'], isSecret: true, max: 1000 } as const
const optional = { type: ['string', 'absent'], max: 1000 } as const
const email = { type: 'string', customCheck: isEmailAddress } as const
const currentUser = { resource: 'CURRENT_USER', result: type<User>() } as const

export const accountActions = actions({
  UPDATE_CURRENT_USER_PROFILE: { ...currentUser, payload: profileFields },
  /** Merged by key, and chats by their `uuid`. */
  UPDATE_CURRENT_USER_SETTINGS: { ...currentUser, anyPayload: type<SettingsChange>() },
  UPLOAD_PROFILE_IMAGE: { ...currentUser, payload: { file: { type: 'object' } } },
  INSTALL_APP: { ...currentUser, payload: { appType: string } },
  UNINSTALL_APP: { ...currentUser, payload: { appType: string, password: secret } },
  CREATE_EMAIL: { ...currentUser, payload: { email, password: secret } },
  DEPRECATE_EMAIL: { ...currentUser, payload: { emailId: { type: 'number' } } },
  DISABLE_TWO_FACTOR_AUTHENTICATION: { ...currentUser, payload: { token: secret, password: secret } },
  DELETE_CURRENT_USER: { ...currentUser, payload: { password: secret, reason: optional } },
})

export const accountRequests = requests({
  'POST auth/login': {
    isOpenToGuests: true,
    body: { emailOrUsername: { type: 'string', max: 1000 }, password: secret, token: optionalSecret },
    answer: type<SignedIn>(),
  },
  /**
   * The code stands in the address that `npm start` prints, and holds once. `appSecret`: of a desktop or phone app that
   * set out to another site with its hash.
   */
  'POST auth/login/code': {
    isOpenToGuests: true,
    body: { code: secret, appSecret: optionalSecret },
    answer: type<SignedIn>(),
  },
  'POST auth/logout': { isOpenToGuests: true, answer: type<void>() },
  'POST auth/logout/others': { answer: type<void>() },
  /**
   * An invitation's link brings `verify`, `hash` and `timestamp`, and with them the address. Consent to advertising is
   * not kept: there is none.
   */
  'POST auth/register': {
    isOpenToGuests: true,
    body: {
      fullname: string,
      email: {
        type: ['string', 'absent'],
        customCheck: (given?: string) => given === undefined || isEmailAddress(given),
      },
      password: secret,
      verify: optional,
      hash: optionalSecret,
      timestamp: { type: ['string', 'number', 'absent'] },
      language: optional,
      timezone: { type: ['string', 'absent'], customCheck: isTimezone },
      marketingConsent: { type: ['boolean', 'absent'] },
    },
    answer: type<{ fullname: string; emails: Pick<EmailAddress, 'email' | 'isVerified'>[] }>(),
  },
  'POST auth/passwordreset/init': { isOpenToGuests: true, body: { email }, answer: type<void>() },
  'POST auth/passwordreset/finish': {
    isOpenToGuests: true,
    body: { userShortId: string, hash: secret, newPassword: secret, newPasswordConfirmation: secret },
    answer: type<void>(),
  },
  'PUT auth/accesses/:accessAllId/password': {
    isOpenToGuests: true,
    body: { password: secret },
    answer: type<{ token: string; access: PasswordAccess }>(),
  },
  /** The address under which the server sees who asks. */
  'GET auth/ip': { isOpenToGuests: true, answer: type<{ ip: string }>() },

  /** Also completes a registration: then the answer holds a token. */
  'PUT emails/:emailAllId/verify': {
    isOpenToGuests: true,
    body: { timestamp: { type: ['string', 'number'] }, hash: secret },
    answer: type<{ user: User; token?: string }>(),
  },
  'PUT emails/:emailAllId/setToPrimary': { body: { password: secret }, answer: type<{ user: User }>() },
  'POST emails/:emailAllId/verification': { answer: type<void>() },

  /** The invitation's mail again, for somebody who has not come yet. */
  'POST users/:userAllId/invitation': { answer: type<void>() },

  'POST users/me/emails': carries(accountActions.CREATE_EMAIL),
  'DELETE users/me/emails/:emailAllId': { answer: type<User>() },
  'PUT users/me/profile': { body: profileFields, answer: type<User>() },
  'PUT users/me/settings': { anyBody: type<SettingsChange>(), answer: type<User>() },
  'PUT users/me/timezone': { body: { timezone: { type: 'string', customCheck: isTimezone } }, answer: type<User>() },
  /** Every other device has to sign in anew; this one goes on with the new token. */
  'PUT users/me/password': {
    body: { oldPassword: secret, newPassword: secret, newPasswordConfirmation: secret },
    answer: type<{ token: string }>(),
  },
  'POST users/me/password/check': { body: { password: secret }, answer: type<void>() },
  'GET users/me/twofactor/setup': { answer: type<{ secret: string; qrcode: string }>() },
  'PUT users/me/twofactor/setup': {
    body: { token: secret, password: secret },
    answer: type<{ user: User; backupCodes: string[] }>(),
  },
  'DELETE users/me/twofactor/setup': carries(accountActions.DISABLE_TWO_FACTOR_AUTHENTICATION),
  'POST users/me/apps': carries(accountActions.INSTALL_APP),
  'DELETE users/me/apps/:appType': { body: { password: secret }, answer: type<User>() },
  'POST users/me/image': { isUpload: true, body: { uuid: optional }, answer: type<User>() },
  'DELETE users/me': { body: accountActions.DELETE_CURRENT_USER.payload, answer: type<void>() },
})

declare module '#contract/define' {
  interface Actions extends AccountActions {}
  interface Requests extends AccountRequests {}
}
type AccountActions = typeof accountActions
type AccountRequests = typeof accountRequests
