export { keptFromToasts } from './keep-clear'
export type { Toast, ToastAction, ToastOptions, ToastService, ToastType } from './toast-service'
