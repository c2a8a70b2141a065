import { ObservableValue, peek, type Scope, text } from '#client/core'
import { Field, PasswordInput, TextField } from '#client/ui'

/** Shows that it is the person who wants this: by the password, or by typing a phrase where they never chose one. */
export function makeProof(scope: Scope, getPhrase: () => string) {
  const knowsPassword = scope.service('AuthenticationService').currentUser?.isPasswordGenerated !== true
  const typed$ = ObservableValue('')
  return {
    isGiven: (): boolean => typed$.getValue() !== '' && (knowsPassword || typed$.getValue() === getPhrase()),
    /** Empty where there is none that they know. */
    readPassword: (): string => (knowsPassword ? peek(typed$) : ''),
    draw: () =>
      knowsPassword ? (
        <Field label={text('ACCOUNT.PASSWORD')}>
          <PasswordInput value$={typed$} autofocus />
        </Field>
      ) : (
        <TextField
          label={text('PROOF.TYPE_PHRASE', { phrase: getPhrase() })}
          value$={typed$}
          attributes={{ autocomplete: 'off', spellcheck: false }}
          autofocus
        />
      ),
  }
}
