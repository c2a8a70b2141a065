import { partition, uniqBy } from 'es-toolkit'
import { ignoreCancel, ObservableValue, peek, text } from '#client/core'
import { defineDialog, Empty, findDialog, type Gaps, Icon, MissingLists, ResourceIcon, Tab, Tabs } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors/errors'
import { isListNotesList } from '#shared/lists/resource-types'
import { nameFromText } from '#shared/notebook/plain-text'
import { restOfTyping } from './entry-section'
import { findText } from './find-text'
import type { Result } from './results'
import { SearchPane } from './search-pane'

interface GlobalSearchInput {
  /** The entry that is chosen closes the dialog and is its result. Else it is opened. */
  resolveWithEntry?: boolean
  /** Only these lists. */
  listIds?: readonly number[] | null
  /** Whether archived entries can be searched, too. */
  searchInArchive?: boolean
  offerToCreateNewEntry?: boolean
  /** These stand before others that were found with them. */
  comesFirst?: (entry: ListEntry) => boolean
  /** What the entry is wanted for. */
  title?: string
}
type SearchRange = 'searchEverywhere' | 'searchInArchive'

const minQueryLength = 2
const page = 12

/** Finds one entry, in use or archived: to open it, or to link, embed or attach it. */
export const GlobalSearchDialog = defineDialog<GlobalSearchInput, ListEntry>(
  'GlobalSearchDialog',
  {
    isForm: false,
    size: 'large',
    showHeader: false,
    title: () => text('GLOBAL_SEARCH.SEARCH'),
    dialogClassNames: ['tavrik-global-search-dialog'],
  },
  (props, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const appConfig = scope.service('appConfig')
    const toasts = scope.service('ToastService')
    const { getListName, getWorkspaceName } = scope.service('SharedAppLogic')
    const { listsById$, workspacesById$, getWorkspacesWithLists } = scope.service('WorkspacesAndListsLiveCache')
    const query$ = ObservableValue('')
    const selectedTab$ = ObservableValue<SearchRange>('searchEverywhere')
    const results$ = ObservableValue<readonly ListEntry[]>([])
    const isLoading$ = ObservableValue(false)
    const thereAreMoreResults$ = ObservableValue(false)
    const hasFailed$ = ObservableValue(false)
    const missing$ = ObservableValue<Gaps['missing']>([])
    /** Of the latest search. What an older one finds is dropped. */
    let stamp = 0
    let stopWaiting = () => {}
    const isTooShort = () => peek(query$).length < minQueryLength
    const isInArchive = () => peek(selectedTab$) === 'searchInArchive'
    $dialog.setCloseHandler(({ reject }) => reject())

    async function search({ appendResults = false } = {}): Promise<void> {
      stopWaiting()
      const mine = ++stamp
      if (!appendResults) thereAreMoreResults$.setValue(false)
      hasFailed$.setValue(false)
      isLoading$.setValue(!isTooShort())
      if (isTooShort()) return results$.setValue([])
      const shown = appendResults ? peek(results$) : []
      const openList = scope.service('CollectionService').getList()?.id
      const listIds = peek(props.listIds$)
      try {
        const answer = await store.globalEntries().search({
          loadFromCache: appConfig.get('offlineFirst') && !isInArchive(),
          query: peek(query$),
          limit: page,
          excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
          preferredListIds: openList === undefined ? [] : [openList],
          searchInArchive: isInArchive(),
          includeRelatedLists: false,
          includeRelatedWorkspaces: false,
          includeRelatedListElements: true,
          ...(listIds && { listIds: [...listIds] }),
        })
        if (mine !== stamp || scope.isEnded) return
        const [first, others] = partition(answer.listEntries, entry => props.comesFirst(entry) === true)
        results$.setValue(uniqBy([...shown, ...first, ...others], ({ uuid }) => uuid))
        thereAreMoreResults$.setValue(answer.thereAreMoreResults)
        const error = new TavrikError('NOT_AVAILABLE_OFFLINE')
        missing$.setValue((answer.missingListIds ?? []).map(listId => ({ listId, error })))
      } catch {
        if (mine !== stamp || scope.isEnded) return
        // What was found for other words is no answer to these.
        results$.setValue(shown)
        hasFailed$.setValue(true)
        toasts.create({
          type: 'error',
          title: text('GLOBAL_SEARCH.ERRORS.SEARCH_FAILED'),
          uniqueKey: 'tavrik-global-search-error',
          showOkayButton: true,
        } as never)
      }
      if (mine === stamp && !scope.isEnded) isLoading$.setValue(false)
    }
    scope.own(
      query$.onChange(() => {
        if (isTooShort()) return void search()
        stopWaiting()
        stamp++
        isLoading$.setValue(true)
        stopWaiting = scope.after(restOfTyping, () => void search())
      }),
    )
    scope.own(selectedTab$.onChange(() => void search()))

    const events = scope.service('ApplicationEventBus')
    const isSame = (one: ListEntry) => (other: ListEntry) => one.listId === other.listId && one.uuid === other.uuid
    const drop = (entries: readonly ListEntry[]) =>
      results$.setValue(peek(results$).filter(result => !entries.some(isSame(result))))
    scope.own(events.on('tavrik-collection-listentries-added', entries => isInArchive() && drop(entries)))
    scope.own(events.on('tavrik-collection-listentries-removed', entries => !isInArchive() && drop(entries)))
    scope.own(events.on('tavrik-collection-listentries-deleted', drop))
    scope.own(
      events.on('tavrik-collection-listentries-changed', entries =>
        results$.setValue(peek(results$).map(result => entries.find(isSame(result)) ?? result)),
      ),
    )

    function choose(entry: ListEntry): void {
      if (peek(props.resolveWithEntry$)) return void $dialog.finish(entry)
      const list = listsById$.getValue()[entry.listId]
      void scope
        .service('EntryService')
        .openEntryModal({ list, listEntry: entry, reloadListEntry: true } as never)
        .catch(ignoreCancel)
    }
    function drawEntry(entry: ListEntry): Result {
      const list = listsById$.getValue()[entry.listId]
      const workspace = list && workspacesById$.getValue()[list.workspaceId]
      return {
        key: entry.uuid,
        sign: <ResourceIcon resource={list} resourceType="list" size="bare" />,
        title:
          (list && isListNotesList(list) ? nameFromText(entry.displayString ?? '') : entry.displayString) ||
          text('SEARCH.UNTITLED'),
        text: findText(entry, query$.getValue().split(/\s+/)),
        where: [workspace && getWorkspaceName(workspace), getListName(list)].filter(Boolean).join(' / '),
        open: () => choose(entry),
      }
    }
    const more: Result = {
      key: 'more',
      sign: <Icon name="chevron-down" />,
      title: text('SEARCH.MORE'),
      isMore: true,
      open: () => void search({ appendResults: true }),
    }

    const addEntry = findDialog(scope, 'GlobalAddEntryDialog')
    /** Only where a list that is searched lies. */
    async function getPlaces() {
      const listIds = peek(props.listIds$)
      const workspaces = await getWorkspacesWithLists()
      if (!listIds) return workspaces
      return workspaces
        .map(workspace => ({
          ...workspace,
          lists: workspace.lists?.filter(({ id }) => listIds.includes(id)),
        }))
        .filter(({ lists }) => lists?.length)
    }
    const create = () =>
      void addEntry?.({ text$: ObservableValue(peek(query$)), getWorkspacesWithLists: getPlaces } as never)
        .open()
        .then(choose, () => {})

    const drawTabs = () => (
      <div class="ui-bar ui-bar--line">
        <Tabs label={text('SEARCH.KINDS')} value$={selectedTab$}>
          <Tab of="searchEverywhere">{text('GLOBAL_SEARCH.EVERYWHERE')}</Tab>
          <Tab of="searchInArchive">{text('GLOBAL_SEARCH.ARCHIVE')}</Tab>
        </Tabs>
      </div>
    )
    function drawPlaceholder() {
      if (isLoading$.getValue() || hasFailed$.getValue()) return null
      if (query$.getValue().length >= minQueryLength)
        return <Empty icon="search" title={text('UI.NOTHING_FOUND.TITLE')} />
      return selectedTab$.getValue() === 'searchInArchive' ? (
        <Empty icon="archive" title={text('GLOBAL_SEARCH.SEARCH_ARCHIVE_CONTENT_PLACEHOLDER')} />
      ) : (
        <Empty icon="search" title={text('GLOBAL_SEARCH.SEARCH_EVERYWHERE_CONTENT_PLACEHOLDER')} />
      )
    }
    return () => {
      const results = results$.getValue().map(drawEntry)
      return (
        <SearchPane
          query$={query$}
          title={props.title$.getValue()}
          sections={[{ key: 'found', results: thereAreMoreResults$.getValue() ? [...results, more] : results }]}
          isSearching$={isLoading$}
          tools={
            <>
              {props.searchInArchive$.getValue() !== false && drawTabs()}
              <MissingLists of={{ missing: missing$.getValue(), retry: () => void search() }} />
            </>
          }
          placeholder={drawPlaceholder()}
          last={
            props.offerToCreateNewEntry$.getValue() && addEntry && query$.getValue()
              ? {
                  key: 'create',
                  sign: <Icon name="plus" />,
                  title: text('SEARCH.CREATE', { name: query$.getValue() }),
                  isMore: true,
                  open: create,
                }
              : undefined
          }
          onSearch={() => void search()}
          onCancel={() => void $dialog.cancel()}
        />
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    GlobalSearchDialog: typeof GlobalSearchDialog
  }
}
