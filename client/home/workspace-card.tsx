import { component, stateLink, text } from '#client/core'
import { PlaceCard } from '#client/lists'
import { countNews } from '#client/shell'
import { Count, ResourceIcon } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { type Contents, childrenByParent, contentsOf } from './contents'

/** "2 folders · 3 task lists" */
function summarize({ workspaceGroups, listGroups }: Contents): string {
  const parts = [
    ...workspaceGroups.map(({ resourceType, members }) =>
      text('WORKSPACE_COUNT', { count: members.length, workspaceType: resourceType }),
    ),
    ...listGroups.map(({ resourceType, members }) =>
      text('LIST_COUNT', { count: members.length, listType: resourceType }),
    ),
  ]
  return parts.join(' · ') || text('FOLDER_IS_EMPTY')
}

/** A workspace inside another one. */
export const WorkspaceCard = component<{ workspace: Workspace }>('tavrikWorkspaceCard', ({ workspace$ }, scope) => {
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const subtitle$ = scope.ComputedObservableValue(() => {
    const workspace = workspace$.getValue()
    if (!isWorkspaceFolder(workspace)) return undefined
    const all = scope.service('WorkspacesAndListsLiveCache').workspaces$.getValue()
    return summarize(
      contentsOf(
        workspace,
        childrenByParent(all.filter(({ parentWorkspaceId }) => parentWorkspaceId === workspace.id)),
      ),
    )
  })
  return () => {
    const workspace = workspace$.getValue()
    const news = countNews(scope, { workspaceId: workspace.id ?? -1 })
    return (
      <PlaceCard
        name={workspace.name}
        subtitle={subtitle$.getValue()}
        mark={news > 0 && <Count isNew value={news} />}
        tile={<ResourceIcon resource={workspace} resourceType="workspace" size="l" />}
        link={stateLink(scope, urls.getResourceState({ workspace }))}
        hasMenu
        makeMenu={() => dialogs.createDialog('WorkspaceContextMenuDialog', { workspace$ })}
      />
    )
  }
})
