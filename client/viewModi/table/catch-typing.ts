/** Keeps what somebody types before there is a field for it, such as right after asking for a new entry. */
import type { Scope } from '#client/core'

/** Answers with what was typed so far, and leaves the keys to the page from then on. */
export function catchTyping(scope: Scope): () => string | undefined {
  let typed = ''
  const take = (event: KeyboardEvent) => {
    const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey && !event.isComposing
    if (!isText && event.key !== 'Backspace') return
    event.preventDefault()
    event.stopImmediatePropagation()
    typed = isText ? typed + event.key : typed.slice(0, -1)
  }
  const stop = scope.listen(window, 'keydown', take, { capture: true })
  return () => {
    stop()
    return typed || undefined
  }
}
