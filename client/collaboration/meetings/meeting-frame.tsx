/** The video service's own client, in an element of the page. Its script has to be there. */
import { component, directive, getLanguage, peek } from '#client/core'
import type { JoinedMeeting } from '#contract/meetings'
import type { MeetingOptions } from './meeting-service'

/**
 * Whether an error is fatal may be told on the event itself or in its `error`, so both are typed.
 */
interface ExternalEvent {
  error?: { isFatal?: boolean }
  isFatal?: boolean
  message?: string
  privateMessage?: boolean
}
interface ExternalMeeting {
  addListener(name: string, listener: (event?: ExternalEvent) => void): void
  dispose(): void
}
declare global {
  /** Set by the script of the video service. */
  var JitsiMeetExternalAPI: (new (domain: string, options: object) => ExternalMeeting) | undefined
}

interface MeetingFrameProps {
  data: JoinedMeeting
  meetingOptions?: Partial<MeetingOptions>
  onMeetingEnded: () => void
}

/**
 * Draws an empty element, in which the directive then builds the client. The props are read with
 * `peek`, so a later change to them doesn't start a running meeting anew.
 */
export const MeetingFrame = component<MeetingFrameProps>('tavrikMeeting', (props, scope) => {
  const http = scope.service('HttpService')
  const opens = directive((parentNode: HTMLElement) => {
    const { meeting, domain, roomName, jwt } = peek(props.data$)
    // Both are muted unless the options say otherwise: `{ audioMuted: false }` turns on the sound
    // and leaves the video off.
    const { audioMuted = true, videoMuted = true } = peek(props.meetingOptions$) ?? {}
    const Provider = globalThis.JitsiMeetExternalAPI
    // Nothing is built without the script, and the element stays empty.
    if (!Provider) return undefined
    const client = new Provider(domain, {
      roomName,
      jwt,
      parentNode,
      width: '100%',
      height: '100%',
      lang: getLanguage(),
      configOverwrite: {
        subject: meeting.name,
        prejoinPageEnabled: false,
        startWithAudioMuted: audioMuted,
        startWithVideoMuted: videoMuted,
      },
    })
    client.addListener('videoConferenceLeft', () => props.onMeetingEnded())
    client.addListener('errorOccurred', event => {
      // A plain `false` on the event settles it; the nested value is asked only if the event has
      // none. Other errors leave the meeting running.
      if (event?.isFatal ?? event?.error?.isFatal) props.onMeetingEnded()
    })
    // Each page tells what was written in it, so everybody speaks for themselves, and nothing comes twice.
    client.addListener('outgoingMessage', ({ message, privateMessage } = {}) => {
      // Private messages stay out of what the server is told.
      if (!message || privateMessage) return
      // Not waited for, and a failure is only logged: the call itself goes on.
      const told = http.ask('POST meetings/:meetingUuid/messages', { message }, { meetingUuid: meeting.uuid })
      told.catch(error => console.warn('The details of the meeting will lack a message', error))
    })
    // Handed to the directive as its cleanup, so that the client ends with its element.
    return () => client.dispose()
  })
  return () => <div class="tavrik-meeting" ref={opens} />
})
