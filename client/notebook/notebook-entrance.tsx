/** The address of a notebook leads to its pages. */
import { allIdOf, component, peek, text } from '#client/core'
import { Empty, SkeletonRows } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isListNotesList } from '#shared/lists/resource-types'

export const NotebookEntrance = component<{ initialWorkspace: Workspace }>(
  'tavrikNotebookEntrance',
  ({ initialWorkspace$ }, scope) => {
    const urls = scope.service('TavrikUrlService')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { id = Number.NaN, lists } = peek(initialWorkspace$)
    const notes = (peek(allWorkspacesById$)[id]?.lists ?? lists ?? []).find(isListNotesList)
    if (notes) {
      const place = { listShortId: allIdOf(notes), listName: notes.name, options: { location: 'replace' as const } }
      scope.after(0, () => void urls.goToListState(place))
    }
    return () => (
      <main class="ui-sheet">
        {notes ? <SkeletonRows /> : <Empty icon="notebook" title={text('NOTEBOOK.NO_NOTES')} />}
      </main>
    )
  },
)
