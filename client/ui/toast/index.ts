export type { Toast, ToastAction, ToastOptions, ToastService, ToastType } from './toast-service'
