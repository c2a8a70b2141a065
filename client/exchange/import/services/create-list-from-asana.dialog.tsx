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
    const openAsana = findLazyService(scope, 'AsanaService') as () => Promise<AsanaService>
    const project$ = ObservableValue<AsanaProject | undefined>(undefined)
    const workspaces = load(scope, async () =>
      (await openAsana()).getAsanaWorkspaces().catch(error => {
        void $dialog.cancel()
        throw error
      }),
    )

    async function importProject({ gid, name }: AsanaProject): Promise<boolean> {
      const { id: workspaceId, shortId } = peek(workspace$)
      const uuid = createUUID()
      const placeholder = {
        list: { name, uuid, workspaceId, isBuilding: true, resourceType: 'project' } as List,
        user: undefined,
      }
      events.emit('tavrik-list-added', placeholder)
      try {
        await (await openAsana()).importAsana([{ gid, uuid }], shortId)
        return true
      } catch (error) {
        events.emit('tavrik-list-removed', placeholder)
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
