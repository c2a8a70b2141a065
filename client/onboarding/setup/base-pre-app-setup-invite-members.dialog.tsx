import { ObservableValue, peek, text } from '#client/core'
import { Button, defineDialog, Input, Notice } from '#client/ui'
import { TavrikError } from '#shared/errors/errors'
import { findEmailAddresses, isEmailAddress } from '#shared/text/email-address'
import type { SetupInputs, SetupResult } from './first-project'
import { focusFirstEmpty, SetupStep } from './setup-step'
import { followBackButton, keepTyped, makeTracking, stepOptions } from './wizard'

type InputValues = { debugMode: boolean } & Omit<SetupInputs, 'emails'>

const isValid = (email: string) => !email.trim() || isEmailAddress(email.trim())

/** The last step. It makes the project, and stays with all that was typed until that has succeeded. */
export const BasePreAppSetupInviteMembersDialog = defineDialog<InputValues, SetupResult>(
  'BasePreAppSetupInviteMembersDialog',
  { ...stepOptions, isWizard: true },
  (props, scope, $dialog) => {
    const debugMode = peek(props.debugMode$)
    const inputs = {
      projectName: peek(props.projectName$),
      organizationName: peek(props.organizationName$),
      tasks: peek(props.tasks$),
      viewType: peek(props.viewType$),
    }
    const track = makeTracking(scope, debugMode)
    const emails$ = keepTyped<readonly string[]>(scope, 'emails', ['', '', ''])
    /** While somebody types an address it is not wrong yet. */
    const focusedEmailIndex$ = ObservableValue<number | null>(0)
    const setupInProgress$ = ObservableValue(false)
    const failure$ = ObservableValue<TavrikError | undefined>(undefined)
    const { backButtonClicked } = $dialog.reasonsToClose
    followBackButton(scope, $dialog, () => peek(setupInProgress$))

    const updateEmail = (email: string, index: number) =>
      emails$.setValue(peek(emails$).map((each, place) => (place === index ? email : each)))
    /** Addresses that are copied from a mail leave the names behind, and get a field each. */
    function pasteEmails(event: ClipboardEvent, index: number): void {
      const copied = event.clipboardData?.getData('text/plain') ?? ''
      const pasted = findEmailAddresses(copied)
      if (!pasted.length || pasted[0] === copied.trim()) return
      event.preventDefault()
      const emails = peek(emails$)
      const given = [...emails.slice(0, index), ...pasted, ...emails.slice(index + 1)].filter(email => email.trim())
      emails$.setValue([...given, ...emails.slice(given.length).map(() => '')])
    }
    function addEmail(): void {
      focusedEmailIndex$.setValue(peek(emails$).length)
      emails$.setValue([...peek(emails$), ''])
    }

    /** As in the step with the tasks, it leads to the next field while there is one to fill in. */
    function pressEnter(): void {
      const index = peek(focusedEmailIndex$)
      const emails = peek(emails$)
      if (index !== null && emails[index]?.trim() && emails.some(email => !email.trim())) focusFirstEmpty()
      else void $dialog.submit()
    }

    $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
      if (peek(setupInProgress$)) return
      if (reasonToClose === backButtonClicked) {
        track({ name: 'pre-app-invite-members-back' })
        return reject()
      }
      const isSkipped = reasonToClose === 'skip'
      if (isCancel || (!isSkipped && !peek(emails$).every(isValid))) return focusedEmailIndex$.setValue(null)
      const typed = [...new Set(peek(emails$).map(email => email.trim()))].filter(Boolean)
      const emails = isSkipped ? [] : typed
      track({ name: 'pre-app-invite-members-completed', emails, count: emails.length })
      if (debugMode) return resolve({ ...inputs, emails })
      setupInProgress$.setValue(true)
      failure$.setValue(undefined)
      try {
        resolve(await scope.service('BasePreAppSetupService').createInitialProject({ ...inputs, emails }))
        // It stays busy until it has gone: nobody wonders whether to press once more.
      } catch (error) {
        failure$.setValue(TavrikError.from(error))
        setupInProgress$.setValue(false)
      }
    })

    return () => {
      const emails = emails$.getValue()
      const failure = failure$.getValue()
      const focused = focusedEmailIndex$.getValue()
      const isBusy = setupInProgress$.getValue()
      const userEnteredSomething = emails.some(Boolean)
      return (
        <SetupStep
          step={5}
          title={text('PRE_APP_SETUP.INVITE_HEADING')}
          lead={text('PRE_APP_SETUP.INVITE_TEXT', { project: inputs.projectName })}
          back={{ label: text('PRE_APP_SETUP.BACK'), onPress: () => void $dialog.cancel(backButtonClicked) }}
          next={{ label: text('PRE_APP_SETUP.CREATE'), onPress: () => $dialog.submit(), isBusy }}
          onEnter={pressEnter}
          skip={
            userEnteredSomething &&
            !isBusy && (
              <Button kind="quiet" size="l" onPress={() => void $dialog.submit('skip')}>
                {text('PRE_APP_SETUP.SKIP')}
              </Button>
            )
          }
          preview={inputs}
        >
          {emails.map((email, index) => {
            const isWrong = index !== focused && !isValid(email)
            return (
              <span key={index} class="tavrik-setup__email">
                <Input
                  type="email"
                  value={email}
                  onChange={typed => updateEmail(typed, index)}
                  label={text('PRE_APP_SETUP.EMAIL', { number: index + 1 })}
                  placeholder={text('PRE_APP_SETUP.EMAIL_PLACEHOLDER')}
                  attributes={{
                    autocomplete: 'off',
                    inputMode: 'email',
                    'aria-invalid': isWrong,
                    onPaste: event => pasteEmails(event, index),
                  }}
                  autofocus={index === focused}
                  onFocus={() => focusedEmailIndex$.setValue(index)}
                  onBlur={() => focusedEmailIndex$.setValue(null)}
                />
                {isWrong && (
                  <span class="ui-field__error" role="alert">
                    {text('PRE_APP_SETUP.EMAIL_WRONG')}
                  </span>
                )}
              </span>
            )
          })}
          <Button kind="quiet" icon="plus" onPress={addEmail}>
            {text('PRE_APP_SETUP.ADD_EMAIL')}
          </Button>
          {failure && (
            <Notice kind="error">
              {text(failure.key === 'NOT_AVAILABLE_OFFLINE' ? 'PRE_APP_SETUP.OFFLINE' : 'PRE_APP_SETUP.FAILED')}
            </Notice>
          )}
        </SetupStep>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    BasePreAppSetupInviteMembersDialog: typeof BasePreAppSetupInviteMembersDialog
  }
}
