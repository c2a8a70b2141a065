import { component, ObservableValue, peek, text } from '#client/core'
import { loadUnlockedPlaces } from '#client/shell'
import { Field, Form, PasswordInput, SubmitButton } from '#client/ui'
import { apps } from '#shared/apps/apps'
import { AccountSheet, Problem, Way } from './account-sheet'
import { makeAttempts } from './say-error'

/** Before a list or workspace that is shared with everybody who knows a password. `redirect` is its address. */
export const UnlockPage = component<{ given: { accessAllId: string; redirect?: string } }>(
  'tavrikUnlockPage',
  ({ given$ }, scope) => {
    const authentication = scope.service('AuthenticationService')
    const store = scope.service('TavrikStore')
    const password$ = ObservableValue('')
    const { attempt, sayProblem } = makeAttempts({ PASSWORD_MISMATCH: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION' })

    const unlock = () =>
      attempt(async () => {
        const { accessAllId, redirect } = peek(given$)
        const { noteWay } = await loadUnlockedPlaces()
        const note = (allId: string | null) => noteWay(scope.service('LocalStorageService'), redirect, allId)
        // A link that was taken back asks for its password, too: who comes the next time is to find the sign-in.
        note(null)
        await authentication.startActiveUserAuth(() =>
          store.authenticatePasswordProtectedAccess({ accessAllId, password: peek(password$) }),
        )
        note(accessAllId)
        await scope.service('TavrikUrlService').openInAppUrl(redirect, { location: 'replace' })
      })

    if (!scope.service('appConfig').get('supportsPasswordAccesses')) {
      const app = apps[scope.service('globals').appType].name
      return () => (
        <AccountSheet title={text('ACCOUNT.UNLOCK.TITLE')} lead={text('ACCOUNT.UNLOCK.NOT_SUPPORTED', { app })}>
          <Way to={{ name: 'index' }} isButton>
            {text('BUTTONS.CONTINUE')}
          </Way>
        </AccountSheet>
      )
    }
    return () => (
      <AccountSheet title={text('ACCOUNT.UNLOCK.TITLE')} lead={text('ACCOUNT.UNLOCK.TEXT')}>
        <Form onSubmit={unlock}>
          <Field label={text('ACCOUNT.PASSWORD')} isRequired>
            <PasswordInput value$={password$} autofocus />
          </Field>
          <Problem>{sayProblem()}</Problem>
          <SubmitButton>{text('ACCOUNT.UNLOCK.OPEN')}</SubmitButton>
        </Form>
        {authentication.currentUser && (
          <p class="ui-secondary">
            {text('ACCOUNT.UNLOCK.SIGNED_IN_AS', { name: authentication.currentUser.fullname })}{' '}
            <button type="button" class="ui-link" onClick={() => void authentication.signOut({ staysHere: true })}>
              {text('BUTTONS.LOGOUT')}
            </button>
          </p>
        )}
      </AccountSheet>
    )
  },
)
