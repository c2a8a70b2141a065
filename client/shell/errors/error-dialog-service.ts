/**
 * `ErrorDialogService`: errors after which something that people asked for did not come. Of each kind one is shown at a
 * time, and what comes meanwhile is dropped. Only a button does something: Escape leaves the screen as it is, with all
 * that was typed in it.
 */
import { type Injector, type Services, text } from '#client/core'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import type { TavrikError } from '#shared/errors/errors'
import { leaveForSignIn } from '../identity/next-state'
import { tavrikIsInsideAnIframe } from '../platform/constants'
import { wordError } from './error-words'

interface ShownError {
  error: TavrikError
  /** Without one, loading the page anew is what helps. */
  onTryAgain?: () => void
}

export interface ErrorDialogService {
  /** Settles when it was dealt with. Nobody has to wait for that. */
  openErrorDialog(shown: ShownError): Promise<void>
  openApiLimitExceededDialog(shown: Pick<ShownError, 'error'>): Promise<void>
}

declare module '#client/core' {
  interface Services {
    ErrorDialogService: ErrorDialogService
  }
}

function oneAtATime<Given>(open: (given: Given) => Promise<void>): (given: Given) => Promise<void> {
  let isOpen = false
  return async given => {
    if (isOpen) return
    isOpen = true
    await open(given).catch(console.error)
    isOpen = false
  }
}

/** There before every module, since any of them may need it. So it looks the others up when an error comes. */
export function makeErrorDialogService(injector: Injector): ErrorDialogService {
  const ask = (question: Parameters<Services['TavrikConfirmService']['confirm']>[0]) =>
    injector
      .get('TavrikConfirmService')
      .confirm(question)
      .then(
        () => 'confirmed',
        reason => (reason === reasonsToCloseDialog.cancelButtonClicked ? 'cancelled' : 'left'),
      )

  async function signIn(): Promise<void> {
    // A guest may hold the token of a password that has ended.
    await injector.get('AuthenticationService').logout()
    const router = injector.get('TavrikRouter')
    leaveForSignIn(router, { nextState: router.urlService.url() })
  }

  return {
    openErrorDialog: oneAtATime(async ({ error, onTryAgain = () => location.reload() }) => {
      await injector.get('TavrikLanguageService').isReady()
      const router = injector.get('TavrikRouter')
      const authentication = injector.get('AuthenticationService')
      if (router.globals.current.name === 'browserNotSupported' || authentication.isInterrupted()) return
      const needsSignIn = authentication.isGuest() && error.key === 'UNAUTHENTICATED'
      const answer = await ask({
        ...wordError(error, { isOnline: injector.get('TavrikStore').isOnline(), address: location.href }),
        okButtonText: text(needsSignIn ? 'BUTTONS.LOGIN' : 'ERROR_DIALOG.BACK'),
        showOkayButton: needsSignIn || !tavrikIsInsideAnIframe,
        cancelButtonText: text('BUTTONS.TRY_AGAIN'),
        // Another try would end in the same way.
        showCancelButton: error.key !== 'NOT_AVAILABLE_OFFLINE' && error.key !== 'FEATURE_NOT_SUPPORTED_BY_APP',
      })
      if (answer === 'cancelled') onTryAgain()
      else if (answer === 'confirmed' && needsSignIn) await signIn()
      else if (answer === 'confirmed') router.stateService.go('index', {}, { reload: true })
    }),

    openApiLimitExceededDialog: oneAtATime(async ({ error }) => {
      const { supportEmail } = injector.get('globals')
      const subject = 'API limits exceeded'
      const description = error.description || error.message
      const answer = await ask({
        title: error.name || subject,
        text: description,
        cancelButtonText: text('ERROR_DIALOG.CONTACT_US'),
        showCancelButton: Boolean(supportEmail),
      })
      const body = `${subject}. What can I do now? This is the error I'm getting:\n${description}`
      if (answer === 'cancelled') injector.get('TavrikUrlService').openMail({ to: supportEmail, subject, body })
    }),
  }
}
