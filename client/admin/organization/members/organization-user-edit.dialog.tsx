import { ObservableValue, peek, text } from '#client/core'
import { getTranslatedErrorMessage } from '#client/shell'
import { DialogContent, DialogHeader, defineDialog, Form, makeForm, Notice, TextField } from '#client/ui'
import type { Member } from '#contract/organizations'
import { TavrikError } from '#shared/errors/errors'
import { type AdministeredOrganization, administer } from '../administer'
import { nameError } from '../people'

/** The profile of somebody whose account the organization manages. */
export const OrganizationUserEditDialog = defineDialog<AdministeredOrganization & { user: Member }, null>(
  'OrganizationUserEditDialog',
  { size: 'small' },
  ({ user$, organization$, resources$ }, scope, $dialog) => {
    const user = peek(user$)
    const http = scope.service('HttpService')
    const { organizationId, run } = administer(scope, { organization$, resources$ })
    const form = makeForm(scope)
    const [fullname$, username$, initials$] = [user.fullname, user.username, user.initials].map(value =>
      ObservableValue(value ?? ''),
    ) as [ObservableValue<string>, ObservableValue<string>, ObservableValue<string>]
    const failure$ = ObservableValue('')

    $dialog.onSubmit(async resolve => {
      if (!form.check()) return
      failure$.setValue('')
      const changed = Object.entries({ fullname: fullname$, username: username$, initials: initials$ }).flatMap(
        ([key, value$]) => {
          const value = peek(value$).trim()
          return value === (user[key as 'fullname'] ?? '') ? [] : [[key, value] as const]
        },
      )
      if (!changed.length) return resolve(null)
      const address = { organizationId, userId: user.id }
      try {
        await run(http.ask('PUT organizations/:organizationId/users/:userId', Object.fromEntries(changed), address))
        resolve(null)
      } catch (error) {
        failure$.setValue(getTranslatedErrorMessage(TavrikError.from(error).toRecord()))
      }
    })
    return () => (
      <>
        <DialogHeader title={user.fullname} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField
              label={text('PROFILE.SETTINGS.FULL_NAME')}
              value$={fullname$}
              error={nameError(fullname$.getValue())}
            />
            <TextField label={text('ADMINISTRATION.USERNAME')} value$={username$} />
            <TextField label={text('ADMINISTRATION.INITIALS')} value$={initials$} />
          </Form>
          {failure$.getValue() && <Notice kind="error">{failure$.getValue()}</Notice>}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    OrganizationUserEditDialog: typeof OrganizationUserEditDialog
  }
}
