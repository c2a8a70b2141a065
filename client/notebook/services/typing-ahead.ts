/**
 * `QuillbrookTypingAheadService`: what people type before the title of their new page is open. Its lines become blocks.
 */
import { giveUpTypingFor, holdTypingFor, takeTypingFor } from '#client/ui'
import type { QuillbrookTypingAheadService } from './types'

const newPage = 'new page of the notebook'

export const makeTypingAheadService = (): QuillbrookTypingAheadService => ({
  hold: () => holdTypingFor(newPage),
  take: () => takeTypingFor(newPage),
  giveUp: () => giveUpTypingFor(newPage),
})
