import { makeAttempts, Problem } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import { tavrikIsInsideDesktopShell } from '#client/shell'
import { Button, DialogContent, DialogHeader, defineDialog, Form } from '#client/ui'
import { makeProof } from '../privacy/proof'

/** Takes an app away from the account: this one, or another that is named. Whoever removes this one leaves it. */
export const UninstallAppDialog = defineDialog<{ appType?: string }, null>(
  'UninstallAppDialog',
  { size: 'medium' },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const authentication = scope.service('AuthenticationService')
    const { appType: currentAppType, isMobileApp } = scope.service('globals')
    const appType = peek(props.appType$) ?? currentAppType
    const appName = scope.service('SharedAppLogic').getAppName(appType)
    const proof = makeProof(scope, () => text('UNINSTALL_APP_CONFIRMATION.CONFIRMATION_TEXT'))
    const isRemoving$ = ObservableValue(false)
    const { attempt, failure$, sayProblem } = makeAttempts({
      PASSWORD_MISMATCH: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
    })

    async function leave(): Promise<void> {
      const home = urls.getAbsoluteMarketingPath(urls.marketingPageIds.home)
      await authentication.logout()
      if (home && !isMobileApp && !tavrikIsInsideDesktopShell) location.assign(home)
      else location.assign(urls.getAbsolutePathOfState('login'))
    }
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (peek(isRemoving$)) return
      if (isCancel) return reject()
      if (!proof.isGiven()) return
      isRemoving$.setValue(true)
      await attempt(() =>
        store.dispatch(store.currentUser().uninstallApp({ appType, password: proof.readPassword() }), {
          waitForServerResponse: true,
          manualErrorHandling: true,
          addToUndoStack: false,
        }),
      )
      isRemoving$.setValue(false)
      if (peek(failure$)) return
      if (appType === currentAppType) await leave()
      resolve(null)
    })
    return () => (
      <>
        <DialogHeader
          title={text('UNINSTALL_APP_CONFIRMATION.HEADING', { appName })}
          submit={
            <Button
              kind="danger"
              disabled={!proof.isGiven()}
              isBusy={isRemoving$.getValue()}
              onPress={() => void $dialog.submit()}
            >
              {text('INSTALLED_APPS.REMOVE')}
            </Button>
          }
          cancel={text('BUTTONS.CANCEL')}
        />
        <DialogContent>
          <Form onSubmit={() => $dialog.submit()}>
            <p>{text('UNINSTALL_APP_CONFIRMATION.EXPLANATION')}</p>
            {proof.draw()}
            <Problem>{sayProblem()}</Problem>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UninstallAppDialog: typeof UninstallAppDialog
  }
}
