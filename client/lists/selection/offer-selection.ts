import { type Scope, text } from '#client/core'
import type { MenuItem } from '#client/ui'
import type { List } from '#contract/lists'
import { viewTypes } from '#shared/views/view-types'
import { nameInSentence } from '../name-in-sentence'

/** They have boxes of their own for it, or show no cards. */
const viewsWithoutMode: ReadonlySet<number> = new Set([
  viewTypes.TABLE,
  viewTypes.FORM,
  viewTypes.WIKI,
  viewTypes.OUTLINE,
  viewTypes.WIDGETS,
])

/** Begins to select entries by plain clicks and taps, for the menu of the list that is open. */
export function offerSelection(scope: Scope, list: List): MenuItem | false {
  const collection = scope.service('CollectionService')
  const view = collection.getView()
  const listId = list.id
  if (listId === undefined || collection.getList()?.id !== listId) return false
  if (!view || viewsWithoutMode.has(view.type)) return false
  return {
    title: text('SELECTION.BEGIN', { name: nameInSentence(list, 2) }),
    icon: 'list-check',
    onPress: () =>
      scope.service('CollectionServiceSelectedEntries').setEntrySelectionModeActive({ listId, active: true }),
  }
}
