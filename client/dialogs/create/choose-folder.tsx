import { ObservableValue, peek, type Scope, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import { DialogToggle, ListRow, ResourceIcon, selectDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { belowItsRow, PlaceRow } from '../place-row'

/** In which folder something new will lie: the proposed one, until people choose another or make their first one. */
export function makeFolderChoice(scope: Scope, getProposed: () => Workspace | null | undefined) {
  const dialogs = scope.service('TavrikUiDialogService')
  const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getFolders, chooseFolder, chooseOrganizationId } = scope.service('CreationPlacesService')
  const chosen$ = ObservableValue<Workspace | undefined>(undefined)
  const folder$ = scope.ComputedObservableValue(() => chosen$.getValue() ?? chooseFolder(getProposed()))

  const makeFolderDialog = () =>
    dialogs.createDialog('CreateWorkspaceDialog', {
      workspacePrototype: { resourceType: 'folder', organizationId: chooseOrganizationId() },
    })
  const makePicker = () =>
    selectDialog(
      dialogs,
      {
        title: text('CREATE.FOLDER'),
        options: getFolders(),
        initialOption: peek(folder$),
        key: 'uuid',
        displayKey: 'name',
        getSubTitleForOption: ({ parentWorkspaceId }) =>
          pathOfWorkspace(peek(allWorkspacesById$)[parentWorkspaceId ?? Number.NaN], peek(allWorkspacesById$)),
        drawIconForOption: folder => <ResourceIcon resource={folder} resourceType="workspace" size="bare" />,
        createButtonText: text('CREATE.NEW_FOLDER'),
        createOption: () => makeFolderDialog().open(),
      },
      belowItsRow,
    )

  /** `canChange`: whether people may take another than the proposed one. */
  function renderFolderRow(canChange: boolean) {
    const folder = folder$.getValue()
    return (
      <>
        {!folder && (
          <DialogToggle opens={makeFolderDialog} onResult={made => chosen$.setValue(made)}>
            <ListRow
              tag="button"
              kind="action"
              icon="folder-plus"
              title={text('CREATE.NEW_FOLDER')}
              subTitle={text('CREATE.LISTS_LIE_IN_FOLDERS')}
            />
          </DialogToggle>
        )}
        {folder && canChange && (
          <DialogToggle opens={makePicker} onResult={picked => chosen$.setValue(picked)}>
            <PlaceRow tag="button" title={text('CREATE.FOLDER')} place={folder.name} opens="dropdown" />
          </DialogToggle>
        )}
      </>
    )
  }
  return { folder$, renderFolderRow }
}
