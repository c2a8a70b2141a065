import { groupBy, sortBy } from 'es-toolkit'
import { component, peek, text } from '#client/core'
import { type DialogOptions, DialogToggle, ListRow, ListSection, ResourceIcon } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { getResourceType } from '#shared/lists/resource-types'
import type { AdministeredOrganization } from '../administer'
import { Rows } from '../more'
import { makePlaceDescriptions } from './describe-places'

interface PlaceRowsProps {
  workspaces: readonly Workspace[]
  lists: readonly List[]
  /** What stands at the end of a row. */
  describe?: (place: { roleId?: string }) => string | undefined
  /** All of them lie in the workspace that is open. */
  isInside?: boolean
  given: AdministeredOrganization
  containerKey: string | undefined
  /** Where they open, if not as the next page. */
  beside?: () => DialogOptions
}

/** The order of the kinds; others follow. */
const kinds = {
  workspace: ['agency', 'folder', 'viewContainer', 'document', 'groupChat', 'notebook'],
  list: ['project', 'taskList', 'database'],
}
const inKinds = <Place extends Workspace | List>(kind: keyof typeof kinds, places: readonly Place[]) =>
  sortBy(Object.entries(groupBy(places, getResourceType)), [
    ([type]) => (kinds[kind].indexOf(type) + kinds[kind].length + 1) % (kinds[kind].length + 1),
  ])
const ownNames = { groupChat: 'ADMINISTRATION.CHATS', notebook: 'ADMINISTRATION.NOTEBOOKS' } as const
const nameWorkspaces = (workspaceType: string) =>
  Object.hasOwn(ownNames, workspaceType)
    ? text(ownNames[workspaceType as keyof typeof ownNames])
    : text('WORKSPACES', { workspaceType })

/** Workspaces and lists of the organization, by what they are. Each opens its own page of the administration. */
export const PlaceRows = component<PlaceRowsProps>('tavrikOrganizationWorkspaceResources', (props, scope) => {
  const { workspaces$, lists$, describe, isInside$, given$, containerKey$ } = props
  const { describeWorkspace, describeList, nameWorkspaceOf } = makePlaceDescriptions(scope, peek(given$).resources$)
  const dialogs = scope.service('TavrikUiDialogService')
  const beside = () => props.beside?.() ?? { containerKey: peek(containerKey$) }
  const opensWorkspace = (workspaceId: number) => () =>
    dialogs.createDialog('OrganizationWorkspaceResourceDialog', { ...peek(given$), workspaceId }, beside())
  const opensList = (listId: number) => () =>
    dialogs.createDialog('OrganizationListResourceDialog', { ...peek(given$), listId }, beside())
  return () => (
    <>
      {inKinds('workspace', workspaces$.getValue()).map(([type, workspaces]) => (
        <ListSection key={type} header={nameWorkspaces(type)}>
          <Rows
            rows={workspaces.map(workspace => (
              <DialogToggle key={workspace.id} opens={opensWorkspace(workspace.id)}>
                <ListRow
                  tag="button"
                  left={<ResourceIcon resource={workspace} resourceType="workspace" />}
                  title={workspace.name}
                  subTitle={describeWorkspace(workspace)}
                  right={describe(workspace as { roleId?: string })}
                  opens="page"
                />
              </DialogToggle>
            ))}
          />
        </ListSection>
      ))}
      {inKinds('list', lists$.getValue()).map(([type, lists]) => (
        <ListSection key={type} header={text('LISTS', { listType: type })}>
          <Rows
            rows={lists.map(list => (
              <DialogToggle key={list.id} opens={opensList(list.id)}>
                <ListRow
                  tag="button"
                  left={<ResourceIcon resource={list} resourceType="list" />}
                  title={list.name}
                  subTitle={isInside$.getValue() ? describeList(list) : nameWorkspaceOf(list)}
                  right={describe(list as { roleId?: string })}
                  opens="page"
                />
              </DialogToggle>
            ))}
          />
        </ListSection>
      ))}
    </>
  )
})
