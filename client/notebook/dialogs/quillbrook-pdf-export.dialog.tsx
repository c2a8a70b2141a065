import { type Observable, peek, sanitizeHtml, text } from '#client/core'
import {
  Button,
  DialogContent,
  DialogFooter,
  DialogHeader,
  defineDialog,
  ListRow,
  ListSection,
  Loaded,
  load,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { Workspace } from '#contract/lists'
import { depthOf } from '#shared/notebook/outline'

interface PdfExportInput {
  workspace$: Observable<Workspace | undefined>
  /** The page, or one of its blocks. */
  entry: ListEntry
}

/** A page with all of its blocks as a file, to be saved or printed. */
export const QuillbrookPDFExportDialog = defineDialog<PdfExportInput>(
  'QuillbrookPDFExportDialog',
  { size: 'small', isForm: false },
  ({ workspace$, entry$ }, scope, $dialog) => {
    const entries = scope.service('QuillbrookEntriesService')
    const files = scope.service('TavrikFileService')
    const page = peek(entry$)
    const title = entries.plainTextOf(page) || text('UNTITLED_PAGE')
    const filename = `${title.replace(/[\\/:*?"<>|\p{Cc}]/gu, ' ').slice(0, 100)}.pdf`
    $dialog.setCloseHandler(({ reject }) => reject())

    async function write(): Promise<Blob> {
      // What was typed just before is part of it.
      const [{ writePdf }] = await Promise.all([
        import('./write-pdf'),
        scope.service('TavrikStore').whenChangesAreNoted(),
      ])
      const byUuid = peek(entries.connectedListEntriesByUuid$)
      const keys = peek(entries.keys$)
      const below = peek(entries.descendentsPerEntry$).get(page.uuid) ?? []
      const start = depthOf(page, keys)
      const blocks = await Promise.all(
        [page.uuid, ...below]
          .flatMap(uuid => byUuid.get(uuid) ?? [])
          .map(async listEntry => ({
            depth: depthOf(listEntry, keys) - start,
            html: await sanitizeHtml(entries.getHtmlTitleForListEntry({ listEntry })),
          })),
      )
      return writePdf(title, blocks)
    }
    const file = load(scope, write)
    const isReady = () => file.state$.getValue().at === 'loaded'
    const withFile = (use: (given: { blob: Blob; filename: string }) => unknown) => () => {
      const state = peek(file.state$)
      return state.at === 'loaded' ? use({ blob: state.value, filename }) : undefined
    }
    return () => (
      <>
        <DialogHeader title={text('NOTEBOOK.EXPORT_PDF')} />
        <DialogContent>
          <Loaded of={file}>
            {() => (
              <ListSection>
                <ListRow icon="file-type-pdf" title={filename} subTitle={workspace$.getValue()?.name} />
              </ListSection>
            )}
          </Loaded>
        </DialogContent>
        <DialogFooter>
          <Button icon="printer" disabled={!isReady()} onPress={withFile(files.printBlob)}>
            {text('NOTEBOOK.PRINT')}
          </Button>
          <Button kind="primary" icon="download" disabled={!isReady()} onPress={withFile(files.downloadBlob)}>
            {text('NOTEBOOK.DOWNLOAD')}
          </Button>
        </DialogFooter>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    QuillbrookPDFExportDialog: typeof QuillbrookPDFExportDialog
  }
}
