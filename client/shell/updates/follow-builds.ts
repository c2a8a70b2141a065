/**
 * The service worker keeps one whole build, so that the page opens at once, also without a connection. A newer build is
 * fetched beside it and opens with the next page; pages that are open go on with the files of theirs.
 */
import { buildLock } from './build-lock'

export async function followBuilds(): Promise<void> {
  const { serviceWorker, locks, userActivation } = navigator
  if (!serviceWorker) return
  const { pathname: ownScript } = new URL(document.querySelector<HTMLScriptElement>('script[src]')?.src ?? '', location.href)
  void locks.request(buildLock + ownScript, { mode: 'shared' }, () => new Promise(() => {}))

  // The worker may have changed while the page was loading, so it is asked at once too.
  const ask = () => serviceWorker.controller?.postMessage(ownScript)
  serviceWorker.addEventListener('controllerchange', ask)
  serviceWorker.addEventListener('message', ({ data }) => {
    // In a page that nobody has touched yet there is nothing to lose, and it shows the new build at once.
    if (data === 'there is a newer build' && !userActivation?.hasBeenActive) location.reload()
  })
  ask()
  await serviceWorker.register('/service-worker.js')
}
