import { component, findService, peek, text } from '#client/core'
import { Button, Spinner } from '#client/ui'
import { AccountSheet, Problem } from './account-sheet'
import { makeAttempts, registeredHereKey, sayError } from './say-error'
import { SignedInAlready } from './signed-in-already'

interface VerifyPageProps {
  given: { emailShortId: string; timestamp: string; hash: string; didRegister?: string }
}

/** Behind the link that shows that an address is somebody's own. It also completes a registration, and signs in. */
export const VerifyPage = component<VerifyPageProps>('tavrikVerifyPage', ({ given$ }, scope) => {
  const authentication = scope.service('AuthenticationService')
  const urls = scope.service('TavrikUrlService')
  const toasts = scope.service('ToastService')
  const { emailShortId: emailAllId, timestamp, hash } = peek(given$)
  const didRegister = peek(given$).didRegister === 'true'
  if (didRegister && authentication.isRegistered()) return () => <SignedInAlready />
  const { attempt, failure$ } = makeAttempts()

  async function goOn() {
    const isUser = authentication.isRegistered()
    await urls.goToState({ name: isUser ? 'index' : 'login', options: { location: 'replace', inherit: false } })
    if (isUser && !didRegister) authentication.openProfileDialog({ initialTab: 'profile' })
  }

  const verify = () =>
    attempt(async () => {
      await authentication.verifyEmail({ emailAllId, timestamp, hash })
      scope.service('SessionStorageService').removeItem(registeredHereKey)
      findService(scope, 'TavrikUserTrackingService')?.trackEmailVerificationConversion()
      if (!didRegister) toasts.success(text('EMAIL_SUCCESSFULLY_VERIFIED'))
      await goOn()
    })
  void verify()

  async function resend() {
    try {
      await scope.service('HttpService').ask('POST emails/:emailAllId/verification', { emailAllId })
      toasts.success(text('EMAIL_VERIFICATION_FAILED.RESENT'))
      await goOn()
    } catch (error) {
      toasts.error(text('EMAIL_VERIFICATION_FAILED.NOT_RESENT'), { message: sayError(error) })
    }
  }

  const step = (title: string, onPress: () => unknown, isFirst = true) => (
    <Button kind={isFirst ? 'primary' : undefined} size="l" onPress={onPress}>
      {title}
    </Button>
  )

  return () => {
    const failure = failure$.getValue()
    if (failure?.key === 'NOT_ELIGIBLE') {
      return (
        <AccountSheet
          title={text('EMAIL_VERIFICATION_FAILED.ALREADY_VERIFIED')}
          lead={text('EMAIL_VERIFICATION_FAILED.ALREADY_VERIFIED_INFO')}
        >
          {step(text('BUTTONS.CONTINUE'), goOn)}
        </AccountSheet>
      )
    }
    if (failure?.key === 'TIMESTAMP_INVALID' || failure?.key === 'HASH_INVALID') {
      const canResend = authentication.isRegistered()
      const lead = text('EMAIL_VERIFICATION_FAILED.RESTART_INSTRUCTIONS', { canResend: String(canResend) })
      return (
        <AccountSheet title={text('EMAIL_VERIFICATION_FAILED.LINK_ENDED')} lead={lead}>
          {canResend && step(text('EMAIL_VERIFICATION_FAILED.RESEND_EMAIL'), resend)}
          {step(text('BUTTONS.CONTINUE'), goOn, !canResend)}
        </AccountSheet>
      )
    }
    return (
      <AccountSheet title={text('ACCOUNT.VERIFY.TITLE')}>
        {failure ? <Problem>{sayError(failure)}</Problem> : <Spinner />}
        {failure && step(text('BUTTONS.TRY_AGAIN'), verify)}
      </AccountSheet>
    )
  }
})
