import { emailError, sayError, verifyPassword } from '#client/account'
import { component, ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { Button, ListRow, ListRowInput, ListSection } from '#client/ui'
import type { EmailAddress } from '#contract/accounts'

/** The addresses of the account: which one mails go to, and those that wait to be confirmed. */
export const EmailRows = component('tavrikEmailRows', (_, scope) => {
  const { currentUser$ } = scope.service('AuthenticationService')
  const { organizationOfCurrentUser$ } = scope.service('TavrikOrganizationService')
  const dialogs = scope.service('TavrikUiDialogService')
  const store = scope.service('TavrikStore')
  const newEmail$ = ObservableValue('')
  /** Nobody is told of an address that they are still typing. */
  const isTried$ = ObservableValue(false)
  const canChange = () => {
    const organization = organizationOfCurrentUser$.getValue()
    return Boolean(organization) && organization?.canUsersChangeTheirEmails !== false
  }
  const hasDetails = (email: EmailAddress) => !email.isPrimary && (!email.isVerified || canChange())
  function statusOf(email: EmailAddress): string | undefined {
    if (email.isPrimary) return text('PROFILE.SETTINGS.EMAIL.PRIMARY')
    return email.isVerified ? undefined : text('PROFILE.SETTINGS.EMAIL.UNVERIFIED')
  }
  async function add(): Promise<void> {
    isTried$.setValue(true)
    const email = peek(newEmail$).trim()
    if (emailError(email)) return
    const password = await verifyPassword(scope)
    try {
      await store.dispatch(store.currentUser().createEmail({ email, password }), {
        waitForServerResponse: true,
        manualErrorHandling: true,
      })
      newEmail$.setValue('')
      isTried$.setValue(false)
    } catch (error) {
      scope.service('ToastService').create({ type: 'error', title: sayError(error), showOkayButton: true })
    }
  }
  let addButton: HTMLButtonElement | null = null
  return () => (
    <ListSection header={text('PROFILE.SETTINGS.EMAIL.HEADING')}>
      {currentUser$.getValue()?.emails?.map(email => (
        <ListRow
          key={email.id}
          icon="mail"
          title={email.email}
          subTitle={statusOf(email)}
          {...(hasDetails(email) && {
            opens: 'page',
            onPress: () =>
              void dialogs.createDialog('UserEmailDetailsDialog', { emailId: email.id }).open().catch(ignoreCancel),
          })}
        />
      ))}
      {canChange() && (
        <ListRowInput
          label={text('PROFILE.SETTINGS.EMAIL.ADD')}
          type="email"
          icon="plus"
          value$={newEmail$}
          error={newEmail$.getValue() ? emailError(newEmail$.getValue()) : undefined}
          showErrors={isTried$.getValue()}
          onEnter={() => addButton?.click()}
          right={
            newEmail$.getValue() && (
              <Button
                size="s"
                ref={button => {
                  addButton = button
                }}
                onPress={add}
              >
                {text('PROFILE.SETTINGS.EMAIL.ADD')}
              </Button>
            )
          }
        />
      )}
    </ListSection>
  )
})
