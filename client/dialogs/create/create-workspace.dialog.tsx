import { sortBy } from 'es-toolkit'
import { ObservableValue, peek, text } from '#client/core'
import { DialogToggle, defineDialog, ListSection, Notice, selectDialog } from '#client/ui'
import type { PayloadOf } from '#contract/define'
import type { Workspace } from '#contract/lists'
import { belowItsRow, PlaceRow } from '../place-row'
import { creating, reveal, sharing } from './creating'

interface CreateWorkspaceInput {
  /** With a parent, its organization counts. Without either people choose one. */
  workspacePrototype: Partial<PayloadOf<'CREATE_WORKSPACE'>> & { resourceType: string }
}

export const CreateWorkspaceDialog = defineDialog<CreateWorkspaceInput, Workspace>(
  'CreateWorkspaceDialog',
  { size: 'small', isWizard: true },
  ({ workspacePrototype$ }, scope, $dialog) => {
    const { organizationId, parentWorkspaceId = null, ...prototype } = peek(workspacePrototype$)
    const { organizationsById$ } = scope.service('TavrikOrganizationService')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const organizationId$ = ObservableValue(parentWorkspaceId === null ? organizationId : undefined)
    const getOrganization = () => organizationsById$.getValue()[organizationId$.getValue() ?? Number.NaN]
    const getParent = () =>
      scope.service('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[parentWorkspaceId ?? Number.NaN]

    const mayCreateIn = (organization: { id: number } | undefined) =>
      organization !== undefined &&
      hasPermissionsInResource({ organizationId: organization.id, permissions: ['createWorkspaceInOrganization'] })
    const isPermitted = () =>
      parentWorkspaceId === null
        ? mayCreateIn(getOrganization())
        : hasPermissionsInResource({ workspaceId: parentWorkspaceId, permissions: ['createWorkspaceInWorkspace'] })

    const others = sharing(scope, {
      resource: 'WORKSPACE',
      organizationId$: scope.ComputedObservableValue(() => getParent()?.organizationId ?? organizationId$.getValue()),
      folder$: scope.ComputedObservableValue(getParent),
    })

    const drawPage = creating<'CREATE_WORKSPACE'>(scope, $dialog, {
      name: prototype.name,
      beginsWithWriting: prototype.resourceType === 'document',
      async getAction(values) {
        const place = { parentWorkspaceId, organizationId: getOrganization()?.id }
        return isPermitted()
          ? scope
              .service('TavrikStore')
              .workspaces()
              .create({ ...prototype, ...place, ...values })
          : undefined
      },
      onCreated(workspace) {
        reveal(scope, workspace.organizationId, workspace.parentWorkspaceId)
        return others.addPeople({ workspace })
      },
    })

    const makePicker = () =>
      selectDialog(
        scope.service('TavrikUiDialogService'),
        {
          titleTranslateId: 'ORGANIZATIONS.ORGANIZATIONS',
          options: sortBy(Object.values(peek(organizationsById$)), [({ name }) => name.toLowerCase(), 'id']),
          initialOption: getOrganization(),
          key: 'id',
          displayKey: 'name',
          isOptionDisabled: organization => !mayCreateIn(organization),
        },
        belowItsRow,
      )

    function drawPlace() {
      if (parentWorkspaceId !== null) return <PlaceRow title={text('CREATE.FOLDER')} place={getParent()?.name} />
      const row = { title: text('ORGANIZATION'), place: getOrganization()?.name ?? text('NO_SELECTION') }
      // Whoever may make nothing in the given one would be stuck without the choice.
      const isFixed =
        organizationId === peek(organizationId$) &&
        isPermitted() &&
        !scope.service('appConfig').get('SelectedOrganizationService.alwaysShowAllResources')
      return isFixed ? (
        <PlaceRow {...row} />
      ) : (
        <DialogToggle opens={makePicker} onResult={({ id }) => organizationId$.setValue(id)}>
          <PlaceRow {...row} tag="button" opens="dropdown" />
        </DialogToggle>
      )
    }

    return () => {
      const name = (getParent() ?? getOrganization())?.name
      return drawPage(
        text('CREATE_WORKSPACE', { workspaceType: prototype.resourceType }),
        <>
          <ListSection>{drawPlace()}</ListSection>
          {!isPermitted() && (
            <Notice kind="warning" icon="lock">
              {name ? text('CREATE.NOT_PERMITTED', { name }) : text('CREATE.CHOOSE_ORGANIZATION')}
            </Notice>
          )}
          {others.draw()}
        </>,
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    CreateWorkspaceDialog: typeof CreateWorkspaceDialog
  }
}
