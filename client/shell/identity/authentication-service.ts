/**
 * `AuthenticationService`: the one holder of the signed-in person on the page, with their settings.
 * Three levels: a guest is nobody, with or without a token; authenticated is whoever holds a token, also for the
 * password of one list; registered is a person with an account. Whatever is read here inside a drawing is followed by
 * it.
 */
import type { ComponentProps } from 'preact'
import {
  findService,
  getLanguage,
  type Needs,
  type Observable,
  ObservableValue,
  peek,
  Scope,
  type Stop,
  text,
} from '#client/core'
import type { Dialog, Dialogs } from '#client/ui'
import type { ConnectorTokens } from '#contract/connectors'
import type { CommandParamsOf, CommandResultOf } from '#contract/define'
import type { User } from '#contract/users'
import { getLocalizedUserSettings } from '#shared/settings/settings'
import { afterFirstScreen } from '../page/loading-screen'
import { isPublicHost, readCookie } from '../sign-in'
import { holdUser } from './held-user'
import { findNextState, findStateName, leaveForSignIn } from './next-state'
import { makeOutsideAlerts } from './outside-changes'
import { emptyDevice, isSignOutConfirmed } from './sign-out'
import { keepTokenCopies, spareTokenKey } from './token-copies'
import { makeUserSettings, type UserSettingsService } from './user-settings'

export interface AuthenticationService extends UserSettingsService {
  /** After a sign-out they stay until the page is loaded anew: ask `isAuthenticated` then. */
  readonly currentUser: User | null
  currentUser$: Observable<User | null>
  isAuthenticated$: Observable<boolean>
  isRegistered$: Observable<boolean>
  isGuest(): boolean
  isRegistered(): boolean
  isAuthenticated(): boolean
  /**
   * Rejects for as long as nobody could say whose token this browser holds: they must not be sent away as a stranger.
   */
  checkAuthenticated(): Promise<boolean>
  /** Never rejects: who can't be found is a guest. */
  requestCurrentUser(): Promise<User | null>
  /** Adopts the user that is given, else asks the store anew. */
  updateCurrentUser(given?: { user?: User | null }): Promise<User | null>
  getCurrentUserId(): number | undefined
  isCurrentAppInstalled(): boolean
  getFullname(user?: Pick<User, 'fullname'> | null): string
  getInitials(user?: Pick<User, 'initials'> | null): string
  onChange(callback: () => void): Stop
  /** Pending for as long as the page has no user. */
  readonly whenInitialUserResourceSyncDone: Promise<unknown>
  /** The page says that somebody signed in or out elsewhere. What fails behind that message needs none of its own. */
  isInterrupted(): boolean

  login(emailOrUsername: string, password: string, securityCode?: string, nextState?: string | null): Promise<User>
  loginWithToken(token: string): Promise<User>
  loginWithTokenExchangeCode(code: string): Promise<User>
  /** For a sign-in that another part drives: what the store tells until `signIn` has settled is this page's doing. */
  startActiveUserAuth<T>(signIn: () => Promise<T>): Promise<T>
  register(params: CommandParamsOf<'register'>): Promise<CommandResultOf<'register'>>
  /** A guest who completes their registration with it is signed in. */
  verifyEmail(params: CommandParamsOf<'verifyEmail'>): Promise<User>
  changePassword(passwords: CommandParamsOf<'changePassword'>): Promise<User>
  /** The keys of other tools that this person has connected. They stay on the server. */
  loadConnectors(): Promise<ConnectorTokens>
  /** Null ends a connection. */
  changeConnectors(tokens: Partial<ConnectorTokens>): Promise<ConnectorTokens>
  /**
   * As a person signs out: they are asked first when changes are not sent yet. Then the page loads anew, with the
   * sign-in screen or with the present address. Settles only when they have chosen to stay.
   */
  signOut(given?: { staysHere?: boolean }): Promise<void>
  /** Drops what is not sent yet, without a question. Rejects when something of theirs stays on this device. */
  logout(): Promise<null>
  logoutOtherDevices(): Promise<null>
  sanitizeNextState(value: string | null | undefined): string | null
  /**
   * `nextState`: an address of this page, or the name of a state. Without one it is where they were last, else the start.
   */
  getStateAfterLogin(nextState?: string | null): { state: string; params: object }
  onAfterLogin(given?: { nextState?: string | null }): Promise<void>
  /** A guest gets the few settings that they have. */
  openProfileDialog(dialogParams?: ComponentProps<Dialogs['UserSettingsDialog']>): void
}

declare module '#client/core' {
  interface Services {
    AuthenticationService: AuthenticationService
  }
  interface ApplicationEvents {
    /** The server does not know the token any more. */
    'tavrik-session-expired': []
  }
}

export const authenticationNeeds = [
  'TavrikStore',
  'TavrikRouter',
  'globals',
  'appConfig',
  'Injector',
  'ApplicationEventBus',
  'LocalStorageService',
  'SessionStorageService',
  'TavrikGlobalEventService',
] as const

export function makeAuthenticationService(needed: Needs<(typeof authenticationNeeds)[number]>): AuthenticationService {
  const { TavrikStore, TavrikRouter, globals, Injector, ApplicationEventBus, LocalStorageService } = needed
  const scope = new Scope('authentication')
  const alerts = makeOutsideAlerts(needed)
  const held = holdUser({
    TavrikStore,
    isPublicHost: isPublicHost(),
    findSpareToken: () => (globals.isMobileApp ? LocalStorageService.getItem(spareTokenKey) : readCookie()),
    // The store fetches more for a change than it needs for home.
    onSignIn: () => void afterFirstScreen(scope, TavrikRouter, completeAccount),
    onOutsideChange: alerts.tell,
  })
  const { user$, token$ } = held
  const settings = makeUserSettings(scope, user$, needed)
  const isAuthenticated$ = scope.ComputedObservableValue(() => Boolean(token$.getValue()))
  const isRegistered$ = scope.ComputedObservableValue(() => Boolean(user$.getValue()))

  /** Nobody asked for this, so nobody is told when it fails: the next start tries again. */
  function completeAccount(): void {
    const chosen = peek(user$)?.settings
    if (!peek(user$)) return
    settings.setTimezone().catch(() => {})
    if (chosen?.language) return
    const missing = Object.entries(getLocalizedUserSettings(getLanguage(), navigator.language)).filter(
      ([key]) => !(key in (chosen ?? {})),
    )
    settings.updateUserSettings(Object.fromEntries(missing), { failSilently: true }).catch(() => {})
  }

  function getStateAfterLogin(nextState?: string | null) {
    const wanted = findNextState(TavrikRouter, nextState)
    if (wanted && wanted.name !== 'logout') return { state: wanted.name, params: wanted.params }
    const { getLastState, getLastStateParams } = Injector.get('TavrikHistoryService')
    const last = getLastState()
    const state = typeof last === 'string' ? last : last?.name
    return state
      ? { state, params: getLastStateParams() }
      : { state: findNextState(TavrikRouter, '/')?.name ?? 'index', params: {} }
  }

  async function onAfterLogin({ nextState }: { nextState?: string | null } = {}): Promise<void> {
    const { state, params } = getStateAfterLogin(nextState)
    // The shell shows a screen that can't be entered. Newcomers may be led to another one, and wait for that.
    await TavrikRouter.stateService
      .go(state, params, { location: 'replace', inherit: false })
      .catch(() => TavrikRouter.globals.transition?.promise)
      .catch(() => {})
  }

  async function logout(): Promise<null> {
    const user = peek(user$)
    try {
      await held.asOwn(() => TavrikStore.logout())
    } finally {
      if (user) await (await import('../updates/typed-copies')).deleteTypedCopies(user.uuid)
    }
    Injector.get('DesktopShell').closeOtherWindows?.()
    return null
  }

  let profileDialog: Dialog | undefined
  async function openProfileDialog(
    input: Parameters<AuthenticationService['openProfileDialog']>[0] = {},
  ): Promise<void> {
    await profileDialog?.cancel()
    const name = peek(user$) ? 'UserSettingsDialog' : 'GuestSettingsDialog'
    profileDialog = await Injector.get('tavrikLazyLoad').makeDialog('tavrik.user.settings', name)(input)
    await profileDialog.open()
  }

  const loginWithToken = (token: string) => held.signIn(() => TavrikStore.loginViaToken({ token }))
  const requestCurrentUser = () => (peek(user$) ? Promise.resolve(peek(user$)) : held.update())
  const whenUserIsThere = new Promise(resolve => ObservableValue.when(user$, resolve))
  let isLeaving = false
  let firstSync: Promise<unknown> | undefined

  const tellSignedOut = () => alerts.tell({ is: 'signed-out' })
  keepTokenCopies(held, needed, tellSignedOut)
  ApplicationEventBus.on('tavrik-session-expired', () => {
    if (peek(user$) && !held.isChanging()) tellSignedOut()
  })
  void requestCurrentUser()

  return {
    ...settings,
    get currentUser() {
      return user$.getValue()
    },
    currentUser$: user$,
    isAuthenticated$,
    isRegistered$,
    isGuest: () => !isRegistered$.getValue(),
    isRegistered: () => isRegistered$.getValue(),
    isAuthenticated: () => isAuthenticated$.getValue(),
    async checkAuthenticated() {
      await requestCurrentUser()
      if (held.findFailure()) throw held.findFailure()
      return peek(isAuthenticated$)
    },
    requestCurrentUser,
    updateCurrentUser: held.update,
    getCurrentUserId: () => user$.getValue()?.id,
    isCurrentAppInstalled: () =>
      user$.getValue()?.appInstances?.some(({ appType }) => appType === globals.appType) ?? false,
    getFullname: user => user?.fullname ?? text('ORGANIZATION_GUEST'),
    getInitials: user => user?.initials ?? 'GU',
    onChange: callback => ObservableValue.onChange([user$, settings.userSettings$], () => callback()),
    // The store synchronises by itself: it is asked for that only by whoever has to wait for it.
    get whenInitialUserResourceSyncDone() {
      firstSync ??= whenUserIsThere.then(() => TavrikStore.syncAllUserResources())
      return firstSync
    },
    isInterrupted: () => isLeaving || alerts.isOpen(),

    async login(emailOrUsername, password, token, nextState) {
      const user = await held.signIn(() => TavrikStore.login({ emailOrUsername, password, ...(token && { token }) }))
      await onAfterLogin({ nextState })
      return user
    },
    loginWithToken,
    loginWithTokenExchangeCode(code) {
      const appSecret = LocalStorageService.getItem('appSecret')
      return held.signIn(() => TavrikStore.loginWithTokenExchangeCode({ code, ...(appSecret && { appSecret }) }))
    },
    startActiveUserAuth: held.asOwn,
    register: params => TavrikStore.register(params),
    async verifyEmail(params) {
      const { user, token } = await TavrikStore.verifyEmail(params)
      return token && !peek(user$) ? loginWithToken(token) : user
    },
    changePassword: passwords => held.asOwn(() => TavrikStore.changePassword(passwords)),
    loadConnectors: () => Injector.get('HttpService').ask('GET users/me/tokens'),
    changeConnectors: tokens => Injector.get('HttpService').ask('PUT users/me/tokens', tokens),
    async signOut({ staysHere = false } = {}) {
      await findService(Injector, 'OtherWindowsService')?.saveTyped()
      if (!(await isSignOutConfirmed(needed))) return
      isLeaving = true
      await emptyDevice(logout, needed)
      if (staysHere) location.reload()
      else leaveForSignIn(TavrikRouter)
      // Nothing is to go on in a page that is on its way out.
      await new Promise(() => {})
    },
    logout,
    logoutOtherDevices: () => TavrikStore.logoutOtherDevices(),
    sanitizeNextState: value => findStateName(TavrikRouter, value),
    getStateAfterLogin,
    onAfterLogin,
    // People may leave the dialog; what broke must not go unheard.
    openProfileDialog: input =>
      void openProfileDialog(input).catch(reason => reason instanceof Error && console.error(reason)),
  }
}
