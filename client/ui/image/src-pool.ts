/**
 * `TavrikUiSrcPool`: fetches pictures with the person's token and answers with an address that the page can show at
 * once.
 * At most ten are on their way, and important ones overtake. Which hosts see the token is the HTTP service's business.
 */
import type { Needs } from '#client/core'
import { validateParameters } from '#shared/utils/validate'

interface ImageRequest {
  src: string
  /** Higher goes first: 1 for icons and backgrounds, 0 for the pictures of cards. */
  priority?: number
  /** The answer serves everybody for as long as the page lives. */
  cacheResult?: boolean
}

export interface SrcPool {
  load(wanted: ImageRequest): Promise<string>
  /** What still waits for this address is rejected, without a reason. What is on its way goes on. */
  cancel(given: { src: string }): void
}

declare module '#client/core' {
  interface Services {
    TavrikUiSrcPool: SrcPool
  }
}

const described = {
  src: { type: 'string', customCheck: (src: string) => src !== '' },
  priority: { type: 'number', default: 0 },
  cacheResult: { type: 'boolean', default: false },
} as const

/** `uncached`: the bytes behind an address stay in memory until it is taken back, so only the newest are kept. */
const limits = { parallel: 10, milliseconds: 5000, uncached: 200 }

export function makeSrcPool({ HttpService, DeviceShell }: Needs<'HttpService' | 'DeviceShell'>): SrcPool {
  const cache = new Map<string, Promise<string>>()
  const uncached: string[] = []
  let queue: { src: string; priority: number; start(): void; reject(): void }[] = []
  let running = 0

  async function fetchBytes(src: string): Promise<Blob> {
    if (DeviceShell?.files && /^(file|content|cdvfile):/.test(src)) return (await DeviceShell.files.find(src)).getFile()
    const attempt = async () =>
      (await HttpService.fetch(src, { signal: AbortSignal.timeout(limits.milliseconds) })).blob()
    return attempt().catch(attempt)
  }

  async function run(src: string, isCached: boolean): Promise<string> {
    running++
    try {
      const address = URL.createObjectURL(await fetchBytes(src))
      if (!isCached && uncached.push(address) > limits.uncached) URL.revokeObjectURL(uncached.shift() as string)
      return address
    } finally {
      setTimeout(() => {
        running--
        queue.shift()?.start()
      })
    }
  }

  return {
    load(wanted) {
      const { src, priority, cacheResult } = validateParameters(wanted, described)
      const known = cache.get(src)
      if (known) return known
      const result = new Promise<string>((resolve, reject) => {
        const start = () => resolve(run(src, cacheResult))
        if (running < limits.parallel) start()
        else
          queue.splice(queue.findLastIndex(other => other.priority >= priority) + 1, 0, {
            src,
            priority,
            start,
            reject,
          })
      })
      if (cacheResult) {
        cache.set(src, result)
        result.catch(() => cache.delete(src))
      }
      return result
    },
    cancel({ src }) {
      for (const waiting of queue) if (waiting.src === src) waiting.reject()
      queue = queue.filter(waiting => waiting.src !== src)
    },
  }
}
