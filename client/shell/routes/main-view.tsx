/** The screen of the present state. One that could not be entered says so, with a way to try again. */
import { RejectType, type Transition, type UIRouter } from '@uirouter/core'
import { component, type Injector, ObservableValue, peek, RouterView, type Scope } from '#client/core'
import { Loaded } from '#client/ui'
import { TavrikError } from '#shared/errors'

interface Failure {
  error: TavrikError
  tryAgain: () => void
}
const failure$ = ObservableValue<Failure | undefined>(undefined)

export const MainView = component('tavrikMainView', () => {
  return () => {
    const failure = failure$.getValue()
    if (!failure) return <RouterView />
    const failed = { state$: ObservableValue({ at: 'failed', error: failure.error } as const), reload: failure.tryAgain, setValue: () => {} }
    return (
      <main class="ui-sheet">
        <Loaded of={failed}>{() => null}</Loaded>
      </main>
    )
  }
})

/** While another screen is shown, that one stays: there may be unsaved text in it. */
export function showFailedStates(scope: Scope, router: UIRouter, injector: Injector): void {
  router.stateService.defaultErrorHandler(() => {})
  const failed = (transition: Transition) => {
    const { type, detail } = transition.error()
    if (type !== RejectType.ERROR) return
    console.error(`The state ${transition.to().name} could not be entered`, detail)
    const error = TavrikError.from(detail)
    const tryAgain = () => {
      const target = [transition.to().name ?? '', transition.params()] as const
      if (error.key !== 'UNKNOWN_ERROR') return void router.stateService.go(...target)
      // Browsers remember until the page goes that a script did not come, and ask for it no more.
      history.replaceState(null, '', router.stateService.href(...target))
      location.reload()
    }
    if (peek(failure$) || !router.globals.current.name) failure$.setValue({ error, tryAgain })
    else injector.get('ErrorDialogService').openErrorDialog({ error, onTryAgain: tryAgain })
  }
  scope.own(router.transitionService.onError({}, failed) as () => void)
  scope.own(router.transitionService.onSuccess({}, () => failure$.setValue(undefined)) as () => void)
}
