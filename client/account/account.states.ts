import type { FunctionComponent } from 'preact'
import { type TextKey, text } from '#client/core'
import { defineStates, isPublicHost, loadUnlockedPlaces, loadWordingsOf, type StateContext } from '#client/shell'
import { accountStates, entranceStates } from '#contract/states'
import type { User } from '#contract/users'
import { errorKeyOf } from '#shared/errors/errors'

type View = () => Promise<FunctionComponent<never>>

/** All but the sign-in screen have texts that come with them. */
const withTexts =
  (view: View): View =>
  async () =>
    (await Promise.all([view(), loadWordingsOf('account')]))[0]

/** Each gets what its address holds as `given`. */
const sheet = (title: TextKey, view: View) => ({
  isEntrance: true as const,
  title: () => text(title),
  module: 'tavrik.auth.login',
  view,
  resolve: { given: ({ params }: StateContext) => params },
})
const unlessPublic = (view: View): View =>
  isPublicHost() ? withTexts(() => import('./notice-pages').then(file => file.LoginNotSupportedPage)) : view
/**
 * Nobody once their session has ended, although the page still shows their name: led back to what only they may see, it
 * would come here again and again.
 */
async function userOf({ service }: StateContext): Promise<User | null> {
  const authentication = service('AuthenticationService')
  const user = await authentication.requestCurrentUser()
  return authentication.isAuthenticated() ? user : null
}

export default defineStates(
  { ...accountStates, ...entranceStates },
  {
    login: {
      ...sheet(
        'ACCOUNT.LOGIN.TITLE',
        unlessPublic(() => import('./login-page').then(file => file.LoginPage)),
      ),
      params: { isRefused: { value: false, inherit: false } },
      async redirectTo(context) {
        const { code, errorCode, nextState, isRefused } = context.params
        const authentication = context.service('AuthenticationService')
        if (code && !errorCode) await authentication.loginWithTokenExchangeCode(code)
        if (!(await userOf(context)))
          return isRefused && nextState
            ? (await loadUnlockedPlaces()).findWayTo(context.service('LocalStorageService'), nextState)
            : undefined
        // Whoever wanted to come in as somebody else, and failed, is not taken for the one before. A link that was used
        // brought in this very user.
        if (errorCode && errorKeyOf(errorCode) !== 'HASH_INVALID') await authentication.signOut({ staysHere: true })
        return authentication.getStateAfterLogin(nextState)
      },
    },
    ssoLogin: {
      ...sheet(
        'SSO.SINGLE_SIGN_ON',
        unlessPublic(withTexts(() => import('./single-sign-on-page').then(file => file.SingleSignOnPage))),
      ),
      redirectTo: async context => ((await userOf(context)) ? 'index' : undefined),
    },
    register: {
      ...sheet(
        'ACCOUNT.REGISTER.TITLE',
        unlessPublic(withTexts(() => import('./register-page').then(file => file.RegisterPage))),
      ),
      async redirectTo(context) {
        const user = await userOf(context)
        const { verify } = context.params
        // Many keep the mail that invited them, and come in by it again.
        return user && (!verify || verify === user.shortId) ? 'index' : undefined
      },
    },
    verifyEmail: {
      ...sheet(
        'ACCOUNT.VERIFY.TITLE',
        withTexts(() => import('./verify-page').then(file => file.VerifyPage)),
      ),
      async redirectTo(context) {
        const { didRegister, emailShortId } = context.params
        const isOwn = (await userOf(context))?.emails?.some(
          ({ shortId, isVerified }) => isVerified && shortId === emailShortId,
        )
        return didRegister && isOwn ? 'index' : undefined
      },
    },
    passwordresetInit: sheet(
      'ACCOUNT.NEW_PASSWORD.TITLE',
      withTexts(() => import('./forgotten-page').then(file => file.ForgottenPage)),
    ),
    passwordresetFinish: sheet(
      'ACCOUNT.NEW_PASSWORD.TITLE',
      withTexts(() => import('./new-password-page').then(file => file.NewPasswordPage)),
    ),
    'authenticate-password-protected-access': {
      ...sheet(
        'ACCOUNT.UNLOCK.TITLE',
        withTexts(() => import('./unlock-page').then(file => file.UnlockPage)),
      ),
      redirectTo: async context =>
        (await context.service('AuthenticationService').checkAuthenticated())
          ? (await import('./has-access')).findOpenTarget(context)
          : undefined,
    },
    organizationInvite: sheet(
      'ORGANIZATION_INVITE',
      withTexts(() => import('./organization-invite-page').then(file => file.OrganizationInvitePage)),
    ),
    accountHasBeenDeleted: sheet(
      'ACCOUNT.DELETED.TITLE',
      withTexts(() => import('./notice-pages').then(file => file.AccountDeletedPage)),
    ),
    logout: {
      async redirectTo({ service, transition }) {
        await service('AuthenticationService').signOut()
        // They have chosen to stay.
        return { state: transition.from().name || 'index', params: transition.params('from') }
      },
    },
  },
)
