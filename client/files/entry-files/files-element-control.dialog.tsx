import { ObservableValue, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { FilesRows } from './files-rows'

interface FilesInput {
  list: List
  entry: ListEntry
  element: ListElement
  isReadOnly?: boolean
}

/** The files of one field, for where a cell has no room for them. */
export const FilesElementControlDialog = defineDialog<FilesInput>(
  'FilesElementControlDialog',
  { isForm: false },
  ({ entry$: given$, element$, isReadOnly$ }, scope) => {
    const given = given$.getValue()
    const entry$ = ObservableValue(given)
    const { listId, uuid } = given
    scope.own(
      scope
        .service('TavrikStore')
        .entry({ listId, uuid })
        .subscribe(entry => entry && entry$.setValue(entry)),
    )
    const readOnly$ = scope.ComputedObservableValue(() => isReadOnly$.getValue() ?? false)
    return () => (
      <>
        <DialogHeader title={text('ELEMENTCATEGORIES.FILES')} />
        <DialogContent>
          <FilesRows element$={element$} entry$={entry$} readOnly$={readOnly$} openFileUploadIfEmpty />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    FilesElementControlDialog: typeof FilesElementControlDialog
  }
}
