import type { UIRouter } from '@uirouter/core'

/** To where somebody was going before he was asked to sign in. Only addresses of this page count. */
export function goOn(router: UIRouter, nextState: string | null | undefined): void {
  const isOwn = /^\/(?![/\\])/.test(nextState ?? '')
  router.urlService.url(isOwn ? (nextState ?? '/') : '/')
  router.urlService.sync()
}
