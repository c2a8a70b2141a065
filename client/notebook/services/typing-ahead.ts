/**
 * `QuillbrookTypingAheadService`: what people type before the title of their new page is open. Its lines become blocks.
 */
import { type EndedText, giveUpTypingFor, holdTypingFor, takeEndedTextFor, takeTypingFor } from '#client/ui'
import type { QuillbrookTypingAheadService } from './types'

const newPage = 'new page of the notebook'

export const makeTypingAheadService = (): QuillbrookTypingAheadService => ({
  hold: () => holdTypingFor(newPage, '', { endsByKeys: true }),
  take() {
    const texts: EndedText[] = []
    for (let ended = takeEndedTextFor(newPage); ended; ended = takeEndedTextFor(newPage))
      // Before a text, Enter was pressed once more for the page itself.
      if (texts.length || ended.typed) texts.push(ended)
    return [...texts, { typed: takeTypingFor(newPage), key: '', shiftKey: false }]
  },
  takeTitle() {
    for (let ended = takeEndedTextFor(newPage); ended; ended = takeEndedTextFor(newPage))
      if (ended.typed) return ended.typed
    return takeTypingFor(newPage)
  },
  giveUp: () => giveUpTypingFor(newPage),
})
