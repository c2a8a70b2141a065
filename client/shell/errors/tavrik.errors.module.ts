import { copyToClipboardWithToast, module, type Services } from '#client/core'
import type { LostValue } from '#contract/store'
import type changesTexts from '#localization/en/changes.json'
import type texts from '#localization/en/shell.errors.json'
import type storeTexts from '#localization/en/store.json'
import { tavrikIsInsideDesktopShell } from '../platform/constants'
import { askAboutFailedActions } from './failed-actions'
import { wordWorkerError } from './worker-errors'

export default module('tavrik.errors', { requires: ['tavrik.localization', 'tavrik.ui'] })
  .run(['TavrikStore', 'Injector'], askAboutFailedActions)
  .run(['TavrikStore', 'globals', 'Injector'], ({ TavrikStore, globals, Injector }) => {
    TavrikStore.onWorkerError(({ workerErrorType, data }) => {
      const toast = wordWorkerError(workerErrorType, data, {
        isApp: globals.isMobileApp || tavrikIsInsideDesktopShell,
        isUsingSharedWorker: TavrikStore.isUsingSharedWorker(),
        findWorkspaceName: id =>
          Injector.get('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[id ?? Number.NaN]?.name,
        findListName: id =>
          Injector.get('WorkspacesAndListsLiveCache').allListsById$.getValue()[id ?? Number.NaN]?.name,
        copy: copied => void copyToClipboardWithToast(copied, Injector.get('ToastService')),
      })
      if (!toast) return
      const shown = Injector.get('ToastService').create(toast)
      const scope = { service: <Name extends keyof Services>(name: Name) => Injector.get(name) }
      // Without this code the notice stays until somebody closes it.
      import('./close-once-solved').then(
        ({ closeOnceFound }) => closeOnceFound(scope, shown, workerErrorType, (data ?? {}) as LostValue),
        console.error,
      )
    })
  })

declare module '#client/core' {
  interface Texts extends ErrorTexts {}
}
type ErrorTexts = typeof texts & typeof changesTexts & typeof storeTexts
