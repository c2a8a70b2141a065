import { followGreeting } from '#client/controls'
import { carryOut, component, ObservableValue, peek, tavrikIsOnMobilePhone, text } from '#client/core'
import { ListBadge } from '#client/lists'
import { LatePersonalViews } from '#client/navigation'
import { Button, Empty, Loaded, type Loading, NothingFound, Notice, PlaceholderImage } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { childrenByParent, findFolders, findOutsideFolders, matching } from '../contents'
import { cardsClass, Frame, Section, SkeletonSections } from '../frame'
import { WorkspaceCard } from '../workspace-card'
import { FolderSection, sectionIdOf } from './folder-section'
import { makeListDrags } from './list-drags'
import { followElsewhere, OtherOrganizations } from './other-organizations'
import { inPortions } from './portions'

/** A phone's screen would show nothing else. */
const maxRecent = tavrikIsOnMobilePhone ? 3 : undefined

/** The lists that were opened last, and every folder of the selected organization with its lists. */
export const HomeScreen = component('tavrikClassicHomeScreen', (_, scope) => {
  const selection = scope.service('SelectedOrganizationService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const dialogs = scope.service('TavrikUiDialogService')
  const urls = scope.service('TavrikUrlService')
  const { isGuest } = scope.service('AuthenticationService')
  const homeScreens = scope.service('HomeScreenService')
  const searchQuery$ = ObservableValue('')
  const drags = makeListDrags(scope)
  const elsewhere$ = followElsewhere(scope)
  const children$ = scope.ComputedObservableValue(() => childrenByParent(selection.workspaces$.getValue()))
  const hasFolders$ = scope.ComputedObservableValue(() => findFolders(selection.workspaces$.getValue(), '').length > 0)
  const greeting$ = followGreeting(scope)

  const isLoading$ = scope.ComputedObservableValue(
    // Until the organizations are known, the folders of all of them would show for a moment.
    () =>
      selection.isLoading$.getValue() &&
      (!hasFolders$.getValue() || selection.selectedOrganizationId$.getValue() === undefined),
  )
  const found$ = scope.ComputedObservableValue(() =>
    isLoading$.getValue() ? [] : findFolders(selection.workspaces$.getValue(), searchQuery$.getValue()),
  )
  /** Elsewhere the sidebar beside this screen shows them. Whoever has nothing else may have been invited to just that. */
  const outside$ = scope.ComputedObservableValue(() =>
    tavrikIsOnMobilePhone || !hasFolders$.getValue()
      ? findOutsideFolders(selection.workspaces$.getValue(), searchQuery$.getValue())
      : [],
  )
  const folders$ = inPortions(scope, found$, () => peek(selection.recentLists$).slice(0, maxRecent).length)
  const state$ = scope.ComputedObservableValue((): Loading<readonly Workspace[]> => {
    const error = cache.failure$.getValue()
    if (isLoading$.getValue()) return { at: 'loading' }
    if (error && !hasFolders$.getValue()) return { at: 'failed', error }
    return { at: 'loaded', value: folders$.getValue() }
  })
  const folders = { state$, reload: cache.reload, setValue: () => {} }
  scope.own(selection.selectedOrganizationId$.onChange(() => searchQuery$.setValue('')))

  const wantedId = peek(urls.state$).params.scrollDownToWorkspaceById
  const scrollToWanted = () =>
    scope.after(0, () => document.getElementById(sectionIdOf(wantedId))?.scrollIntoView({ block: 'nearest' }))
  if (wantedId)
    scope.own(ObservableValue.when(folders$, shown => shown.some(({ id }) => id === Number(wantedId)), scrollToWanted))

  const create = () => carryOut(dialogs.show('CreateResourceDialog'))
  async function createFolder(): Promise<void> {
    const workspacePrototype = { resourceType: 'folder', organizationId: peek(selection.selectedOrganizationId$) }
    const workspace = await dialogs.show('CreateWorkspaceDialog', { workspacePrototype })
    if (workspace) void urls.goToResourceState({ workspace })
  }

  function drawRecent() {
    const query = searchQuery$.getValue()
    const lists = selection.recentLists$.getValue().filter(matching(query)).slice(0, maxRecent)
    return (
      lists.length > 0 && (
        <Section title={text('HOME.RECENT')}>
          <div class={cardsClass}>
            {lists.map(list => (
              <ListBadge
                key={list.uuid}
                list={list}
                subtitle={selection.workspacesById$.getValue()[list.workspaceId]?.name}
              />
            ))}
          </div>
        </Section>
      )
    )
  }

  function drawFolders(shown: readonly Workspace[]) {
    const children = searchQuery$.getValue().trim() ? {} : children$.getValue()
    const tryAgain = (
      <Button size="s" onPress={cache.reload}>
        {text('UI.LOADED.TRY_AGAIN')}
      </Button>
    )
    return (
      <>
        {cache.failure$.getValue() && (
          <Notice kind="warning" action={tryAgain}>
            {text('HOME.NOT_ALL_LOADED')}
          </Notice>
        )}
        {drawRecent()}
        {shown.map(folder => (
          <FolderSection key={folder.uuid} workspace={folder} inside={children[folder.id]} drags={drags} />
        ))}
        {drawOutside()}
      </>
    )
  }

  const drawOutside = () =>
    outside$.getValue().map(({ resourceType, members }) => (
      <Section key={resourceType} title={text('WORKSPACES', { workspaceType: resourceType })}>
        <div class={cardsClass}>
          {members.map(workspace => (
            <WorkspaceCard key={workspace.uuid} workspace={workspace} />
          ))}
        </div>
      </Section>
    ))

  function drawEmpty() {
    const image = <PlaceholderImage resourceType="workspace" />
    if (isGuest()) {
      return (
        <Empty image={image} title={text('HOME.GUEST.TITLE')} text={text('HOME.GUEST.TEXT')}>
          <Button kind="primary" onPress={() => void urls.goToState({ name: 'login' })}>
            {text('ROUTES.SIGN_IN')}
          </Button>
        </Empty>
      )
    }
    const name = selection.selectedOrganization$.getValue()?.name ?? ''
    const isAllElsewhere = elsewhere$.getValue().length > 0
    return (
      <Empty
        image={image}
        title={isAllElsewhere ? text('HOME.EMPTY.TITLE_HERE', { name }) : text('HOME.EMPTY.TITLE')}
        text={text('HOME.EMPTY.TEXT')}
      >
        <Button kind="primary" icon="plus" onPress={() => carryOut(createFolder())}>
          {text('HOME.EMPTY.CREATE')}
        </Button>
      </Empty>
    )
  }

  return () => {
    const hasFolders = hasFolders$.getValue()
    const query = searchQuery$.getValue().trim()
    const others = state$.getValue().at === 'loaded' && <OtherOrganizations elsewhere$={elsewhere$} />
    const tools = !isGuest() && (
      <>
        {homeScreens.shouldOfferClassicHomeScreen() && !tavrikIsOnMobilePhone && (
          <Button kind="quiet" icon="layout-dashboard" onPress={() => homeScreens.setUseClassHomeScreen(false)}>
            <span class="ui-word">{text('HOME.SHOW_DASHBOARD')}</span>
          </Button>
        )}
        {/* On phones the menu of the account leads there. */}
        {!tavrikIsOnMobilePhone && (
          <Button kind="quiet" icon="archive" onPress={() => carryOut(dialogs.show('WorkspaceArchiveDialog'))}>
            <span class="ui-word">{text('PLACE_ARCHIVE.TITLE')}</span>
          </Button>
        )}
        {(hasFolders || outside$.getValue().length > 0) && !tavrikIsOnMobilePhone && (
          <Button kind="primary" icon="plus" onPress={create}>
            {text('BUTTONS.CREATE')}
          </Button>
        )}
      </>
    )
    const greeting = (
      <p class="tavrik-workspaces__greeting" dir="auto">
        {greeting$.getValue()}
      </p>
    )
    return (
      <Frame
        name="home"
        query$={searchQuery$}
        searchLabel={hasFolders ? text('HOME.SEARCH') : undefined}
        tools={tools}
        lead={greeting}
      >
        {tavrikIsOnMobilePhone && !isGuest() && !query && (
          <div class="tavrik-workspaces__own">
            <LatePersonalViews />
          </div>
        )}
        {!hasFolders && others}
        <Loaded
          of={folders}
          skeleton={<SkeletonSections />}
          nothingFound={
            outside$.getValue().length > 0
              ? drawOutside()
              : hasFolders && (
                  <NothingFound
                    text={text('HOME.NOTHING_FOUND', { query })}
                    search={searchQuery$.getValue()}
                    onClear={() => searchQuery$.setValue('')}
                  />
                )
          }
          empty={drawEmpty()}
        >
          {drawFolders}
        </Loaded>
        {hasFolders && others}
      </Frame>
    )
  }
})
