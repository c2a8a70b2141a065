import { followPermission } from '#client/controls'
import { component, ObservableValue, peek } from '#client/core'
import { getSearchText } from '#client/filters'
import type { ListViewProps } from '#client/lists'
import type { Workspace } from '#contract/lists'
import { groupingOptionsOfList } from './files-settings'
import { FilesTools } from './files-tools'
import { GenericFilesView } from './generic-files-view'
import { openFilesSettings, uploadToList } from './view-settings'

/** The files of one list as a gallery. */
export const FilesView = component<ListViewProps>('tavrikFilesView', ({ context$ }, scope) => {
  const { list$, view, commands } = peek(context$)
  const listId = peek(list$).id
  const settings = openFilesSettings(scope, view, groupingOptionsOfList)
  const collection = scope.service('CollectionService')
  // What people search for in the bar of the list.
  const searchQuery$ = scope.ComputedObservableValue(() => getSearchText(collection.getFilterFor({ listId })))
  const canUpload$ = followPermission(scope, peek(list$), 'createListFiles')
  collection.setCollectionLoadingTo(false)
  let reload = () => {}
  const upload = (files: File[]) => void uploadToList(scope, listId, files).then(() => reload())
  const lists$ = scope.ComputedObservableValue([list$], list => [list])
  const noWorkspaces$ = ObservableValue<readonly Workspace[]>([])
  return () => (
    <div class="tavrik-files-view">
      <FilesTools
        {...settings}
        groupings={groupingOptionsOfList}
        hasSearch={false}
        canUpload={canUpload$.getValue()}
        onUpload={upload}
      />
      <GenericFilesView
        fileWidth$={settings.width$}
        lists$={lists$}
        workspaces$={noWorkspaces$}
        groupBy$={settings.groupBy$}
        orderBy$={settings.orderBy$}
        searchQuery$={searchQuery$}
        onClearSearch={commands.clearFilter}
        canUpload={canUpload$.getValue()}
        onUpload={upload}
        onReady={given => {
          reload = given
        }}
      />
    </div>
  )
})
