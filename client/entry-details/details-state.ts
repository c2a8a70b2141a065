/**
 * What a details dialog knows of its entry: the entry, its list and its fields, as they are at any moment. Everything in
 * the dialog reads from here, so that a change from elsewhere shows at once.
 */
import {
  CellContextContext,
  fieldViewOf,
  followPermission,
  loadElementControlRows,
  makeCellContext,
  readValue,
} from '#client/controls'
import { carryOut, getEntryDisplayString, type Observable, ObservableValue, type Scope } from '#client/core'
import { type DialogHandle, type Load, load } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { elementcategoriesById } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { getTaskData, type TaskData } from '#shared/tasks/tasks'
import { closeWhenGone } from './close-when-gone'
import type { EntryDetailsInput } from './details-input'

export interface DetailsState {
  input: EntryDetailsInput
  list$: Observable<List>
  listEntry$: Observable<ListEntry>
  /** Without those that the server fills, in their order. */
  listElements$: Observable<readonly ListElement[]>
  allElements$: Observable<readonly ListElement[]>
  loading: Load<true>
  taskData$: Observable<TaskData | null>
  canUpdate$: Observable<boolean>
  isReadOnly$: Observable<boolean>
  canArchive$: Observable<boolean>
  canCreate$: Observable<boolean>
  canChangeFields$: Observable<boolean>
  /** Readers are spared what would only be a heading, such as that of files where there are none. */
  hasRow(element: ListElement): boolean
}

const isStatic = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory]?.isStatic !== false

export function makeDetailsState(scope: Scope, input: EntryDetailsInput, $dialog: DialogHandle<null>): DetailsState {
  const store = scope.service('TavrikStore')
  const { listId, uuid } = input.listEntry
  const accessor = store.entry({ listId, uuid })

  // ---- The records
  const list$ = ObservableValue(input.list)
  scope.own(store.list({ id: listId }).subscribe(list => list$.setValue(list)))
  const listEntry$ = ObservableValue(input.listEntry)
  scope.own(accessor.subscribe(entry => listEntry$.setValue(entry)))
  const reloadListEntry = async (question?: { loadFromCache: boolean }) => {
    const entry = await accessor.load(question)
    if (!scope.isEnded) listEntry$.setValue(entry)
  }
  const close = closeWhenGone(scope, { listEntry$, list$, $dialog })
  // Somebody may have restricted what the user sees of the list. Of a published one, strangers still see more than nothing.
  const leaveWhenHidden = (error: unknown) => {
    if (!scope.isEnded && ['NOT_FOUND', 'FORBIDDEN'].includes(TavrikError.from(error).key)) close()
  }
  scope.own(store.entries({ listId }).onReloadNeeded(() => void reloadListEntry().catch(leaveWhenHidden)))
  // While the dialog was fetched, the entry may have changed: a new one gets values from the server. An automation may even
  // have given it to somebody else.
  reloadListEntry({ loadFromCache: !input.reloadListEntry }).catch(leaveWhenHidden)

  const allElements$ = ObservableValue<readonly ListElement[]>([])
  const elements = store.elements({ listId })
  const loading = load(scope, async (): Promise<true> => {
    const loaded = await elements.load()
    allElements$.setValue(loaded)
    await loadElementControlRows(loaded)
    return true
  })
  scope.own(
    elements.subscribe(({ elements, added }) => {
      allElements$.setValue(elements)
      // A new field may come with a value for every entry.
      if (added?.length) carryOut(reloadListEntry())
    }),
  )
  const listElements$ = scope.ComputedObservableValue(() =>
    allElements$
      .getValue()
      .filter(element => !isStatic(element))
      .toSorted((one, other) => (one.sortOrder ?? 0) - (other.sortOrder ?? 0)),
  )
  const taskData$ = scope.ComputedObservableValue([list$, allElements$], (list, listElements) =>
    getTaskData({ list, listElements }),
  )

  // ---- What the user may do, and how they read values
  const may = (permission: Parameters<typeof followPermission>[2]) => followPermission(scope, input.list, permission)
  const mayUpdate$ = may('updateListEntries')
  /** What is left where an entry was takes no more changes: they would be missing where it went. */
  const canUpdate$ = scope.ComputedObservableValue(() => {
    const { deprecated_at, movedTo } = listEntry$.getValue()
    return mayUpdate$.getValue() && !(deprecated_at && movedTo)
  })
  scope.offer(CellContextContext, makeCellContext(scope, taskData$, canUpdate$))

  // ---- The page around it
  const titles = scope.service('TavrikTitleService')
  const formerTitle = document.title
  titles.setTitle(() => `${getEntryDisplayString(listEntry$.getValue(), list$.getValue())} · ${list$.getValue().name}`)
  scope.own(() => titles.setTitle(formerTitle))

  const bus = scope.service('ApplicationEventBus')
  scope.own(
    bus.on('tavrik-collection-listentries-deleted', deleted => {
      const isThis = (entry: ListEntry) => entry.uuid === uuid && entry.listId === listId
      if (deleted.some(isThis)) close()
    }),
  )
  $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
    if (reasonToClose === reasonsToCloseDialog.stateChange && input.closeOnStateChange === false) return undefined
    return isCancel ? reject() : resolve(null)
  })

  return {
    input,
    list$: list$.readOnly(),
    listEntry$: listEntry$.readOnly(),
    listElements$,
    allElements$: allElements$.readOnly(),
    loading,
    taskData$,
    canUpdate$,
    isReadOnly$: scope.ComputedObservableValue(() => !canUpdate$.getValue()),
    canArchive$: may('deprecateListEntries'),
    canCreate$: may('createListEntries'),
    canChangeFields$: may('updateListElements'),
    hasRow(element) {
      const { Row, lines } = fieldViewOf(element)
      if (!lines || canUpdate$.getValue()) return Row !== undefined
      return Boolean(readValue(listEntry$.getValue(), element, lines)?.length)
    },
  }
}
