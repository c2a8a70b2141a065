/**
 * For tests that open dialogs: `withDialogs(pageServices())` has the services of the kit, and closes what is open at
 * the end.
 */
import { onTestFinished } from 'vitest'
import type { Application } from '#client/core'
import presses from '../button/tavrik.ui.module'
import keys from '../keys/tavrik.ui.module'
import dialogs from './tavrik.ui.module'

export function withDialogs(application: Application): Application {
  application.add([dialogs, keys, presses])
  onTestFinished(() => {
    for (const { controller } of application.get('TavrikUiDialogService').openDialogContainers$.getValue())
      controller.scope.end()
  })
  return application
}
