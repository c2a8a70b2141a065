import type { User } from '#contract/users'
import { type Blocks, unconcerned } from './building-blocks'

const makeAccountAccessors = ({
  makeLoader,
  makeSubscribe,
  makeActionBuilder,
  makeCommands,
  getAccessToken,
}: Blocks) => {
  const { logout, ...commands } = makeCommands(
    'login',
    'loginLocally',
    'loginViaToken',
    'loginWithTokenExchangeCode',
    'logout',
    'logoutOtherDevices',
    'internalLogout',
    'register',
    'verifyEmail',
    'changePassword',
    'authenticatePasswordProtectedAccess',
    'beginPasswordReset',
    'completePasswordReset',
    'finish2FASetup',
    'setEmailToPrimary',
    'changeTimezone',
  )
  return {
    ...commands,
    async logout() {
      await logout()
      // The server can't take it away from somebody who is offline.
      // biome-ignore lint/suspicious/noDocumentCookie: nobody else writes it meanwhile
      document.cookie = 'access_token=; Path=/; Max-Age=0'
      return null
    },

    currentUser: () => ({
      load: makeLoader('load', 'CURRENT_USER', {}, 'short'),
      /** After a sign-out the callback gets nobody. */
      subscribe: makeSubscribe({
        resource: 'CURRENT_USER',
        identifiers: {},
        transform: ({ changes }) => (changes.reloadNeeded ? unconcerned : (changes.changed as User | null)),
      }),
      update: makeActionBuilder({}, 'UPDATE_CURRENT_USER'),
      updateProfile: makeActionBuilder({}, 'UPDATE_CURRENT_USER_PROFILE'),
      updateSettings: makeActionBuilder({}, 'UPDATE_CURRENT_USER_SETTINGS'),
      updateBackground: makeActionBuilder({}, 'UPDATE_CURRENT_USER_BACKGROUND'),
      resetOnboarding: makeActionBuilder({}, 'RESET_ONBOARDING'),
      disable2FA: makeActionBuilder({}, 'DISABLE_TWO_FACTOR_AUTHENTICATION'),
      uploadProfileImage: makeActionBuilder({}, 'UPLOAD_PROFILE_IMAGE'),
      uploadFile: makeActionBuilder({}, 'UPLOAD_USER_FILE'),
      installApp: makeActionBuilder({}, 'INSTALL_APP'),
      uninstallApp: makeActionBuilder({}, 'UNINSTALL_APP'),
      createEmail: makeActionBuilder({}, 'CREATE_EMAIL'),
      deprecateEmail: makeActionBuilder({}, 'DEPRECATE_EMAIL'),
      delete: makeActionBuilder({}, 'DELETE_CURRENT_USER'),
    }),

    accessToken: () => ({
      load: async () => getAccessToken(),
      get: getAccessToken,
      /** The value of the `Authorization` header. */
      getBearer: () => (getAccessToken() ? `Bearer ${getAccessToken()}` : undefined),
      subscribe: makeSubscribe({
        resource: 'ACCESS_TOKEN',
        identifiers: {},
        transform: ({ changes }) => changes.changed as string | null,
      }),
    }),
  }
}
export default makeAccountAccessors

declare module '#client/store' {
  interface AccessorAreas {
    account: ReturnType<typeof makeAccountAccessors>
  }
}
