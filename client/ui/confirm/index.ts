export type { ConfirmOptions } from './confirm-dialog'
export { type ConfirmService, decideOnChanges, isConfirmed } from './confirm-service'
