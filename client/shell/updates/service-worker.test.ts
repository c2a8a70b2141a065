import { range } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { buildLock, latestBuild, noteOfLanguage } from './build-lock'

const origin = 'https://tavrik.example'
const pathOf = (request: string | { url: string }) =>
  new URL(typeof request === 'string' ? request : request.url, origin).pathname

/** As in browsers, a cache that is deleted takes what is still put into it, and nobody finds that. */
class FakeCache {
  readonly #files = new Map<string, string>()
  async match(request: string | Request) {
    const text = this.#files.get(pathOf(request))
    return text === undefined ? undefined : new Response(text)
  }
  async put(request: string | Request, response: Response) {
    this.#files.set(pathOf(request), await response.text())
  }
  async add(file: string) {
    await this.put(file, await fetch(file))
  }
}

/** What all workers of an origin share. `files` are those of the server, and `held` the locks of pages. */
function openBrowser() {
  const stored = new Map<string, FakeCache>()
  const server = { files: new Map<string, string>(), asked: [] as string[], beforeAnswer: async (_path: string) => {} }
  const held: { name: string }[] = []
  /** Pages that are still loading hold no lock yet. */
  const pages = { loading: 0 }
  let last: Promise<unknown> = Promise.resolve()
  vi.stubGlobal('location', new URL(origin))
  vi.stubGlobal('caches', {
    keys: async () => [...stored.keys()],
    delete: async (name: string) => stored.delete(name),
    async open(name: string) {
      const cache = stored.get(name) ?? new FakeCache()
      stored.set(name, cache)
      return cache
    },
    async match(request: string | Request, { cacheName }: MultiCacheQueryOptions = {}) {
      for (const [name, cache] of stored) {
        const response = (!cacheName || cacheName === name) && (await cache.match(request))
        if (response) return response
      }
      return undefined
    },
  })
  vi.stubGlobal('navigator', {
    locks: {
      query: async () => ({ held }),
      request: (_: string, action: () => Promise<unknown>) => {
        last = last.then(action)
        return last
      },
    },
  })
  vi.stubGlobal('fetch', async (request: string | Request, { signal }: RequestInit = {}) => {
    const isGivenUp = new Promise<never>((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason), { once: true }),
    )
    await Promise.race([server.beforeAnswer(pathOf(request)), isGivenUp])
    server.asked.push(pathOf(request))
    const text = server.files.get(pathOf(request))
    if (text === undefined) throw new TypeError('Failed to fetch')
    return new Response(text)
  })

  /** A worker of its own, with what the browser says to it. */
  async function bringBuild(version: string, { smallFiles = 0 } = {}) {
    const firstScript = `/assets/main-${version}.js`
    const small = {
      address: `/assets/small-${version}.json`,
      files: range(smallFiles).map(icon => `/assets/icon-${icon}-${version}.js`),
    }
    const texts = Object.fromEntries(
      ['de', 'fr'].map(language => [
        language,
        ['home', 'areas'].map(step => `/assets/${step}-${language}-${version}.js`),
      ]),
    )
    const files = [firstScript, ...range(10).map(screen => `/assets/screen-${screen}-${version}.js`), ...small.files]
    server.files = new Map(
      [...files, ...Object.values(texts).flat(), '/'].map(file => [file, `${file} with ${firstScript}`]),
    )
    // One is missing.
    const packed = small.files.slice(1).map(file => [file, `${file} with ${firstScript}`])
    server.files.set(small.address, JSON.stringify(Object.fromEntries(packed)))
    const listeners = new Map<string, (event: object) => void>()
    vi.stubGlobal('self', {
      addEventListener: (type: string, listener: (event: object) => void) => listeners.set(type, listener),
      skipWaiting: async () => {},
      clients: { claim: async () => {}, matchAll: async () => range(held.length + pages.loading) },
    })
    vi.resetModules()
    vi.doMock('virtual:build', () => ({ files, small, texts, firstScript, version }))
    await import('./service-worker')

    async function say(type: string, event: object = {}): Promise<void> {
      const work: Promise<unknown>[] = []
      listeners.get(type)?.({ ...event, waitUntil: (promise: Promise<unknown>) => work.push(promise) })
      await Promise.all(work)
    }
    async function ask(path: string, mode: string): Promise<string> {
      let answer: Promise<Response> | undefined
      const respondWith = (response: Promise<Response>) => {
        answer = response
      }
      await say('fetch', { request: { url: origin + path, mode }, respondWith })
      return (await answer)?.text() ?? ''
    }
    return {
      install: () => say('install'),
      activate: () => say('activate'),
      /** A page of this build has shown its first screen. */
      showPage: () => say('message', { data: firstScript }),
      openPage: () => ask('/home', 'navigate'),
      load: (path: string) => ask(path, 'cors'),
      firstScript,
      files,
      texts,
    }
  }
  /** As a page does that shows it. */
  const showLanguage = async (language: string) =>
    (await caches.open(latestBuild)).put(noteOfLanguage(language), new Response())
  return { showLanguage, server, held, pages, bringBuild }
}

test('a build that is fetched while the one before it takes over is complete without the server', async () => {
  const { server, bringBuild } = openBrowser()
  const first = await bringBuild('first')
  await first.install()
  const next = await bringBuild('next')
  let answer = () => {}
  const mayAnswer = new Promise<void>(resolve => {
    answer = resolve
  })
  let requests = 0
  const isAsked = new Promise<void>(resolve => {
    server.beforeAnswer = () => {
      requests++
      resolve()
      return mayAnswer
    }
  })
  const installing = next.install()
  await isAsked
  await first.activate()
  await first.showPage()
  // Some browsers open six connections, and pages need theirs.
  expect(requests).toBeLessThan(6)
  answer()
  await installing
  await next.activate()

  server.files.clear()
  expect(await next.openPage()).toContain(next.firstScript)
  for (const file of next.files) expect(await next.load(file)).toContain(file)
})

test('a build stays for the pages that it has opened, and goes once the next one shows a page without them', async () => {
  const { held, pages, bringBuild } = openBrowser()
  const first = await bringBuild('first')
  await first.install()
  await first.activate()
  await first.openPage()
  const next = await bringBuild('next')
  await next.install()
  await next.activate()
  // The page is still loading, and holds nothing yet.
  pages.loading = 1
  await next.showPage()
  for (const file of first.files) expect(await next.load(file)).toContain(file)

  pages.loading = 0
  held.push({ name: buildLock + first.firstScript })
  await next.showPage()
  for (const file of first.files) expect(await next.load(file)).toContain(file)

  held.pop()
  await next.showPage()
  await expect(next.load(first.firstScript)).rejects.toThrow('Failed to fetch')
})

test('of all languages those are there without the server that were shown here, also after an update', async () => {
  const { server, showLanguage, bringBuild } = openBrowser()
  const findKept = async ({ texts, load }: Awaited<ReturnType<typeof bringBuild>>) => {
    const { files } = server
    server.files = new Map()
    const answers = await Promise.allSettled(Object.values(texts).flat().map(load))
    server.files = files
    return answers.flatMap(answer => (answer.status === 'fulfilled' ? /\w+-\w+(?=-)/.exec(answer.value) : []))
  }
  const first = await bringBuild('first')
  await first.install()
  await first.activate()
  expect(await findKept(first)).toEqual([])
  await showLanguage('de')
  await first.showPage()
  expect(await findKept(first)).toEqual(['home-de', 'areas-de'])

  const next = await bringBuild('next')
  await next.install()
  expect(await findKept(next)).toEqual(['home-de', 'areas-de'])
})

test('a line that swallows what a page asks keeps the worker busy for a while only', async () => {
  const { server, bringBuild } = openBrowser()
  const build = await bringBuild('first')
  await build.install()
  const limit = new AbortController()
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
  server.beforeAnswer = async () => {
    queueMicrotask(() => limit.abort())
    await new Promise(() => {})
  }
  expect(await build.openPage()).toContain(build.firstScript)
})

test.each([
  ['come in one, and one that is missing there comes alone', false],
  ['do so, too, when each request gets lost once', true],
])('many small files %s', async (_case, isLossy) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { server, bringBuild } = openBrowser()
  const build = await bringBuild('first', { smallFiles: 60 })
  const lost = new Set<string>()
  server.beforeAnswer = async path => {
    if (!isLossy || lost.has(path)) return
    lost.add(path)
    throw new TypeError('Failed to fetch')
  }
  let isOver = false
  const installing = build.install().finally(() => {
    isOver = true
  })
  while (!isOver) await vi.advanceTimersByTimeAsync(1000)
  await installing
  const [missing] = build.files.filter(file => file.includes('icon'))
  expect(server.asked.filter(path => /icon|small/.test(path))).toEqual(['/assets/small-first.json', missing])

  await build.activate()
  server.files.clear()
  expect(await build.openPage()).toContain(build.firstScript)
  for (const file of build.files) expect(await build.load(file)).toBe(`${file} with ${build.firstScript}`)
})
