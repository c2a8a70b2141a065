/** What people read about new versions. */
import { integer, requests, type } from '#contract/define'

export const releaseNoteRequests = requests({
  /** How long somebody had the notes of a release open, in milliseconds. */
  'POST release-notes/events': {
    body: { event: { type: 'object', fields: { id: integer, duration: integer } } },
    answer: type<null>(),
  },
})

declare module '#contract/define' {
  interface Requests extends ReleaseNoteRequests {}
}
type ReleaseNoteRequests = typeof releaseNoteRequests
