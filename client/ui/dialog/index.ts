export { holdBackButton } from './back-button'
export {
  type CloseHandler,
  type CloseRequest,
  type Dialog,
  type DialogComponent,
  type DialogHandle,
  type DialogMode,
  type DialogName,
  type DialogOptions,
  type Dialogs,
  defineDialog,
  dialogAround,
} from './dialog'
export type { DialogService } from './dialog-service'
export type { DimensionsService } from './dimensions'
export { type DialogMaker, findDialog, hasDialog } from './find-dialog'
export { isFocusFree, returnFocus } from './focus'
export { InlineDialog } from './inline-dialog'
export { focusableScreen, keepFocus, leaveField } from './keep-focus'

export { DialogContent, DialogFooter, DialogHeader } from './page-parts'
export { DialogRecords } from './records'
export { DialogToggle } from './toggle'
