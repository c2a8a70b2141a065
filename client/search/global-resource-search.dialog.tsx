import { findService, ObservableValue, peek, text } from '#client/core'
import { RecentEntries } from '#client/personal-views'
import {
  Button,
  DialogToggle,
  defineDialog,
  Empty,
  findDialog,
  Icon,
  List,
  MissingLists,
  Notice,
  selectDialog,
  Tab,
  Tabs,
} from '#client/ui'
import { makeEntryFilter } from './entry-filter'
import type { PlaceOrder } from './find-places'
import { findResources } from './resource-results'
import { SearchPane } from './search-pane'
import { getGlobalResourceSearchTabs, type TabId } from './tabs'

type OrderName = 'best' | PlaceOrder['column']

/** Finds lists, folders, entries, documents, comments and people from one field. */
export const GlobalResourceSearchDialog = defineDialog<{ showResourceTabs?: boolean }, undefined>(
  'GlobalResourceSearchDialog',
  {
    isForm: false,
    size: 'large',
    showHeader: false,
    title: () => text('GLOBAL_SEARCH.SEARCH'),
    dialogClassNames: ['full-height'],
  },
  ({ showResourceTabs$ }, scope, $dialog) => {
    const query$ = ObservableValue('')
    const tab$ = ObservableValue<TabId>('all')
    const orderName$ = ObservableValue<OrderName>('best')
    const tabs = getGlobalResourceSearchTabs(scope)
    const order$ = scope.ComputedObservableValue((): PlaceOrder | null => {
      const column = orderName$.getValue()
      return column === 'best' ? null : { column, direction: 'desc' }
    })
    const orders: readonly { id: OrderName; title: string }[] = [
      { id: 'best', title: text('SEARCH.BEST_MATCH') },
      { id: 'updated_at', title: text('ELEMENTCATEGORIES.UPDATED_AT') },
      { id: 'created_at', title: text('SEARCH.LAST_CREATED') },
    ]
    const chooseOrder = () =>
      selectDialog(
        scope.service('TavrikUiDialogService'),
        {
          options: orders,
          key: 'id',
          getTitleForOption: ({ title }: (typeof orders)[number]) => title,
          initialOption: orders.find(({ id }) => id === peek(orderName$)),
        },
        { mode: 'dropdown' },
      )
    const close = () => void $dialog.cancel()
    const filter = makeEntryFilter(scope, scope.service('WorkspacesAndListsLiveCache').lists$)
    const chooseFilter = () =>
      scope.service('TavrikUiDialogService').createDialog(
        'VirtualFilterDialog',
        {
          virtualElements: filter.getVirtualElements() ?? [],
          virtualFilterTree$: filter.virtualFilterTree$,
          offerToClearFilter: true,
        },
        { mode: 'dropdown' },
      )
    const { sections$, isLoading$, hasFailed$, gaps$, openNote } = findResources(scope, {
      query$,
      tab$,
      order$,
      filterFor: filter.filterFor,
      tabs: tabs.map(({ id }) => id),
      close,
    })
    const addEntry = findDialog(scope, 'GlobalAddEntryDialog')

    const create = () => {
      const dialog = addEntry?.({ text$: ObservableValue(peek(query$)) } as never)
      void dialog?.open().then(
        entry => {
          close()
          void findService(scope.service('Injector'), 'GlobalAddEntryService')?.openCreatedEntry(entry)
        },
        () => {},
      )
    }
    const drawTools = () => (
      <div class="ui-bar ui-bar--line">
        <Tabs label={text('SEARCH.KINDS')} value$={tab$}>
          {tabs.map(({ id, title }) => (
            <Tab key={id} of={id}>
              {title}
            </Tab>
          ))}
        </Tabs>
        <span class="ui-push" />
        {tab$.getValue() === 'tasks' && filter.getVirtualElements() && (
          <DialogToggle opens={chooseFilter}>
            <Button kind="quiet" icon="filter">
              {text('SEARCH.FILTER', { count: filter.countTerms() })}
            </Button>
          </DialogToggle>
        )}
        {!['chats', 'comments'].includes(tab$.getValue()) && (
          <DialogToggle opens={chooseOrder} onResult={name => name && orderName$.setValue(name.id)}>
            <Button kind="quiet">
              {orders.find(({ id }) => id === orderName$.getValue())?.title}
              <Icon name="chevron-down" />
            </Button>
          </DialogToggle>
        )}
      </div>
    )
    /** Without a connection people and some comments can't be found. What was found all the same is right. */
    const renderFailure = () =>
      scope.service('TavrikStore').isOnline$.getValue() ? (
        <Notice kind="error">{text('GLOBAL_SEARCH.ERRORS.SEARCH_FAILED')}</Notice>
      ) : (
        <Notice kind="warning" icon="cloud-off">
          {text('SEARCH.OFFLINE')}
        </Notice>
      )
    return () => {
      const query = query$.getValue()
      const hasFailed = hasFailed$.getValue() && !isLoading$.getValue()
      const gaps = gaps$.getValue()
      const unfiltered = filter.gaps$.getValue()
      const isPart = gaps.missing.length > 0 || Boolean(unfiltered?.missing.length)
      return (
        <SearchPane
          query$={query$}
          sections={sections$.getValue()}
          isSearching$={isLoading$}
          opensWhenFound
          tools={
            <>
              {showResourceTabs$.getValue() !== false && drawTools()}
              <MissingLists of={gaps} />
              {unfiltered && <MissingLists of={unfiltered} />}
              {hasFailed && renderFailure()}
            </>
          }
          lead={
            !query &&
            tab$.getValue() === 'all' && (
              <List>
                <RecentEntries
                  query$={query$}
                  openAsModal
                  openNote={tabs.some(({ id }) => id === 'notebooks') ? note => openNote(note) : undefined}
                />
              </List>
            )
          }
          placeholder={
            !isLoading$.getValue() &&
            !hasFailed && (
              <Empty
                icon="search"
                title={query ? text('UI.NOTHING_FOUND.TITLE') : text('SEARCH.EMPTY')}
                text={query && !isPart ? text('SEARCH.NOTHING_FOUND', { query }) : undefined}
              />
            )
          }
          last={
            query && addEntry
              ? {
                  key: 'create',
                  sign: <Icon name="plus" />,
                  title: text('SEARCH.CREATE', { name: query }),
                  isMore: true,
                  open: create,
                }
              : undefined
          }
          onCancel={close}
        />
      )
    }
  },
)
declare module '#client/ui' {
  interface Dialogs {
    GlobalResourceSearchDialog: typeof GlobalResourceSearchDialog
  }
}
