import type { Scope } from '#client/core'
import { text } from '#client/core'

/** The password that the server accepted. Rejects when people give up, or never chose one that they could know. */
export async function verifyPassword(scope: Pick<Scope, 'service'>): Promise<string> {
  const user = scope.service('AuthenticationService').currentUser
  if (user?.isPasswordGenerated) {
    await scope
      .service('TavrikConfirmService')
      .alert({ title: text('ACCOUNT.PASSWORD'), text: text('PASSWORD_GENERATED_EXPLANATION') })
    throw undefined
  }
  return scope.service('TavrikUiDialogService').createDialog('PasswordVerificationDialog', {}).open()
}
