import './list-page.css'
import { component, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent } from '#client/shell'
import { Button, Loaded, SearchField, Tab, Tabs } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { compileFilter } from '#shared/filters/filter-entries'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { compileOrder } from '#shared/sorting/entry-order'
import type { OrderBy } from '#shared/sorting/sorting-handler'
import { countSelected, isSelected, noSelection } from './entry-selection'
import { ListTile } from './list-tile'
import { makeLocalView } from './local-view'
import { nameInSentence } from './name-in-sentence'
import { openEntries } from './open-entries'
import { RefusedChanges } from './refused-changes'
import { stateLink } from './state-link'

interface ListPageProps {
  found: { list: List; workspace: Workspace | undefined }
  elements: readonly ListElement[]
}

/** One list: where it lies, how its entries are shown, and the entries. */
export const ListPage = component<ListPageProps>('tavrikListPage', (props, scope) => {
  const store = scope.service('TavrikStore')
  const toasts = scope.service('ToastService')
  const [router, events] = [scope.service('TavrikRouter'), scope.service('TavrikGlobalEventService')]
  const { list, workspace } = peek(props.found$)
  const listId = list.id as number
  const list$ = ObservableValue(list)
  const listElements$ = ObservableValue<readonly ListElement[]>(peek(props.elements$))
  scope.own(store.list({ id: listId }).subscribe(changed => list$.setValue(changed)))
  scope.own(store.elements({ listId }).subscribe(({ elements }) => listElements$.setValue(elements)))
  const user$ = ObservableValue<User | null>(null)
  store
    .currentUser()
    .load()
    .then(
      user => user$.setValue(user),
      () => {},
    )

  // ---- Which entries, in which order
  const view = makeLocalView(scope, listId)
  const searched$ = ObservableValue('')
  const query$ = scope.DebouncedObservableValue(searched$, 120)
  const filterTree$ = scope.ComputedObservableValue([query$, listElements$], (query, listElements) => {
    const { allElementsTerm, filterTree } = makeFilterTreeBuilder({ listElements })
    return query.trim() ? filterTree({ terms: [allElementsTerm({ text: query.trim() })] }) : null
  })
  const orderBy$ = scope.ComputedObservableValue(() => (view.settings$.getValue().orderBy ?? null) as OrderBy, { distinctUntilChanged: true })
  const question$ = scope.ComputedObservableValue([filterTree$, orderBy$, listElements$, user$], (filter, orderBy, listElements, currentUser) => ({
    orderBy,
    order: compileOrder(orderBy, { listElements, currentUser }),
    isWanted: compileFilter(filter, { listElementsByUuid: Object.fromEntries(listElements.map(element => [element.uuid, element])), currentUser } as never),
  }))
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
  const newEntry$ = ObservableValue(0)
  const shownView$ = ObservableValue<string | number | undefined>('table')

  const drawSelectionTools = (count: number) => (
    <>
      <span class="ui-strong">{text('LIST.SELECTED', { count })}</span>
      <Button icon="archive" onPress={() => void archiveSelected()}>
        {text('LIST.ARCHIVE')}
      </Button>
      <span class="ui-push" />
      <Button kind="quiet" icon="x" label={text('LIST.CLEAR_SELECTION')} onPress={() => selection$.setValue(noSelection)} />
    </>
  )
  const drawTools = () => (
    <>
      <Tabs value$={shownView$} label={text('LIST.VIEWS')}>
        <Tab of="table" icon="table">
          {text('LIST.TABLE')}
        </Tab>
      </Tabs>
      <span class="ui-push" />
      <span class="tavrik-list-page__search">
        <SearchField value$={searched$} placeholder={text('LIST.SEARCH')} />
      </span>
      <Button
        kind="primary"
        icon="plus"
        class="tavrik-list-page__new"
        aria-label={text('LIST.NEW', { name: nameOf(1) })}
        onPress={() => newEntry$.setValue(peek(newEntry$) + 1)}
      >
        <span>{text('LIST.NEW', { name: nameOf(1) })}</span>
      </Button>
    </>
  )
  const attributes = { list$, listElements$, entries, filterTree$, view, selection$, archive, newEntry$, onClearFilter: () => searched$.setValue('') }

  return () => {
    const list = list$.getValue()
    const count = countSelected(selection$.getValue(), entries.entries$.getValue().length)
    return (
      <main class="ui-sheet tavrik-list-page">
        <header class="ui-bar">
          <ListTile list={list} />
          <span class="ui-path">
            <a {...stateLink(router, events, 'index')}>{workspace?.name ?? text('START.TITLE')}</a> /{' '}
            <h1 class="ui-bar__title" dir="auto">
              {list.name}
            </h1>
          </span>
        </header>
        <div class="ui-bar ui-bar--line">{count ? drawSelectionTools(count) : drawTools()}</div>
        <RefusedChanges listId={listId} />
        <Loaded of={entries.loading}>{() => <DynamicComponent component="tavrik-table-view" attributes={attributes} />}</Loaded>
      </main>
    )
  }
})
