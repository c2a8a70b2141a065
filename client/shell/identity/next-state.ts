/** The way back to where somebody was going when they were asked to sign in. */
import type { RawParams, StateDeclaration, UIRouter } from '@uirouter/core'
import { isInterruption } from '../history/history-service'

/** The name of a state, without the punctuation that links put before it. */
export function findStateName({ stateRegistry }: UIRouter, value: string | null | undefined): string | null {
  const name = value?.replace(/^\W+/, '')
  // One that is not loaded yet is found by the name that stands for it and its neighbours.
  return (name && stateRegistry.get(name)?.name?.replace(/.*\*$/, name)) || null
}

/**
 * `nextState` is an address of this page or the name of a state. Nothing else leads anywhere, nor does a way in: its code may
 * be what has just failed.
 */
export function findNextState(
  router: UIRouter,
  nextState: string | null | undefined,
): { name: string; params: RawParams } | undefined {
  if (nextState?.startsWith('/') && !/^.[/\\]/.test(nextState)) {
    const { pathname, searchParams } = new URL(nextState, 'https://tavrik.invalid')
    const found = router.urlService.match({ path: pathname, search: Object.fromEntries(searchParams), hash: '' })
    const name = (found?.rule as { state?: StateDeclaration } | undefined)?.state?.name
    if (name) return isInterruption(name) ? undefined : { name, params: found.match as RawParams }
  }
  const name = findStateName(router, nextState)
  return name && !isInterruption(name) ? { name, params: {} } : undefined
}

/** Loads the whole page anew, so that nothing of the person who was here stays in it. */
export function leaveForSignIn({ stateService }: UIRouter, params: { nextState?: string; email?: string } = {}): void {
  history.replaceState(null, '', stateService.href('login', params, { inherit: false }))
  location.reload()
}
