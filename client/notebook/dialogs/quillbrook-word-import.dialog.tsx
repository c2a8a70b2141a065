import { ObservableValue, peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, FilesSelect, Notice, type SelectedFile, Spinner } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { uploadToEntry } from './upload-to-entry'

interface WordImportInput {
  /** The block that gets the text. The pictures are stored with it. */
  listEntry: ListEntry
  filesElement: ListElement
}
const wordType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** Answers with what a Word file says, as markdown. */
export const QuillbrookWordImportDialog = defineDialog<WordImportInput, string>(
  'QuillbrookWordImportDialog',
  { size: 'small', isForm: false },
  ({ listEntry$ }, scope, $dialog) => {
    const isBusy$ = ObservableValue(false)
    const problem$ = ObservableValue<string | undefined>(undefined)
    $dialog.setCloseHandler(({ reject }) => reject())

    async function read(file: File): Promise<string> {
      const { readWordFile } = await import('./read-word-file')
      const markdown = await scope
        .service('TextfieldControlService')
        .convertRichText(await readWordFile(file), 'html', 'markdown')
      return scope.service('MarkdownService').uploadAndReplaceInlinedImages({
        text: markdown,
        async uploadFile(picture) {
          const [stored] = await uploadToEntry(scope, peek(listEntry$), [picture])
          if (!stored) throw new Error('The picture was not stored')
          return stored
        },
      })
    }
    async function take([file]: readonly SelectedFile[]): Promise<void> {
      if (!(file instanceof File)) return
      isBusy$.setValue(true)
      problem$.setValue(undefined)
      try {
        const markdown = (await read(file)).trim()
        if (markdown) await $dialog.finish(markdown)
        else problem$.setValue(text('NOTEBOOK.WORD.EMPTY', { name: file.name }))
      } catch (error) {
        console.error('A Word file could not be read', error)
        problem$.setValue(text('NOTEBOOK.WORD.FAILED', { name: file.name }))
      } finally {
        isBusy$.setValue(false)
      }
    }
    return () => (
      <>
        <DialogHeader title={text('IMPORT_WORD_FILE')} />
        <DialogContent>
          {problem$.getValue() && <Notice kind="error">{problem$.getValue()}</Notice>}
          {isBusy$.getValue() ? (
            <Spinner />
          ) : (
            <FilesSelect accept={wordType} onFilesSelected={files => void take(files)} />
          )}
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    QuillbrookWordImportDialog: typeof QuillbrookWordImportDialog
  }
}
