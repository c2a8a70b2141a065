/**
 * `QuillbrookTypingAheadService`: what people type before the title of their new page is open. Its lines become blocks.
 */
import type { Needs } from '#client/core'
import { holdTypingFor, takeTypingFor } from '#client/ui'
import type { QuillbrookTypingAheadService } from './types'

const newPage = 'new page of the notebook'

export const makeTypingAheadService = ({ PageScope }: Needs<'PageScope'>): QuillbrookTypingAheadService => ({
  hold: () => holdTypingFor(newPage, PageScope),
  take: () => takeTypingFor(newPage),
})
