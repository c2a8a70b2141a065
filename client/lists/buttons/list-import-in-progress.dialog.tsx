import { text } from '#client/core'
import { Button, DialogContent, DialogHeader, defineDialog, Empty } from '#client/ui'
import type { List } from '#contract/lists'
import { rightsOnList } from '../commands'

/** Opens instead of a list whose entries are still coming. An import that hangs ends with its list. */
export const ListImportInProgressDialog = defineDialog<{ list: List }>(
  'ListImportInProgressDialog',
  { size: 'small', isForm: false },
  ({ list$ }, scope, $dialog) => {
    async function deleteList(): Promise<void> {
      if (await scope.service('ListActionsService').deleteList(list$.getValue())) await $dialog.submit()
    }
    return () => (
      <>
        <DialogHeader title={text('LIST_IMPORT_IN_PROGRESS_DIALOG.HEADING')} />
        <DialogContent>
          <Empty icon="hourglass" title={list$.getValue().name} text={text('PLACES.IMPORT_TEXT')}>
            {rightsOnList(scope, list$.getValue()).canDelete && (
              <Button kind="quiet-danger" onPress={deleteList}>
                {text('PLACES.DELETE_LIST')}
              </Button>
            )}
          </Empty>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListImportInProgressDialog: typeof ListImportInProgressDialog
  }
}
