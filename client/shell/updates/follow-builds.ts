/**
 * The service worker keeps one whole build, so that the page opens at once, also without a connection. A newer build is
 * fetched beside it and opens with the next page; pages that are open go on with the files of theirs.
 */
import { afterContent, getLanguage, keepTrying, type Scope, type Services } from '#client/core'
import { whenHeadStartIsOver } from '../page/loading-screen'
import { buildLock, latestBuild, noteOfLanguage } from './build-lock'

/** A page that stays open for days asks so often. */
const lookEvery = 3_600_000

const findOwnScript = (): string =>
  new URL(document.querySelector<HTMLScriptElement>('script[src]')?.src ?? '', location.href).pathname

/** To be called before the page asks for more files: a newer build may take over while it is still loading. */
export function holdBuild(): void {
  navigator.locks
    ?.request(buildLock + findOwnScript(), { mode: 'shared' }, () => new Promise(() => {}))
    .catch(error => {
      // A browser that keeps nothing refuses locks. It has no service worker that could drop this build's files either.
      if (error?.name !== 'SecurityError') throw error
    })
}

/** Whether new pages are of another build than this one. */
export async function isBuildReplaced(): Promise<boolean> {
  const response = await fetch('/', { cache: 'no-store' })
  return response.ok && !(await response.text()).includes(findOwnScript())
}

/** In a browser that keeps nothing there is no need for it. */
const noteLanguage = async (): Promise<unknown> =>
  (await caches.open(latestBuild)).put(noteOfLanguage(getLanguage()), new Response())

export async function followBuilds(
  scope: Scope,
  store: Pick<Services['TavrikStore'], 'isOnline$' | 'onConnectionChanged'>,
  languages: Pick<Services['TavrikLanguageService'], 'onChange'>,
  onNewerBuild: () => void,
  /** The browser keeps no build here, for want of space or by its settings. */
  onRefused: (error: unknown) => void,
): Promise<void> {
  const { serviceWorker } = navigator
  if (!serviceWorker) return
  const ownScript = findOwnScript()

  // The worker may have changed while the page was loading, so it is asked at once too. It then brings the texts of a
  // language that is new here.
  async function ask(): Promise<void> {
    await noteLanguage().catch(() => {})
    serviceWorker.controller?.postMessage(ownScript)
  }
  scope.own(languages.onChange(ask))
  serviceWorker.addEventListener('controllerchange', ask)
  serviceWorker.addEventListener('message', ({ data }) => data === 'there is a newer build' && onNewerBuild())
  await ask()
  // On a first visit it fetches the whole build: a list then waited for its entries behind a megabyte.
  if (!serviceWorker.controller) {
    await new Promise<void>(resolve => afterContent(scope, resolve))
    await whenHeadStartIsOver()
  }
  // A connection that goes while the first build is fetched ends the worker for good, and with it all that the page
  // could show later without one.
  async function install(): Promise<void> {
    const registration = await serviceWorker.register('/service-worker.js').catch(error => {
      if (error instanceof TypeError) throw error
      onRefused(error)
    })
    const worker = registration?.installing
    if (!worker || registration?.active) return
    await new Promise<void>((resolve, reject) =>
      worker.addEventListener('statechange', () =>
        worker.state === 'redundant' ? reject(new Error('The service worker was not installed')) : resolve(),
      ),
    )
  }
  keepTrying(store, install)()
  const look = async () => (await serviceWorker.getRegistration())?.update()
  // Without a connection it is asked the next time.
  setInterval(() => look().catch(() => {}), lookEvery)
}
