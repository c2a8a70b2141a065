import { component, peek, text } from '#client/core'
import { type DialogOptions, DialogToggle, ListRow, ListSection, ResourceIcon } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { Administered } from '../administer'
import { Rows } from '../more'

interface PlaceRowsProps {
  workspaces: readonly Workspace[]
  lists: readonly List[]
  /** What stands at the end of a row. */
  describe?: (place: { roleId?: string }) => string | undefined
  subtitleOf?: (workspace: Workspace) => string | undefined
  given: Administered
  containerKey: string | undefined
  /** Where they open, if not as the next page. */
  beside?: () => DialogOptions
}

/** Workspaces and lists of the organization. Each opens its own page of the administration. */
export const PlaceRows = component<PlaceRowsProps>('tavrikOrganizationWorkspaceResources', (props, scope) => {
  const { workspaces$, lists$, describe, subtitleOf, given$, containerKey$ } = props
  const dialogs = scope.service('TavrikUiDialogService')
  const beside = () => props.beside?.() ?? { containerKey: peek(containerKey$) }
  const opensWorkspace = (workspaceId: number) => () =>
    dialogs.createDialog('OrganizationWorkspaceResourceDialog', { ...peek(given$), workspaceId }, beside())
  const opensList = (listId: number) => () =>
    dialogs.createDialog('OrganizationListResourceDialog', { ...peek(given$), listId }, beside())
  return () => {
    const [workspaces, lists] = [workspaces$.getValue(), lists$.getValue()]
    return (
      <>
        {workspaces.length > 0 && (
          <ListSection header={text('WORKSPACES', { workspaceType: 'folder' })}>
            <Rows
              rows={workspaces.map(workspace => (
                <DialogToggle key={workspace.id} opens={opensWorkspace(workspace.id as number)}>
                  <ListRow
                    tag="button"
                    left={<ResourceIcon resource={workspace} resourceType="workspace" />}
                    title={workspace.name}
                    subTitle={subtitleOf(workspace)}
                    right={describe(workspace as { roleId?: string })}
                    opens="page"
                  />
                </DialogToggle>
              ))}
            />
          </ListSection>
        )}
        {lists.length > 0 && (
          <ListSection header={text('LISTS', { listType: 'other' })}>
            <Rows
              rows={lists.map(list => (
                <DialogToggle key={list.id} opens={opensList(list.id as number)}>
                  <ListRow
                    tag="button"
                    left={<ResourceIcon resource={list} resourceType="list" />}
                    title={list.name}
                    right={describe(list as { roleId?: string })}
                    opens="page"
                  />
                </DialogToggle>
              ))}
            />
          </ListSection>
        )}
      </>
    )
  }
})
