import '../import.css'
import { ObservableValue, peek, text } from '#client/core'
import { describeError, findLazyService } from '#client/shell'
import { CheckboxRow, DialogContent, defineDialog, FileInput, FilesSelect, Icon, ListSection } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { ChooseLists, noneChosen } from './choose-lists'
import { getImporter } from './find-importer'
import { ImportHeader } from './import-header'
import { groupLists, readLists, withoutCompleted } from './wunderlist-file'
import type { WunderlistList, WunderlistService } from './wunderlist-service'

const reason = 'tavrik-wunderlist-import'
const accept = 'application/json'

/** Lists from an export file, which is read on the device. */
export const WunderlistImportDialog = defineDialog<{ workspace?: Workspace | null }>(
  'WunderlistImportDialog',
  { size: 'medium', isForm: true, isWizard: true, submitOnEnter: false },
  ({ workspace$ }, scope, $dialog) => {
    const { name: title } = getImporter(scope, 'WUNDERLIST')
    const toasts = scope.service('ToastService')
    const openService = findLazyService(scope, 'WunderlistService') as () => Promise<WunderlistService>
    const file$ = ObservableValue<File | undefined>(undefined)
    const isReading$ = ObservableValue(false)
    const lists$ = ObservableValue<readonly WunderlistList[]>([])
    const chosen$ = noneChosen()
    const excludesCompleted$ = ObservableValue(true)
    const tell = (reason: string) => toasts.create({ type: 'error', title: reason, showOkayButton: true })

    /** What another file had stays until this one is read. */
    async function take(file: File): Promise<void> {
      isReading$.setValue(true)
      try {
        const lists = readLists(await file.text())
        file$.setValue(file)
        chosen$.setValue(new Set())
        lists$.setValue(lists)
      } catch (error) {
        tell((error as Error).message)
      } finally {
        isReading$.setValue(false)
      }
    }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      const chosen = peek(lists$).filter(({ id }) => peek(chosen$).has(String(id)))
      if (reasonToClose !== reason || !chosen.length) return
      const wunderlistData = peek(excludesCompleted$) ? chosen.map(withoutCompleted) : chosen
      const workspaceAllId = peek(workspace$)?.id
      try {
        const service = await openService()
        await (workspaceAllId === undefined
          ? service.importFolders({ wunderlistData })
          : service.importLists({ workspaceAllId, wunderlistData }))
        resolve(null)
      } catch (error) {
        tell(describeError(TavrikError.from(error)))
      }
    })

    const renderFile = (file: File) => (
      <div class="ui-attachment">
        <span class="ui-tile ui-tile--l" data-color="amber">
          <Icon name="star" />
        </span>
        <span class="ui-attachment__main">
          <span class="ui-attachment__title ui-truncate">
            {file.name} ({scope.service('TavrikFileService').formatFileSize(file.size)})
          </span>
        </span>
        <FileInput accept={`${accept},.json`} size="s" onChange={([chosen]) => chosen && void take(chosen)}>
          {text('IMPORT.OTHER_FILE')}
        </FileInput>
      </div>
    )
    return () => {
      const file = file$.getValue()
      return (
        <>
          <ImportHeader title={title} count={chosen$.getValue().size} reason={reason} />
          <DialogContent>
            {file ? (
              <div class="tavrik-import__start" aria-busy={isReading$.getValue()}>
                {renderFile(file)}
                <ListSection>
                  <CheckboxRow title={text('IMPORT.WITHOUT_COMPLETED')} value$={excludesCompleted$} />
                </ListSection>
                <ChooseLists groups={groupLists(lists$.getValue())} chosen$={chosen$} />
              </div>
            ) : (
              <div class="tavrik-import__start">
                <FilesSelect
                  accept={accept}
                  allowImages={false}
                  onFilesSelected={([chosen]) => chosen instanceof File && void take(chosen)}
                />
                <p class="ui-field__hint">{text('WUNDERLIST_IMPORT.WHICH_FILE')}</p>
              </div>
            )}
          </DialogContent>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WunderlistImportDialog: typeof WunderlistImportDialog
  }
}
