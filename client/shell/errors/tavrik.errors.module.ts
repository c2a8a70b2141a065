/*
 * Connects the store with what the user sees of its failures when the app starts: questions about
 * failed actions, and notices for errors of its worker.
 */
import { module } from '#client/core'
import type changesTexts from '#localization/en/changes.json'
import type texts from '#localization/en/shell.errors.json'
import type storeTexts from '#localization/en/store.json'
import { askAboutFailedActions } from './failed-actions'

export default module('tavrik.errors', { requires: ['tavrik.localization', 'tavrik.ui'] })
  .run(['TavrikStore', 'Injector'], askAboutFailedActions)
  .run(['TavrikStore', 'globals', 'Injector'], needed => {
    needed.TavrikStore.onWorkerError(error => {
      // Loaded only once an error comes. The catch covers a failed import as well as a failed
      // notice.
      import('./show-worker-error').then(({ showWorkerError }) => showWorkerError(needed, error)).catch(console.error)
    })
  })

declare module '#client/core' {
  interface Texts extends ErrorTexts {}
}
type ErrorTexts = typeof texts & typeof changesTexts & typeof storeTexts
