import { peek, text } from '#client/core'
import { rightsOnWorkspace } from '#client/lists'
import { DialogHeader, defineDialog, findDialog, ResourceIcon } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { TavrikWorkspaceDialogTabs, type WorkspaceDialogTab } from '#shared/constants/data-model/dialogs'
import { isWorkspacePrivateChat, isWorkspaceSomeKindOfFolder } from '#shared/lists/resource-types'
import { followPlace } from './follow-place'
import { SettingsNav, type SettingsTab } from './settings-nav'

interface WorkspaceDialogInput {
  workspace: Workspace
  /** One of `TavrikWorkspaceDialogTabs`. */
  initialTab?: WorkspaceDialogTab
}

/** All about one workspace, each part on a page of its own. */
export const WorkspaceDialog = defineDialog<WorkspaceDialogInput>(
  'WorkspaceDialog',
  { size: 'medium', isForm: false, useAsMaster: true },
  (props, scope, $dialog) => {
    const given = peek(props.workspace$)
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const workspace$ = followPlace(scope, $dialog, () => allWorkspacesById$.getValue()[given.id], given)
    const { getWorkspaceName } = scope.service('SharedAppLogic')
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const config = scope.service('appConfig')

    const replacement = config.getInContext('WorkspaceSettingsDialog')
    const settings = findDialog(scope, 'WorkspaceSettingsDialog')
    const accesses = findDialog(scope, 'WorkspaceAccessDialog')
    const activities = findDialog(scope, 'WorkspaceActivitiesDialog')
    const archive = findDialog(scope, 'WorkspaceArchiveDialog')

    const members$ =
      accesses &&
      scope.setupObservableValue(
        scope
          .service('AccessService')
          .getSetupForWorkspaceAccesses({ workspaceId: given.id, includeParentAccesses: true }),
      )

    function getTabs(): SettingsTab[] {
      const workspace = workspace$.getValue()
      const may = (permission: 'getWorkspace' | 'getWorkspaceAccesses') =>
        hasPermissionsInResource({ workspaceId: workspace.id, permissions: [permission] })
      const tabs: (SettingsTab | false | undefined)[] = [
        settings &&
          !replacement && {
            ...TavrikWorkspaceDialogTabs.settings,
            icon: 'settings',
            title: text('LIST_SETTINGS_DIALOG.TABS.SETTINGS'),
            opens: how => settings({ workspace$ }, how),
          },
        accesses &&
          may('getWorkspaceAccesses') && {
            ...TavrikWorkspaceDialogTabs.members,
            icon: 'users',
            title: text('LIST_SETTINGS_DIALOG.TABS.ACCESSES'),
            facts: scope.service('AccessService').countMembers(members$?.getValue()),
            opens: how => accesses({ workspace: peek(workspace$), isTab: true }, how),
          },
        activities &&
          may('getWorkspace') &&
          !isWorkspacePrivateChat(workspace) &&
          config.get('showActivitiesInWorkspaceDialog') && {
            ...TavrikWorkspaceDialogTabs.activities,
            icon: 'activity',
            title: text('LIST_SETTINGS_DIALOG.TABS.ACTIVITIES'),
            opens: how => activities({ workspace: peek(workspace$) }, how),
          },
        archive &&
          isWorkspaceSomeKindOfFolder(workspace) &&
          rightsOnWorkspace(scope, workspace).canCreate &&
          config.get('WorkspaceDialog.showArchive') && {
            ...TavrikWorkspaceDialogTabs.lists,
            icon: 'archive',
            title: text('LIST_ARCHIVE_DIALOG.TITLE'),
            opens: how => archive({ workspace: peek(workspace$) }, how),
          },
      ]
      return tabs.filter(tab => tab !== undefined && tab !== false)
    }

    return () => {
      const workspace = workspace$.getValue()
      const heading = (
        <>
          <ResourceIcon resource={workspace} resourceType="workspace" />
          <span class="ui-truncate" dir="auto">
            {getWorkspaceName(workspace)}
          </span>
        </>
      )
      return (
        <>
          <DialogHeader title={text('WORKSPACE', { workspaceType: workspace.resourceType })} />
          <SettingsNav heading={heading} tabs={getTabs()} initialTab={peek(props.initialTab$)?.id} />
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceDialog: typeof WorkspaceDialog
  }
}
