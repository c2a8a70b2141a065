/**
 * A workspace or list has one meeting at a time. Who may write in its chat may begin one. Its uuid is its invitation:
 * the members see it, and whoever is signed in and was given it may join. So it stands in no activity, which guests may
 * read.
 */
import { randomBytes } from 'node:crypto'
import { union } from 'es-toolkit'
import { checked } from '#contract/check'
import type { BodyOf } from '#contract/define'
import type { JoinedMeeting, Meeting, MeetingMessage } from '#contract/meetings'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { listOrWorkspaceIdOf } from '#shared/places/list-or-workspace'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { addActivity, placeOf } from '../activities/records'
import { table } from '../core/table'
import { getRecord } from '../lists/records'
import {
  findOpenPlaces,
  findRight,
  findUserIds,
  permits,
  type ReadContext,
  requireRight,
  type WriteContext,
} from '../rights/rights'
import type { Database } from '../runtime'
import type { Admit } from './video-service'

interface Row extends Omit<Meeting, 'workspaceId' | 'listId' | 'ended_at'> {
  id: number
  workspaceId?: number | null
  listId?: number | null
  ended_at?: string | null
  /** Can't be guessed, nor told from the invitation. */
  roomName: string
  participantIds: number[]
  /** Everybody who has belonged to its place since it began. */
  memberIds: number[]
  chatMessages: MeetingMessage[]
}
type Call = WriteContext & { user: User }
type MeetingResult<T> = { result: T; changes: ResourceChange[] }

const { TYPE, CREATED_IN } = activityTypes
const meetings = table<Row>('meetings', { objects: ['participantIds', 'memberIds', 'chatMessages'] })

const toMeeting = ({ uuid, name, created_by, created_at, ended_at, ...place }: Row): Meeting => ({
  uuid,
  name,
  created_by,
  created_at,
  ...listOrWorkspaceIdOf(place),
  ...(ended_at && { ended_at }),
})

export function findOngoing(from: ReadContext): Meeting[] {
  const { workspaceIds, listIds } = findOpenPlaces(from)
  return meetings
    .findAll(from.database, 'ended_at IS NULL ORDER BY id')
    .filter(row => {
      const place = listOrWorkspaceIdOf(row)
      return 'listId' in place ? listIds.includes(place.listId) : workspaceIds.includes(place.workspaceId)
    })
    .filter(row => permits(findRight(from, placeOf(row)), row.listId ? 'getListActivities' : 'getWorkspaceActivities'))
    .map(toMeeting)
}

type Participant = ReadContext & Pick<Call, 'user'>

/** For whoever was taken out of its place it has ended, too: they know its uuid from there, not by an invitation. */
function requireOngoing(from: Participant, row: Row): void {
  const wasRemoved = row.memberIds.includes(from.user.id) && !findRight(from, placeOf(row))
  if (row.ended_at || wasRemoved) throw new TavrikError('MEETING_ENDED')
}

/** Nobody can tell of a room that they never entered. */
function getJoinedRow(from: Participant, uuid: string): Row {
  const row = getRow(from.database, uuid)
  if (!row.participantIds.includes(from.user.id)) throw new TavrikError('FORBIDDEN')
  requireOngoing(from, row)
  return row
}
export const getJoined = (call: Participant, uuid: string): Meeting => toMeeting(getJoinedRow(call, uuid))

/** In characters. The activity of the end, with which it comes to everybody, holds no more of a long chat. */
const maxChatLength = 50_000
/** Who wrote it, and when: else nothing would bound the number of empty ones. */
const lengthBesideText = 10

export function addMessage(call: Call, uuid: string, content: string): MeetingResult<null> {
  const { id, chatMessages } = getJoinedRow(call, uuid)
  const message = { jid: jidOf(call.user.id), name: call.user.displayname ?? '', content, timestamp: call.now }
  const lengthOf = (text: string) => text.length + lengthBesideText
  const length = chatMessages.reduce((sum, message) => sum + lengthOf(message.content), lengthOf(content))
  if (length <= maxChatLength) meetings.change(call.database, id, { chatMessages: [...chatMessages, message] })
  return { result: null, changes: [] }
}
/** Everybody's address in the meeting's chat: the video service knows them by their accounts here. */
const jidOf = (userId: number) => String(userId)

/** While a meeting goes on, after whatever can change who belongs to its place. */
export function noteMembers(database: Database): void {
  for (const row of meetings.findAll(database, 'ended_at IS NULL')) {
    const memberIds = union(row.memberIds, findUserIds(database, placeOf(row)))
    if (memberIds.length > row.memberIds.length) meetings.change(database, row.id, { memberIds })
  }
}

/** Wherever they take place. */
export const findAllOngoing = (database: Database): Meeting[] =>
  meetings.findAll(database, 'ended_at IS NULL').map(toMeeting)

function getRow(database: Database, uuid: string): Row {
  const [row] = meetings.findAll(database, 'uuid = ?', uuid)
  if (!row) throw new TavrikError('NOT_FOUND', 'This meeting has not begun')
  return row
}

/** Its beginning and its end each stand in its chat. */
function announce(call: WriteContext, row: Row, before?: Row): ResourceChange[] {
  const { listId, workspaceId, created_at: started_at, ended_at, participantIds, chatMessages } = row
  const changedData = {
    started_at,
    ended_at,
    ended: Boolean(ended_at),
    participants: participantIds.map(id => ({ id, participantJid: jidOf(id) })),
    chatMessages,
  }
  const place = listId ? { created_in: CREATED_IN.LIST, listId } : { created_in: CREATED_IN.WORKSPACE, workspaceId }
  return [
    { resource: 'MEETING', before: before && toMeeting(before), after: toMeeting(row) },
    addActivity(call, { type: TYPE.MEETING, ...place, changedData }),
  ]
}

export function join(call: Call, admit: Admit, uuid: string): MeetingResult<JoinedMeeting> {
  const { database, user, now } = call
  const row = getRow(database, uuid)
  requireOngoing(call, row)
  meetings.change(database, row.id, { participantIds: union(row.participantIds, [user.id]) })
  return { result: { meeting: toMeeting(row), ...admit(user, row.roomName, now) }, changes: [] }
}

const isShort = (text?: string) => text === undefined || (text !== '' && text.length <= 200)
const prototype = {
  uuid: { type: ['string', 'absent'], customCheck: isShort },
  name: { type: ['string', 'absent'], customCheck: isShort },
} as const

export function joinOrCreate(call: Call, admit: Admit, wanted: BodyOf<'POST meetings'>): MeetingResult<JoinedMeeting> {
  const { database, user, now } = call
  if (wanted.meetingUuid) return join(call, admit, wanted.meetingUuid)
  const [listId, workspaceId] = wanted.listId ? [wanted.listId, null] : [null, wanted.workspaceId ?? null]
  if (!listId && !workspaceId)
    throw new TavrikError('API_VALIDATION_FAILED', 'A meeting belongs to a workspace or a list')
  const place = placeOf({ listId, workspaceId })
  requireRight(call, place, listId ? 'createListActivities' : 'createWorkspaceActivities')
  const [ongoing] = meetings.findAll(
    database,
    'ended_at IS NULL AND listId IS ? AND workspaceId IS ?',
    listId,
    workspaceId,
  )
  if (ongoing) return join(call, admit, ongoing.uuid)

  const { uuid = createUUID(), name = getRecord(database, listId ? 'lists' : 'workspaces', place.resourceId).name } =
    checked(wanted.meetingPrototype ?? {}, prototype)
  const roomName = randomBytes(16).toString('hex')
  const row = meetings.add(database, {
    uuid,
    name,
    listId,
    workspaceId,
    roomName,
    participantIds: [user.id],
    memberIds: findUserIds(database, place),
    chatMessages: [],
    created_by: user.id,
    created_at: now,
  })
  return { ...join(call, admit, uuid), changes: announce(call, row) }
}

/** For whoever began it, for those who administer its place, and for both people of a private chat. */
export function end(call: Call, uuid: string): MeetingResult<null> {
  const { database, user } = call
  const row = getRow(database, uuid)
  const isPrivate = row.workspaceId && isWorkspacePrivateChat(getRecord(database, 'workspaces', row.workspaceId))
  const permission = row.listId ? 'updateList' : isPrivate ? 'getWorkspace' : 'updateWorkspace'
  if (row.created_by !== user.id) requireRight(call, placeOf(row), permission)
  return endDeserted(call, uuid)
}

/** Without a question of rights: nobody is in it any more. */
export function endDeserted(call: WriteContext, uuid: string): MeetingResult<null> {
  const row = getRow(call.database, uuid)
  const changes = row.ended_at
    ? []
    : announce(call, meetings.change(call.database, row.id, { ended_at: call.now }), row)
  return { result: null, changes }
}
