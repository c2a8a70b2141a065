import { type Observable, peek, text } from '#client/core'
import { defineDialog, load } from '#client/ui'
import type { List } from '#contract/lists'
import { listVisibilityTypes } from '#shared/constants/data-model/access'
import { getListItems, type MoreItems } from './list-items'
import { PlaceMenu, placeMenuOptions } from './place-menu'

export const ListContextMenuDialog = defineDialog<{ list$: Observable<List>; moreItems?: MoreItems }>(
  'ListContextMenuDialog',
  placeMenuOptions,
  ({ list$, moreItems }, scope) => {
    const store = scope.service('TavrikStore')
    const statistics = load(scope, () => store.list({ id: peek(list$).id }).loadStatistics())

    function getFacts(list: List): string {
      const state = statistics.state$.getValue()
      if (state.at !== 'loaded') return state.at === 'failed' ? text('LIST', { listType: list.resourceType }) : ''
      const { listEntries: count, userListAccesses: users, groupListAccesses: groups } = state.value
      const entries = text('ENTRY_COUNT', { ...scope.service('AppRules').getTranslateValues({ list }), count })
      // The numbers leave out whoever comes in by the folder.
      return list.visibility === listVisibilityTypes.LIST_MEMBERS
        ? `${entries} · ${scope.service('AccessService').getSummaryForAccessCounts({ users, groups })}`
        : entries
    }
    const items = () => getListItems(scope, list$.getValue(), moreItems())
    return () => <PlaceMenu name={list$.getValue().name} facts={getFacts(list$.getValue())} items={items} />
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListContextMenuDialog: typeof ListContextMenuDialog
  }
}
