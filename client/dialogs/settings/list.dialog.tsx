import { type Observable, peek, text } from '#client/core'
import { rightsOnList } from '#client/lists'
import { defineDialog } from '#client/ui'
import type { List } from '#contract/lists'
import { placeSettings } from './place-settings'

/** The settings of one list, given as itself or by its id. */
export const ListDialog = defineDialog<{ list$?: Observable<List>; listId?: number }>(
  'ListDialog',
  { size: 'medium', isForm: false },
  (props, scope, $dialog) => {
    const [store, actions] = [scope.service('TavrikStore'), scope.service('ListActionsService')]
    const id = (peek(props.list$)?.id ?? peek(props.listId$)) as number
    return placeSettings<List>(scope, $dialog, {
      place$: scope.ComputedObservableValue(
        () => scope.service('WorkspacesAndListsLiveCache').allListsById$.getValue()[id],
      ),
      resourceType: 'list',
      describe: list => ({
        ...rightsOnList(scope, list),
        title: text('PLACE_SETTINGS.OF_LIST'),
        archiveTitle: text('PLACE_SETTINGS.ARCHIVE_LIST'),
        folderId: list.workspaceId,
      }),
      rename: (_, name) => store.dispatch(store.list({ id }).update({ name })),
      move: actions.moveList,
      archive: actions.deprecateList,
    })
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListDialog: typeof ListDialog
  }
}
