export { multiSelectDialog, selectDialog } from './select-dialogs'
export type { MultiSelectInput } from './tavrik-ui-multi-select.dialog'
export type { SelectInput } from './tavrik-ui-select.dialog'
