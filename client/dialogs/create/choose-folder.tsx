import { ObservableValue, peek, type Scope, text } from '#client/core'
import { pathOfWorkspace } from '#client/lists'
import { DialogToggle, ListRow, ResourceIcon, selectDialog } from '#client/ui'
import type { ActionObject } from '#contract/define'
import type { Workspace } from '#contract/lists'
import { createUUID } from '#shared/utils/random'
import { belowItsRow, PlaceRow } from '../place-row'

/**
 * In which folder something new will lie: the proposed one, until people choose another. Who has none, as a colleague
 * who was invited to a list, gets a first one with it.
 */
export function makeFolderChoice(
  scope: Scope,
  getProposed: () => Workspace | null | undefined,
  chosen?: Workspace | null,
) {
  const dialogs = scope.service('TavrikUiDialogService')
  const { can } = scope.service('UserAccessService')
  const { allWorkspacesById$, isLoading$, failure$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getFolders, chooseFolder, chooseOrganizationId } = scope.service('CreationPlacesService')
  const chosen$ = ObservableValue(chosen ?? undefined)
  const folder$ = scope.ComputedObservableValue(() => chosen$.getValue() ?? chooseFolder(getProposed()))

  /** The same at every attempt: one whose answer got lost has made the folder all the same. */
  const uuid = createUUID()
  const first$ = scope.ComputedObservableValue(() => {
    const organizationId = chooseOrganizationId()
    const isMissing = !folder$.getValue() && !isLoading$.getValue() && !failure$.getValue()
    if (!isMissing || organizationId === undefined || !can('CREATE_WORKSPACE', { organizationId })) return undefined
    return { uuid, name: text('LISTS', { listType: 'project' }), resourceType: 'folder', organizationId }
  })
  /** For the drawing. */
  const missing$ = scope.ComputedObservableValue(() =>
    folder$.getValue() || first$.getValue() ? undefined : text('CREATE.FOLDER_MISSING'),
  )
  async function findFolder(
    send: (creation: ActionObject<'CREATE_WORKSPACE'>) => Promise<Workspace | undefined>,
  ): Promise<Workspace | undefined> {
    const first = peek(first$)
    if (first) chosen$.setValue(await send(scope.service('TavrikStore').workspaces().create(first)))
    return peek(folder$)
  }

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
              right={first$.getValue()?.name}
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
  return { folder$, missing$, findFolder, renderFolderRow }
}
