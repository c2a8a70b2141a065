import { peek, text } from '#client/core'
import { Button, Cover, defineDialog } from '#client/ui'

/** In milliseconds: the confetti comes when the dialog is there. */
const confettiDelay = 250

/** The end of the tour. It answers whether people want to take it again, however they leave. */
export const SuccessDialog = defineDialog<{ listName: string }, boolean>(
  'tavrikBaseOnboardingSuccessDialog',
  {
    size: 'medium',
    isForm: false,
    showHeader: false,
    windowClassNames: ['tavrik-onboarding-success-dialog-window'],
  },
  ({ listName$ }, scope, $dialog) => {
    const { trackEvent, runConfettiAnimation } = scope.service('TavrikOnboardingService')
    let restart = false
    $dialog.setCloseHandler(({ resolve }) => {
      trackEvent({ name: 'in-app-finished' }).catch(() => {})
      resolve(restart)
    })
    scope.after(confettiDelay, async () => {
      const confetti = await runConfettiAnimation()
      // Where the dialog has gone already, this ends it at once.
      if (confetti) scope.own(() => confetti.destroy())
    })
    function startAgain(): void {
      restart = true
      void $dialog.submit()
    }
    return () => (
      <div class="tavrik-tour-success">
        <Cover view="board" color="teal" />
        <h2 class="tavrik-tour-success__title">{text('IN_APP_ONBOARDING.SUCCESS_HEADING')}</h2>
        <p class="ui-secondary">{text('IN_APP_ONBOARDING.SUCCESS_TEXT', { list: peek(listName$) })}</p>
        <Button kind="primary" size="l" onPress={() => void $dialog.submit()}>
          {text('IN_APP_ONBOARDING.BEGIN')}
        </Button>
        <Button kind="quiet" onPress={startAgain}>
          {text('IN_APP_ONBOARDING.RESTART')}
        </Button>
      </div>
    )
  },
)
