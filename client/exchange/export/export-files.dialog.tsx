import './export.css'
import { chunk } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { type PackingTree, TavrikZipService } from '#client/files'
import { Button, DialogContent, DialogFooter, defineDialog, Progress } from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { FilterTree } from '#shared/filters/filter-tree'

interface FilesInput {
  listId: number
  /** At the top of the archive, by their names. */
  includedFiles?: Readonly<Record<string, Uint8Array>>
  filter?: FilterTree | null
  includeDeprecatedEntries?: boolean
}

/** A cancelled export still ends these. */
const filesAtOnce = 5

/** Packs the files of a list's entries into one archive, which is its result. It begins when it opens. */
export const ExportFilesDialog = defineDialog<FilesInput, Blob>(
  'ExportFilesDialog',
  { size: 'small', isForm: false, showHeader: false },
  (props, scope, $dialog) => {
    const toasts = scope.service('ToastService')
    const files = scope.service('TavrikFileService')
    const progress$ = ObservableValue({ done: 0, total: 0 })
    const erroredFiles$ = ObservableValue<readonly StoredFile[]>([])
    const archive$ = ObservableValue<Blob | undefined>(undefined)
    let isCanceled = false

    $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
      const archive = peek(archive$)
      if (isSubmit && archive) resolve(archive)
      else if (!isSubmit && reasonToClose !== $dialog.reasonsToClose.clickOutside) {
        isCanceled = true
        reject()
      }
    })

    async function download(all: readonly StoredFile[]): Promise<Map<number, Uint8Array> | undefined> {
      const contents = new Map<number, Uint8Array>()
      for (const some of chunk(all, filesAtOnce)) {
        if (isCanceled || scope.isEnded) return undefined
        for (const file of some) {
          try {
            contents.set(file.id, new Uint8Array(await files.downloadFileAsArraybuffer({ file })))
          } catch (error) {
            console.warn(`${file.fileName} could not be downloaded`, error)
            erroredFiles$.setValue([...peek(erroredFiles$), file])
          }
          progress$.setValue({ done: peek(progress$).done + 1, total: all.length })
        }
      }
      return contents
    }
    async function run(): Promise<void> {
      const listId = peek(props.listId$)
      const filter = peek(props.filter$) ?? null
      const includeDeprecatedEntries = peek(props.includeDeprecatedEntries$) ?? false
      const byEntry = await scope
        .service('TavrikStore')
        .list({ id: listId })
        .loadExportedListFiles({ filter, includeDeprecatedEntries })
      const all = Object.values(byEntry).flatMap(fields => Object.values(fields).flatMap(named => Object.values(named)))
      if (!all.length) {
        toasts.create({
          type: 'warning',
          message: text('EXPORT_FILES_EMPTY'),
          showOkayButton: true,
          timeout: 'reading',
        })
        return $dialog.cancel()
      }
      progress$.setValue({ done: 0, total: all.length })
      const contents = await download(all)
      if (!contents) return
      const pack = (named: Readonly<Record<string, StoredFile>>): PackingTree =>
        Object.fromEntries(
          Object.entries(named).flatMap(([name, { id }]) => {
            const content = contents.get(id)
            return content ? [[safeName(name), content]] : []
          }),
        )
      const entries = Object.entries(byEntry).map(([entryId, fields]) => [
        entryId,
        Object.fromEntries(Object.entries(fields).map(([fieldId, named]) => [fieldId, pack(named)])),
      ])
      const archive = await TavrikZipService.zipAsync({
        ...peek(props.includedFiles$),
        [text('QUOTAS.FILES')]: { [text('QUOTAS.ENTRIES')]: Object.fromEntries(entries) },
      })
      if (isCanceled) return
      archive$.setValue(archive)
      if (!peek(erroredFiles$).length) await $dialog.submit()
    }
    run().catch(error => {
      if (isCanceled || scope.isEnded) return
      console.error(error)
      toasts.create({ type: 'error', message: text('EXPORT_FILES_FAILED'), showOkayButton: true })
      void $dialog.cancel()
    })

    const describe = ({ done, total }: { done: number; total: number }): string => {
      if (!total) return `${text('DOWNLOADING')}...`
      return done === total ? `${text('COMPRESSING')}...` : text('DOWNLOADING_FILE', { number: done, total })
    }
    return () => {
      const progress = progress$.getValue()
      const errored = erroredFiles$.getValue()
      const archive = archive$.getValue()
      const title = archive ? text('EXPORT_FILES.SOME_FAILED', { count: errored.length }) : describe(progress)
      return (
        <>
          <DialogContent>
            <div class="tavrik-export">
              <strong aria-live="polite">{title}</strong>
              {!archive && <Progress value={progress.total ? progress.done / progress.total : 0} label={title} />}
              {errored.length > 0 && (
                <ul class="tavrik-export__errored">
                  {errored.map(({ id, fileName }) => (
                    <li key={id} dir="auto">
                      {fileName}
                    </li>
                  ))}
                </ul>
              )}
            </div>
          </DialogContent>
          <DialogFooter>
            <Button onPress={() => void $dialog.cancel($dialog.reasonsToClose.cancelButtonClicked)}>
              {text('BUTTONS.CANCEL')}
            </Button>
            {archive && (
              <Button kind="primary" onPress={() => void $dialog.submit()}>
                {text('EXPORT_FILES.WITHOUT_THEM')}
              </Button>
            )}
          </DialogFooter>
        </>
      )
    }
  },
)

/** No name leads out of its folder. */
const safeName = (name: string) => name.replace(/[/\\]|^\.+$/g, '_')

declare module '#client/ui' {
  interface Dialogs {
    ExportFilesDialog: typeof ExportFilesDialog
  }
}
