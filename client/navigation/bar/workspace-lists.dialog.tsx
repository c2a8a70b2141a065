import { ignoreCancel, ObservableValue, stateLink, text } from '#client/core'
import {
  DialogContent,
  defineDialog,
  findDialog,
  ListRow,
  ListSection,
  ResourceIcon,
  List as Rows,
  SearchField,
} from '#client/ui'

interface WorkspaceListsInput {
  workspaceId: number
  /** The open one. */
  selectedListId?: number
}

/** More than these are searched rather than read. */
const glance = 10

/** From an open list to the others of its folder. */
export const WorkspaceListsDialog = defineDialog<WorkspaceListsInput>(
  'WorkspaceListsDialog',
  { isForm: false, size: 'small', showHeader: false, title: () => text('NAVIGATION.WORKSPACES') },
  ({ workspaceId$, selectedListId$ }, scope, $dialog) => {
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const urls = scope.service('TavrikUrlService')
    const create = findDialog(scope, 'CreateResourceDialog')
    const settings = findDialog(scope, 'WorkspaceDialog')
    const query$ = ObservableValue('')
    const leaveFor = (open: () => { open(): Promise<unknown> }) => () =>
      void $dialog.submit().then(() => open().open().catch(ignoreCancel))

    return () => {
      const workspaceId = workspaceId$.getValue()
      const workspace = allWorkspacesById$.getValue()[workspaceId]
      if (!workspace) return null
      const lists = workspace.lists ?? []
      const query = query$.getValue().trim().toLocaleLowerCase()
      const canCreate = hasPermissionsInResource({ workspaceId, permissions: ['createListsInWorkspace'] })
      return (
        <DialogContent>
          <Rows>
            {lists.length > glance && <SearchField value$={query$} placeholder={text('GLOBAL_SEARCH.SEARCH')} />}
            <ListSection header={<span dir="auto">{workspace.name}</span>}>
              {lists
                .filter(({ name }) => name.toLocaleLowerCase().includes(query))
                .map(list => {
                  const { href, onClick } = stateLink(scope, urls.getResourceState({ list }))
                  return (
                    <ListRow
                      key={list.uuid}
                      left={<ResourceIcon resource={list} resourceType="list" />}
                      title={list.name}
                      href={href}
                      isSelected={list.id === selectedListId$.getValue()}
                      onPress={event => {
                        onClick(event)
                        void $dialog.submit()
                      }}
                    />
                  )
                })}
            </ListSection>
            <ListSection>
              {canCreate && create && (
                <ListRow icon="plus" title={text('BUTTONS.CREATE')} onPress={leaveFor(() => create({ workspace }))} />
              )}
              {settings && (
                <ListRow
                  icon="settings"
                  title={text('BUTTONS.SETTINGS')}
                  onPress={leaveFor(() => settings({ workspace }))}
                />
              )}
            </ListSection>
          </Rows>
        </DialogContent>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceListsDialog: typeof WorkspaceListsDialog
  }
}
