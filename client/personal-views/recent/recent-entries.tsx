import { allIdOf, anyStringMatches, component, ignoreCancel, type Observable, text } from '#client/core'
import { ListRow, ListSection, ResourceIcon, Skeleton } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import { isListNotesList } from '#shared/lists/resource-types'

interface RecentEntriesProps {
  /** Leaves those whose titles hold it. */
  query$: Observable<string>
  /** In front of the page instead of in its place. */
  openAsModal?: boolean
  /** Where notebooks are at home. Elsewhere their pages are left out: in front of the page they would be a form. */
  openNote?: (note: ListEntry) => void
}

/** The entries that the user opened last. */
export const RecentEntries = component<RecentEntriesProps>(
  'tavrikRecentListEntries',
  ({ query$, openAsModal$, openNote }, scope) => {
    const { recentPlaces$ } = scope.service('TavrikRecentListEntriesService')
    const { listsById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getListName } = scope.service('SharedAppLogic')
    function open(listEntry: ListEntry): void {
      const list = listsById$.getValue()[listEntry.listId]
      if (!list) return
      if (openNote && isListNotesList(list)) openNote(listEntry)
      else if (openAsModal$.getValue())
        void scope
          .service('EntryService')
          .openEntryModal({ list, listEntry, reloadListEntry: true })
          .catch(ignoreCancel)
      else
        void scope
          .service('TavrikUrlService')
          .goToEntryState({ listShortId: allIdOf(list), entryAllId: allIdOf(listEntry) })
    }
    return () => {
      const query = query$.getValue().trim()
      // Of a list that is gone nothing can be opened.
      const canBeOpened = (listId: number) => {
        const list = listsById$.getValue()[listId]
        return list !== undefined && !(openAsModal$.getValue() && isListNotesList(list) && !openNote)
      }
      const found = recentPlaces$
        .getValue()
        .filter(({ listId, entry }) => canBeOpened(listId) && anyStringMatches([entry?.displayString ?? ''], query))
      if (!found.length) return null
      return (
        <ListSection header={text('PERSONAL_VIEWS.RECENT')}>
          {found.map(({ listId, uuid, entry }) => {
            const list = listsById$.getValue()[listId]
            return (
              <ListRow
                key={uuid}
                left={<ResourceIcon resource={list} resourceType="list" size="bare" />}
                title={entry ? entry.displayString || text('LIST_ENTRIES.UNTITLED_ENTRY') : <Skeleton width="40%" />}
                subTitle={list && getListName(list)}
                onPress={entry && (() => open(entry))}
              />
            )
          })}
        </ListSection>
      )
    }
  },
)
