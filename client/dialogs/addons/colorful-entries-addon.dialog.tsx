import { ObservableValue, peek, text } from '#client/core'
import { makeSending } from '#client/shell'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Empty,
  Field,
  Form,
  Loaded,
  load,
  makeForm,
  Select,
} from '#client/ui'
import type { List } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { listAddons } from '#shared/formats/addons'
import type { ColorfulEntriesSettings } from '#shared/lists/colorful-entries'
import { followList } from './follow-list'
import { RemoveAddonRow } from './remove-row'

/** Gives the entries of a list the colours of their labels in one field. */
export const ColorfulEntriesAddonDialog = defineDialog<{ list: List }>(
  'ColorfulEntriesAddonDialog',
  { size: 'small', isForm: true },
  (props, scope, $dialog) => {
    const list$ = followList(scope, props.list$)
    const store = scope.service('TavrikStore')
    const listId = peek(list$).id
    const held = peek(list$).settings?.colorfulEntries as ColorfulEntriesSettings | null | undefined
    const selectedUuid$ = ObservableValue<string | undefined>(held?.categoriesElementUuid)
    const fields = load(scope, async () => {
      const elements = (await store.elements({ listId }).load()).filter(element => typeNameOf(element) === 'Categories')
      if (!elements.some(({ uuid }) => uuid === peek(selectedUuid$))) selectedUuid$.setValue(elements[0]?.uuid)
      return elements
    })
    const form = makeForm(scope)
    const { send, renderFailure } = makeSending(scope)

    $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
      const categoriesElementUuid = peek(selectedUuid$)
      const isPassedBy = reasonToClose === $dialog.reasonsToClose.backButtonClicked
      // Whoever has only looked switches nothing on.
      if (!isSubmit || (isPassedBy && !(held && categoriesElementUuid))) return reject()
      if (!categoriesElementUuid) return
      const isSame = categoriesElementUuid === held?.categoriesElementUuid
      const update = store.list({ id: listId }).update({ settings: { colorfulEntries: { categoriesElementUuid } } })
      if (isSame || (await send(update, { needsServer: false }))) resolve(null)
    })

    return () => (
      <>
        <DialogHeader title={text('LIST_ADD_ONS.COLORFUL_ENTRIES.NAME')} submit={text('BUTTONS.SAVE')} />
        <DialogContent>
          <Form of={form} onSubmit={() => $dialog.submit()}>
            {renderFailure()}
            <Loaded of={fields} empty={<Empty icon="tag" title={text('LIST_ADD_ONS.COLORFUL_ENTRIES.NO_FIELD')} />}>
              {elements => (
                <Field label={text('LIST_ADD_ONS.COLORFUL_ENTRIES.FIELD')}>
                  <Select
                    value$={selectedUuid$}
                    options={elements.map(({ uuid, name }) => ({ value: uuid as string | undefined, title: name }))}
                  />
                </Field>
              )}
            </Loaded>
          </Form>
          <RemoveAddonRow list$={list$} id={listAddons.COLORFUL_ENTRIES.id} />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ColorfulEntriesAddonDialog: typeof ColorfulEntriesAddonDialog
  }
}
