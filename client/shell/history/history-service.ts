/**
 * `TavrikHistoryService`: the one place where somebody was before, for whatever interrupted them to send them back there.
 */
import type { RawParams, StateDeclaration, StateOrName, TransitionOptions } from '@uirouter/core'
import type { Needs, Stop } from '#client/core'

export interface TavrikHistoryService {
  init(): void
  stop(): void
  /** Outlasts the next change of state, which is the interruption itself. */
  setLastState(state: StateOrName | undefined, stateParams?: RawParams): void
  goBackToLastState(params?: { forceReload?: boolean; stateFnOptions?: TransitionOptions }): void
  getLastState(): StateOrName | undefined
  getLastStateParams(): RawParams
}

declare module '#client/core' {
  interface Services {
    TavrikHistoryService: TavrikHistoryService
  }
}

const interruptions =
  /^(login|ssoLogin|logout|register|verifyEmail|passwordreset(Init|Finish)|organizationInvite|accountHasBeenDeleted|error|browserNotSupported)$/
/** Nobody is led back to what interrupted them, or ended an interruption. */
export const isInterruption = (name: string): boolean => interruptions.test(name)

export function makeHistoryService({
  TavrikRouter: { stateService, transitionService },
}: Needs<'TavrikRouter'>): TavrikHistoryService {
  let last: { state: StateOrName; params: RawParams } | undefined
  let isSetByHand = false
  let stops: Stop[] = []
  const nameOf = (state: StateOrName) => (typeof state === 'string' ? state : (state.name ?? ''))

  function remember(state: StateDeclaration, params: RawParams): void {
    if (!isSetByHand && !state.abstract && !isInterruption(nameOf(state))) last = { state, params }
  }
  function stop(): void {
    for (const end of stops.splice(0)) end()
  }

  return {
    stop,
    init() {
      stop()
      stops = [
        transitionService.onBefore({}, transition => remember(transition.from(), transition.params('from'))),
        // Going back tries it again.
        transitionService.onError({}, transition => remember(transition.to(), transition.params())),
        transitionService.onSuccess({}, () => {
          isSetByHand = false
        }),
      ] as Stop[]
    },
    setLastState(state, params = {}) {
      if (!state) return console.error('TavrikHistoryService.setLastState: invalid params:', state, params)
      last = { state, params }
      isSetByHand = true
    },
    goBackToLastState({ forceReload = false, stateFnOptions } = {}) {
      const { state, params } = last && !isInterruption(nameOf(last.state)) ? last : { state: 'index', params: {} }
      if (!forceReload) return void stateService.go(state, params, stateFnOptions)
      history.pushState(null, '', stateService.href(state, params, stateFnOptions))
      location.reload()
    },
    getLastState: () => last?.state,
    getLastStateParams: () => last?.params ?? {},
  }
}
