/** In the phone app a meeting has a screen of the app's own, where the app knows how. */
import { findService, type Injector } from '#client/core'
import type { JoinedMeeting } from '#contract/meetings'
import type { MeetingOptions } from './meeting-service'

const hidden = [
  'welcomepage.enabled',
  'prejoinpage.enabled',
  'server-url-change.enabled',
  'invite.enabled',
  'breakout-rooms.enabled',
  'security-options.enabled',
]

/** Undefined where meetings run in the page. `onEnd` also hears of an end that came from here. */
export function findNativeMeetings(injector: Injector) {
  const service = findService(injector, 'JitsiMeetMobileService')
  if (!service?.isSupported()) return undefined
  return {
    open: (
      { domain, roomName, jwt, meeting }: JoinedMeeting,
      { audioMuted = false, videoMuted = false }: Partial<MeetingOptions>,
      onEnd: () => void,
    ) =>
      service.startConference(
        {
          serverURL: `https://${domain}`,
          room: roomName,
          token: jwt,
          subject: meeting.name,
          audioMuted,
          videoMuted,
          audioOnly: false,
          welcomePageEnabled: false,
          flags: Object.fromEntries(hidden.map(name => [name, false])),
        },
        type => type === 'CONFERENCE_TERMINATED' && onEnd(),
      ),
    close: () => void service.disposeConference().catch(() => {}),
  }
}
