import { verifyPassword } from '#client/account'
import { text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, DialogContent, defineDialog, ListRow, ListSection, List as Rows } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'

const names: Readonly<Record<string, string>> = {
  google: 'Google',
  apple: 'Apple',
  microsoft: 'Microsoft',
  facebook: 'Facebook',
  trello: 'Trello',
}
const nameProvider = (provider: string) => names[provider] ?? provider

/** How the person signs in: the password, the second factor, accounts elsewhere, and the other devices. */
export const UserAuthenticationDialog = defineDialog(
  'UserAuthenticationDialog',
  { isForm: false, title: () => text('SECURITY.TITLE') },
  (_, scope, $dialog) => {
    const authentication = scope.service('AuthenticationService')
    const dialogs = scope.service('TavrikUiDialogService')
    const toasts = scope.service('ToastService')
    const store = scope.service('TavrikStore')
    const confirming = scope.service('TavrikConfirmService')
    async function removeProvider({ uuid, provider }: { uuid: string; provider: string }): Promise<void> {
      const name = nameProvider(provider)
      await confirming.confirmDelete({
        title: text('PROFILE.SETTINGS.PROVIDERS.CONFIRM_DELETE_TITLE', { provider: name }),
        text: text('PROFILE.SETTINGS.PROVIDERS.CONFIRM_DELETE_TEXT', { provider: name }),
        okButtonText: text('PROFILE.SETTINGS.PROVIDERS.REMOVE'),
      })
      await store.dispatch(store.currentUser().deprecateProvider({ providerUUID: uuid }), {
        waitForServerResponse: true,
      })
    }
    const asPage = { containerKey: $dialog.containerKey }

    async function openSecondFactor(): Promise<void> {
      const verifiedPassword = await verifyPassword(scope)
      await dialogs.createDialog('TwoFactorAuthenticationDialog', { verifiedPassword }, asPage).open()
    }
    async function endOthers(): Promise<void> {
      try {
        await authentication.logoutOtherDevices()
        toasts.success(text('LOGOUT_OTHER_DEVICES_SUCCESS'))
      } catch (error) {
        toasts.create({ type: 'error', title: describeError(TavrikError.from(error)), showOkayButton: true })
      }
    }
    return () => {
      const user = authentication.currentUser$.getValue()
      return (
        <DialogContent>
          <Rows>
            <ListSection>
              <ListRow
                icon="key"
                title={text('PASSWORD_CHANGE_DIALOG.HEADING')}
                opens="page"
                onPress={() => dialogs.createDialog('ChangePasswordDialog', {}).open()}
              />
              <ListRow
                icon="shield-lock"
                title={text('2FA.TITLE')}
                right={text(user?.isTwoFactorAuthenticationEnabled ? 'SECURITY.ON' : 'SECURITY.OFF')}
                opens="page"
                onPress={openSecondFactor}
              />
            </ListSection>
            <ListSection header={user?.providers?.length && text('PROFILE.SETTINGS.PROVIDERS.HEADING')}>
              {(user?.providers ?? []).map(linked => (
                <ListRow
                  key={linked.uuid}
                  icon="user-circle"
                  title={nameProvider(linked.provider)}
                  actions={
                    <Button size="s" onPress={() => removeProvider(linked)}>
                      {text('PROFILE.SETTINGS.PROVIDERS.REMOVE')}
                    </Button>
                  }
                />
              ))}
            </ListSection>
            <ListSection footer={text('SECURITY.OTHER_DEVICES_HINT')}>
              <ListRow kind="action" icon="logout" title={text('SECURITY.OTHER_DEVICES')} onPress={endOthers} />
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)
declare module '#client/ui' {
  interface Dialogs {
    UserAuthenticationDialog: typeof UserAuthenticationDialog
  }
}
