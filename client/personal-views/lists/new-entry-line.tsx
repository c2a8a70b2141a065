import { component, type Observable, peek } from '#client/core'
import { AddItemControl } from '#client/viewModi/framework'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import type { FieldsOfList, GroupedEntries } from '../entries/grouped-entries'

interface NewEntryLineProps {
  entries: GroupedEntries
  /** Those that hold the lists from which the user chooses. */
  workspaces$: Observable<readonly Workspace[]>
  /** Of lists that were chosen before, the last one first. */
  getRecentIds: () => readonly number[]
  onListSelected: (id: number) => void
  /** New entries begin with values that it lets pass. */
  getFilterTree: (given: FieldsOfList) => FilterTree | null
  /** Adds what else a new entry begins with. */
  complete?: (values: NewEntry, listElements: readonly ListElement[]) => NewEntry
  onCreated?: (entries: readonly ListEntry[]) => void
}

/** Adds entries to a list that the user chooses beside it. */
export const NewEntryLine = component<NewEntryLineProps>('tavrikNewEntryLine', (props, scope) => {
  const { workspaces$, getRecentIds, getFilterTree, onListSelected, onCreated, complete } = props
  const { listElementsByListId$ } = peek(props.entries$)
  const { elements } = scope.service('TavrikStore')
  const collection = scope.service('CollectionService')
  const { chooseList, getWorkspacesWithLists } = scope.service('CreationPlacesService')
  const places$ = scope.ComputedObservableValue(() => getWorkspacesWithLists(workspaces$.getValue()))
  const getLists = () => places$.getValue().flatMap(({ lists }) => lists)
  const getRecent = () => getRecentIds().flatMap(id => getLists().find(list => list.id === id) ?? [])
  const list$ = scope.ComputedObservableValue(() => chooseList(places$.getValue(), { usedLast: getRecent() }))
  const fieldsOf = (list: List) => peek(listElementsByListId$)?.[list.id]
  return () =>
    list$.getValue() ? (
      <AddItemControl
        list$={list$ as Observable<List>}
        createListEntryPrototype={async ({ list, text }) => {
          const listElements = fieldsOf(list) ?? (await elements({ listId: list.id }).load())
          const values = collection.getListEntryUpdateOrCreateParams({ text, list, listElements })
          return complete(values, listElements) ?? values
        }}
        filter={list => {
          const listElements = fieldsOf(list)
          return listElements ? getFilterTree({ list, listElements }) : null
        }}
        showListSelection
        workspaces$={places$}
        getRecentLists={getRecent}
        onListSelected={({ id }) => onListSelected(id)}
        onListEntriesCreated={onCreated}
      />
    ) : null
})
