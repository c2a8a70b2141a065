import { component, stateLink, tavrikIsOnMobile, text } from '#client/core'
import { ListBadge, pathOfWorkspace, rightsOnWorkspace } from '#client/lists'
import { Button, DialogToggle, type MenuItems, ResourceIcon, Sortable } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { CreateCard, cardsClass, Section } from '../frame'
import { WorkspaceCard } from '../workspace-card'
import { dropzoneClass, type ListDrags, reorder } from './list-drags'

interface FolderSectionProps {
  /** During a search it holds only the lists that were found. */
  workspace: Workspace
  /** The workspaces in it. */
  inside?: readonly Workspace[]
  drags: ListDrags
}

export const sectionIdOf = (workspaceId: unknown): string => `tavrik-home-workspace-${workspaceId}`

/** One folder with the cards of its lists. */
export const FolderSection = component<FolderSectionProps>(
  'tavrikHomeScreenWorkspaceLists',
  ({ workspace$, inside$, drags$ }, scope) => {
    const dialogs = scope.service('TavrikUiDialogService')
    const urls = scope.service('TavrikUrlService')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const hasCreateCard = scope.service('appConfig').get('tavrikHomeScreenWorkspaceLists.showCreateListButton')

    /** Where it lies, where that is not plain. */
    const place$ = scope.ComputedObservableValue(() => {
      const [{ parentWorkspaceId, organizationId }, known] = [workspace$.getValue(), allWorkspacesById$.getValue()]
      const isOneOfMany = scope.service('SelectedOrganizationService').isAllOrganizationsEnabled()
      const organization = isOneOfMany
        ? scope.service('TavrikOrganizationService').organizationsById$.getValue()[organizationId ?? Number.NaN]
        : undefined
      return [organization?.name, pathOfWorkspace(known[parentWorkspaceId ?? Number.NaN], known)]
        .filter(Boolean)
        .join(' / ')
    })

    /** What a drag does, for fingers and for whoever would rather not drag. */
    function getMoves(list: List): MenuItems {
      const workspace = workspace$.getValue()
      const { lists = [] } = workspace
      const at = lists.findIndex(({ uuid }) => uuid === list.uuid)
      if (!rightsOnWorkspace(scope, workspace).canReorder) return []
      return [
        at > 0 && {
          title: text('NAVIGATION.MOVE_UP'),
          icon: 'arrow-up',
          onPress: () => reorder(scope, list, lists[at - 2]),
        },
        at < lists.length - 1 && {
          title: text('NAVIGATION.MOVE_DOWN'),
          icon: 'arrow-down',
          onPress: () => reorder(scope, list, lists[at + 1]),
        },
      ]
    }

    return () => {
      const [workspace, inside = [], place] = [workspace$.getValue(), inside$.getValue(), place$.getValue()]
      const { name, lists = [], id = Number.NaN } = workspace
      const { canCreate, canSee } = rightsOnWorkspace(scope, workspace)
      const title = (
        <a {...stateLink(scope, urls.getResourceState({ workspace }))}>
          {(workspace.iconClassNames || workspace.imageId) && (
            <ResourceIcon resource={workspace} resourceType="workspace" size="bare" />
          )}
          <span class="ui-truncate" dir="auto">
            {name}
          </span>
        </a>
      )
      const more = (
        <>
          {place && <span class="ui-muted ui-truncate">{place}</span>}
          {canSee && (
            <DialogToggle opens={() => dialogs.createDialog('WorkspaceContextMenuDialog', { workspace$ })}>
              <Button kind="quiet" icon="dots" aria-label={text('PLACES.MORE', { name })} />
            </DialogToggle>
          )}
        </>
      )
      const after = (
        <>
          {inside.map(child => (
            <WorkspaceCard key={child.uuid} workspace={child} />
          ))}
          {canCreate && hasCreateCard && (
            <CreateCard
              label={text('CREATE_IN_PARENT', { name })}
              onPress={() => dialogs.show('CreateResourceDialog', { workspace })}
            />
          )}
        </>
      )
      return (
        <Section class="tavrik-workspaces-workspace-container" id={sectionIdOf(id)} title={title} more={more}>
          <Sortable
            class={`${cardsClass} ${dropzoneClass}`}
            set={drags$.getValue()}
            of={id}
            label={name}
            items={lists}
            after={after}
            isDisabled={tavrikIsOnMobile}
          >
            {list => <ListBadge list={list} moreItems={() => getMoves(list)} />}
          </Sortable>
          {!lists.length && !inside.length && !(canCreate && hasCreateCard) && (
            <p class="tavrik-workspaces__note">{text('FOLDER_IS_EMPTY')}</p>
          )}
        </Section>
      )
    }
  },
)
