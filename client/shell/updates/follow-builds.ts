/**
 * The service worker keeps one whole build, so that the page opens at once, also without a connection. A newer build is
 * fetched beside it and opens with the next page; pages that are open go on with the files of theirs.
 */
import { buildLock } from './build-lock'

export async function followBuilds(): Promise<void> {
  const { serviceWorker, locks, userActivation } = navigator
  if (!serviceWorker) return
  void locks.request(buildLock + new URL(import.meta.url).pathname, { mode: 'shared' }, () => new Promise(() => {}))
  const isFirst = !serviceWorker.controller
  // In a page that nobody has touched yet there is nothing to lose, and it shows the new build at once.
  serviceWorker.addEventListener('controllerchange', () => !isFirst && !userActivation?.hasBeenActive && location.reload())
  await serviceWorker.register('/service-worker.js')
}
