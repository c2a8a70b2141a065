/**
 * `TavrikMeetingService`: the meetings that are going on, and the one that this page is in. They take place at a video
 * service outside: where none is set up, nothing here is offered.
 */
import { keepTrying, loadScript, type Needs, ObservableValue, peek, Scope, type Stop, text } from '#client/core'
import { describeError } from '#client/shell'
import { isConfirmed } from '#client/ui'
import type { List, Workspace } from '#contract/lists'
import type { JoinedMeeting, Meeting } from '#contract/meetings'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { findNativeMeetings } from './native-meeting'

export interface MeetingOptions {
  audioMuted: boolean
  videoMuted: boolean
}
interface MeetingRequest {
  meeting?: Meeting
  workspace?: Workspace | null
  list?: List | null
  meetingPrototype?: { uuid?: string; name?: string }
  meetingOptions?: Partial<MeetingOptions>
}
type MeetingPlace = { workspaceId?: number | null | undefined; listId?: number | null | undefined }

export type TavrikMeetingService = ReturnType<typeof makeMeetingService>
declare module '#client/core' {
  interface Services {
    TavrikMeetingService: TavrikMeetingService
  }
}

export const meetingNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'WorkspacesAndListsLiveCache',
  'HttpService',
  'ToastService',
  'TavrikConfirmService',
  'Injector',
] as const

/** In milliseconds. */
const [toastTime, leavingTime] = [3000, 5000]
const presenceInterval = 60_000
/** In seconds. Timers of a page in the background are late, and below the phone app's own screen they stand still. */
const [pagePresence, nativePresence] = [180, 12 * 60 * 60]

export function makeMeetingService(needed: Needs<(typeof meetingNeeds)[number]>) {
  const { TavrikStore, AuthenticationService, WorkspacesAndListsLiveCache, HttpService, ToastService } = needed
  const scope = new Scope('TavrikMeetingService')
  const ongoing$ = ObservableValue<readonly Meeting[]>([])
  const current$ = ObservableValue<Meeting | null>(null)
  const leaving$ = ObservableValue(false)
  /** Undefined until it is known, and where there is no video service. */
  const scriptUrl$ = ObservableValue<string | undefined>(undefined)
  let isJoining = false
  let closeWindow: Stop = () => {}
  let stopAttending: Stop = () => {}
  let script: Promise<void> | undefined
  let lastTold: Promise<unknown> = Promise.resolve()

  const accessor = TavrikStore.meetings()
  let hasAnswer = false
  async function findService(): Promise<void> {
    if (hasAnswer) return
    const { scriptUrl } = await HttpService.ask('GET meetings/service')
    if (hasAnswer) return
    hasAnswer = true
    scriptUrl$.setValue(scriptUrl)
    if (!scriptUrl) return
    scope.own(accessor.subscribe(meetings => ongoing$.setValue(meetings)))
    ongoing$.setValue(await accessor.load())
  }
  scope.own(ObservableValue.when(AuthenticationService.isRegistered$, keepTrying(TavrikStore, findService)))

  const tell = (title: string) => ToastService.create({ title, type: 'error', timeout: toastTime })

  /** A meeting ends for everybody once nobody tells this any more. */
  function tellPresence({ uuid }: Meeting, seconds: number): Promise<unknown> {
    const tell = () => HttpService.ask('PUT meetings/:meetingUuid/presence', { seconds }, { meetingUuid: uuid })
    // Who leaves at once would count as there for minutes if the server heard of it first.
    lastTold = lastTold.then(tell, tell)
    return lastTold
  }
  const tellAbsence = (meeting: Meeting) => void tellPresence(meeting, 0).catch(() => {})
  /**
   * The video service leaves its room open when somebody ends the meeting for everybody: `onEnded` closes it here. People
   * with a link may not see the list of meetings, and hear of it a little later.
   */
  function attend(meeting: Meeting, onEnded: () => void): Stop {
    const life = scope.child('presence in a meeting')
    const seconds = findNativeMeetings(needed.Injector) ? nativePresence : pagePresence
    const tell = () =>
      void tellPresence(meeting, seconds).catch(error => {
        if (!life.isEnded && TavrikError.from(error).key === 'MEETING_ENDED') onEnded()
      })
    tell()
    life.every(presenceInterval, tell)
    life.own(ongoing$.onChange(tell))
    return () => life.end()
  }

  /** Loads the service's script once. One that did not come is asked for again. */
  async function loadProvider(): Promise<void> {
    const url = peek(scriptUrl$) ?? (await HttpService.ask('GET meetings/service')).scriptUrl
    if (!url) throw new Error('There is no video service')
    script ??= loadScript(url).catch(error => {
      script = undefined
      throw error
    })
    await script
  }

  async function show(joined: JoinedMeeting, options: MeetingOptions): Promise<void> {
    const native = findNativeMeetings(needed.Injector)
    if (native) {
      closeWindow = native.close
      await native.open(joined, options, () => void endCurrentMeeting())
      return
    }
    await loadProvider()
    closeWindow()
    const { openMeetingWindow } = await import('./meeting-window')
    const life = scope.child('meeting window')
    life.own(openMeetingWindow(needed.Injector, { joined, options, onEnd: () => void endCurrentMeeting() }))
    closeWindow = () => life.end()
  }

  async function joinOrCreateMeeting(wanted: MeetingRequest = {}): Promise<void> {
    const { meeting, workspace, list, meetingPrototype, meetingOptions } = wanted
    if (peek(current$)) {
      tell(text('END_CURRENT_MEETING_MESSAGE'))
      return
    }
    if (isJoining) throw new Error('Already in the process of joining a meeting.')
    isJoining = true
    try {
      const body = {
        ...(meeting && { meetingUuid: meeting.uuid }),
        ...(workspace?.id && !list && { workspaceId: workspace.id }),
        ...(list?.id && { listId: list.id }),
        ...(meetingPrototype && { meetingPrototype }),
      }
      if (!Object.keys(body).length) throw new Error('A meeting needs a place')
      const joined = await TavrikStore.joinOrCreateMeeting(body)
      current$.setValue(joined.meeting)
      stopAttending = attend(joined.meeting, () => {
        closeCurrentMeeting()
        ToastService.create({ title: text('CHATS.MEETING_ENDED'), timeout: toastTime })
      })
      await show(joined, { audioMuted: true, videoMuted: true, ...meetingOptions })
    } catch (error) {
      console.warn('The meeting could not begin', error)
      // Nobody is in a meeting that can't be shown. It ends unless others are.
      const meetingLeft = peek(current$)
      current$.setValue(null)
      stopAttending()
      if (meetingLeft) tellAbsence(meetingLeft)
      tell(text('MEETING_START_ERROR'))
    } finally {
      isJoining = false
    }
  }

  function closeCurrentMeeting(): void {
    current$.setValue(null)
    stopAttending()
    closeWindow()
  }

  async function endCurrentMeeting(): Promise<void> {
    const meeting = peek(current$)
    if (!meeting) return
    closeCurrentMeeting()
    leaving$.setValue(true)
    scope.after(leavingTime, () => leaving$.setValue(false))
    const workspace = peek(WorkspacesAndListsLiveCache.allWorkspacesById$)[meeting.workspaceId ?? 0]
    const isOfTwo = workspace !== undefined && isWorkspacePrivateChat(workspace)
    const endsForAll =
      isOfTwo ||
      (meeting.created_by === AuthenticationService.getCurrentUserId() &&
        (await isConfirmed(
          needed.TavrikConfirmService.confirm({
            title: text('CONFIRM_QUIT_MEETING.TITLE'),
            text: text('CONFIRM_QUIT_MEETING.MESSAGE'),
            okButtonText: text('CONFIRM_QUIT_MEETING.END'),
            cancelButtonText: text('CONFIRM_QUIT_MEETING.LEAVE'),
          }),
        )))
    if (!endsForAll) {
      tellAbsence(meeting)
      return
    }
    try {
      await TavrikStore.destroyMeeting({ meetingUuid: meeting.uuid })
    } catch (error) {
      console.warn('The meeting could not be ended for everybody', error)
      // Of two the other one may have ended it already.
      if (!isOfTwo) tell(describeError(error as TavrikError))
    }
  }

  return {
    ongoingMeetings$: ongoing$.readOnly(),
    currentMeeting$: current$.readOnly(),
    leavingMeeting$: leaving$.readOnly(),
    /** Whether meetings are offered at all. */
    isSupported$: scope.ComputedObservableValue(() => scriptUrl$.getValue() !== undefined),
    /** A render that asks follows the answer. */
    findMeetingOf: ({ workspaceId, listId }: MeetingPlace): Meeting | undefined =>
      ongoing$
        .getValue()
        .find(meeting => (listId ? meeting.listId === listId : workspaceId && meeting.workspaceId === workspaceId)),
    loadProvider,
    joinOrCreateMeeting,
    joinMeetingViaInvitation: async (meetingUuid: string): Promise<unknown> =>
      needed.Injector.get('TavrikUiDialogService').createDialog('MeetingInvitationDialog', { meetingUuid }).open(),
    endCurrentMeeting,
    /** For whoever shows a meeting that is not the current one. The answer is called when it is left. */
    attendMeeting(meeting: Meeting, onEnded: () => void): Stop {
      const stop = attend(meeting, onEnded)
      return () => {
        stop()
        tellAbsence(meeting)
      }
    },
  }
}
