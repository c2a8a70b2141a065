import { onTestFinished, vi } from 'vitest'

/** The next answer to this path is on its way until `release`. `isGiven` settles when the server has given it. */
export function holdNextAnswer(path: string) {
  const { fetch } = globalThis
  let [give, release] = [() => {}, () => {}]
  const isGiven = new Promise<void>(resolve => {
    give = resolve
  })
  const isReleased = new Promise<void>(resolve => {
    release = resolve
  })
  let isNext = true
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (!isNext || !address.endsWith(`/api/v1/${path}`)) return fetch(address, init)
    isNext = false
    const answer = await fetch(address, init)
    give()
    await isReleased
    return answer
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  return { isGiven, release }
}
