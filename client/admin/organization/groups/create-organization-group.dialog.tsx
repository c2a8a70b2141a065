import { type Observable, ObservableValue, peek, text } from '#client/core'
import { DialogForm, DialogHeader, defineDialog, TextField } from '#client/ui'
import type { Group } from '#contract/groups'
import type { Organization } from '#contract/organizations'

export const CreateOrganizationGroupDialog = defineDialog<
  { organization$: Observable<Organization>; name?: string },
  Group
>('CreateOrganizationGroupDialog', { size: 'small' }, ({ organization$, name$: given$ }, scope, $dialog) => {
  const store = scope.service('TavrikStore')
  const name$ = ObservableValue(peek(given$) ?? '')
  const description$ = ObservableValue('')
  $dialog.onConfirm(async resolve => {
    const { createGroup } = store.organizationGroups({ organizationId: peek(organization$).id })
    const group = { name: peek(name$).trim(), description: peek(description$).trim() }
    resolve((await store.dispatch(createGroup(group), { waitForServerResponse: true })) as Group)
  })
  return () => (
    <>
      <DialogHeader title={text('CREATE_GROUP')} submit={text('BUTTONS.CREATE')} />
      <DialogForm>
        <TextField label={text('GROUP_NAME')} value$={name$} isRequired autofocus />
        <TextField label={text('DESCRIPTION')} value$={description$} />
      </DialogForm>
    </>
  )
})

declare module '#client/ui' {
  interface Dialogs {
    CreateOrganizationGroupDialog: typeof CreateOrganizationGroupDialog
  }
}
