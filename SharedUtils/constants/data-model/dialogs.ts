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
export type ReasonToCloseDialog = ValueOf<typeof reasonsToCloseDialog>
