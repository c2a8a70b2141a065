/**
 * Keeps whole builds, so that a page never gets files of two. Pages open with the newest one that is complete.
 * Built to the root of the page: it rules over its own folder only.
 */
import { files, firstScript, version } from 'virtual:build'
import { buildLock } from './build-lock'

declare const self: ServiceWorkerGlobalScope

self.addEventListener('install', event => event.waitUntil(keepBuild().then(() => self.skipWaiting())))
self.addEventListener('activate', event => event.waitUntil(dropUnusedBuilds()))
/** Pages say which script they began with. */
self.addEventListener(
  'message',
  event => event.data !== firstScript && event.source?.postMessage('there is a newer build'),
)
self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== location.origin || pathname.startsWith('/api/')) return
  // Only this build's page, but a page of an older one may still ask for its own files.
  if (request.mode === 'navigate') {
    const keep = () => kept('/', request, { cacheName: version })
    // Whether another site may show the page depends on the address, and only the server knows that.
    event.respondWith(request.destination === 'iframe' ? fetch(request).catch(keep) : keep())
    event.waitUntil(keepPage().catch(() => {}))
  } else if (pathname.startsWith('/assets/')) event.respondWith(kept(pathname, request))
})

/** Files bear a hash of their content in their names: one that an older build had too is not fetched again. */
async function keepBuild(): Promise<void> {
  const known = await Promise.all(files.map(async file => [file, await caches.match(file)] as const))
  const cache = await caches.open(version)
  await cache.addAll(known.flatMap(([file, response]) => (response ? [] : file)))
  await Promise.all(known.map(([file, response]) => response && cache.put(file, response)))
  await keepPage()
}

/** Whoever hosts the page may change the settings in it, so it is kept anew each time that it opens. */
async function keepPage(): Promise<void> {
  const page = await fetch('/', { cache: 'no-store' })
  const html = await page.text()
  // The server may have the next build already. The browser soon finds the worker of that one.
  if (!html.includes(firstScript)) throw new Error('The page belongs to another build')
  const cache = await caches.open(version)
  // From here the files of the first screens cost no connection, so this copy asks for them together with its first
  // script,
  // and paints nothing before that has run.
  const eager = html
    .replace(/<template id="tavrik-first-screens">(.*?)<\/template>/s, '$1')
    .replace('<script type="module"', '$& blocking="render"')
  const headers = [...page.headers].filter(([name]) => name !== 'content-length' && name !== 'content-encoding')
  await cache.put('/', new Response(eager, { headers }))
}

const kept = async (file: string, request: Request, where?: MultiCacheQueryOptions) =>
  (await caches.match(file, where)) ?? fetch(request)

async function dropUnusedBuilds(): Promise<void> {
  const { held = [] } = await navigator.locks.query()
  const scripts = held.flatMap(({ name }) => (name?.startsWith(buildLock) ? name.slice(buildLock.length) : []))
  for (const name of await caches.keys()) {
    if (name === version) continue
    const cache = await caches.open(name)
    const isInUse = await Promise.all(scripts.map(script => cache.match(script)))
    if (!isInUse.some(Boolean)) await caches.delete(name)
  }
}
