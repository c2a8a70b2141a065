/** `QuillbrookCurrentNotebookService`: the notebook of the open list, and what the user may do in it. */
import { type Needs, type Observable, ObservableValue } from '#client/core'
import type { List } from '#contract/lists'
import { isListNotesList } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import type { QuillbrookCurrentNotebookService } from './types'

export const currentNotebookNeeds = [
  'PageScope',
  'CollectionService',
  'WorkspacesAndListsLiveCache',
  'TavrikStore',
] as const

export function makeCurrentNotebookService({
  PageScope: scope,
  CollectionService,
  WorkspacesAndListsLiveCache: cache,
  TavrikStore,
}: Needs<(typeof currentNotebookNeeds)[number]>): QuillbrookCurrentNotebookService {
  const notesList$ = ObservableValue<List | undefined>(undefined)
  // While another list is open the notebook stays at hand: Back is quick then.
  scope.createEffect(() => {
    const list = CollectionService.getList()
    if (list && isListNotesList(list)) notesList$.setValue(list)
  })
  const selectedWorkspace$ = scope.ComputedObservableValue(
    () => cache.allWorkspacesById$.getValue()[notesList$.getValue()?.workspaceId ?? Number.NaN],
  )

  const listId$ = scope.DistinctObservableValue(() => notesList$.getValue()?.id)
  function may(permission: Permission): Observable<boolean> {
    const answer$ = ObservableValue<boolean | undefined>(undefined)
    let stop = () => {}
    scope.own(
      listId$.stream(listId => {
        stop()
        answer$.setValue(undefined)
        if (listId === undefined) return
        const question = { listId, permissions: [permission] }
        stop = TavrikStore.currentUser().setupObservablePermissions(question)(answer$)
      }),
    )
    return scope.DistinctObservableValue(() => answer$.getValue() === true)
  }
  const canUpdate$ = may('updateListEntries')
  const canArchive$ = may('deprecateListEntries')
  return {
    selectedWorkspace$,
    notesList$: notesList$.readOnly(),
    permissions$: scope.DistinctObservableValue(() => ({
      notesList: {
        ...(canUpdate$.getValue() && { access: {} }),
        updateListEntries: canUpdate$.getValue(),
        deprecateListEntries: canArchive$.getValue(),
      },
    })),
  }
}
