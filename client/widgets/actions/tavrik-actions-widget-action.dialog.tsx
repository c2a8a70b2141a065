import { type Observable, ObservableValue, peek, text } from '#client/core'
import {
  DialogContent,
  DialogHeader,
  DialogToggle,
  defineDialog,
  Form,
  isConfirmed,
  ListRow,
  ListSection,
  makeForm,
  selectDialog,
  TextField,
} from '#client/ui'
import type { ListView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import type { WidgetAction } from './action'

interface ActionInput {
  /** Without one a new one is made. */
  action?: WidgetAction
  type: WidgetAction['type']
  formViews$: Observable<readonly ListView[]>
}

/** One button: what it says, and what it opens. The result is null once it is deleted. */
export const TavrikActionsWidgetActionDialog = defineDialog<ActionInput, WidgetAction | null>(
  'TavrikActionsWidgetActionDialog',
  { size: 'small', isForm: true },
  ({ action$, type$, formViews$ }, scope, $dialog) => {
    const action = peek(action$)
    const type = peek(type$)
    const dialogs = scope.service('TavrikUiDialogService')
    const urls = scope.service('TavrikUrlService')
    const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const form = makeForm(scope)
    const title = text(type === 'form' ? 'FORM' : 'ELEMENTCATEGORIES.LINK')
    const buttonText$ = ObservableValue(action?.buttonText ?? '')
    const url$ = ObservableValue(action?.url ?? '')
    const view$ = ObservableValue<Pick<ListView, 'uuid' | 'listId'> | null>(
      action?.formViewUuid && action.listId ? { uuid: action.formViewUuid, listId: action.listId } : null,
    )
    const viewError$ = scope.ComputedObservableValue(() =>
      type === 'form' && !view$.getValue() ? text('SELECT_FORM') : undefined,
    )
    scope.own(form.registerErrorMessage('form', viewError$))

    $dialog.onSubmit(resolve => {
      if (!form.check()) return
      const url = peek(url$).trim()
      const view = peek(view$)
      resolve({
        uuid: action?.uuid ?? createUUID(),
        title: action?.title ?? title,
        type,
        buttonText: peek(buttonText$).trim(),
        ...(type === 'link' ? { url } : { formViewUuid: view?.uuid, listId: view?.listId }),
      })
    })
    async function remove(): Promise<void> {
      const question = { title: text('DELETE_ACTION_CONFIRM_TITLE'), text: text('DELETE_ACTION_CONFIRM_TEXT') }
      if (await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question))) await $dialog.finish(null)
    }
    const choosesForm = () =>
      selectDialog<ListView>(dialogs, {
        title: text('SELECT_FORM'),
        options: peek(formViews$),
        key: 'uuid',
        getTitleForOption: ({ name, listId }) => `${peek(listsById$)[listId]?.name ?? ''} > ${name}`,
        initialOption: peek(formViews$).find(({ uuid }) => uuid === peek(view$)?.uuid),
      })
    const isAddress = () => urls.isValidUrl(url$.getValue().trim())

    return () => {
      const view = formViews$.getValue().find(({ uuid }) => uuid === view$.getValue()?.uuid)
      return (
        <>
          <DialogHeader title={action?.title ?? title} submit={text(action ? 'BUTTONS.SAVE' : 'BUTTONS.CREATE')} />
          <DialogContent>
            <Form of={form} onSubmit={() => $dialog.submit()}>
              <TextField
                label={text('WIDGETS.ACTIONS.BUTTON')}
                value$={buttonText$}
                error={buttonText$.getValue().trim() ? undefined : text('WIDGETS.ACTIONS.BUTTON_MISSING')}
                autofocus={{ onMobile: true }}
              />
              {type === 'link' ? (
                <TextField
                  label={text('WIDGETS.ACTIONS.ADDRESS')}
                  value$={url$}
                  error={isAddress() ? undefined : text('WIDGETS.ACTIONS.ADDRESS_WRONG')}
                />
              ) : (
                <ListSection footer={form.showErrors$.getValue() ? viewError$.getValue() : undefined}>
                  <DialogToggle opens={choosesForm} onResult={(chosen: ListView) => view$.setValue(chosen)}>
                    <ListRow
                      tag="button"
                      opens="page"
                      icon="forms"
                      title={text('SELECT_FORM')}
                      right={view?.name ?? text('NO_SELECTION')}
                    />
                  </DialogToggle>
                </ListSection>
              )}
              {action && (
                <ListSection>
                  <ListRow
                    kind="destructive"
                    icon="trash"
                    title={text('DELETE_ACTION_CONFIRM_TITLE')}
                    onPress={() => void remove()}
                  />
                </ListSection>
              )}
            </Form>
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikActionsWidgetActionDialog: typeof TavrikActionsWidgetActionDialog
  }
}
