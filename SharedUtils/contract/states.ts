/**
 * The addresses of the screens. Links in mails and on other sites rely on them.
 * A name with a dot continues the address of the state before the dot. Names in an address are for people: the short id
 * alone finds the record.
 * An address whose screen is not there leads to the start.
 */
import { states } from '#contract/define'

/** One entry beside a screen that shows several lists. */
const entryBeside = { url: '/i/:listShortId/:entryAllId' } as const

export const homeStates = states({
  start: { url: '/' },
  index: { url: '/home' },
  'index.entry': entryBeside,
  userDashboard: { url: '/dashboard' },
  forms: { url: '/forms' },
  globalAddEntry: { url: '/add' },
  meetingInvite: { url: '/meetings/:meetingUuid' },
})

export const errorStates = states({
  error: { url: '/error' },
  browserNotSupported: { url: '/browser-not-supported' },
})

export const listStates = states({
  list: { url: '/c/:listShortId/:listName?v&a&hide&dockLeft&dockRight&iframesource&activity&openChat' },
  'list.entry': { url: '/i/:entryAllId/:entryName' },
  form: { url: '/f/:listShortId/:listName?v&entry&entryDefaults' },
  entryRedirect: { url: '/e/:listShortId/:listEntryShortId' },
  outlineGraph: { url: '/graph/:listShortId?focusedListEntryUuids' },
})

export const workspaceStates = states({
  workspace: { url: '/w/:workspaceShortId?v&openChat&activity' },
  'workspace.entry': entryBeside,
})

export const personalStates = states({
  userView: { url: '/u/:viewAllId?assignedToUserId&filterByTagId' },
  'userView.entry': entryBeside,
  userCalendar: { url: '/calendar' },
  'userCalendar.entry': entryBeside,
  userTags: { url: '/my-favorites?filterByTagId' },
  'userTags.entry': entryBeside,
  userAssignments: { url: '/my-team?assignedToUserId' },
  'userAssignments.entry': entryBeside,
  userFiles: { url: '/files' },
  inbox: { url: '/inbox' },
  'inbox.notification': { url: '/:notificationShortId' },
})

/** The screens to which links in mails and on the console lead. */
export const accountStates = states({
  login: { url: '/login?nextState&email&errorCode&code' },
  register: { url: '/register?nextState&fullname&email&verify&hash&timestamp&language' },
  verifyEmail: { url: '/verify-email/:emailShortId?timestamp&hash&didRegister' },
  passwordresetInit: { url: '/password-reset?email' },
  passwordresetFinish: { url: '/password-reset/:userShortId/:hash' },
})

/** Ways in and out beside signing in with a password. */
export const entranceStates = states({
  ssoLogin: { url: '/sso?nextState&email' },
  logout: { url: '/logout' },
  accountHasBeenDeleted: { url: '/account-deleted' },
  'authenticate-password-protected-access': { url: '/unlock/:accessAllId?redirect' },
  organizationInvite: { url: '/organization-invite/:hash?userShortId' },
  organizationAcquisition: { url: '/organization-acquisition/:hash?organizationId' },
})

/** Where people let outside applications in, and where those are registered. */
export const oauthStates = states({
  oauthAuthorization: { url: '/oauth/consent?requestKey' },
  oauthClients: { url: '/oauth/clients' },
})

declare module '#contract/define' {
  interface States extends ScreenStates {}
}
type ScreenStates = typeof homeStates &
  typeof errorStates &
  typeof listStates &
  typeof workspaceStates &
  typeof personalStates &
  typeof accountStates &
  typeof entranceStates &
  typeof oauthStates
