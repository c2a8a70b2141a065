import './list-page.css'
import { component, type Observable, ObservableValue, peek, TavPortal, tavrikIsOnMobilePhone, text } from '#client/core'
import { NavigationBar, navigationBarRegions } from '#client/navigation'
import { DynamicComponent } from '#client/shell'
import { Button, Loaded, SearchField, Tab, Tabs } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { User } from '#contract/users'
import { compileFilter } from '#shared/filters/filter-entries'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { compileOrder } from '#shared/sorting/entry-order'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { ListPublicTextButton, ListSubscriptionTextbutton } from './buttons'
import { type EntryRights, followEntryRights } from './entry-rights'
import { countSelected, isSelected, noSelection } from './entry-selection'
import { nameInSentence } from './name-in-sentence'
import { openElements } from './open-elements'
import { openEntries } from './open-entries'
import { type ListView, openView } from './open-view'

interface ListPageProps {
  initialList: List
  initialListElements: readonly ListElement[]
}

/** One list, in the view that is to open. Its entries are asked for when it is known in which order. */
export const ListPage = component<ListPageProps>('tavrikListPage', (props, scope) => {
  const store = scope.service('TavrikStore')
  const list = peek(props.initialList$)
  const listId = list.id as number
  const list$ = ObservableValue(peek(scope.service('WorkspacesAndListsLiveCache').allListsById$)[listId] ?? list)
  scope.own(store.list({ id: listId }).subscribe(changed => list$.setValue(changed)))
  const listElements$ = openElements(scope, store, listId, peek(props.initialListElements$))
  const opened = openView(scope, list)
  const rights = followEntryRights(scope, list)
  return () => (
    <main class="ui-sheet tavrik-list-page">
      <NavigationBar hasLine>
        {!tavrikIsOnMobilePhone && (
          <>
            <ListPublicTextButton list$={list$} />
            <ListSubscriptionTextbutton list$={list$} />
          </>
        )}
      </NavigationBar>
      {/* Keeps the bar's second line while the view is on its way. */}
      <TavPortal to={navigationBarRegions.tabSelection} priority={-1}>
        {() => null}
      </TavPortal>
      <Loaded of={opened}>
        {view => <ListInView key={view.uuid} list$={list$} listElements$={listElements$} view={view} rights={rights} />}
      </Loaded>
    </main>
  )
})

interface ListInViewProps {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  view: ListView
  rights: EntryRights
}

/** How the entries are shown, and the entries. */
const ListInView = component<ListInViewProps>('tavrikListInView', ({ list$, listElements$, view$, rights$ }, scope) => {
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const [view, rights, listId] = [peek(view$), peek(rights$), peek(list$).id as number]
  // While somebody listens, the view follows what others make of it.
  scope.own(view.onChange(() => {}))
  scope.service('NavigationBarParameterService').updateParams({ view })
  const user$ = ObservableValue<User | null>(null)
  store
    .currentUser()
    .load()
    .then(
      user => user$.setValue(user),
      () => {},
    )

  // ---- Which entries, in which order
  const searched$ = ObservableValue('')
  const query$ = scope.DebouncedObservableValue(searched$, 120)
  const filterTree$ = scope.ComputedObservableValue([query$, listElements$], (query, listElements) => {
    const { allElementsTerm, filterTree } = makeFilterTreeBuilder({ listElements })
    return query.trim() ? filterTree({ terms: [allElementsTerm({ text: query.trim() })] }) : null
  })
  const orderBy$ = scope.ComputedObservableValue(() => (view.settings$.getValue().orderBy ?? null) as OrderBy, {
    distinctUntilChanged: true,
  })
  const question$ = scope.ComputedObservableValue(
    [filterTree$, orderBy$, listElements$, user$],
    (filter, orderBy, listElements, currentUser) => ({
      orderBy,
      order: compileOrder(orderBy, { listElements, currentUser }),
      isWanted: compileFilter(filter, {
        listElementsByUuid: Object.fromEntries(listElements.map(element => [element.uuid, element])),
        currentUser,
      } as never),
    }),
  )
  const entries = openEntries(scope, store, listId, question$)
  scope.own(scope.service('AutoSynchronizationLogic')({ list: { id: listId } }))

  // ---- Selecting and archiving
  const selection$ = ObservableValue(noSelection)
  const nameOf = (amount: number) => nameInSentence(peek(list$), amount)
  async function archive(leaving: readonly ListEntry[]): Promise<void> {
    const [only] = leaving
    if (!only) return
    const many = { listEntryUuids: leaving.map(({ uuid }) => uuid) }
    const isOne = leaving.length === 1
    const one = store.entry({ listId, uuid: only.uuid })
    await store.dispatch(isOne ? one.deprecate({}) : store.entries({ listId }).deprecate(many))
    selection$.setValue(noSelection)
    // These entries, whatever else was done since.
    const bringBack = () => void store.dispatch(isOne ? one.restore() : store.entries({ listId }).restore(many))
    const title = isOne
      ? text('LIST.ARCHIVED_ONE', { name: only.displayString || nameOf(1) })
      : text('LIST.ARCHIVED_MANY', { count: leaving.length, name: nameOf(leaving.length) })
    toasts.success(title, { action: { title: text('LIST.UNDO'), onPress: bringBack } })
  }
  const archiveSelected = () => archive(peek(entries.entries$).filter(({ uuid }) => isSelected(peek(selection$), uuid)))
  const { canCreate$, canArchive$ } = rights
  const newEntry$ = ObservableValue(0)
  const shownView$ = ObservableValue<string | number | undefined>('table')

  const drawSelectionTools = (count: number) => (
    <>
      <span class="ui-strong">{text('LIST.SELECTED', { count })}</span>
      {canArchive$.getValue() && (
        <Button icon="archive" onPress={() => void archiveSelected()}>
          {text('LIST.ARCHIVE')}
        </Button>
      )}
      <span class="ui-push" />
      <Button
        kind="quiet"
        icon="x"
        label={text('LIST.CLEAR_SELECTION')}
        onPress={() => selection$.setValue(noSelection)}
      />
    </>
  )
  // A phone has room for the search only instead of the views.
  const isSearching$ = ObservableValue(false)
  function toggleSearch(): void {
    searched$.setValue('')
    isSearching$.setValue(!peek(isSearching$))
  }
  const drawSearch = () => (
    <span class="tavrik-list-page__search">
      <SearchField
        value$={searched$}
        placeholder={text('LIST.SEARCH')}
        autofocus={tavrikIsOnMobilePhone && { onMobile: true }}
      />
    </span>
  )
  const drawTabs = () => (
    <Tabs value$={shownView$} label={text('LIST.VIEWS')}>
      <Tab of="table" icon="table">
        {text('LIST.TABLE')}
      </Tab>
    </Tabs>
  )
  const drawTools = () => (
    <>
      {!tavrikIsOnMobilePhone && <span class="ui-push" />}
      {(!tavrikIsOnMobilePhone || isSearching$.getValue()) && drawSearch()}
      {canCreate$.getValue() && (
        <Button
          kind="primary"
          icon="plus"
          class="tavrik-list-page__new"
          aria-label={text('LIST.NEW', { name: nameOf(1) })}
          onPress={() => newEntry$.setValue(peek(newEntry$) + 1)}
        >
          <span>{text('LIST.NEW', { name: nameOf(1) })}</span>
        </Button>
      )}
    </>
  )
  const attributes = {
    list$,
    listElements$,
    entries,
    filterTree$,
    view,
    rights,
    selection$,
    archive,
    newEntry$,
    onClearFilter: () => searched$.setValue(''),
  }

  const count$ = scope.ComputedObservableValue(() =>
    countSelected(selection$.getValue(), entries.entries$.getValue().length),
  )
  const showsTabs = () =>
    !count$.getValue() && !isSearching$.getValue() && scope.service('UiVisibilityService').getUiVisibilityMap().views

  return () => (
    <>
      <TavPortal to={navigationBarRegions.tabSelection}>{() => showsTabs() && drawTabs()}</TavPortal>
      <TavPortal to={navigationBarRegions.viewSpecific}>
        {() => (count$.getValue() ? drawSelectionTools(count$.getValue()) : drawTools())}
      </TavPortal>
      {tavrikIsOnMobilePhone && (
        <TavPortal to={navigationBarRegions.resourceSpecific}>
          {() => (
            <Button
              kind="quiet"
              icon="search"
              label={text('LIST.SEARCH')}
              aria-expanded={isSearching$.getValue()}
              onPress={toggleSearch}
            />
          )}
        </TavPortal>
      )}
      <Loaded of={entries.loading}>
        {() => <DynamicComponent component="tavrik-table-view" attributes={attributes} />}
      </Loaded>
    </>
  )
})
