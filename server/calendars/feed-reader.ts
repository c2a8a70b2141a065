import type { FeedEvent } from '#contract/calendars'
import { makeReaderApart, type ReaderThreadMessage } from '../apart'

export interface ToFeedThread {
  text: string
  timezone: string | null | undefined
}
export type FromFeedThread = ReaderThreadMessage<FeedEvent[]>

export const readFeedApart = makeReaderApart<ToFeedThread, FeedEvent[]>({
  script: new URL(import.meta.url.endsWith('.ts') ? 'feeds-from-source.mjs' : 'feeds.js', import.meta.url),
  timeLimitMs: 10_000,
  tooMuch: 'This calendar is too large to be read.',
})
