import { carryOut, component, ObservableValue, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { ListBadge, rightsOnWorkspace } from '#client/lists'
import { LateButton } from '#client/navigation'
import { Button, Empty, NothingFound, PlaceholderImage } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { type Contents, childrenByParent, contentsOf, isEmpty } from '../contents'
import { cardsClass, FoldingSection, Frame } from '../frame'
import { WorkspaceCard } from '../workspace-card'
import { followEntryCounts } from './entry-counts'
import { Files } from './files'
import { FormerDashboard } from './former-dashboard'

/** What lies in a workspace that has no screen of its own, by kind. */
export const FolderScreen = component<{ initialWorkspace: Workspace }>(
  'tavrikWorkspaceStateExplorer',
  ({ initialWorkspace$ }, scope) => {
    const cache = scope.service('WorkspacesAndListsLiveCache')
    const initial = peek(initialWorkspace$)
    // Of one that is only open to the public the cache knows nothing.
    const workspace$ = scope.ComputedObservableValue(() => cache.workspacesById$.getValue()[initial.id] ?? initial)
    const searchQuery$ = ObservableValue('')
    const children$ = scope.ComputedObservableValue(() => childrenByParent(cache.workspaces$.getValue()))
    const all$ = scope.ComputedObservableValue(() => contentsOf(workspace$.getValue(), children$.getValue()))
    const listIds$ = scope.ComputedObservableValue(() =>
      all$.getValue().listGroups.flatMap(({ members }) => members.flatMap(({ id }) => id ?? [])),
    )
    const counts$ = followEntryCounts(scope, listIds$)
    const create = () =>
      carryOut(scope.service('TavrikUiDialogService').show('CreateResourceDialog', { workspace: peek(workspace$) }))

    function getSubtitleForList(list: List): string | undefined {
      const count = counts$.getValue().get(list.id)
      if (count === undefined) return text('PROFILE.OFFLINE.SIZE_STRING.LOADING')
      return count === null
        ? undefined
        : text('ENTRY_COUNT', { ...scope.service('AppRules').getTranslateValues({ list }), count })
    }

    const drawGroups = ({ workspaceGroups, listGroups }: Contents, staysOpen: boolean) => [
      ...workspaceGroups.map(({ resourceType, members }) => (
        <FoldingSection
          key={resourceType}
          title={resourceType === 'folder' ? text('SUBFOLDERS') : text('WORKSPACES', { workspaceType: resourceType })}
          count={members.length}
          staysOpen={staysOpen}
        >
          <div class={cardsClass}>
            {members.map(child => (
              <WorkspaceCard key={child.uuid} workspace={child} />
            ))}
          </div>
        </FoldingSection>
      )),
      ...listGroups.map(({ resourceType, members }) => (
        <FoldingSection
          key={resourceType}
          title={text('LISTS', { listType: resourceType })}
          count={members.length}
          staysOpen={staysOpen}
        >
          <div class={cardsClass}>
            {members.map(list => (
              <ListBadge key={list.uuid} list={list} subtitle={getSubtitleForList(list)} />
            ))}
          </div>
        </FoldingSection>
      )),
    ]

    return () => {
      const workspace = workspace$.getValue()
      const hasNothing = isEmpty(all$.getValue())
      const query = hasNothing ? '' : searchQuery$.getValue().trim()
      const shown = contentsOf(workspace, children$.getValue(), query)
      const { canCreate, canSee } = rightsOnWorkspace(scope, workspace)
      const createButton = (
        <Button kind="primary" icon="plus" onPress={create}>
          {text('BUTTONS.CREATE')}
        </Button>
      )
      const tool = tavrikIsOnMobilePhone ? (
        <Button kind="quiet" icon="plus" label={text('BUTTONS.CREATE')} onPress={create} />
      ) : (
        createButton
      )
      const description = workspace.description && (
        <p class="tavrik-workspaces__description" dir="auto">
          {workspace.description}
        </p>
      )
      return (
        <Frame
          name={initial.uuid}
          query$={searchQuery$}
          searchLabel={hasNothing ? undefined : text('FOLDER.SEARCH')}
          tools={
            <>
              {!tavrikIsOnMobilePhone && (
                <LateButton component="tavrik-workspace-members-button" attributes={{ workspace$ }} />
              )}
              {canCreate && !hasNothing && tool}
            </>
          }
          lead={description}
        >
          <FormerDashboard workspace$={workspace$} />
          {hasNothing && (
            <Empty
              image={<PlaceholderImage resourceType="workspace" />}
              title={text('FOLDER.EMPTY.TITLE')}
              text={text(canCreate ? 'FOLDER.EMPTY.TEXT' : 'FOLDER.EMPTY.TEXT_FOR_READERS')}
            >
              {canCreate && createButton}
            </Empty>
          )}
          {query && isEmpty(shown) && (
            <NothingFound
              text={text('HOME.NOTHING_FOUND', { query })}
              search={searchQuery$.getValue()}
              onClear={() => searchQuery$.setValue('')}
            />
          )}
          {drawGroups(shown, Boolean(query))}
          {canSee && (
            <div hidden={Boolean(query)}>
              <Files workspace$={workspace$} />
            </div>
          )}
        </Frame>
      )
    }
  },
)
