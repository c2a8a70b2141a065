/** A notes list: its pages, or the one that is open. The screen of notebooks lies in an area above, and is found by its name. */
import { component, peek, text } from '#client/core'
import type { ListViewProps } from '#client/lists'
import { DynamicComponent } from '#client/shell'
import { Empty } from '#client/ui'

export const OutlineView = component<ListViewProps>('tavrikOutlineView', ({ context$ }, scope) => {
  const isInNotebookApp = scope.service('globals').appType === 'quillbrook'
  if (!isInNotebookApp) scope.service('CollectionService').setCollectionLoadingTo(false)
  const context = peek(context$)
  return () =>
    isInNotebookApp ? (
      <DynamicComponent component="tavrik-notebook" attributes={{ context }} />
    ) : (
      <Empty icon="notebook" title={text('OUTLINE.NOT_SUPPORTED')} />
    )
})
