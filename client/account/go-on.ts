import type { RawParams, StateDeclaration, UIRouter } from '@uirouter/core'

/** To where somebody was going before he was asked to sign in. Only addresses of this page count. */
export function goOn(router: UIRouter, nextState: string | null | undefined): void {
  const { origin, pathname, searchParams } = new URL(nextState || '/', location.origin)
  const found = origin === location.origin ? router.urlService.match({ path: pathname, search: Object.fromEntries(searchParams), hash: '' }) : null
  const state = found && (found.rule as { state?: StateDeclaration }).state?.name
  router.stateService.go(state ?? 'index', state ? (found.match as RawParams) : {}, { location: 'replace' })
}
