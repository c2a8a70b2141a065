/**
 * The screen of one list: its bar, its views and what belongs to all of them. It fills `CollectionService`, which says
 * to everybody else what is open, and hands each view one `ListViewContext`.
 */
import './list-page.css'
import {
  allIdOf,
  type CallbackSet,
  component,
  type Observable,
  ObservableValue,
  peek,
  TavPortal,
  TavrikChangeCallbackMixin,
  tavrikIsOnMobile,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import type { ListFilter } from '#client/filters'
import { LateButton, NavigationBar, navigationBarRegions } from '#client/navigation'
import { Button, Loaded, SearchField } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import type { ListView as StoredView } from '#contract/views'
import { isListNotesList } from '#shared/lists/resource-types'
import { type ListViewType, viewTypes } from '#shared/views/view-types'
import { FilterButton } from './bar/filter-button'
import { followSearch } from './bar/search'
import { ViewTabs } from './bar/view-tabs'
import { ListCalendarSyncTextbutton, ListPublicTextButton, ListSubscriptionTextbutton } from './buttons'
import { followReloads } from './container/follow-reloads'
import {
  findInitialFilter,
  followFieldsOfFilter,
  followFilterOfView,
  keepFilterOfView,
  showInitialFilter,
} from './container/initial-filter'
import { forgetFilter } from './container/kept-filter'
import { ListViewContainer } from './container/list-view-container'
import { showOpenEntry } from './container/open-entry'
import { makeListViewContext } from './container/view-context'
import { type EntryRights, followEntryRights, followReading } from './entry-rights'
import { listenForListShortcuts } from './list-shortcuts'
import { nameInSentence } from './name-in-sentence'
import { openElements } from './open-elements'
import { forgetOpenList } from './open-list/forget-open-list'
import { type OpenListView, openView } from './open-view'
import { findListView } from './views/found-views'

interface ListPageProps {
  initialList: List
  initialListElements: readonly ListElement[]
}

export const ListPage = component<ListPageProps>('tavrikListPage', (props, scope) => {
  const store = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const urls = scope.service('TavrikUrlService')
  const list = peek(props.initialList$)
  const listId = list.id
  const list$ = ObservableValue(peek(scope.service('WorkspacesAndListsLiveCache').allListsById$)[listId] ?? list)
  scope.own(store.list({ id: listId }).subscribe(changed => list$.setValue(changed)))
  const listElements$ = openElements(scope, store, listId, peek(props.initialListElements$))
  const rights = followEntryRights(scope, list)
  const reloads = TavrikChangeCallbackMixin()
  followReloads(scope, list$, reloads)
  scope.own(scope.service('AutoSynchronizationLogic')({ list: { id: listId } }))

  // What is open, for everybody who asks. A list that is opened anew has the filter that it had.
  if (collection.getList()?.id !== listId) forgetOpenList(collection)
  scope.own(list$.stream(collection.setList))
  scope.own(listElements$.stream(collection.setElements))
  const storage = scope.service('SessionStorageService')
  scope.own(() => {
    const { name, params } = peek(urls.state$)
    const isStillOpen = /^list(\.|$)/.test(name) && params.listShortId === allIdOf(peek(list$))
    if (isStillOpen || collection.getList()?.id !== listId) return
    forgetOpenList(collection)
    forgetFilter(storage)
  })

  const views$ = ObservableValue<readonly StoredView[]>([])
  scope.own(store.listViews({ listId }).stream(views => views$.setValue(views)))
  const opened = openView(scope, list, async view => ({
    view,
    filter: await findInitialFilter(scope, { list, listElements: peek(listElements$), view }),
  }))
  /** When the open view is archived, the next one of its type takes its place. */
  function leaveArchivedView(views: readonly StoredView[], before: readonly StoredView[] = []): void {
    const view = collection.getView()
    const isThere = (those: readonly StoredView[]) => those.some(({ uuid }) => uuid === view?.uuid)
    const next = views.find(({ type }) => type === view?.type) ?? views[0]
    if (!view || !next || !isThere(before) || isThere(views)) return
    const isEntryOpen = peek(urls.state$).name === urls.getEntryStateName()
    void (isEntryOpen ? urls.goToEntryState : urls.goToViewState)({ viewShortId: allIdOf(next) })
  }
  scope.own(views$.onChange(leaveArchivedView))
  const doesViewShowEntries$ = scope.ComputedObservableValue(() => {
    const view = collection.getView()
    if (view === null) return opened.state$.getValue().at === 'failed' ? false : undefined
    return findListView(view.type).showsEntryDetails === true
  })
  showOpenEntry(scope, list$, doesViewShowEntries$)
  if (!tavrikIsOnMobile) listenForListShortcuts(scope, rights)

  // What people share and talk about is the notebook, not the list in it.
  const isNotebook = isListNotesList(list)

  return () => (
    <main class="ui-sheet tavrik-list-page">
      <NavigationBar hasLine>
        {!tavrikIsOnMobilePhone && !isNotebook && (
          <>
            <ListPublicTextButton list$={list$} />
            <ListSubscriptionTextbutton list$={list$} />
            <ListCalendarSyncTextbutton list$={list$} />
            <LateButton component="tavrik-list-automations-button" attributes={{ list$ }} />
            <LateButton component="tavrik-list-chat-button" attributes={{ list$ }} />
            <LateButton component="tavrik-list-members-button" attributes={{ list$ }} />
          </>
        )}
      </NavigationBar>
      {/* Keeps the bar's second line while the view is on its way. */}
      {!isNotebook && (
        <TavPortal to={navigationBarRegions.tabSelection} priority={-1}>
          {() => null}
        </TavPortal>
      )}
      <Loaded of={opened}>
        {({ view, filter }) => (
          <ListInView key={view.uuid} {...{ list$, listElements$, view, filter, rights, reloads, views$ }} />
        )}
      </Loaded>
    </main>
  )
})

interface ListInViewProps {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  views$: Observable<readonly StoredView[]>
  view: OpenListView
  /** With which it opens. */
  filter: ListFilter
  rights: EntryRights
  reloads: CallbackSet<void>
}

/** The view and its tools. */
const ListInView = component<ListInViewProps>('tavrikListInView', (props, scope) => {
  const { list$, listElements$, views$ } = props
  const collection = scope.service('CollectionService')
  const view = peek(props.view$)
  const rights = peek(props.rights$)
  showInitialFilter(scope, peek(props.filter$), collection.getView())
  collection.setView(view)
  keepFilterOfView(scope, view)
  followFilterOfView(scope, { list$, listElements$, view })
  followFieldsOfFilter(scope, { list$, listElements$ })
  scope.service('NavigationBarParameterService').updateParams({ view })
  const context = makeListViewContext(scope, { list$, listElements$, view, rights, reloads: peek(props.reloads$) })
  const searched$ = followSearch(scope, listElements$)
  // Whoever may only add entries has none to search.
  const reads$ = followReading(scope, peek(list$).id)
  const canSearch = () => reads$.getValue() !== false

  // A phone has room for the search only instead of the views. A list that opens with one says why entries are missing.
  const isSearching$ = ObservableValue(tavrikIsOnMobilePhone && peek(searched$) !== '')
  let isKeyboardWanted = false
  function toggleSearch(): void {
    isKeyboardWanted = true
    searched$.setValue('')
    isSearching$.setValue(!peek(isSearching$))
  }
  // One that begins in the dialog of the filter does so, too.
  function showSearch(searched: string): void {
    if (!tavrikIsOnMobilePhone || searched === '' || peek(isSearching$)) return
    isKeyboardWanted = false
    isSearching$.setValue(true)
  }
  scope.own(searched$.onChange(showSearch))
  const drawSearch = () => (
    <span class="tavrik-list-page__search">
      <SearchField
        value$={searched$}
        placeholder={text('LIST.SEARCH')}
        autofocus={isKeyboardWanted && { onMobile: true }}
      />
    </span>
  )
  const name = () => nameInSentence(list$.getValue())
  const isOfFiles = view.type === viewTypes.FILES
  /** On phones the button floats, where the bar of the selection stands. A form is no place for new entries, nor is a gallery. */
  const offersNewEntry = () =>
    rights.canCreate$.getValue() &&
    view.type !== viewTypes.FORM &&
    !isOfFiles &&
    !(tavrikIsOnMobilePhone && context.selection.isModeActive())
  const drawTools = () => {
    const { filters } = scope.service('UiVisibilityService').getUiVisibilityMap()
    return (
      <>
        {!tavrikIsOnMobilePhone && <span class="ui-push" />}
        {(!tavrikIsOnMobilePhone || isSearching$.getValue()) && canSearch() && drawSearch()}
        {filters && !isOfFiles && canSearch() && <FilterButton list$={list$} listElements$={listElements$} />}
        {offersNewEntry() && (
          <Button
            kind="primary"
            icon="plus"
            class="tavrik-list-page__new"
            aria-label={text('CREATE_ENTRY', { entryName: name() })}
            onPress={context.commands.createEntry}
          >
            <span class="ui-word">{text('LIST.NEW', { name: name() })}</span>
          </Button>
        )}
      </>
    )
  }
  const isSupported = scope.service('appConfig').get('isListViewTypeSupported')
  const fillsBar = findListView(view.type).fillsBar && isSupported(view.type as ListViewType)
  const showsTabs = () =>
    !(isSearching$.getValue() && canSearch()) && scope.service('UiVisibilityService').getUiVisibilityMap().views

  if (fillsBar) return () => <ListViewContainer context={context} />
  return () => (
    <>
      <TavPortal to={navigationBarRegions.tabSelection}>
        {() => showsTabs() && <ViewTabs list$={list$} views$={views$} view={view} />}
      </TavPortal>
      <TavPortal to={navigationBarRegions.viewSpecific}>{drawTools}</TavPortal>
      {tavrikIsOnMobilePhone && (
        <TavPortal to={navigationBarRegions.resourceSpecific}>
          {() =>
            canSearch() && (
              <Button
                kind="quiet"
                icon="search"
                label={text('LIST.SEARCH')}
                aria-expanded={isSearching$.getValue()}
                onPress={toggleSearch}
              />
            )
          }
        </TavPortal>
      )}
      <ListViewContainer context={context} />
    </>
  )
})
