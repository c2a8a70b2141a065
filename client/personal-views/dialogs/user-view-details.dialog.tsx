import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  CheckboxRow,
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
  NameField,
  Notice,
  TextAreaField,
} from '#client/ui'
import type { SavedView } from '#contract/views'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'

interface UserViewDetailsInput {
  /** One of the user's own, or one of a workspace. */
  view: Pick<SavedView, 'uuid' | 'userId' | 'name' | 'description' | 'isPublic'> & { workspaceId?: number }
}

/** Names a view over many lists, or archives it. */
export const UserViewDetailsDialog = defineDialog<UserViewDetailsInput>(
  'UserViewDetailsDialog',
  { size: 'small', isForm: true, submitOnEnter: true },
  ({ view$ }, scope, $dialog) => {
    const view = peek(view$)
    const store = scope.service('TavrikStore')
    const { getCurrentUserId } = scope.service('AuthenticationService')
    const { uuid, workspaceId } = view
    const accessor = workspaceId === undefined ? store.userView({ uuid }) : store.workspaceView({ workspaceId, uuid })
    const given = { name: view.name, description: view.description ?? '', isPublic: view.isPublic !== false }
    /** Only its maker can hide a view from the other members: it would be gone for everybody else who does. */
    const canHide = workspaceId !== undefined && view.userId === getCurrentUserId()
    const name$ = ObservableValue(given.name)
    const description$ = ObservableValue(given.description)
    const isPrivate$ = ObservableValue(!given.isPublic)
    const failure$ = ObservableValue<TavrikError | undefined>(undefined)
    const form = makeForm(scope)

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      if (!form.check()) return undefined
      const name = peek(name$).trim()
      const description = peek(description$).trim()
      const isPublic = !peek(isPrivate$)
      const changed = {
        ...(name !== given.name && { name }),
        ...(description !== given.description && { description }),
        ...(isPublic !== given.isPublic && { isPublic }),
      }
      if (Object.keys(changed).length === 0) return resolve(null)
      failure$.setValue(undefined)
      try {
        // What the server refuses later, when this dialog is gone, the user is asked about like any other change.
        await store.dispatch(accessor.update(changed))
        return resolve(null)
      } catch (error) {
        return failure$.setValue(TavrikError.from(error))
      }
    })

    async function remove(): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirmDelete({
        title: text('PERSONAL_VIEWS.DELETE_TITLE', { name: view.name }),
        text: text('PERSONAL_VIEWS.DELETE_TEXT'),
      })
      if (!(await isConfirmed(question))) return
      // Whoever shows the view leaves it then.
      await $dialog.cancel()
      await store.dispatch(accessor.deprecate())
    }

    return () => (
      <>
        <DialogHeader title={text('PERSONAL_VIEWS.DETAILS')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <NameField value$={name$} autofocus={{ selectText: true }} />
            <TextAreaField label={text('PERSONAL_VIEWS.DESCRIPTION')} value$={description$} />
            {failure$.getValue() && <Notice kind="error">{describeError(failure$.getValue() as TavrikError)}</Notice>}
          </Form>
          <ListSection>
            {canHide && <CheckboxRow title={text('PERSONAL_VIEWS.PRIVATE')} value$={isPrivate$} />}
            <ListRow kind="destructive" icon="trash" title={text('PERSONAL_VIEWS.DELETE')} onPress={() => remove()} />
          </ListSection>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserViewDetailsDialog: typeof UserViewDetailsDialog
  }
}
