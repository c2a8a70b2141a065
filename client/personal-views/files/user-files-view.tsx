import { component, ignoreCancel, ObservableValue, peek } from '#client/core'
import { FilesTools, GenericFilesView, groupingOptions, openFilesSettings, uploadToList } from '#client/viewModi/files'
import type { SourceFilter } from '#shared/filters/source-filter'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame } from '../frame/view-frame'
import { findFileSources } from './file-sources'

/** The files of all lists and workspaces that the user picks, as one gallery. */
export const UserFilesView = component<PersonalViewProps>('tavrikUserFilesView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$ } = frame
  const { workspaces$, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const settings = openFilesSettings(scope, view, groupingOptions)
  const searchQuery$ = ObservableValue('')
  const sources$ = scope.ComputedObservableValue(() =>
    findFileSources(
      workspaces$.getValue(),
      settings$.getValue().sourceFilter as SourceFilter | undefined,
      view.workspaceId === undefined ? null : workspacesById$.getValue()[view.workspaceId]?.organizationId,
    ),
  )
  const lists$ = scope.ComputedObservableValue(() => sources$.getValue().lists)
  const sourceWorkspaces$ = scope.ComputedObservableValue(() => sources$.getValue().workspaces)
  let reload = () => {}
  async function upload(files: File[]): Promise<void> {
    const list = await scope.service('TavrikUiDialogService').show('SelectListDialog', {})
    if (!list?.id) return
    await uploadToList(scope, list.id, files)
    reload()
  }
  const start = (files: File[]) => void upload(files).catch(ignoreCancel)
  return () => (
    <ViewFrame frame={frame} hasFilter={false}>
      <div class="tavrik-files-view">
        <FilesTools {...settings} groupings={groupingOptions} searchQuery$={searchQuery$} canUpload onUpload={start} />
        <GenericFilesView
          fileWidth$={settings.width$}
          lists$={lists$}
          workspaces$={sourceWorkspaces$}
          groupBy$={settings.groupBy$}
          orderBy$={settings.orderBy$}
          searchQuery$={searchQuery$}
          onClearSearch={() => searchQuery$.setValue('')}
          canUpload
          onUpload={start}
          onReady={given => {
            reload = given
          }}
        />
      </div>
    </ViewFrame>
  )
})
