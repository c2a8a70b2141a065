import { ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import { Checkbox, DialogForm, DialogHeader, defineDialog, NameField, TextField } from '#client/ui'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { hasFormula } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'

/** Formulas work their values out, and a file belongs to one field alone. */
const canCopyValues = (element: ListElement) =>
  !hasFormula(element) &&
  !elementcategoriesById[element.elementcategory].isStatic &&
  !['Formula', 'Files'].includes(typeNameOf(element))

/** A second field like this one, with or without the values of the entries. */
export const CopyElementDialog = defineDialog<{ element: ListElement }, ListElement>(
  'CopyElementDialog',
  { size: 'small', isForm: true },
  ({ element$ }, scope, $dialog) => {
    const element = peek(element$)
    const store = scope.service('TavrikStore')
    const uuid = createUUID()
    const name$ = ObservableValue(text('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: element.name }))
    const description$ = ObservableValue(element.description ?? '')
    const copyEntryValues$ = ObservableValue(false)
    const { send, renderFailure } = makeSending(scope)

    $dialog.onConfirm(async resolve => {
      const newElementParams = { uuid, name: peek(name$).trim(), description: peek(description$) }
      const accessor = store.element({ listId: element.listId, uuid: element.uuid })
      const sent = await send(accessor.copy({ newElementParams, copyEntryValues: peek(copyEntryValues$) }))
      if (sent) resolve(sent.result)
    })

    return () => (
      <>
        <DialogHeader
          title={text('COPY_ELEMENT_DIALOG.DUPLICATE_ELEMENT', { elementName: element.name })}
          submit={text('DETAILS_VIEW.ACTIONS.DUPLICATE')}
        />
        <DialogForm>
          {renderFailure()}
          <NameField value$={name$} autofocus={{ selectText: true }} />
          <TextField label={text('ELEMENT_SETTINGS.DESCRIPTION')} value$={description$} />
          <Checkbox value$={copyEntryValues$} isDisabled={!canCopyValues(element)}>
            {text('COPY_ELEMENT_DIALOG.COPY_VALUES')}
          </Checkbox>
        </DialogForm>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CopyElementDialog: typeof CopyElementDialog
  }
}
