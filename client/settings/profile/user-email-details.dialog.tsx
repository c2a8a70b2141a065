import { verifyPassword } from '#client/account'
import { peek, text } from '#client/core'
import { DialogContent, defineDialog, ListRow, ListSection, List as Rows } from '#client/ui'
import { makeFailureToast } from '../failure-toast'

/** One address besides the first: to confirm it, to have mails go there, or to remove it. */
export const UserEmailDetailsDialog = defineDialog<{ emailId: number }>(
  'UserEmailDetailsDialog',
  { isForm: false, size: 'small', title: () => text('PROFILE.SETTINGS.EMAIL.TITLE') },
  ({ emailId$ }, scope, $dialog) => {
    const { currentUser$ } = scope.service('AuthenticationService')
    const { organizationOfCurrentUser$ } = scope.service('TavrikOrganizationService')
    const store = scope.service('TavrikStore')
    const confirming = scope.service('TavrikConfirmService')
    const emailId = peek(emailId$)
    const tellFailure = makeFailureToast(scope)
    const tell = (step: Promise<unknown>) => void step.catch(tellFailure)

    async function resend(): Promise<void> {
      await scope.service('HttpService').ask('POST emails/:emailAllId/verification', { emailAllId: emailId })
      await confirming.alert({
        title: text('PROFILE.SETTINGS.EMAIL.RESEND_CONFIRMATION'),
        text: text('PROFILE.SETTINGS.EMAIL.VERIFICATION_SENT'),
      })
    }
    async function makePrimary(): Promise<void> {
      const password = await verifyPassword(scope)
      await store.setEmailToPrimary({ emailId, password })
    }
    async function remove(email: string): Promise<void> {
      await confirming.confirmDelete({
        title: text('PROFILE.SETTINGS.EMAIL.CONFIRM_DELETE_TITLE', { email }),
        text: text('PROFILE.SETTINGS.EMAIL.CONFIRM_DELETE_TEXT'),
        okButtonText: text('PROFILE.SETTINGS.EMAIL.REMOVE'),
      })
      const options = { waitForServerResponse: true, manualErrorHandling: true }
      await store.dispatch(store.currentUser().deprecateEmail({ emailId }), options)
      void $dialog.finish(null)
    }
    return () => {
      const address = currentUser$.getValue()?.emails?.find(({ id }) => id === emailId)
      const organization = organizationOfCurrentUser$.getValue()
      const canChange = Boolean(organization) && organization?.canUsersChangeTheirEmails !== false
      if (!address) return null
      const { email, isPrimary, isVerified } = address
      return (
        <DialogContent>
          <Rows>
            <ListSection>
              <ListRow
                icon="mail"
                title={email}
                right={
                  isPrimary
                    ? text('PROFILE.SETTINGS.EMAIL.PRIMARY')
                    : isVerified
                      ? undefined
                      : text('PROFILE.SETTINGS.EMAIL.UNVERIFIED')
                }
              />
              {!isVerified && (
                <ListRow
                  kind="action"
                  icon="send"
                  title={text('PROFILE.SETTINGS.EMAIL.RESEND_CONFIRMATION')}
                  onPress={() => tell(resend())}
                />
              )}
              {!isPrimary && isVerified && canChange && (
                <ListRow
                  kind="action"
                  icon="star"
                  title={text('PROFILE.SETTINGS.EMAIL.MAKE_PRIMARY')}
                  onPress={() => tell(makePrimary())}
                />
              )}
              {!isPrimary && canChange && (
                <ListRow
                  kind="destructive"
                  icon="trash"
                  title={text('PROFILE.SETTINGS.EMAIL.REMOVE')}
                  onPress={() => tell(remove(email))}
                />
              )}
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserEmailDetailsDialog: typeof UserEmailDetailsDialog
  }
}
