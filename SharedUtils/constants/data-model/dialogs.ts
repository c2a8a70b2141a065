/** Why a dialog closed, as its close handler hears it. */
import type { ValueOf } from './value-of'

export const reasonsToCloseDialog = {
  submitButtonClicked: 'submit button clicked',
  submitShortcut: 'submit shortcut',
  cancelButtonClicked: 'cancel button clicked',
  backButtonClicked: 'back button clicked',
  clickOutside: 'click outside',
  escKeyPress: 'escape key press',
  stateChange: 'state change',
  toggleButtonClicked: 'toggle button clicked',
  toggleButtonDestroyed: 'toggle button destroyed',
  replacedDetailsDialogs: 'replaced details dialogs',
  scrollPositionChanged: 'scroll position changed',
  inlineContainerDestroyed: 'inline container destroyed',
  swipeToDismiss: 'swipe to dismiss',
} as const

/** The pages of a list's dialog, for whoever opens it on one of them: `initialTab: ListDialogTabs.accesses.id`. */
export const ListDialogTabs = {
  settings: { id: 'settings' },
  accesses: { id: 'accesses' },
  activities: { id: 'activities' },
  customization: { id: 'customization' },
  listElements: { id: 'listElements' },
  apps: { id: 'apps' },
  automations: { id: 'automations' },
} as const

/** The pages of a workspace's dialog. */
export const TavrikWorkspaceDialogTabs = {
  settings: { id: 'settings' },
  members: { id: 'members' },
  activities: { id: 'activities' },
  lists: { id: 'lists' },
} as const
export type WorkspaceDialogTab = ValueOf<typeof TavrikWorkspaceDialogTabs>
