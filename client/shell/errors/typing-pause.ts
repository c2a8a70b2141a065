import { isTypingIn } from '#client/core'

const minPauseMs = 1000

/** Settles once nobody types. A question that comes up by itself in the middle of a word would take the rest of it. */
export function whenTypingPauses(): Promise<void> {
  if (!isTypingIn(document.activeElement)) return Promise.resolve()
  return new Promise(resolve => {
    const listening = new AbortController()
    const settle = () => {
      listening.abort()
      resolve()
    }
    let timer = setTimeout(settle, minPauseMs)
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(settle, minPauseMs)
    }
    for (const name of ['keydown', 'input']) addEventListener(name, wait, { capture: true, signal: listening.signal })
  })
}
