/** What people read about new versions. */
import { requests, type } from '#contract/define'

const isEvent = (event: { id?: unknown; duration?: unknown }): boolean =>
  Number.isInteger(event.id) && Number.isInteger(event.duration)

export const releaseNoteRequests = requests({
  /** How long somebody had the notes of a release open, in milliseconds. */
  'POST release-notes/events': { body: { event: { type: 'object', customCheck: isEvent } }, answer: type<null>() },
})

declare module '#contract/define' {
  interface Requests extends ReleaseNoteRequests {}
}
type ReleaseNoteRequests = typeof releaseNoteRequests
