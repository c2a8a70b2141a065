/**
 * The video meeting of a workspace or list. It takes place at a service outside: the server knows which there are, and
 * admits people.
 */
import { commands, integer, loaders, requests, type } from '#contract/define'
import { optionalUuid, uuid } from '#contract/values'

/** Of a workspace or of a list, never of both. */
export interface Meeting {
  uuid: string
  name: string
  workspaceId?: number
  listId?: number
  created_by: number | null
  created_at: string
  ended_at?: string
}

/** What was written in a meeting, as the activity of its end has it. */
export interface MeetingMessage {
  /** Its author's `participantJid` among the participants. */
  jid: string
  name: string
  content: string
  timestamp: string
}

export interface JoinedMeeting {
  meeting: Meeting
  /** The host name of the video service. */
  domain: string
  roomName: string
  /** Admits the person to the room; absent where the service asks for none. */
  jwt?: string
}

const ofMeeting = { meetingUuid: uuid } as const
const optionalId = { type: ['number', 'absent'] } as const
const wanted = {
  meetingUuid: optionalUuid,
  workspaceId: optionalId,
  listId: optionalId,
  /** Of a meeting that begins now: `uuid`, where a link to it was given out before, and `name`. */
  meetingPrototype: {
    type: ['object', 'absent'],
    fields: { uuid: optionalUuid, name: { type: ['string', 'absent'], max: 1000 } },
  },
} as const

export const meetingRequests = requests({
  /** Where the script lies that shows a meeting in the page; absent where there is no video service. */
  'GET meetings/service': { answer: type<{ scriptUrl?: string }>() },
  /** Those that go on. */
  'GET users/me/meetings': { answer: type<{ meetings: Meeting[] }>() },
  'POST meetings': { body: wanted, answer: type<JoinedMeeting>() },
  /** NOT_FOUND before it begins, MEETING_ENDED afterwards. */
  'POST meetings/:meetingUuid/join': { answer: type<JoinedMeeting>() },
  /**
   * Whoever joined says that they are still there, and counts as such for so many seconds; zero when they leave. A
   * meeting that everybody has left ends.
   */
  'PUT meetings/:meetingUuid/presence': { body: { seconds: integer }, answer: type<null>() },
  /** What the caller has written to everybody in the meeting. Its place shows that once the meeting has ended. */
  'POST meetings/:meetingUuid/messages': { body: { message: { type: 'string', max: 10_000 } }, answer: type<null>() },
  'DELETE meetings/:meetingUuid': { answer: type<null>() },
})

export const meetingLoaders = loaders({ MEETINGS: { load: { result: type<readonly Meeting[]>() } } })

export const meetingCommands = commands({
  syncMeetings: { result: type<Meeting[]>() },
  joinOrCreateMeeting: { params: wanted, result: type<JoinedMeeting>() },
  joinMeeting: { params: ofMeeting, result: type<JoinedMeeting>() },
  /** Ends it for everybody. */
  destroyMeeting: { params: ofMeeting, result: type<null>() },
})

declare module '#contract/define' {
  interface Resources {
    MEETINGS: readonly Meeting[]
    MEETING: Meeting
  }
  interface Requests extends MeetingRequests {}
  interface Commands extends MeetingCommands {}
  interface LoaderAreas {
    meetings: typeof meetingLoaders
  }
}
type MeetingRequests = typeof meetingRequests
type MeetingCommands = typeof meetingCommands
