import { component, peek, RouterContext, text } from '#client/core'
import { Loaded, load } from '#client/ui'
import { AccountSheet } from './account-sheet'

interface VerifyPageProps {
  given: { emailShortId: string; timestamp: string; hash: string }
}

/** Behind the link that shows that an address is somebody's own. It also completes a registration, and signs in. */
export const VerifyPage = component<VerifyPageProps>('tavrikVerifyPage', ({ given$ }, scope) => {
  const router = scope.find(RouterContext)
  const store = scope.service('TavrikStore')
  const verified = load(scope, async () => {
    const { emailShortId, timestamp, hash } = peek(given$)
    const answer = await scope.service('AuthenticationService').verifyEmail({ emailAllId: emailShortId, timestamp, hash })
    if (store.accessToken().get()) router?.stateService.go('index')
    return answer
  })
  return () => (
    <AccountSheet title={text('ACCOUNT.VERIFY.TITLE')}>
      <Loaded of={verified}>
        {() => (
          <p class="ui-secondary">
            {text('ACCOUNT.VERIFY.DONE')}{' '}
            <a class="ui-link" href="/login">
              {text('ACCOUNT.LOGIN.TITLE')}
            </a>
          </p>
        )}
      </Loaded>
    </AccountSheet>
  )
})
