import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Form,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
  Notice,
  TextAreaField,
  TextField,
} from '#client/ui'
import type { UserView } from '#contract/views'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikError } from '#shared/errors/errors'

/** Names one of the user's own views, or archives it. */
export const UserViewDetailsDialog = defineDialog<{ view: UserView }>(
  'UserViewDetailsDialog',
  { size: 'small', isForm: true, submitOnEnter: true },
  ({ view$ }, scope, $dialog) => {
    const view = peek(view$)
    const store = scope.service('TavrikStore')
    const urls = scope.service('TavrikUrlService')
    const accessor = store.userView({ uuid: view.uuid })
    const given = { name: view.name, description: view.description ?? '' }
    const name$ = ObservableValue(given.name)
    const description$ = ObservableValue(given.description)
    const failure$ = ObservableValue<TavrikError | undefined>(undefined)
    const form = makeForm(scope)

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      if (!isSubmit && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
      if (!form.check()) return undefined
      const [name, description] = [peek(name$).trim(), peek(description$).trim()]
      const changed = {
        ...(name !== given.name && { name }),
        ...(description !== given.description && { description }),
      }
      if (Object.keys(changed).length === 0) return resolve(null)
      failure$.setValue(undefined)
      try {
        await store.dispatch(accessor.update(changed), { manualErrorHandling: true })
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
      await store.dispatch(accessor.deprecate())
      const { name, params } = peek(urls.state$)
      const isOpen =
        /^userView(\.|$)/.test(name) && [String(view.id), view.shortId, view.uuid].includes(params.viewAllId)
      await $dialog.cancel()
      if (isOpen) void urls.goToState({ name: 'index' })
    }

    return () => (
      <>
        <DialogHeader title={text('PERSONAL_VIEWS.DETAILS')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            <TextField
              label={text('PLACES.NAME')}
              value$={name$}
              error={name$.getValue().trim() ? undefined : text('PLACES.NAME_MISSING')}
              autofocus={{ selectText: true }}
            />
            <TextAreaField label={text('PERSONAL_VIEWS.DESCRIPTION')} value$={description$} />
            {failure$.getValue() && <Notice kind="error">{describeError(failure$.getValue() as TavrikError)}</Notice>}
          </Form>
          <ListSection>
            <ListRow
              kind="destructive"
              icon="trash"
              title={text('PERSONAL_VIEWS.DELETE')}
              onPress={() => void remove().catch(() => {})}
            />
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
