import '../import.css'
import { ObservableValue, peek, text } from '#client/core'
import { describeError, findLazyService } from '#client/shell'
import { DialogContent, defineDialog, Empty, ListRow, ListSection, Loaded, load } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { AsanaProject, AsanaService } from './asana-service'
import { getImporter } from './find-importer'
import { ImportHeader } from './import-header'

const reason = 'tavrik-create-list-from-asana-import-project'

/** Which project becomes a list. It shows in its folder at once, while the server fetches its tasks. */
export const CreateListFromAsanaDialog = defineDialog<{ workspace: Workspace }>(
  'CreateListFromAsanaDialog',
  { size: 'medium', isForm: true, isWizard: true, submitOnEnter: false },
  ({ workspace$ }, scope, $dialog) => {
    const { name: title } = getImporter(scope, 'ASANA')
    const events = scope.service('ApplicationEventBus')
    const { allListsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const openAsana = findLazyService(scope, 'AsanaService') as () => Promise<AsanaService>
    /** By project: the same at every attempt. One whose answer got lost has made the list all the same. */
    const uuids = new Map<string, string>()
    const project$ = ObservableValue<AsanaProject | undefined>(undefined)
    const workspaces = load(scope, async () =>
      (await openAsana()).getAsanaWorkspaces().catch(error => {
        void $dialog.cancel()
        throw error
      }),
    )

    async function importProject({ gid, name }: AsanaProject): Promise<boolean> {
      const { id: workspaceId, shortId } = peek(workspace$)
      const uuid = uuids.get(gid) ?? createUUID()
      uuids.set(gid, uuid)
      const placeholder = {
        list: { name, uuid, workspaceId, isBuilding: true, resourceType: 'project' } as List,
        user: undefined,
      }
      // An attempt whose answer got lost may have made it.
      const isThere = () =>
        Object.values(peek(allListsById$)).some(list => list?.uuid === uuid && list.id !== undefined)
      if (!isThere()) events.emit('tavrik-list-added', placeholder)
      try {
        await (await openAsana()).importAsana([{ gid, uuid }], shortId)
        return true
      } catch (error) {
        if (!isThere()) events.emit('tavrik-list-removed', placeholder)
        const reason = describeError(TavrikError.from(error))
        scope.service('ToastService').create({ type: 'error', title: reason, showOkayButton: true })
        return false
      }
    }
    $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
      if (isCancel || reasonToClose === $dialog.reasonsToClose.backButtonClicked) return reject()
      const project = peek(project$)
      if (project && (await importProject(project))) resolve(null)
    })

    return () => (
      <>
        <ImportHeader title={title} count={project$.getValue() ? 1 : 0} reason={reason} />
        <DialogContent>
          <Loaded
            of={workspaces}
            empty={
              <Empty icon="brand-asana" title={text('ASANA_IMPORT.EMPTY')} text={text('ASANA_IMPORT.EMPTY_TEXT')} />
            }
          >
            {all => (
              <div class="ui-stack">
                {all.map(workspace => (
                  <ListSection key={workspace.gid} header={workspace.name}>
                    {workspace.projects.map(project => (
                      <ListRow
                        key={project.gid}
                        icon="list"
                        title={project.name}
                        isSelected={project$.getValue()?.gid === project.gid}
                        onPress={() => project$.setValue(project)}
                      />
                    ))}
                  </ListSection>
                ))}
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
    CreateListFromAsanaDialog: typeof CreateListFromAsanaDialog
  }
}
