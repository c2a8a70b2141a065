import { component, peek, text } from '#client/core'
import { AccountSheet, Way } from './account-sheet'
import { makeNewPasswordForm } from './new-password-form'

/** Behind the link in the mail for somebody whose account an organization has made: all that is missing is a password. */
export const OrganizationInvitePage = component<{ given: { hash: string; userShortId?: string } }>(
  'tavrikOrganizationInvitePage',
  ({ given$ }, scope) => {
    const http = scope.service('HttpService')
    const { failure$, renderForm } = makeNewPasswordForm(async password => {
      const { hash, userShortId } = peek(given$)
      const { email } = await http.ask('POST auth/organization-invite', { hash, userShortId, password })
      await scope
        .service('TavrikUrlService')
        .goToState({ name: 'login', params: { email }, options: { inherit: false, location: 'replace' } })
    })

    return () => {
      const isSpent = ['HASH_INVALID', 'TIMESTAMP_INVALID', 'NOT_ELIGIBLE'].includes(failure$.getValue()?.key ?? '')
      return (
        <AccountSheet title={text('ORGANIZATION_INVITE')} lead={text('ORGANIZATION_INVITE.TEXT')}>
          {renderForm()}
          {isSpent && (
            <p>
              <Way to={{ name: 'login' }}>{text('ACCOUNT.LOGIN.TITLE')}</Way>
            </p>
          )}
        </AccountSheet>
      )
    }
  },
)
