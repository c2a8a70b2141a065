export type { ConfirmOptions } from './confirm-dialog'
export { type ConfirmService, isConfirmed } from './confirm-service'
