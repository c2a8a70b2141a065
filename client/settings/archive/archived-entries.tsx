import { uniqBy } from 'es-toolkit'
import { component, ignoreCancel, load, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, Empty, ListRow, ListSection, ResourceIcon, SkeletonRows } from '#client/ui'
import type { ListEntry } from '#contract/entries'

const pageLength = 12
const restOfTypingMs = 500

/** Finds archived entries of all lists by their words. Only the answer to the latest words is shown. */
export const ArchivedEntries = component<{ query$: Observable<string> }>(
  'tavrikUserArchiveEntries',
  ({ query$ }, scope) => {
    const store = scope.service('TavrikStore')
    const toasts = scope.service('ToastService')
    const { listsById$, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getListName, getWorkspaceName } = scope.service('SharedAppLogic')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const words$ = scope.DistinctObservableValue(() => query$.getValue().trim())
    /** `shown` stays while the next page is on its way. */
    const asked$ = ObservableValue<{ words: string; shown: readonly ListEntry[] }>({ words: '', shown: [] })
    scope.own(
      scope.DebouncedObservableValue(words$, restOfTypingMs).stream(words => asked$.setValue({ words, shown: [] })),
    )
    const found = load(scope, [asked$], async ({ words, shown }) => {
      if (!words) return { entries: [], hasMore: false }
      const answer = await store.globalEntries().search({
        query: words,
        searchInArchive: true,
        loadFromCache: false,
        limit: pageLength,
        preferredListIds: [],
        excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
        includeRelatedLists: false,
        includeRelatedWorkspaces: false,
        includeRelatedListElements: false,
      })
      return {
        entries: uniqBy([...shown, ...answer.listEntries], ({ uuid }) => uuid),
        hasMore: answer.thereAreMoreResults === true,
      }
    })
    const readFound = () => {
      const state = found.state$.getValue()
      const { shown } = asked$.getValue()
      return state.at === 'loaded' ? state.value : { entries: shown, hasMore: shown.length > 0 }
    }
    function drop(gone: readonly ListEntry[]): void {
      const { entries, hasMore } = readFound()
      const isGone = ({ uuid, listId }: ListEntry) => gone.some(each => each.uuid === uuid && each.listId === listId)
      if (entries.some(isGone)) found.setValue({ entries: entries.filter(entry => !isGone(entry)), hasMore })
    }
    const events = scope.service('ApplicationEventBus')
    scope.own(events.on('tavrik-collection-listentries-added', drop))
    scope.own(events.on('tavrik-collection-listentries-deleted', drop))

    async function restore(entry: ListEntry): Promise<void> {
      const { listId, uuid, displayString } = entry
      try {
        await store.dispatch(store.entry({ listId, uuid }).restore(), { waitForServerResponse: true })
      } catch (error) {
        // The list had taken it back at once, and it left this screen with that.
        void found.reload()
        throw error
      }
      drop([entry])
      toasts.success(text('USER_ARCHIVE.RESTORED', { name: displayString || text('USER_ARCHIVE.UNTITLED') }))
    }
    const open = (listEntry: ListEntry) =>
      void scope
        .service('EntryService')
        .openEntryModal({
          list: listsById$.getValue()[listEntry.listId],
          listEntry,
          reloadListEntry: true,
        } as never)
        .catch(ignoreCancel)

    /** One that has moved lives on elsewhere: restored, it would be there twice. */
    function drawAction(entry: ListEntry, name: string) {
      const { movedTo } = entry
      const target = movedTo && listsById$.getValue()[movedTo.listId]
      if (target) {
        const place = { listShortId: target.shortId ?? target.uuid, entryAllId: movedTo.uuid }
        return (
          <Button onPress={() => void scope.service('TavrikUrlService').goToEntryState(place)}>
            {text('ARCHIVED_ENTRY.OPEN')}
          </Button>
        )
      }
      const mayRestore = hasPermissionsInResource({ listId: entry.listId, permissions: ['deprecateListEntries'] })
      if (!mayRestore) return undefined
      return (
        <Button
          aria-label={text('PLACE_ARCHIVE.RESTORE_NAMED', { name })}
          // The shell says when it fails, and the entry stays here.
          onPress={() => restore(entry)}
        >
          {text('PLACE_ARCHIVE.RESTORE')}
        </Button>
      )
    }
    const drawEntry = (entry: ListEntry) => {
      const list = listsById$.getValue()[entry.listId]
      const workspace = list && workspacesById$.getValue()[list.workspaceId]
      const name = entry.displayString || text('USER_ARCHIVE.UNTITLED')
      return (
        <ListRow
          key={entry.uuid}
          left={<ResourceIcon resource={list} resourceType="list" size="l" />}
          title={name}
          subTitle={[workspace && getWorkspaceName(workspace), getListName(list)].filter(Boolean).join(' / ')}
          onPress={() => open(entry)}
          actions={drawAction(entry, name)}
        />
      )
    }
    return () => {
      const isSearching = found.isLoading$.getValue() || asked$.getValue().words !== words$.getValue()
      const { entries, hasMore } = readFound()
      if (!words$.getValue()) return <Empty icon="search" title={text('USER_ARCHIVE.SEARCH_ENTRIES')} />
      if (found.failure$.getValue())
        return (
          <Empty icon="refresh-alert" title={text('USER_ARCHIVE.FAILED')} role="alert">
            <Button kind="primary" onPress={found.reload}>
              {text('UI.LOADED.TRY_AGAIN')}
            </Button>
          </Empty>
        )
      if (!entries.length && isSearching) return <SkeletonRows />
      // Whoever looks something up in a finished project comes here first: its entries are not archived, their list is.
      if (!entries.length)
        return (
          <Empty icon="search" title={text('UI.NOTHING_FOUND.TITLE')} text={text('USER_ARCHIVE.IN_ARCHIVED_LISTS')} />
        )
      return (
        <ListSection>
          {entries.map(drawEntry)}
          {hasMore && (
            <ListRow
              kind="action"
              icon="chevron-down"
              title={text('USER_ARCHIVE.MORE')}
              isDisabled={isSearching}
              onPress={() => asked$.setValue({ ...peek(asked$), shown: entries })}
            />
          )}
        </ListSection>
      )
    }
  },
)
