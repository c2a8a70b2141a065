/**
 * `QuillbrookTypingAheadService`: what people type before the title of their new page is open. An unseen field takes it,
 * since keys that nobody listens for are lost. Unlike what is typed ahead of a dialog, its lines become blocks.
 */
import type { Needs } from '#client/core'
import type { QuillbrookTypingAheadService } from './types'

/** In milliseconds: a page that is not open by then has not come into being. */
const longestWait = 10_000

export function makeTypingAheadService({ PageScope }: Needs<'PageScope'>): QuillbrookTypingAheadService {
  let field: HTMLTextAreaElement | undefined
  let stopWaiting = () => {}
  function take(): string {
    const typed = field?.value ?? ''
    stopWaiting()
    field?.remove()
    field = undefined
    return typed
  }
  return {
    take,
    hold() {
      take()
      field = document.createElement('textarea')
      field.className = 'tavrik-notebook-typing-ahead'
      field.setAttribute('aria-hidden', 'true')
      field.addEventListener('keydown', event => {
        // Nothing that is typed here is a shortcut of the screen behind it.
        event.stopPropagation()
        if (event.key === 'Tab') event.preventDefault()
      })
      document.body.append(field)
      field.focus({ preventScroll: true })
      stopWaiting = PageScope.after(longestWait, take)
    },
  }
}
