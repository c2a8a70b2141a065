/** `tavrik-notebooks-home-screen`: where the notebooks of an organization are found. */
import './notebooks-home.css'
import { AccountMenu } from '#client/account'
import {
  anyStringMatches,
  carryOut,
  component,
  ObservableValue,
  peek,
  stateLink,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { PlaceCard } from '#client/lists'
import { NavigationBar } from '#client/navigation'
import { countNews } from '#client/shell'
import {
  Button,
  Count,
  classes,
  Empty,
  Loaded,
  type Loading,
  load,
  NothingFound,
  ResourceIcon,
  ScrollPane,
  SearchField,
} from '#client/ui'
import type { NotebookStatistics } from '#contract/global-entries'
import type { Workspace } from '#contract/lists'
import { isWorkspaceNotebook } from '#shared/lists/resource-types'
import { inOrder } from '#shared/places/order'

const Notebooks = component('tavrikNotebooks', (_, scope) => {
  const store = scope.service('TavrikStore')
  const urls = scope.service('TavrikUrlService')
  const dialogs = scope.service('TavrikUiDialogService')
  const selection = scope.service('SelectedOrganizationService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const formats = scope.service('FormatService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  const query$ = ObservableValue('')
  const notebooks$ = scope.ComputedObservableValue(() =>
    inOrder(selection.workspaces$.getValue().filter(isWorkspaceNotebook)),
  )
  const ids$ = scope.DistinctObservableValue(() => notebooks$.getValue().map(({ id }) => id))
  /** They come from the lists on the device, which may still be on their way. */
  const statistics = load(scope, [ids$], () => store.globalEntries().loadStatisticsForQuillbrookApp())
  let waits = 20
  scope.own(
    statistics.state$.onChange(state => {
      if (state.at !== 'loaded' || !waits--) return
      if (peek(ids$).some(id => !(id in state.value))) scope.after(1500, statistics.reload)
    }),
  )

  const state$ = scope.ComputedObservableValue((): Loading<readonly Workspace[]> => {
    const all = notebooks$.getValue()
    const error = cache.failure$.getValue()
    if (!all.length && selection.isLoading$.getValue()) return { at: 'loading' }
    return !all.length && error
      ? { at: 'failed', error }
      : {
          at: 'loaded',
          value: all.filter(({ name }) => anyStringMatches([name], query$.getValue().trim())),
        }
  })
  const notebooks = { state$, reload: cache.reload, setValue: () => {} }

  async function create(): Promise<void> {
    const workspacePrototype = { resourceType: 'notebook', organizationId: peek(selection.selectedOrganizationId$) }
    const workspace = await dialogs.show('CreateWorkspaceDialog', { workspacePrototype })
    if (workspace) void urls.goToResourceState({ workspace })
  }
  const ask = () => carryOut(create())

  const describe = (figures: NotebookStatistics | undefined) =>
    figures &&
    [
      text('NOTEBOOKS.PAGES', { count: figures.numberOfPages }),
      figures.updated && formats.dateLocaleHumanized(figures.updated, false),
    ]
      .filter(Boolean)
      .join(' · ')

  function drawNotebook(workspace: Workspace) {
    const state = statistics.state$.getValue()
    const figures = state.at === 'loaded' ? state.value[workspace.id] : undefined
    const news = countNews(scope, { workspaceId: workspace.id ?? -1 })
    const workspace$ = scope.ComputedObservableValue(
      () => cache.allWorkspacesById$.getValue()[workspace.id] ?? workspace,
    )
    return (
      <div
        key={workspace.uuid}
        class={classes(
          'tavrik-notebooks__notebook',
          !tavrikIsOnMobilePhone && 'tavrik-notebooks__notebook--card ui-card',
        )}
      >
        <PlaceCard
          name={workspace.name}
          subtitle={describe(figures)}
          mark={news > 0 && <Count isNew value={news} />}
          tile={<ResourceIcon resource={workspace} resourceType="workspace" size="l" />}
          link={stateLink(scope, urls.getResourceState({ workspace }))}
          hasMenu
          makeMenu={() => dialogs.createDialog('WorkspaceContextMenuDialog', { workspace$ })}
        />
        {figures?.pagesPreview && (
          <p class="tavrik-notebooks__pages" dir="auto">
            {figures.pagesPreview}
          </p>
        )}
      </div>
    )
  }
  const drawFound = (shown: readonly Workspace[]) => (
    <div class="tavrik-notebooks__cards">{shown.map(drawNotebook)}</div>
  )
  return () => {
    const hasNotebooks = notebooks$.getValue().length > 0
    const newNotebook = (
      <Button kind="primary" icon="plus" onPress={ask}>
        {text('NOTEBOOKS.NEW')}
      </Button>
    )
    const isNarrow = tavrikIsOnMobilePhone
    const search = hasNotebooks && (
      <span class="tavrik-notebooks__search">
        <SearchField value$={query$} placeholder={text('NOTEBOOKS.SEARCH')} />
      </span>
    )
    return (
      <main class="ui-sheet">
        <NavigationBar hasLine title={text('NOTEBOOKS.TITLE')}>
          {!isNarrow && search}
          {hasNotebooks && !isNarrow && newNotebook}
          {hasNotebooks && isNarrow && <Button kind="quiet" icon="plus" label={text('NOTEBOOKS.NEW')} onPress={ask} />}
          {isNarrow && isRegistered$.getValue() && <AccountMenu />}
        </NavigationBar>
        <ScrollPane class="tavrik-notebooks ui-scroll" axis="y" isPrimary="notebooks">
          {isNarrow && search}
          <Loaded
            of={notebooks}
            nothingFound={
              hasNotebooks && (
                <NothingFound
                  text={text('NOTEBOOKS.NOTHING_FOUND', { query: query$.getValue().trim() })}
                  search={query$.getValue()}
                  onClear={() => query$.setValue('')}
                />
              )
            }
            empty={
              <Empty icon="notebook" title={text('NOTEBOOKS.EMPTY.TITLE')} text={text('NOTEBOOKS.EMPTY.TEXT')}>
                {newNotebook}
              </Empty>
            }
          >
            {drawFound}
          </Loaded>
        </ScrollPane>
      </main>
    )
  }
})

/** Its words come with the areas. */
export const NotebooksHome = component('tavrikNotebooksHomeScreen', (_, scope) => {
  const areas = load(scope, () => scope.service('tavrikLazyLoad').load([]))
  return () => <Loaded of={areas}>{() => <Notebooks />}</Loaded>
})
