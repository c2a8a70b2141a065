import { type Observable, text } from '#client/core'
import { defineDialog, MenuDialog } from '#client/ui'
import type { List } from '#contract/lists'
import { getListItems, type MoreItems } from './list-items'
import { PlaceMenu } from './place-menu'

/** For apps in which a list is something to take along: it can always be mailed and printed. */
export const TaskListContextMenu = defineDialog<{ list$: Observable<List>; moreItems?: MoreItems }>(
  'TaskListContextMenu',
  { ...MenuDialog.options, title: () => text('PLACE_MENU.ACTIONS') },
  ({ list$, moreItems }, scope) => {
    const items = () => getListItems(scope, list$.getValue(), { more: moreItems(), hasOutput: true })
    return () => <PlaceMenu name={list$.getValue().name} items={items} />
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TaskListContextMenu: typeof TaskListContextMenu
  }
}
