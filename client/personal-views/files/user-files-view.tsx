import { isEqual } from 'es-toolkit'
import {
  component,
  ignoreCancel,
  ObservableValue,
  peek,
  tavrikIsOnMobilePhone,
  text,
  writeWithName,
} from '#client/core'
import { FilesTools, GenericFilesView, groupingOptions, openFilesSettings, uploadToList } from '#client/viewModi/files'
import { isSourceFilterEmpty, type SourceFilter } from '#shared/filters/source-filter'
import { openPersonalView, type PersonalViewProps } from '../frame/open-view'
import { ViewFrame, type ViewTool } from '../frame/view-frame'
import { findFileSources } from './file-sources'

/** The files of all lists and workspaces that the user picks, as one gallery. */
export const UserFilesView = component<PersonalViewProps>('tavrikUserFilesView', ({ initialView$ }, scope) => {
  const frame = openPersonalView(scope, peek(initialView$))
  const { view, settings$ } = frame
  const { workspaces$, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const settings = openFilesSettings(scope, view, groupingOptions)
  const searchQuery$ = ObservableValue('')
  const sourceFilterOf = () => settings$.getValue().sourceFilter as SourceFilter | undefined
  const findSources = (sourceFilter: SourceFilter | undefined) =>
    findFileSources(
      workspaces$.getValue(),
      sourceFilter,
      view.workspaceId === undefined ? null : workspacesById$.getValue()[view.workspaceId]?.organizationId,
    )
  const sources$ = scope.ComputedObservableValue(() => findSources(sourceFilterOf()))
  /** Files lie in chats and documents, too, which have no lists to count. */
  function sourcesTool(): ViewTool {
    const sourceFilter = sourceFilterOf()
    const isEverything = isSourceFilterEmpty(sourceFilter)
    const mode = sourceFilter?.mode === 'allowList' ? 'PERSONAL_VIEWS.SOURCES.SELECTED' : 'PERSONAL_VIEWS.SOURCES.ALL'
    return {
      key: 'sources',
      icon: tavrikIsOnMobilePhone ? 'stack-2' : undefined,
      text: isEverything
        ? text('PERSONAL_VIEWS.ALL_LISTS')
        : writeWithName(text('PERSONAL_VIEWS.SOURCES.TITLE'), text(mode)),
      isChoice: true,
      opens: () =>
        scope.service('TavrikUiDialogService').createDialog(
          'SourceFilterEditDialog',
          {
            sourceFilter: sourceFilterOf(),
            selectableWorkspaces: findSources(undefined).workspaces,
            showListsCount: false,
          },
          { mode: 'dropdown' },
        ),
      onResult(chosen: SourceFilter) {
        if (!isEqual(chosen, sourceFilterOf())) frame.saveSettings({ sourceFilter: chosen })
      },
    }
  }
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
    <ViewFrame frame={frame} hasSources={false} hasFilter={false} tools={() => [sourcesTool()]}>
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
