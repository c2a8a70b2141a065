import { keyBy } from 'es-toolkit'
import { findService, text } from '#client/core'
import type { Workspace } from '#contract/lists'
import { buildWorkspaceIdToPath } from '#shared/filters/source-filter'
import { defineDialog } from '../dialog/dialog'
import { ResourceIcon } from '../image/resource-icon'
import { Loaded } from '../load/loaded'
import { TavrikUiMultiSelectDialog } from '../select/tavrik-ui-multi-select.dialog'
import { withWholeInput } from '../select/whole-input'
import { flatten, inheritsFrom, type ResourceOption } from './choices'
import { loadWorkspaces } from './places'

export interface SelectResourcesInput {
  initialOptions?: readonly ResourceOption[]
  /** Without them: all that this person sees, or those of one organization. */
  selectableWorkspaces?: readonly Workspace[]
  organizationId?: number
  /** Usually left out: nobody keeps lists there. */
  hasPrivateChats?: boolean
  /** False: a selected workspace covers also what admits only direct accesses. */
  considerResourceVisibilityForImplicitSelection?: boolean
}

/** In pixels, for each workspace around an option. */
const inset = 20

/** Any number of workspaces and lists. What a selected workspace covers shows as selected too. */
export const SelectMultipleResourcesDialog = withWholeInput(
  defineDialog<{ given: SelectResourcesInput }, ResourceOption[]>(
    'SelectMultipleResourcesDialog',
    { ...TavrikUiMultiSelectDialog.options, title: () => text('RESOURCES') },
    ({ given$ }, scope, $dialog) => {
      const {
        initialOptions,
        selectableWorkspaces,
        organizationId,
        hasPrivateChats,
        considerResourceVisibilityForImplicitSelection = true,
      } = given$.getValue()
      const { buildNestedWorkspaces, workspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
      const naming = findService(scope, 'SharedAppLogic')
      const loaded = loadWorkspaces(scope, selectableWorkspaces && (() => selectableWorkspaces))
      // Until there is something to choose.
      $dialog.setCloseHandler(({ reject }) => reject())

      function drawOptions(all: readonly Workspace[]) {
        const offered =
          selectableWorkspaces ??
          all.filter(workspace => organizationId === undefined || workspace.organizationId === organizationId)
        const paths = buildWorkspaceIdToPath(offered)
        const lengthOfPath = (id = Number.NaN) => paths.get(id)?.length ?? 1
        const known = { ...keyBy(offered, ({ id = Number.NaN }) => id), ...workspacesById$.getValue() }
        const isCovered = ({
          option,
          selectedOptions,
        }: {
          option: ResourceOption
          selectedOptions: readonly ResourceOption[]
        }) =>
          inheritsFrom(option, known, considerResourceVisibilityForImplicitSelection).some(id =>
            selectedOptions.some(({ type, resource }) => type === 'workspace' && resource.id === id),
          )
        return (
          <TavrikUiMultiSelectDialog
            options={flatten(buildNestedWorkspaces(offered), hasPrivateChats)}
            getKeyForOption={({ resource }) => resource.uuid}
            getTitleForOption={({ type, resource }) =>
              (type === 'workspace' && naming?.getWorkspaceName(resource)) || resource.name
            }
            drawIconForOption={({ type, resource }) => (
              <ResourceIcon resource={resource} resourceType={type} size="bare" />
            )}
            getInsetForOption={({ type, resource }) =>
              inset * (type === 'list' ? lengthOfPath(resource.workspaceId) : lengthOfPath(resource.id) - 1)
            }
            isOptionSelectedImplicitly={isCovered}
            titleTranslateId="RESOURCES"
            initialOptions={initialOptions}
            allowEmptySelection
          />
        )
      }
      return () => <Loaded of={loaded}>{drawOptions}</Loaded>
    },
  ),
)

declare module '#client/ui' {
  interface Dialogs {
    SelectMultipleResourcesDialog: typeof SelectMultipleResourcesDialog
  }
}
