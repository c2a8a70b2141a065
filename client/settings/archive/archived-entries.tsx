import { uniqBy } from 'es-toolkit'
import { component, ignoreCancel, type Observable, ObservableValue, peek, text } from '#client/core'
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
    /** Null until something was searched. */
    const entries$ = ObservableValue<readonly ListEntry[] | null>(null)
    const hasMore$ = ObservableValue(false)
    const isSearching$ = ObservableValue(false)
    const hasFailed$ = ObservableValue(false)
    let latest = 0
    let stopWaiting = () => {}

    async function search({ isNextPage = false } = {}): Promise<void> {
      const mine = ++latest
      const isCurrent = () => mine === latest && !scope.isEnded
      const shown = isNextPage ? (peek(entries$) ?? []) : []
      isSearching$.setValue(true)
      hasFailed$.setValue(false)
      try {
        const answer = await store.globalEntries().search({
          query: peek(query$).trim(),
          searchInArchive: true,
          loadFromCache: false,
          limit: pageLength,
          preferredListIds: [],
          excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
          includeRelatedLists: false,
          includeRelatedWorkspaces: false,
          includeRelatedListElements: false,
        })
        if (!isCurrent()) return
        entries$.setValue(uniqBy([...shown, ...answer.listEntries], ({ uuid }) => uuid))
        hasMore$.setValue(answer.thereAreMoreResults === true)
      } catch {
        if (isCurrent()) hasFailed$.setValue(true)
      }
      if (isCurrent()) isSearching$.setValue(false)
    }
    const words$ = scope.ComputedObservableValue(() => query$.getValue().trim(), { distinctUntilChanged: true })
    scope.own(
      words$.stream(words => {
        stopWaiting()
        if (!words) return
        // What is under way was asked with other words.
        latest++
        isSearching$.setValue(true)
        stopWaiting = scope.after(restOfTypingMs, () => void search())
      }),
    )
    const drop = (gone: readonly ListEntry[]) =>
      entries$.setValue(
        peek(entries$)?.filter(
          ({ uuid, listId }) => !gone.some(each => each.uuid === uuid && each.listId === listId),
        ) ?? null,
      )
    const events = scope.service('ApplicationEventBus')
    scope.own(events.on('tavrik-collection-listentries-added', drop))
    scope.own(events.on('tavrik-collection-listentries-deleted', drop))

    async function restore(entry: ListEntry): Promise<void> {
      const { listId, uuid, displayString } = entry
      try {
        await store.dispatch(store.entry({ listId, uuid }).restore(), { waitForServerResponse: true })
      } catch (error) {
        // The list had taken it back at once, and it left this screen with that.
        void search()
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
      const entries = entries$.getValue()
      if (hasFailed$.getValue())
        return (
          <Empty icon="refresh-alert" title={text('USER_ARCHIVE.FAILED')} role="alert">
            <Button kind="primary" onPress={() => void search()}>
              {text('UI.LOADED.TRY_AGAIN')}
            </Button>
          </Empty>
        )
      if (!entries?.length && isSearching$.getValue()) return <SkeletonRows />
      if (!entries) return <Empty icon="search" title={text('USER_ARCHIVE.SEARCH_ENTRIES')} />
      // Whoever looks something up in a finished project comes here first: its entries are not archived, their list is.
      if (!entries.length)
        return (
          <Empty icon="search" title={text('UI.NOTHING_FOUND.TITLE')} text={text('USER_ARCHIVE.IN_ARCHIVED_LISTS')} />
        )
      return (
        <ListSection>
          {entries.map(drawEntry)}
          {hasMore$.getValue() && (
            <ListRow
              kind="action"
              icon="chevron-down"
              title={text('USER_ARCHIVE.MORE')}
              isDisabled={isSearching$.getValue()}
              onPress={() => void search({ isNextPage: true })}
            />
          )}
        </ListSection>
      )
    }
  },
)
