import { carryOut, findService, ignoreCancel, type Scope, tavrikIsOnMobilePhone, text } from '#client/core'
import { offerSelection, rightsOnList } from '#client/lists'
import { findDialog, type MenuItems } from '#client/ui'
import type { List } from '#contract/lists'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { viewTypes } from '#shared/views/view-types'

/** The opener's own entries, such as for moving it up and down. */
export type MoreItems = () => MenuItems | undefined

/** What this person can do to a list. */
export function getListItems(scope: Scope, list: List, more: MenuItems = []): MenuItems {
  const actions = scope.service('ListActionsService')
  const dialogs = scope.service('TavrikUiDialogService')
  const { canUpdate, canMove, canClone, canRead, canArchive, canDelete } = rightsOnList(scope, list)
  const isDisabled = !scope.service('TavrikStore').isOnline$.getValue()
  const activities = canRead && findDialog(scope, 'ListActivitiesDialog')
  const importDialog = findDialog(scope, 'CSVEntriesImportDialog')
  const exportDialog = findDialog(scope, 'ExportFormatsDialog')
  const { hasPermissionsInResource } = scope.service('UserAccessService')
  // Whoever archives an entry by mistake looks for it here, also without a right to the settings of the list.
  const archive =
    hasPermissionsInResource({ listId: list.id, permissions: ['deprecateListEntries'] }) &&
    findDialog(scope, 'ListArchiveDialog')
  const { isGuest } = scope.service('AuthenticationService')
  const canImport = hasPermissionsInResource({ listId: list.id, permissions: ['createListEntries'] })
  const membersDialog = canRead && !isGuest() && findDialog(scope, 'ListAccessDialog')
  // Elsewhere it has a button in the bar of the list.
  const chats =
    tavrikIsOnMobilePhone && canRead && scope.service('appConfig').get('supportsChats')
      ? findService(scope, 'OpenChatService')
      : undefined
  const canShare = hasPermissionsInResource({ listId: list.id, permissions: ['createListAccesses'] })
  const notifications = findService(scope, 'NotificationService')
  // Mail and print show the fields of tasks. Other lists are exported.
  const hasOutput =
    canRead && (isListSomeKindOfTaskList(list) || scope.service('appConfig').get('supportsSimpleExport'))
  const isMuted = scope.service('appConfig').getInContext('isListMuted', { list })
  const collection = scope.service('CollectionService')
  const isFormOpen = collection.getList()?.id === list.id && collection.getView()?.type === viewTypes.FORM
  const output: MenuItems = [
    {
      title: text('EMAIL_LIST'),
      icon: 'mail',
      isDisabled,
      onPress: () => actions.sendAsEmailWithCurrentFilterAndOrder({ list }),
    },
    {
      title: text('PRINT_LIST'),
      icon: 'printer',
      isDisabled,
      onPress: () => actions.printWithCurrentFilterAndOrder({ list }),
    },
  ]
  return [
    membersDialog && {
      title: text(canShare ? 'BUTTONS.SHARE' : 'MEMBERS'),
      icon: canShare ? 'share-2' : 'users',
      onPress: () => void membersDialog({ list }).open().catch(ignoreCancel),
    },
    canUpdate && { title: text('PLACE_MENU.RENAME'), icon: 'pencil', onPress: () => actions.renameList(list) },
    canUpdate && {
      title: text('PLACE_MENU.SETTINGS'),
      icon: 'settings',
      onPress: () => dialogs.show('ListDialog', { listId: list.id }),
    },
    canMove && { title: text('PLACE_MENU.MOVE'), icon: 'arrow-move-right', onPress: () => actions.moveList(list) },
    canClone && {
      title: text('DETAILS_VIEW.ACTIONS.DUPLICATE'),
      icon: 'copy',
      isDisabled,
      onPress: () => dialogs.show('CloneListDialog', { list }),
    },
    'line',
    chats && {
      title: text('CHAT'),
      icon: 'message-circle',
      onPress: () => void chats.openChatOverlay({ listId: list.id }).catch(ignoreCancel),
    },
    activities && {
      title: text('ACTIVITIES.ACTIVITIES'),
      icon: 'history',
      onPress: () => void activities({ list }).open().catch(ignoreCancel),
    },
    archive && {
      title: text('PLACES.OPEN_ARCHIVE'),
      icon: 'archive',
      onPress: () => void archive({ list }).open().catch(ignoreCancel),
    },
    notifications && {
      title: text(isMuted ? 'NOTIFICATIONS.UNMUTE_LIST' : 'NOTIFICATIONS.MUTE_LIST'),
      icon: isMuted ? 'bell' : 'bell-off',
      onPress: () => carryOut(notifications.setListMuted({ list, isMuted: !isMuted })),
    },
    offerSelection(scope, list),
    // In the bar of the form only while there is room.
    isFormOpen &&
      !isGuest() && {
        title: text('FORM_VIEW.ALL_FORMS'),
        icon: 'forms',
        onPress: () => void scope.service('TavrikUrlService').goToState({ name: 'forms' }),
      },
    ...more,
    'line',
    ...(hasOutput ? output : []),
    exportDialog &&
      canRead && {
        title: text('EXPORT.MENU'),
        icon: 'table-export',
        hasMore: true,
        isDisabled,
        onPress: () => void exportDialog({ list }).open().catch(ignoreCancel),
      },
    importDialog &&
      canImport &&
      canRead && {
        title: text('IMPORT.INTO_LIST'),
        icon: 'table-import',
        hasMore: true,
        onPress: () => void importDialog({ listId: list.id }).open().catch(ignoreCancel),
      },
    'line',
    canArchive && {
      title: text('BUTTONS.DEPRECATE'),
      icon: 'archive',
      isDanger: true,
      isDisabled,
      onPress: () => actions.deprecateList(list),
    },
    canDelete && {
      title: text('BUTTONS.DELETE'),
      icon: 'trash',
      isDanger: true,
      isDisabled,
      onPress: () => actions.deleteList(list),
    },
  ]
}
