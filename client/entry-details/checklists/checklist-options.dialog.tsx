/*
 * Edits a checklist's name and its hiding of checked items on local observables, and leaves
 * storing to the callbacks it was given. Saving and deleting both end in the close handler, which
 * tells them apart by the reason to close. Conversion to subentries goes past those callbacks: it
 * obtains the field, cancels the dialog and dispatches to the store itself.
 */
import { joinSentences, ObservableValue, peek, text } from '#client/core'
import { nameInSentence } from '#client/lists'
import {
  Button,
  Checkbox,
  DialogContent,
  DialogHeader,
  defineDialog,
  isConfirmed,
  load,
  TextField,
  withWholeInput,
} from '#client/ui'
import type { Checklist, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { TavrikElementcategories } from '#shared/elements/element-categories'
import { typeNameOf } from '#shared/entries/rules'

export interface ChecklistOptionsInput {
  checklist: Checklist
  listEntry: ListEntry
  list: List
  /** Whoever opens this stores the checklists. */
  updateChecklist: (modify: (checklist: Checklist) => Checklist) => Promise<unknown>
  deleteChecklist: () => Promise<unknown>
}

/**
 * Passed to `submit` by `remove` and compared in the close handler, so that a deletion isn't taken
 * for a save.
 */
const deletion = 'checklist-options-dialog-delete'

/** Name and look of a checklist, and what else can become of it. */
export const ChecklistOptionsDialog = withWholeInput(
  defineDialog<{ given: ChecklistOptionsInput }, null>(
    'ChecklistOptionsDialog',
    { size: 'small', isForm: true, submitOnEnter: true },
    ({ given$ }, scope, $dialog) => {
      // Read once, on opening: `checklist` stays as it was then, and the close handler compares
      // the edits with it.
      const { checklist, listEntry, list, updateChecklist, deleteChecklist } = peek(given$)
      const confirm = scope.service('TavrikConfirmService')
      const store = scope.service('TavrikStore')
      const { can } = scope.service('UserAccessService')
      const fields = load(scope, () => store.elements({ listId: listEntry.listId }).load())
      /** The new ones need a field in which they lie, and not everybody may make one. */
      const canConvert = () => {
        const state = fields.state$.getValue()
        // While the fields are loading, or if that fails, this is false and the right to create a
        // field decides alone.
        const hasField = state.at === 'loaded' && state.value.some(field => typeNameOf(field) === 'Subentries')
        return hasField || can('CREATE_LIST_ELEMENT', { listId: listEntry.listId })
      }
      // A missing flag counts as false, so saving an untouched dialog doesn't look like a change.
      const wasHidden = checklist.shouldCheckedItemsBeHidden === true
      const checklistName$ = ObservableValue(checklist.name)
      const shouldCheckedItemsBeHidden$ = ObservableValue(wasHidden)

      $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
        // Has to come before the fields are read: edits to a checklist that is being deleted are
        // dropped. If the deletion fails, `resolve` isn't reached.
        if (reasonToClose === deletion) {
          await deleteChecklist()
          return resolve(null)
        }
        // A click outside counts as cancelling too, but goes on to save; other ways of cancelling
        // discard the edits.
        if (isCancel && reasonToClose !== reasonsToCloseDialog.clickOutside) return reject()
        // A blank name keeps the old one: "  " trims to "", which falls back to `checklist.name`,
        // while " Shopping " becomes "Shopping".
        const name = peek(checklistName$).trim() || checklist.name
        const shouldCheckedItemsBeHidden = peek(shouldCheckedItemsBeHidden$)
        // Lays just these two values over the checklist that the caller passes in, so items
        // changed while the dialog was open aren't replaced by the copy from its opening.
        if (name !== checklist.name || shouldCheckedItemsBeHidden !== wasHidden)
          await updateChecklist(present => ({ ...present, name, shouldCheckedItemsBeHidden }))
        return resolve(null)
      })
      async function remove(): Promise<void> {
        const question = {
          title: text('CHECKLIST_DELETE_CONFIRMATION.TITLE'),
          text: text('CHECKLIST_DELETE_CONFIRMATION.TEXT'),
        }
        // Asks only if there are items to lose: with none the checklist goes at once, with three
        // the answer must be yes.
        if (checklist.items?.length && !(await isConfirmed(confirm.confirmDelete(question)))) return
        void $dialog.submit(deletion)
      }
      async function convertToSubentries(): Promise<void> {
        const names = { entryNamePlural: nameInSentence(list, 2) }
        const question = {
          title: text('CONVERT_CHECKLIST_TO_SUBENTRIES', names),
          text: joinSentences([
            text('CONFIRM_CONVERTING_CHECKLIST_TO_SUBENTRIES', names),
            listEntry.occurrence && text('RECURRENCE.SUBENTRIES_STAY', { field: text('ELEMENTCATEGORIES.SUBENTRIES') }),
            text('BULK_OPERATIONS.CANT_BE_UNDONE'),
          ]),
        }
        if (!(await isConfirmed(confirm.confirm(question)))) return
        // The order matters: the dispatch needs the field's uuid, and if obtaining that fails, the
        // dialog hasn't been cancelled and nothing is converted.
        const convert = async () => {
          const { uuid } = await scope
            .service('ListElementGenerator')
            .getOrCreateSubentriesElementForList({ list, elementcategories: TavrikElementcategories })
          await $dialog.cancel()
          const entry = store.entry({ listId: listEntry.listId, uuid: listEntry.uuid })
          await store.dispatch(
            entry.convertChecklistToSubentries({ listElementUuid: uuid, checklistUuid: checklist.uuid }),
          )
        }
        const title = text('CONVERTING_CHECKLIST_TO_SUBENTRIES')
        // The spinner is handed the promise of a conversion already running, which outlasts the
        // dialog.
        await scope.service('ToastService').createSpinner(convert(), { title })
      }
      return () => (
        <>
          <DialogHeader title={text('DETAILS_VIEW.CHECKLIST.DEFAULT_NAME')} submit={text('BUTTONS.SAVE')} />
          <DialogContent class="tavrik-checklist-options">
            <TextField label={text('CHECKLIST.NAME')} value$={checklistName$} />
            <Checkbox value$={shouldCheckedItemsBeHidden$}>{text('CHECKLIST.HIDE_CHECKED')}</Checkbox>
            {canConvert() && (
              <Button kind="quiet" icon="subtask" onPress={convertToSubentries}>
                {text('CONVERT_CHECKLIST_TO_SUBENTRIES', { entryNamePlural: nameInSentence(list, 2) })}
              </Button>
            )}
            <Button kind="quiet-danger" icon="trash" onPress={() => void remove()}>
              {text('CHECKLIST.DELETE')}
            </Button>
          </DialogContent>
        </>
      )
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    ChecklistOptionsDialog: typeof ChecklistOptionsDialog
  }
}
