import { CurrentUserStatusHeader, makeAttempts, Problem, showWorld } from '#client/account'
import { ObservableValue, peek, text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Form } from '#client/ui'

/**
 * For somebody who uses another app of the suite and comes here for the first time. The screen waits behind it, so
 * nothing but the installation closes it; the way out is another account.
 */
export const InstallAppDialog = defineDialog<{ appType: string }, null>(
  'InstallAppDialog',
  { size: 'small' },
  ({ appType$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const { getAppDescription, getAppName } = scope.service('SharedAppLogic')
    const appType = peek(appType$)
    showWorld(scope)
    const isInstalling$ = ObservableValue(false)
    const { attempt, failure$, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve }) => {
      if (isCancel || peek(isInstalling$)) return
      isInstalling$.setValue(true)
      await attempt(async () => {
        await store.dispatch(store.currentUser().installApp({ appType }), {
          waitForServerResponse: true,
          manualErrorHandling: true,
          addToUndoStack: false,
        })
        await store.syncAllUserResources()
      })
      isInstalling$.setValue(false)
      if (!peek(failure$)) resolve(null)
    })
    return () => (
      <>
        <DialogHeader title={text('INSTALL_APP.TITLE', { appName: getAppName(appType) })} cancel={<span />} />
        <DialogContent>
          <Form onSubmit={() => $dialog.submit()}>
            <CurrentUserStatusHeader />
            <p>{getAppDescription(appType)}</p>
            <Problem>{sayProblem()}</Problem>
            <Button
              kind="primary"
              size="l"
              isWide
              isBusy={isInstalling$.getValue()}
              onPress={() => void $dialog.submit()}
            >
              {text('INSTALL_APP.USE')}
            </Button>
            <Button kind="quiet" isWide onPress={() => void scope.service('AuthenticationService').signOut()}>
              {text('OAUTH.AUTHORIZE.SOMEBODY_ELSE')}
            </Button>
          </Form>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    InstallAppDialog: typeof InstallAppDialog
  }
}
