import { sayError } from '#client/account'
import { isCancel, type Scope } from '#client/core'

/** For commands whose failure nobody else tells. Whoever thought better of one hears nothing. */
export function makeFailureToast(scope: Scope): (reason: unknown) => void {
  const toasts = scope.service('ToastService')
  return reason => {
    if (!isCancel(reason)) toasts.create({ type: 'error', title: sayError(reason), showOkayButton: true })
  }
}
