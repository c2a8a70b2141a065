/**
 * `QuillbrookTypingAheadService`: what people type before the title of their new page is open. Its lines become blocks.
 */
import { dropWhile } from 'es-toolkit'
import { type EarlyTyping, holdTypingFor } from '#client/ui'
import type { QuillbrookTypingAheadService } from './types'

export function makeTypingAheadService(): QuillbrookTypingAheadService {
  let typing: EarlyTyping | undefined
  /** Before a text, Enter was pressed once more for the page itself. */
  const takeEnded = () => dropWhile(typing?.ended.splice(0) ?? [], ({ typed }) => !typed)
  return {
    hold() {
      typing = holdTypingFor('new page of the notebook', '', { endsByKeys: true })
    },
    take: () => [...takeEnded(), { typed: typing?.take() ?? '', key: '', shiftKey: false }],
    takeTitle() {
      const [title, ...others] = takeEnded()
      typing?.ended.push(...others)
      return title?.typed ?? typing?.take() ?? ''
    },
    giveUp: () => typing?.drop(),
  }
}
