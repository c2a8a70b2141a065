import '../import.css'
import { ObservableValue, peek, text } from '#client/core'
import { describeError, findLazyService } from '#client/shell'
import { CheckboxRow, DialogContent, defineDialog, Empty, ListSection, Loaded, load } from '#client/ui'
import type { MSTodoGroup } from '#contract/list-exchange'
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { ChooseLists, noneChosen } from './choose-lists'
import { getImporter } from './find-importer'
import { ImportHeader } from './import-header'
import type { MSTodoService } from './ms-todo-service'

const reason = 'tavrik-mstodo-import'

/** Which folders become lists: of the given workspace, or without one of a new one for each group. */
export const MSTodoImportDialog = defineDialog<{ workspace?: Workspace | null }>(
  'MSTodoImportDialog',
  { size: 'medium', isForm: true, isWizard: true, submitOnEnter: false },
  ({ workspace$ }, scope, $dialog) => {
    const { name: title } = getImporter(scope, 'MS_TODO')
    const openService = findLazyService(scope, 'MSTodoService') as () => Promise<MSTodoService>
    const chosen$ = noneChosen()
    const excludesCompleted$ = ObservableValue(true)
    let token = ''
    let groups: readonly MSTodoGroup[] = []
    /** By folder and group: the same at every attempt. One whose answer got lost has made the lists all the same. */
    const uuids = new Map<string, string>()
    function uuidOf({ id }: { id: string }): string {
      const uuid = uuids.get(id) ?? createUUID()
      uuids.set(id, uuid)
      return uuid
    }
    async function connect(): Promise<readonly MSTodoGroup[]> {
      const service = await openService()
      token ||= await service.getAccessToken()
      groups = await service.getImportData({ token })
      return groups
    }
    const loaded = load(scope, () =>
      connect().catch(error => {
        void $dialog.cancel()
        throw error
      }),
    )

    async function importChosen(): Promise<void> {
      const service = await openService()
      const workspace = peek(workspace$)
      const options = { token, includeCompletedTasks: !peek(excludesCompleted$) }
      const withUuids = groups.map(group => ({
        ...group,
        uuid: uuidOf(group),
        folders: group.folders
          .filter(({ id }) => peek(chosen$).has(id))
          .map(folder => ({ ...folder, uuid: uuidOf(folder) })),
      }))
      if (workspace) {
        const folders = withUuids.flatMap(group => group.folders)
        await service.importFolders({ ...options, workspaceShortId: workspace.shortId ?? workspace.id, folders })
      } else await service.importGroups({ ...options, groups: withUuids.filter(({ folders }) => folders.length > 0) })
    }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      if (reasonToClose !== reason || !peek(chosen$).size) return
      try {
        await importChosen()
        resolve(null)
      } catch (error) {
        const why = describeError(TavrikError.from(error))
        scope.service('ToastService').create({ type: 'error', title: why, showOkayButton: true })
      }
    })

    return () => (
      <>
        <ImportHeader title={title} count={chosen$.getValue().size} reason={reason} />
        <DialogContent>
          <Loaded of={loaded} empty={<Empty icon="list" title={text('MS_TODO_IMPORT.EMPTY')} />}>
            {all => (
              <div class="tavrik-import__start">
                <ListSection>
                  <CheckboxRow title={text('IMPORT.WITHOUT_COMPLETED')} value$={excludesCompleted$} />
                </ListSection>
                <ChooseLists groups={all.map(group => ({ ...group, lists: group.folders }))} chosen$={chosen$} />
              </div>
            )}
          </Loaded>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    MSTodoImportDialog: typeof MSTodoImportDialog
  }
}
