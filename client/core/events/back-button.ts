/**
 * The back button of Android phones: it closes what was opened last, then leads home, and from there out of the app.
 */
import type { UIRouter } from '@uirouter/core'
import type { DeviceShell } from '../device-shell'
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { forgetLastPress } from './pointer'

/** True when it has handled the press: those registered before it then hear nothing. */
export type BackButtonHandler = () => boolean

/** Nobody is signed in there, so there is no home to go back to. */
const outerStates: readonly unknown[] = ['login', 'register']

export function makeBackButton(scope: Scope, shell: DeviceShell | undefined, router: () => UIRouter) {
  let handlers: readonly BackButtonHandler[] = []

  function goBack(event: Event): void {
    event.preventDefault()
    forgetLastPress()
    const { name } = router().globals.current
    if (outerStates.includes(name)) shell?.exitApp()
    else if (handlers.some(handler => handler())) return
    else if (name === 'index') shell?.exitApp()
    else void router().stateService.go('index')
  }

  if (shell?.platform !== 'android') return { registerAndroidBackbuttonHandler: (): Stop => () => {} }
  scope.own(shell.onBackButton(goBack))
  return {
    registerAndroidBackbuttonHandler(handler: BackButtonHandler): Stop {
      handlers = [handler, ...handlers]
      return () => {
        handlers = handlers.filter(other => other !== handler)
      }
    },
  }
}
