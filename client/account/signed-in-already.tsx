import { component, text } from '#client/core'
import { Button } from '#client/ui'
import { AccountSheet, Way } from './account-sheet'

/**
 * A link that makes a new account was opened where somebody is signed in. After signing out, the same address opens
 * again.
 */
export const SignedInAlready = component('tavrikSignedInAlready', (_, scope) => {
  const { currentUser, getFullname, signOut } = scope.service('AuthenticationService')
  return () => (
    <AccountSheet
      title={text('REGISTER.OPENED_REGISTER_LINK_AS_USER.TITLE')}
      lead={text('REGISTER.OPENED_REGISTER_LINK_AS_USER.TEXT', { name: getFullname(currentUser) })}
    >
      <Button kind="primary" size="l" onPress={() => void signOut({ staysHere: true })}>
        {text('BUTTONS.LOGOUT')}
      </Button>
      <p>
        <Way to={{ name: 'index' }}>{text('REGISTER.OPENED_REGISTER_LINK_AS_USER.STAY_LOGGED_IN')}</Way>
      </p>
      <p class="ui-secondary">{text('ACCOUNT.REGISTER.OTHER_ADDRESS')}</p>
    </AccountSheet>
  )
})
