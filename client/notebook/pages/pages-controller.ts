/** The rows of the page table: which pages are shown, in which order, and how they are moved. Renders nothing. */
import { anyStringMatches, getLanguage, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'
import type { ListEntry } from '#contract/entries'
import {
  chooseOrder,
  getSortingColumnsForPages,
  type PageColumn,
  type PageOrder,
  type PageRow,
  previewOf,
  sortRows,
} from './columns'

export type PagesController = ReturnType<typeof makePagesController>

export function makePagesController(scope: Scope, { list$, rights, selection }: ListViewContext) {
  const store = scope.service('TavrikStore')
  const entries = scope.service('QuillbrookEntriesService')
  const { permissions$ } = scope.service('QuillbrookCurrentNotebookService')
  const { queryString$: query$ } = scope.service('QuillbrookSearchService')
  const listId = peek(list$).id

  // ---- What people choose, on this device
  const mode$ = scope.PersistedObservableValue<'table' | 'pages'>({ key: 'tavrik-notebook-pages-mode', value: 'table' })
  const showsDiary$ = scope.PersistedObservableValue<boolean>({
    key: `tavrik-notebook-diary--list-${listId}`,
    value: true,
  })
  const order$ = scope.PersistedObservableValue<PageOrder>({
    key: `tavrik-notebook-order--list-${listId}`,
    value: { key: 'path', direction: 'asc' },
  })
  const columns$ = scope.DistinctObservableValue(() =>
    getSortingColumnsForPages({
      hasReferences: entries.elements$.getValue().selfReferencingMirrorElement !== undefined,
      restrictColumnsForReadOnlyMode: permissions$.getValue().notesList.access === undefined,
    }),
  )

  // ---- Rows
  const all$ = scope.ComputedObservableValue(
    [
      ...([columns$, entries.pages$, entries.keys$, entries.connectedListEntriesByUuid$] as const),
      ...([entries.descendentsPerEntry$, entries.openTasksCountPerConnectedEntryIncludingDescendents$] as const),
      // A task that is done changes what the lookup before says.
      entries.taskListEntriesByUuid$,
    ],
    (columns, pages, keys, byUuid, descendents, tasks) =>
      pages.map((listEntry): PageRow => {
        const children = (descendents.get(listEntry.uuid) ?? []).flatMap(uuid => byUuid.get(uuid) ?? [])
        const given = { listEntry, children, keys, numberOfTasks: tasks.get(listEntry.uuid) ?? 0 }
        const values = Object.fromEntries(columns.map(({ key, getValue }) => [key, getValue(given)]))
        return { key: listEntry.uuid, listEntry, children, values }
      }),
  )
  const rows$ = scope.ComputedObservableValue(
    [all$, order$, query$, showsDiary$, entries.keys$],
    (rows, order, query, showsDiary, { text, diaryDate }) => {
      const wanted = query.trim()
      const says = (entry: ListEntry) => anyStringMatches([entry[text]], wanted)
      const shown = rows.filter(
        ({ listEntry, children }) =>
          (showsDiary || !listEntry[diaryDate]) && (!wanted || says(listEntry) || children.some(says)),
      )
      return sortRows(shown, order, getLanguage())
    },
  )

  const isInOwnOrder = () => {
    const { key, direction } = peek(order$)
    return key === 'path' && direction === 'asc' && !peek(query$).trim()
  }

  return {
    columns$,
    rows$,
    query$,
    mode$,
    order$,
    showsDiary$,
    selection,
    canEdit$: rights.canEdit$,
    canArchive$: rights.canArchive$,
    hasPages$: scope.ComputedObservableValue(() => entries.pages$.getValue().length > 0),
    clearFilter() {
      query$.setValue('')
      showsDiary$.setValue(true)
    },
    orderBy: (column: PageColumn) => order$.setValue(chooseOrder(peek(order$), column)),
    selectedPages: () =>
      peek(rows$).flatMap(({ listEntry }) => (selection.isSelected(listEntry.uuid) ? listEntry : [])),
    toggleAll() {
      const uuids = peek(rows$).map(({ key }) => key)
      if (uuids.every(selection.isSelected)) selection.clear()
      else selection.select(uuids)
    },
    /** Of a search the first block that has the words, else how the page begins. */
    previewOf({ children }: PageRow): string {
      const wanted = peek(query$).trim()
      const { text } = peek(entries.keys$)
      const match = wanted ? children.find(entry => anyStringMatches([entry[text]], wanted)) : undefined
      return previewOf(match ? [match] : children, entries.plainTextOf)
    },
    canDrag: () => peek(rights.canEdit$) && isInOwnOrder(),
    /** It stays a page. Without one above it comes first. */
    movePage(uuid: string, above: string | undefined): Promise<unknown> {
      const element = peek(entries.elements$).subentriesElement
      if (!element) return Promise.resolve()
      const place = { beforeAnchorAllId: above ?? null, targetDepth: 0, elementAllId: element.uuid, connected: true }
      return store.dispatch(store.entry({ listId, uuid }).updatePath(place))
    },
  }
}
