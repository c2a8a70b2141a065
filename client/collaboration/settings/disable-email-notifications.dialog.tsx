import { mapValues } from 'es-toolkit'
import { makeAttempts, Problem } from '#client/account'
import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'

/** Switches off every mail that tells of news, with one change. The other ways stay as they are. */
export const DisableEmailNotificationsDialog = defineDialog<object, null>(
  'DisableEmailNotificationsDialog',
  { size: 'small' },
  (_, scope, $dialog) => {
    const authentication = scope.service('AuthenticationService')
    const { attempt, failure$, sayProblem } = makeAttempts()
    $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
      if (isCancel) return reject()
      const { notificationSettings } = authentication.getUserSettings()
      const withoutMails = mapValues(notificationSettings, ways => ({ ...ways, email: false }))
      await attempt(() => authentication.updateUserSettings({ notificationSettings: withoutMails }))
      if (peek(failure$)) return
      scope.service('ToastService').success(text('DISABLE_NOTIFICATIONS_EMAIL_SUCCESS_MESSAGE'))
      resolve(null)
    })
    return () => (
      <>
        <DialogHeader
          title={text('DISABLE_NOTIFICATIONS_EMAIL.TITLE')}
          submit={text('DISABLE_NOTIFICATIONS_EMAIL.YES')}
        />
        <DialogContent>
          <p>
            {text('DISABLE_NOTIFICATIONS_EMAIL.TEXT', { appName: scope.service('SharedAppLogic').getCurrentAppName() })}
          </p>
          <Problem>{sayProblem()}</Problem>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    DisableEmailNotificationsDialog: typeof DisableEmailNotificationsDialog
  }
}
