import { ignoreCancel, type Observable, text } from '#client/core'
import { rightsOnWorkspace } from '#client/lists'
import { defineDialog, findDialog, hasDialog, type MenuItems } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { isWorkspaceChat, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import type { MoreItems } from './list-items'
import { PlaceMenu, placeMenuOptions } from './place-menu'

export const WorkspaceContextMenuDialog = defineDialog<{ workspace$: Observable<Workspace>; moreItems?: MoreItems }>(
  'WorkspaceContextMenuDialog',
  placeMenuOptions,
  ({ workspace$, moreItems }, scope) => {
    const [actions, { show }] = [scope.service('WorkspaceActionsService'), scope.service('TavrikUiDialogService')]

    function items(): MenuItems {
      const workspace = workspace$.getValue()
      const { canCreate, canUpdate, canMove, canArchive } = rightsOnWorkspace(scope, workspace)
      const { can, hasPermissionsInResource } = scope.service('UserAccessService')
      const place = { workspaceId: workspace.id }
      const members =
        !isWorkspacePrivateChat(workspace) &&
        hasPermissionsInResource({ ...place, permissions: ['getWorkspaceAccesses'] }) &&
        findDialog(scope, 'WorkspaceAccessDialog')
      const canShare = can('CREATE_WORKSPACE_ACCESS', place)
      const isDisabled = !scope.service('TavrikStore').isOnline$.getValue()
      const hasArchive = canCreate && scope.service('appConfig').get('WorkspaceDialog.showArchive')
      return [
        canCreate && {
          title: text('PLACE_MENU.CREATE'),
          icon: 'plus',
          onPress: () => show('CreateResourceDialog', { workspace }),
        },
        members && {
          title: text(canShare ? 'BUTTONS.SHARE' : 'MEMBERS'),
          icon: canShare ? 'share-2' : 'users',
          onPress: () => void members({ workspace }).open().catch(ignoreCancel),
        },
        canUpdate && {
          title: text('PLACE_MENU.RENAME'),
          icon: 'pencil',
          onPress: () => actions.renameWorkspace(workspace),
        },
        canUpdate && {
          title: text('PLACE_MENU.SETTINGS'),
          icon: 'settings',
          onPress: () => show('WorkspaceDialog', { workspace }),
        },
        canMove && {
          title: text('PLACE_MENU.MOVE'),
          icon: 'arrow-move-right',
          onPress: () => actions.moveWorkspace(workspace),
        },
        canUpdate &&
          scope.service('SharedAppLogic').canWorkspaceBeConed(workspace) && {
            title: text('DETAILS_VIEW.ACTIONS.DUPLICATE'),
            icon: 'copy',
            isDisabled,
            onPress: () => actions.cloneWorkspace(workspace),
          },
        hasArchive && {
          title: text('PLACES.OPEN_ARCHIVE'),
          icon: 'history',
          onPress: () => show('WorkspaceArchiveDialog', { workspace }),
        },
        // Whoever may change nothing in a chat still decides what they hear of it.
        isWorkspaceChat(workspace) &&
          hasDialog('ChatNotificationSettingsDialog') && {
            title: text('CHATS.NOTIFICATIONS'),
            icon: 'bell',
            onPress: () => show('ChatNotificationSettingsDialog', { workspaceId: workspace.id }),
          },
        'line',
        ...(moreItems() ?? []),
        'line',
        canArchive && {
          title: text('BUTTONS.DEPRECATE'),
          icon: 'archive',
          isDanger: true,
          isDisabled,
          onPress: () => actions.deprecateWorkspace(workspace),
        },
      ]
    }
    return () => (
      <PlaceMenu name={scope.service('SharedAppLogic').getWorkspaceName(workspace$.getValue())} items={items} />
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceContextMenuDialog: typeof WorkspaceContextMenuDialog
  }
}
