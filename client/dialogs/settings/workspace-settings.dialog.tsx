import { sortBy } from 'es-toolkit'
import { type Observable, peek, type Scope, text } from '#client/core'
import { pathOfWorkspace, rightsOnWorkspace } from '#client/lists'
import { showStoppedRulesToast } from '#client/navigation'
import {
  DialogContent,
  DialogHeader,
  type DialogOptions,
  DialogToggle,
  DragHandle,
  defineDialog,
  findDialog,
  isConfirmed,
  List,
  ListRow,
  ListSection,
  ResourceIcon,
  ResourceIconSettings,
  Sortable,
  selectDialog,
} from '#client/ui'
import type { Workspace } from '#contract/lists'
import { canTransferWorkspaceToApp } from '#shared/apps/app-rules'
import { apps } from '#shared/apps/apps'
import { isWorkspaceFolder, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { belowItsRow, PlaceRow } from '../place-row'
import { type App, pickApp, WordRows } from './place-settings'

/** What a workspace is called, where it lies, what lies in it, and what is done with it as a whole. */
export const WorkspaceSettingsDialog = defineDialog<{ workspace$: Observable<Workspace> }>(
  'WorkspaceSettingsDialog',
  { size: 'medium', isForm: false, title: () => text('LIST_SETTINGS_DIALOG.TABS.SETTINGS') },
  ({ workspace$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const actions = scope.service('WorkspaceActionsService')
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const accessor = store.workspace({ id: peek(workspace$).id })
    const asPage: DialogOptions = { containerKey: $dialog.containerKey, size: 'medium' }
    const children = renderChildren(scope, workspace$, asPage)
    const commands = renderCommands(scope, workspace$)

    return () => {
      const workspace = workspace$.getValue()
      const known = allWorkspacesById$.getValue()
      const { canUpdate, canMove, canArchive } = rightsOnWorkspace(scope, workspace)
      const { resourceType: workspaceType, parentWorkspaceId } = workspace
      return (
        <>
          <DialogHeader title={text('LIST_SETTINGS_DIALOG.TABS.SETTINGS')} />
          <DialogContent>
            <List>
              <ListSection>
                <WordRows
                  place={workspace}
                  shownName={getWorkspaceName(workspace)}
                  canUpdate={canUpdate}
                  update={words => store.dispatch(accessor.update(words))}
                />
                {!isWorkspacePrivateChat(workspace) && (
                  <PlaceRow
                    title={text('CREATE.FOLDER')}
                    place={pathOfWorkspace(known[parentWorkspaceId ?? Number.NaN], known) || text('PLACES.TOP_LEVEL')}
                    {...(canMove && { opens: 'page', onPress: () => void actions.moveWorkspace(workspace) })}
                  />
                )}
              </ListSection>
              {canUpdate && <ResourceIconSettings resource={workspace} resourceType="workspace" />}
              {isWorkspaceFolder(workspace) && children()}
              {commands()}
              {canArchive && (
                <ListSection>
                  <ListRow
                    kind="destructive"
                    icon="archive"
                    title={text('PLACE_SETTINGS.ARCHIVE_WORKSPACE', { workspaceType })}
                    isDisabled={!store.isOnline$.getValue()}
                    onPress={() => void actions.deprecateWorkspace(workspace)}
                  />
                </ListSection>
              )}
            </List>
          </DialogContent>
        </>
      )
    }
  },
)

/** The folders in this one, in an order that everybody sees. */
function renderChildren(scope: Scope, workspace$: Observable<Workspace>, asPage: DialogOptions) {
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const { allWorkspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  const { getWorkspaceName } = scope.service('SharedAppLogic')
  const { id } = peek(workspace$)
  const children$ = scope.ComputedObservableValue(() =>
    sortBy(
      allWorkspaces$.getValue().filter(({ parentWorkspaceId }) => parentWorkspaceId === id),
      ['sortOrder', 'id'],
    ),
  )
  const create = () =>
    void dialogs.show(
      'CreateWorkspaceDialog',
      { workspacePrototype: { parentWorkspaceId: id, resourceType: 'folder' } },
      asPage,
    )
  return () => {
    const { canUpdate, canCreate } = rightsOnWorkspace(scope, workspace$.getValue())
    return (
      <ListSection header={text('WORKSPACE_SETTINGS.CHILDREN')}>
        <Sortable
          items={children$.getValue()}
          axis="y"
          isDisabled={!canUpdate}
          onDrop={({ item, before }) =>
            store.dispatch(
              store.workspace({ id }).reorderWorkspaces({ toSortId: item.id, beforeAnchorId: before?.id ?? -1 }),
            )
          }
        >
          {child => (
            <ListRow
              title={getWorkspaceName(child)}
              left={<ResourceIcon resource={child} resourceType="workspace" size="bare" />}
              onPress={() => void dialogs.show('WorkspaceDialog', { workspace: child })}
              actions={canUpdate && <DragHandle name={child.name} />}
            />
          )}
        </Sortable>
        {canCreate && <ListRow kind="action" icon="plus" title={text('CREATE.NEW_FOLDER')} onPress={create} />}
      </ListSection>
    )
  }
}

/** Copies, exports, and hands the workspace over to another organization or app. */
function renderCommands(scope: Scope, workspace$: Observable<Workspace>) {
  const store = scope.service('TavrikStore')
  const dialogs = scope.service('TavrikUiDialogService')
  const confirms = scope.service('TavrikConfirmService')
  const logic = scope.service('SharedAppLogic')
  const { organizationsById$ } = scope.service('TavrikOrganizationService')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  const exportDialog = findDialog(scope, 'WorkspaceExportDialog')
  const canExport = scope.service('appConfig').get('supportsWorkspaceJSONExport')
  const accessor = store.workspace({ id: peek(workspace$).id })
  const { cloneWorkspace } = scope.service('WorkspaceActionsService')

  type Organization = ReturnType<typeof organizationsById$.getValue>[number] & { id: number; name: string }
  const getOrganizations = () =>
    sortBy(Object.values(organizationsById$.getValue()) as Organization[], [({ name }) => name.toLowerCase(), 'id'])
  const mayTransferTo = ({ id }: Organization) =>
    hasPermissionsInResource({ organizationId: id, permissions: ['transferWorkspaceToOrganization'] })
  const pickOrganization = () =>
    selectDialog<Organization>(
      dialogs,
      {
        titleTranslateId: 'TRANSFER_TO_ORGANIZATION',
        options: getOrganizations(),
        initialOption: getOrganizations().find(({ id }) => id === peek(workspace$).organizationId),
        key: 'id',
        displayKey: 'name',
        isOptionDisabled: organization => !mayTransferTo(organization),
      },
      belowItsRow,
    )
  async function transferTo(organization: Organization): Promise<void> {
    const workspace = peek(workspace$)
    if (organization.id === workspace.organizationId) return
    const question = confirms.confirmDelete({
      title: text('TRANSFER_TO_ORGANIZATION'),
      text: text('TRANSFER_WORKSPACE_TO_ORGANIZATION', { workspace: workspace.name, organization: organization.name }),
      okButtonText: text('BUTTONS.TRANSFER'),
    })
    if (!(await isConfirmed(question))) return
    await showStoppedRulesToast(scope)
    await store.dispatch(accessor.transferToOrganization({ organizationId: organization.id }))
  }

  async function transferToApp({ type }: App): Promise<void> {
    const question = confirms.confirm({
      title: text('UNIVERSE.TRANSFER_APP_OWNERSHIP'),
      text: text('UNIVERSE.TRANSFER_APP_OWNERSHIP_MESSAGE', {
        resource: peek(workspace$).name,
        app: logic.getAppShortName(type),
      }),
      okButtonText: text('BUTTONS.TRANSFER'),
    })
    if (await isConfirmed(question)) await store.dispatch(accessor.transferAppOwnership({ targetAppType: type }))
  }

  return () => {
    const workspace = workspace$.getValue()
    const isDisabled = !store.isOnline$.getValue()
    const { canSee, canUpdate } = rightsOnWorkspace(scope, workspace)
    const organizations = getOrganizations()
    const organization = organizations.find(({ id }) => id === workspace.organizationId)
    const isAtTop = typeof workspace.parentWorkspaceId !== 'number'
    const showsOrganization = organization && isAtTop && !isWorkspacePrivateChat(workspace) && organizations.length > 1
    const { id: workspaceId, organizationId } = workspace
    // The administrators of the other organization could take it over.
    const canTransfer =
      hasPermissionsInResource({ workspaceId, permissions: ['transferOwnershipOfWorkspace'] }) ||
      (typeof organizationId === 'number' &&
        hasPermissionsInResource({ organizationId, permissions: ['transferOwnershipOfOrganizationResource'] }))
    const targets = canUpdate
      ? Object.values(apps).filter(({ type }) => canTransferWorkspaceToApp({ workspace, targetAppType: type }))
      : []
    return (
      <ListSection>
        {showsOrganization &&
          (canTransfer ? (
            <DialogToggle opens={pickOrganization} onResult={transferTo}>
              <PlaceRow
                tag="button"
                title={text('WORKSPACE_SETTINGS.ORGANIZATION')}
                place={organization.name}
                opens="dropdown"
              />
            </DialogToggle>
          ) : (
            <PlaceRow title={text('WORKSPACE_SETTINGS.ORGANIZATION')} place={organization.name} />
          ))}
        {targets.length > 0 && (
          <DialogToggle opens={() => pickApp(scope, targets)} onResult={transferToApp}>
            <ListRow tag="button" icon="apps" title={text('UNIVERSE.TRANSFER_APP_OWNERSHIP')} opens="dropdown" />
          </DialogToggle>
        )}
        {canSee && exportDialog && canExport && isWorkspaceFolder(workspace) && (
          <ListRow
            icon="download"
            title={text('LIST_SETTINGS_DIALOG.EXPORT', { format: 'JSON' })}
            isDisabled={isDisabled}
            onPress={() => exportDialog({ workspace }).open()}
          />
        )}
        {canSee && logic.canWorkspaceBeConed(workspace) && (
          <ListRow
            icon="copy"
            title={text('DETAILS_VIEW.ACTIONS.DUPLICATE')}
            isDisabled={isDisabled}
            onPress={() => cloneWorkspace(workspace)}
          />
        )}
      </ListSection>
    )
  }
}

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceSettingsDialog: typeof WorkspaceSettingsDialog
  }
}
