/*
 * Holds the pages of one list together: a heading with its icon and name, and tabs that open other
 * dialogs. The list comes from the live cache through followPlace, which also cancels this dialog
 * once the list is gone for good. The dialogs behind the tabs are looked up once at set-up, while
 * the tabs themselves are put together at each drawing, so that permissions and the member count
 * are current.
 */
import { type Observable, peek, text } from '#client/core'
import { DialogHeader, defineDialog, findDialog, ResourceIcon } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import { ListDialogTabs } from '#shared/constants/data-model/dialogs'
import { followPlace } from './follow-place'
import { SettingsNav, type SettingsTab } from './settings-nav'

interface ListDialogInput {
  /**
   * Either this or listId has to be given, and this one wins if both are. With an id alone, the
   * list must be in the live cache by the time of drawing, since there is no copy to fall back on.
   */
  list$?: Observable<List>
  listId?: number
  workspace$?: Observable<Workspace>
  /** The `id` of one of `ListDialogTabs`. Null opens none. */
  initialTab?: string | null
}

/** All about one list: its settings, fields, members and what else belongs to it, each on a page of its own. */
export const ListDialog = defineDialog<ListDialogInput>(
  'ListDialog',
  { size: 'medium', isForm: false, useAsMaster: true },
  (props, scope, $dialog) => {
    const { allListsById$, allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const given = peek(props.list$)
    // Stays the same for as long as the dialog is open. The cast relies on the caller having
    // passed the list or its id.
    const id = (given?.id ?? peek(props.listId$)) as number
    const list$ = followPlace(scope, $dialog, () => allListsById$.getValue()[id], given)
    // Looked up at each call by the workspace that the list is in by then, as it can be moved
    // while the dialog is open.
    const getWorkspace = () => allWorkspacesById$.getValue()[list$.getValue().workspaceId]
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    // A function and not a value, so that the permission is checked again whenever the tabs are
    // built. The app must support automations as well.
    const offersAutomations = () =>
      scope.service('appConfig').get('supportsAutomations') &&
      hasPermissionsInResource({ listId: id, permissions: ['getListAutomations'] })
    const showsActivities = scope.service('appConfig').get('showActivitiesInListDialog')

    const settings = findDialog(scope, 'ListSettingsDialog')
    const elements = findDialog(scope, 'ListElementsDialog')
    const accesses = findDialog(scope, 'ListAccessDialog')
    const automations = findDialog(scope, 'ListAutomationsDialog')
    const addons = findDialog(scope, 'TavrikListAddonsDialog')
    const activities = findDialog(scope, 'ListActivitiesDialog')
    const archive = findDialog(scope, 'ListArchiveDialog')

    // Without a dialog for accesses, no members are loaded and this stays undefined. Accesses that
    // come from above the list are asked for too, so they enter the count on the tab.
    const members$ =
      accesses &&
      scope.setupObservableValue(
        scope.service('AccessService').getSetupForListAccesses({ listId: id, includeParentAccesses: true }),
      )

    function getTabs(): SettingsTab[] {
      // The tab data called settings gets another name here, because settings is already the
      // dialog found above.
      const { settings: ofSettings, listElements, apps, ...others } = ListDialogTabs
      // The order here is the order on the screen. The shared tab data is spread first, so the
      // icon and title written here win over fields of the same name.
      const tabs: (SettingsTab | false | undefined)[] = [
        settings && {
          ...ofSettings,
          icon: 'settings',
          title: text('LIST_SETTINGS_DIALOG.TABS.SETTINGS'),
          // This page gets the observable and follows later changes. Pages that are given
          // peek(list$) receive the list as it is when they are opened.
          opens: how => settings({ list$ }, how),
        },
        elements && {
          ...listElements,
          icon: 'forms',
          title: text('LIST_SETTINGS_DIALOG.TABS.ELEMENTS'),
          opens: how => elements({ list$ }, how),
        },
        accesses && {
          ...others.accesses,
          icon: 'users',
          title: text('LIST_SETTINGS_DIALOG.TABS.ACCESSES'),
          facts: scope.service('AccessService').countMembers(members$?.getValue()),
          opens: how => accesses({ list: peek(list$), workspace: getWorkspace(), isTab: true }, how),
        },
        automations &&
          offersAutomations() && {
            ...others.automations,
            icon: 'bolt',
            title: text('LIST_SETTINGS_DIALOG.TABS.AUTOMATIONS'),
            opens: how => automations({ listId: id }, how),
          },
        addons && {
          ...apps,
          icon: 'puzzle',
          title: text('LIST_SETTINGS_DIALOG.TABS.ADDONS'),
          opens: how => addons({ list: peek(list$) }, how),
        },
        showsActivities &&
          activities && {
            ...others.activities,
            icon: 'activity',
            title: text('LIST_SETTINGS_DIALOG.TABS.ACTIVITIES'),
            opens: how => activities({ list: peek(list$) }, how),
          },
        archive && {
          icon: 'archive',
          title: text('LIST_ARCHIVE_DIALOG.TITLE'),
          opens: how => archive({ list: peek(list$) }, how),
        },
      ]
      // A dialog that was not found leaves undefined, a condition that does not hold can leave
      // false. Both are named in the check, so that the type is narrowed to real tabs.
      return tabs.filter(tab => tab !== undefined && tab !== false)
    }

    return () => {
      const list = list$.getValue()
      const heading = (
        <>
          <ResourceIcon resource={list} resourceType="list" />
          <span class="ui-truncate" dir="auto">
            {list.name}
          </span>
        </>
      )
      return (
        <>
          <DialogHeader title={text('LIST', { listType: list.resourceType })} />
          <SettingsNav heading={heading} tabs={getTabs()} initialTab={peek(props.initialTab$)} />
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    ListDialog: typeof ListDialog
  }
}
