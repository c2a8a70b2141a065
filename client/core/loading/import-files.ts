/**
 * What the build puts around each `import()` of the page: see `sureImports` in vite-plugin.mjs.
 * Browsers remember until the page goes that a script did not come, and ask for it no more. So nothing is imported before
 * its files lie in the browser's cache, or the service worker has them: what a lost connection kept away comes with the
 * next try.
 */
import { TavrikError } from '#shared/errors/errors'
import { executePromiseFn } from '../utils/promises'

/** Only a new page helps: an update of the server has taken the file away, or the browser won't ask for it any more. */
export class MissingFileError extends Error {}
export const missingFileEvent = 'tavrik-file-missing'

/** By address. Those with which the page began need no second request. */
const files = new Map<string, Promise<void>>()

export async function importFiles<T>(open: () => Promise<T>, names: readonly string[] = []): Promise<T> {
  // A thread that lacks a file ends, and the next one asks anew.
  if (!('document' in globalThis)) return open()
  await Promise.all(names.map(name => bring(`/${name}`)))
  return open().catch(error => {
    throw /import(ed|ing)/i.test(error?.message) ? noteMissing(error.message) : error
  })
}

function noteMissing(message: string): MissingFileError {
  dispatchEvent(new Event(missingFileEvent))
  return new MissingFileError(message)
}

function bring(address: string): Promise<void> {
  if (!files.size)
    for (const element of document.querySelectorAll('link[href], script[src]'))
      files.set(element.getAttribute('href') ?? element.getAttribute('src') ?? '', Promise.resolve())
  const coming = files.get(address) ?? add(address)
  files.set(address, coming)
  coming.catch(() => files.delete(address))
  return coming
}

/** The service worker has all other files. It keeps the languages that were shown on this device. */
const mayBeMissing = (address: string) =>
  !navigator.serviceWorker?.controller || address.startsWith('/assets/wordings-')

async function add(address: string): Promise<void> {
  if (mayBeMissing(address)) {
    const fetchAll = async () => {
      const answer = await fetch(address)
      await answer.blob()
      return answer.status
    }
    // A single request can get lost while the connection stays.
    const status = await executePromiseFn({ fn: fetchAll, retries: 1 }).catch(() => 0)
    if (status === 404) throw noteMissing(`${address} is gone`)
    if (status !== 200) throw new TavrikError('NOT_AVAILABLE_OFFLINE', `${address} could not be fetched`)
    // From the cache scripts come quickly enough, one after the other.
    if (!address.endsWith('.css')) return
  }
  await link(address)
}

/** All at once: scripts that name each other would come one after the other. Only styles are waited for. */
async function link(address: string): Promise<void> {
  const isStyle = address.endsWith('.css')
  const element = document.createElement('link')
  Object.assign(element, { rel: isStyle ? 'stylesheet' : 'modulepreload', crossOrigin: '', href: address })
  document.head.append(element)
  if (!isStyle) return
  await new Promise((resolve, reject) => Object.assign(element, { onload: resolve, onerror: reject })).catch(() => {
    element.remove()
    throw new TavrikError('NOT_AVAILABLE_OFFLINE', `${address} could not be fetched`)
  })
}
