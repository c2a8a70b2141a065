import type { Scope } from '#client/core'
import type { ListSelection } from '../views/define-list-view'

/** Which entries of one list are selected. A render that asks follows the answer. */
export function selectionOf(scope: Scope, listId: number): ListSelection {
  const selected = scope.service('CollectionServiceSelectedEntries')
  const list = { listId }
  return {
    isSelected: listEntryUuid => selected.isListEntrySelected({ listId, listEntryUuid }),
    isTicked: listEntryUuid => selected.isListEntryTicked({ listId, listEntryUuid }),
    tick: (...uuids) => selected.tickListEntries({ listId, listEntryUuids: uuids }),
    hasTicked: () => selected.countSelectedListEntries(list) > 0 && !selected.isOnlyOpened(list),
    areAllSelected: () => selected.areAllListEntriesSelected(list),
    count: () => selected.countSelectedListEntries(list),
    toggle: (...uuids) => selected.toggleListEntriesSelected({ listId, listEntryUuids: uuids }),
    select: selectedUuids => selected.replaceSelection({ listId, selectedUuids }),
    selectAll: () => selected.setSelectAllFlag({ listId, selectAll: true }),
    clear: () => selected.resetSelection(list),
    isModeActive: () => selected.isEntrySelectionModeActive(list),
  }
}
