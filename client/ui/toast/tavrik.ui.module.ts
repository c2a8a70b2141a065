/*
 * Registers the toast service with the global events it needs, runs `showToasts` with the
 * injector, and merges the toast texts into `Texts`.
 */
import { module } from '#client/core'
import type texts from '#localization/en/ui.toast.json'
import { makeToastService } from './toast-service'
import { showToasts } from './toasts'

export default module('tavrik.ui')
  .factory('ToastService', ['TavrikGlobalEventService'], makeToastService)
  .run(['Injector'], showToasts)

declare module '#client/core' {
  interface Texts extends ToastTexts {}
}
type ToastTexts = typeof texts
