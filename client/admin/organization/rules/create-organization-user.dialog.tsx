import { emailError } from '#client/account'
import { type Observable, ObservableValue, peek, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm, Notice, TextField } from '#client/ui'
import type { Organization } from '#contract/organizations'
import type { Person } from '#contract/people'
import { TavrikError } from '#shared/errors/errors'
import { accountMaker } from '../members/make-account'
import { nameError } from '../people'

interface CreateUserInput {
  organization$: Observable<Organization>
  name?: string
  email?: string
}

/** An account that the organization manages. Its owner gets a mail with the way in. */
export const CreateOrganizationUserDialog = defineDialog<CreateUserInput, Person>(
  'CreateOrganizationUserDialog',
  { size: 'small' },
  (props, scope, $dialog) => {
    const name$ = ObservableValue(peek(props.name$) ?? '')
    const email$ = ObservableValue(peek(props.email$) ?? '')
    const failure$ = ObservableValue('')
    const form = makeForm(scope)
    const makeAccount = accountMaker(scope.service('TavrikStore'), peek(props.organization$).id)
    $dialog.onConfirm(async resolve => {
      if (!form.check()) return
      failure$.setValue('')
      const person = { name: peek(name$).trim(), email: peek(email$).trim() }
      try {
        resolve(await makeAccount(person))
      } catch (error) {
        failure$.setValue(getTranslatedErrorMessage(TavrikError.from(error).toRecord()))
      }
    })
    return () => (
      <>
        <DialogHeader title={text('CREATE_USER')} submit={text('BUTTONS.CREATE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField
              label={text('PROFILE.SETTINGS.FULL_NAME')}
              value$={name$}
              error={nameError(name$.getValue())}
              autofocus
            />
            <TextField
              label={text('ADD_MEMBER_DIALOG.EMAIL')}
              value$={email$}
              type="email"
              error={emailError(email$.getValue())}
            />
          </Form>
          {failure$.getValue() && <Notice kind="error">{failure$.getValue()}</Notice>}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateOrganizationUserDialog: typeof CreateOrganizationUserDialog
  }
}
