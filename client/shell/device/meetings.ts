/** `JitsiMeetMobileService`: video meetings on a screen of the phone app's own. */
import type { Needs } from '#client/core'
import type { ConferenceOptions } from './device-shell'

export interface JitsiMeetMobileService {
  isSupported(): boolean
  /** `onEvent` hears the types of events; "CONFERENCE_TERMINATED" is the last one. */
  startConference(options: ConferenceOptions, onEvent: (type: string) => void): Promise<void>
  disposeConference(): Promise<void>
}
declare module '#client/core' {
  interface Services {
    JitsiMeetMobileService: JitsiMeetMobileService
  }
}

export function makeMeetings({ DeviceShell: shell }: Needs<'DeviceShell'>): JitsiMeetMobileService {
  return {
    isSupported: () => shell?.meetings !== undefined,
    async startConference(options, onEvent) {
      if (!shell?.meetings) throw new Error('The meeting plugin is not installed')
      await shell.meetings.start(options, onEvent)
    },
    disposeConference: async () => shell?.meetings?.end(),
  }
}
