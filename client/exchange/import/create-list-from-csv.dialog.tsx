import './import.css'
import { ObservableValue, peek, text } from '#client/core'
import { describeError } from '#client/shell'
import { Button, DialogContent, DialogHeader, defineDialog, FilesSelect, Notice, TextAreaField } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { exampleCsv } from './example'
import { csvTypes, readCsvFile } from './read-csv-file'

/** A new list from a file, from what somebody pastes, or from an example. What comes of it is shown before it is made. */
export const CreateListFromCsvDialog = defineDialog<{ workspace: Workspace }, List>(
  'CreateListFromCsvDialog',
  { size: 'medium', isForm: true, isWizard: true, submitOnEnter: false },
  ({ workspace$ }, scope, $dialog) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const csv$ = ObservableValue('')
    const isReading$ = ObservableValue(false)
    const problem$ = ObservableValue<string | undefined>(undefined)
    let fileName: string | undefined

    async function preview(): Promise<void> {
      const csvString = peek(csv$)
      if (!csvString.trim()) return problem$.setValue(text('IMPORT.NOTHING_GIVEN'))
      problem$.setValue(undefined)
      await dialogs.show(
        'CSVImportPreviewDialog',
        { csvString, fileName, workspace: peek(workspace$) },
        { containerKey: $dialog.containerKey },
      )
    }
    async function read(file: File): Promise<void> {
      if (peek(isReading$)) return
      isReading$.setValue(true)
      problem$.setValue(undefined)
      try {
        csv$.setValue(await readCsvFile(file))
        fileName = file.name
      } catch (error) {
        problem$.setValue(describeError(TavrikError.from(error)))
        return
      } finally {
        isReading$.setValue(false)
      }
      await preview()
    }
    function takeExample(): void {
      fileName = undefined
      csv$.setValue(exampleCsv(new Date(), Math.random))
    }
    // Only the preview makes the list. Nobody waits for it here: until this is done the dialog would take no other press.
    $dialog.setCloseHandler(({ isCancel, reasonToClose, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) reject()
      else void preview()
    })

    return () => (
      <>
        <DialogHeader
          title={scope.service('TavrikListImporters').CSV?.name ?? 'CSV'}
          submit={text('CSV_IMPORT.PREVIEW_BUTTON')}
        />
        <DialogContent>
          <div class="ui-stack tavrik-import__start">
            <FilesSelect
              accept={csvTypes}
              allowImages={false}
              onFilesSelected={([file]) => file instanceof File && void read(file)}
            />
            {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
            <TextAreaField label={text('IMPORT.OR_PASTE')} hint={text('IMPORT.PASTE_HINT')} value$={csv$} />
            <div>
              <Button kind="quiet" icon="sparkles" onPress={takeExample}>
                {text('IMPORT.EXAMPLE')}
              </Button>
            </div>
          </div>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateListFromCsvDialog: typeof CreateListFromCsvDialog
  }
}
