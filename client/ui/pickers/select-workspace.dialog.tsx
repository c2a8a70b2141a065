import { findService, text } from '#client/core'
import type { Workspace } from '#contract/lists'
import type { WorkspaceResourceType } from '#shared/constants/data-model/resources'
import { defineDialog } from '../dialog/dialog'
import { findDialog } from '../dialog/find-dialog'
import { ResourceIcon } from '../image/resource-icon'
import { Loaded } from '../load/loaded'
import { TavrikUiSelectDialog } from '../select/tavrik-ui-select.dialog'
import { withWholeInput } from '../select/whole-input'
import { loadWorkspaces } from './places'

export interface SelectWorkspaceInput {
  /** Without them: all that this person sees. */
  workspaces?: readonly Workspace[]
  workspaceType?: WorkspaceResourceType
  /** Without it the first. */
  initialWorkspace?: Workspace | null
  /** It is offered whenever there is a `workspaceType`, unless this says otherwise. */
  offerCreation?: boolean
  /** Where a new one is made. Without it beside the one that is selected at first. */
  organizationId?: number | null
  nullable?: boolean
}

/** One workspace. */
export const SelectWorkspaceDialog = withWholeInput(
  defineDialog<{ given: SelectWorkspaceInput }, Workspace | null>(
    'SelectWorkspaceDialog',
    { size: 'small', title: () => text('LOCATION') },
    ({ given$ }, scope, $dialog) => {
      const {
        workspaces,
        workspaceType,
        initialWorkspace,
        offerCreation = Boolean(workspaceType),
        organizationId,
        nullable,
      } = given$.getValue()
      const loaded = loadWorkspaces(scope, workspaces && (() => workspaces))
      if (offerCreation && !workspaceType) console.warn('Can only offer creation when workspace type is passed.')
      const openCreation = offerCreation ? findDialog(scope, 'CreateWorkspaceDialog') : undefined
      const create =
        workspaceType &&
        openCreation &&
        ((ofOrganization: number | null | undefined) =>
          openCreation({ workspacePrototype: { resourceType: workspaceType, organizationId: ofOrganization } }).open())
      const findSelectedOrganizationId = () =>
        findService(scope, 'SelectedOrganizationService')?.selectedOrganizationId$.getValue()
      // Until there is something to choose.
      $dialog.setCloseHandler(({ reject }) => reject())

      function drawOptions(all: readonly Workspace[]) {
        const options = all.filter(({ resourceType }) => !workspaceType || resourceType === workspaceType)
        const initialOption = initialWorkspace ?? options[0]
        return (
          <TavrikUiSelectDialog
            options={options}
            getKeyForOption={({ uuid }) => uuid}
            getTitleForOption={({ name }) => name}
            drawIconForOption={workspace => <ResourceIcon resource={workspace} resourceType="workspace" size="bare" />}
            titleTranslateId="LOCATION"
            initialOption={initialOption}
            nullable={nullable}
            createButtonText={text('UI.PICKER.CREATE_WORKSPACE', { workspaceType: workspaceType ?? '' })}
            createOption={create ? () => create(organizationId ?? findSelectedOrganizationId()) : undefined}
          />
        )
      }
      return () => <Loaded of={loaded}>{drawOptions}</Loaded>
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    SelectWorkspaceDialog: typeof SelectWorkspaceDialog
  }
}
