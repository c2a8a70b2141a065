/**
 * Keeps whole builds, so that a page never gets files of two. Pages open with the newest one that is complete.
 * Built to the root of the page: it rules over its own folder only.
 */
import { files, firstScript, small, texts, version } from 'virtual:build'
import { filterAsync, forEachAsync, retry } from 'es-toolkit'
import { buildLock, latestBuild, noteOfLanguage } from './build-lock'

declare const self: ServiceWorkerGlobalScope

/**
 * While a debugger is attached to the old worker (developer tools, Playwright), Chromium may end it together with a
 * navigation that it was just given: that reload hangs until the next one. Without a debugger the worker is waited for.
 */
self.addEventListener('install', event => event.waitUntil(keepBuild().then(() => self.skipWaiting())))
/**
 * The page of a first visit, too: what it has not loaded yet lies only here, and its connection may go. Nothing waits for
 * it: a page that is loaded anew meanwhile is answered only once this worker is active, and stayed blank for minutes.
 */
self.addEventListener('activate', () => void self.clients.claim().catch(() => {}))
/**
 * Pages say which script they began with. Older builds go once this one has shown a page, not when its worker takes over:
 * a page that the last worker has just opened could not yet say that it needs its build.
 */
self.addEventListener('message', event => {
  if (event.data === firstScript) event.waitUntil(Promise.all([dropUnusedBuilds(), keepNewLanguages().catch(() => {})]))
  else event.source?.postMessage('there is a newer build')
})
self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (origin !== location.origin || pathname.startsWith('/api/')) return
  // Only this build's page, but a page of an older one may still ask for its own files.
  if (request.mode === 'navigate') {
    const keep = () => kept('/', request, { cacheName: version })
    // Whether another site may show the page depends on the address, and only the server knows that.
    event.respondWith(request.destination === 'iframe' ? fetch(request).catch(keep) : keep())
    event.waitUntil(keepPage(AbortSignal.timeout(maxLookMs)).catch(() => {}))
  } else if (pathname.startsWith('/assets/')) event.respondWith(kept(pathname, request))
})

/** Some browsers open six connections to a server. With all of them taken, what pages ask would wait until the end. */
const filesAtOnce = 4

/**
 * A single request can get lost while the connection stays, as when a laptop changes its network. It would end the worker
 * of a first visit, and with it all that the page could show later without a connection. Pages notice a longer loss.
 */
const fetchUntilKept = (keep: () => Promise<void>): Promise<void> =>
  retry(keep, { retries: 4, delay: losses => 1000 * 2 ** losses, shouldRetry: error => error instanceof TypeError })

/** Files bear a hash of their content in their names: one that an older build had too is not fetched again. */
async function keepBuild(): Promise<void> {
  await changeBuilds(async latest => latest.put(latestBuild, new Response(version)))
  const cache = await caches.open(version)
  const newSmall = await filterAsync(small.files, async file => !(await caches.match(file)), { concurrency: 50 })
  // Whatever keeps it away, each of its files can be fetched alone.
  if (newSmall.length > minFilesToUnpack) await fetchUntilKept(() => unpackSmallFiles(cache, newSmall)).catch(() => {})
  const keepFile = async (file: string) => {
    const known = await caches.match(file)
    await (known ? cache.put(file, known) : fetchUntilKept(() => cache.add(file)))
  }
  await forEachAsync([...files, ...(await findTexts())], keepFile, { concurrency: filesAtOnce })
  await fetchUntilKept(keepPage)
}

/** In the languages that were shown on this device. All ten have two thirds of a megabyte. */
async function findTexts(): Promise<string[]> {
  const latest = await caches.open(latestBuild)
  const isShown = async (language: string) => Boolean(await latest.match(noteOfLanguage(language)))
  return (await filterAsync(Object.keys(texts), isShown)).flatMap(language => texts[language] ?? [])
}

/** Somebody has chosen one since this build was kept. What does not come now is asked for with the next page. */
async function keepNewLanguages(): Promise<void> {
  const missing = await filterAsync(await findTexts(), async file => !(await caches.match(file)))
  const cache = await caches.open(version)
  const signal = AbortSignal.timeout(maxLookMs)
  await forEachAsync(
    missing,
    async file => {
      const answer = await fetch(file, { signal })
      if (answer.ok) await cache.put(file, answer)
    },
    { concurrency: filesAtOnce },
  )
}

/** An update that changes fewer files than this fetches them alone. */
const minFilesToUnpack = 40
const typesByEnd: Readonly<Record<string, string>> = {
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  json: 'application/json',
  svg: 'image/svg+xml',
}
async function unpackSmallFiles(cache: Cache, wanted: readonly string[]): Promise<void> {
  const answer = await fetch(small.address)
  if (!answer.ok) return
  const common = [...answer.headers].filter(([name]) => !/^(content-(type|length|encoding)|etag)$/.test(name))
  const texts: Readonly<Record<string, string>> = await answer.json()
  const unpack = async (file: string) => {
    const type = typesByEnd[file.slice(file.lastIndexOf('.') + 1)]
    const text = texts[file]
    if (text !== undefined && type)
      await cache.put(file, new Response(text, { headers: [...common, ['content-type', type]] }))
  }
  await forEachAsync([...wanted], unpack, { concurrency: 50 })
}

/**
 * The worker of a newer build waits until this one has nothing left to do. On a line that swallows the question, pages
 * went on opening with the old build for five minutes.
 */
const maxLookMs = 10_000
/** Whoever hosts the page may change the settings in it, so it is kept anew each time that it opens. */
async function keepPage(signal?: AbortSignal): Promise<void> {
  const page = await fetch('/', { cache: 'no-store', signal })
  const html = await page.text()
  // The server may have the next build already. The browser soon finds the worker of that one.
  if (!html.includes(firstScript)) throw new Error('The page belongs to another build')
  const cache = await caches.open(version)
  // From here the files of the first screens cost no connection, so this copy asks for them together with its first
  // script, and paints nothing before that has run.
  const eager = html
    .replace(/<template id="tavrik-first-screens">(.*?)<\/template>/s, '$1')
    .replace('<script type="module"', '$& blocking="render"')
  const headers = [...page.headers].filter(([name]) => name !== 'content-length' && name !== 'content-encoding')
  await cache.put('/', new Response(eager, { headers }))
}

/** A storage that was cleared, or can't be read, keeps nobody from a server that answers. */
const kept = async (file: string, request: Request, where?: MultiCacheQueryOptions) =>
  (await caches.match(file, where).catch(() => undefined)) ?? fetch(request)

/** One worker at a time: the next one may install while this one is at work. */
const changeBuilds = (change: (latest: Cache) => Promise<void>): Promise<void> =>
  navigator.locks.request('tavrik-builds', async () => change(await caches.open(latestBuild)))

const dropUnusedBuilds = (): Promise<void> =>
  changeBuilds(async latest => {
    // A newer build is being fetched, or waits for its turn. No page holds it yet, and it clears up itself.
    if ((await (await latest.match(latestBuild))?.text()) !== version) return
    const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
    const { held = [] } = await navigator.locks.query()
    const scripts = held.flatMap(({ name }) => (name?.startsWith(buildLock) ? name.slice(buildLock.length) : []))
    // One of them is still loading, and has not said yet which build it needs: without that its script would be missing.
    if (pages.length > scripts.length) return
    for (const name of await caches.keys()) {
      if (name === version || name === latestBuild) continue
      const cache = await caches.open(name)
      const isInUse = await Promise.all(scripts.map(script => cache.match(script)))
      if (!isInUse.some(Boolean)) await caches.delete(name)
    }
  })
