/** The selected entries of the open list, for the bar that offers what can be done to them. Ends with the scope. */
import { type Observable, peek, type Scope, ServicesContext } from '#client/core'
import type { MenuItem } from '#client/ui'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { EntryRights } from '../entry-rights'
import { nameInSentence } from '../name-in-sentence'
import { type EntryChoice, type EntryCommandName, offerEntryCommands } from './entry-commands'

interface Logic {
  list$: Observable<List | null>
  count$: Observable<number>
  /** One entry is selected because it is open: nobody has ticked any. */
  isOnlyOpened$: Observable<boolean>
  /** What the list calls so many entries. */
  listEntryNameForCount$: Observable<string>
  selectionModeActive$: Observable<boolean>
  subentriesElement$: Observable<ListElement | null>
  /** Switching it off also ends the selection. */
  setSelectionModeActive(active: boolean): void
  resetSelectedListEntries(): void
  reverseSelectedListEntries(): void
  /** In the order of the table, or only these. Nothing while nothing is selected. */
  offerCommands(names?: readonly EntryCommandName[]): readonly (MenuItem & { name: EntryCommandName })[]
}

export function SelectedEntriesLogic(scope: Scope, rights: EntryRights): Logic {
  const collection = scope.service('CollectionService')
  const selection = scope.service('CollectionServiceSelectedEntries')
  const injector = scope.find(ServicesContext)
  if (!injector) throw new Error('SelectedEntriesLogic stands outside of the page')
  const list$ = scope.ComputedObservableValue(() => collection.getList())
  /** What a list says of its selection; without a list there is none. */
  const ofList = <T>(ask: (list: { listId: number }) => T, otherwise: T): Observable<T> =>
    scope.ComputedObservableValue(() => {
      const listId = list$.getValue()?.id
      return listId === undefined ? otherwise : ask({ listId })
    })
  const count$ = ofList(selection.countSelectedListEntries, 0)
  const act = (change: (list: { listId: number }) => void) => {
    const listId = peek(list$)?.id
    if (listId !== undefined) change({ listId })
  }

  function readChoice(): EntryChoice | undefined {
    const list = collection.getList()
    const count = count$.getValue()
    if (list?.id === undefined || !count) return undefined
    const listId = list.id
    const listEntryUuids = selection.getSelectedListEntryUuids({ listId })
    const selectAll = selection.getSelectAllFlag({ listId })
    return {
      list,
      listEntryUuids,
      selectAll,
      count,
      listElements: collection.getElements() ?? [],
      filter: collection.getSelectableFilter({ listId }),
      rights: {
        canCreate: rights.canCreate$.getValue(),
        canEdit: rights.canEdit$.getValue(),
        canArchive: rights.canArchive$.getValue(),
      },
    }
  }

  return {
    list$,
    count$,
    isOnlyOpened$: ofList(selection.isOnlyOpened, false),
    listEntryNameForCount$: scope.ComputedObservableValue(() => {
      const list = list$.getValue()
      return list ? nameInSentence(list, count$.getValue()) : ''
    }),
    selectionModeActive$: ofList(selection.isEntrySelectionModeActive, false),
    subentriesElement$: scope.ComputedObservableValue(
      () =>
        collection
          .getElements()
          ?.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id) ?? null,
    ),
    setSelectionModeActive(active) {
      act(({ listId }) => {
        selection.setEntrySelectionModeActive({ listId, active })
        if (!active) selection.replaceSelection({ listId, selectedUuids: [] })
      })
    },
    resetSelectedListEntries: () => act(selection.resetSelection),
    reverseSelectedListEntries: () => act(selection.reverseSelection),
    offerCommands(names) {
      const choice = readChoice()
      // The selection can end while the menu is open.
      return choice ? offerEntryCommands(() => readChoice() ?? choice, injector, names) : []
    },
  }
}
