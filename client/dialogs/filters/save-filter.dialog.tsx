import { ObservableValue, peek, text } from '#client/core'
import { ListFilter } from '#client/filters'
import { CheckboxRow, DialogForm, DialogHeader, defineDialog, ListSection, NameField } from '#client/ui'

/** Keeps a copy of a filter under a name. Answers with the saved one. */
export const SaveFilterDialog = defineDialog<{ filter: ListFilter }, ListFilter>(
  'SaveFilterDialog',
  { size: 'small', title: () => text('FILTERS.SAVE_FILTER') },
  ({ filter$ }, scope, $dialog) => {
    const filter = peek(filter$)
    const name$ = ObservableValue(
      filter.isStatic ? '' : text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: filter.name }),
    )
    const isPublic$ = ObservableValue(false)
    /** Pressed twice, it is saved once. */
    let saving: Promise<ListFilter> | undefined

    $dialog.onSubmit(async resolve => {
      const { listId, userId } = filter
      const copy = new ListFilter(listId, userId, peek(name$).trim(), null, false, peek(isPublic$))
      copy.termTree = filter.termTree
      saving ??= scope
        .service('FilterDialogService')
        .createFilter(copy)
        .finally(() => (saving = undefined))
      resolve(await saving)
    })
    return () => (
      <>
        <DialogHeader title={text('FILTERS.SAVE_FILTER')} submit={text('BUTTONS.SAVE')} />
        <DialogForm>
          <NameField value$={name$} autofocus={{ onMobile: true, selectText: true }} />
          <ListSection>
            <CheckboxRow title={text('FILTERS.PUBLIC')} value$={isPublic$} />
          </ListSection>
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    SaveFilterDialog: typeof SaveFilterDialog
  }
}
