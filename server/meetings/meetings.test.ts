/*
 * Plays meetings through the routes, with several people signed in to one server and a video
 * service that exists only as settings. Each test opens its own list, shares it with those it
 * needs, and checks answers, error codes and the activities left in the list. Time is not waited
 * for: the last test hands later times to the attendance service instead.
 */
import { createHmac } from 'node:crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { activityTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import { openList } from '../lists/testing'
import { attendance } from './attendance.service'

/**
 * Has to come before the first request that begins a meeting. The settings go away with the test,
 * so that the one without a video service doesn't depend on the order.
 */
function setUpVideoService(): void {
  vi.stubEnv('TAVRIK_MEETING_DOMAIN', 'video.example.org')
  vi.stubEnv('TAVRIK_MEETING_SECRET', 'green7kettle')
  onTestFinished(() => void vi.unstubAllEnvs())
}

test('without a video service nothing begins, and the error says what to set', async () => {
  const { ask, listId } = await openList()
  expect((await ask('POST meetings', { listId })).error?.message).toContain('TAVRIK_MEETING_DOMAIN')
  expect(await ask('GET users/me/meetings')).toEqual({ meetings: [] })
})

test('a meeting from its invitation to its end', async () => {
  setUpVideoService()
  const { ask, listId, list, share, listen } = await openList()
  const jonas = await share('jonas', 'listUser')
  const { heard } = await listen(jonas.token)
  const link = { meetingUuid: createUUID() }
  const join = async () => (await jonas.ask('POST meetings/:meetingUuid/join', link)).error?.code
  // The uuid is chosen before the meeting exists, so getRow finds no row yet.
  expect(await join()).toBe('C2')

  const begun = await ask('POST meetings', { listId, meetingPrototype: { uuid: link.meetingUuid } })
  // Jonas names only the list, and joinOrCreate leads him into the ongoing meeting instead of
  // beginning a second one.
  const joined = await jonas.ask('POST meetings', { listId })
  expect(joined).toMatchObject({
    meeting: { uuid: link.meetingUuid, name: 'Tasks', listId },
    domain: 'video.example.org',
    roomName: begun.roomName,
  })
  // The signature is computed again from the first two parts of the token, with the secret set
  // above.
  const [head, claims = '', signature] = joined.jwt?.split('.') ?? []
  expect(signature).toBe(createHmac('sha256', 'green7kettle').update(`${head}.${claims}`).digest('base64url'))
  expect(JSON.parse(Buffer.from(claims, 'base64url').toString())).toMatchObject({
    room: begun.roomName,
    context: { user: { id: String(jonas.userId) } },
  })
  // The message reaches Jonas over his own connection, perhaps after the answer to the request,
  // hence the polling.
  await expect.poll(() => heard).toContainEqual({ messagetype: 'sync', modelName: 'meetings' })
  expect(await jonas.ask('GET users/me/meetings')).toEqual({ meetings: [begun.meeting] })

  const say = { message: 'Shall we move the launch?' }
  // Amira never joined, so she isn't among the participants whose messages are taken.
  expect(await (await share('amira')).ask('POST meetings/:meetingUuid/messages', say, link)).toMatchObject({
    error: { statusCode: 403 },
  })
  await jonas.ask('POST meetings/:meetingUuid/messages', say, link)
  // Each message counts 10 more than its text: 25 + 10 and 10,000 + 10 make 10,045, well below the
  // 50,000 at which addMessage drops new ones. So both stand in the activity below.
  await ask('POST meetings/:meetingUuid/messages', { message: 'x'.repeat(10_000) }, link)

  // Jonas is a participant, but neither began the meeting nor may update the list.
  expect(await jonas.ask('DELETE meetings/:meetingUuid', link)).toMatchObject({ error: { statusCode: 403 } })
  await ask('DELETE meetings/:meetingUuid', link)
  // Ending twice is no error, and the second time announces nothing: the activities below hold one
  // end and one beginning, the end first.
  await ask('DELETE meetings/:meetingUuid', link)
  expect([await join(), await jonas.ask('GET users/me/meetings')]).toEqual(['MEETING1', { meetings: [] }])
  const { activities } = await ask('GET lists/:listAllId/activities', list)
  expect(
    activities.filter(({ type }) => type === activityTypes.TYPE.MEETING).map(({ changedData }) => changedData),
  ).toMatchObject([
    {
      ended: true,
      started_at: begun.meeting.created_at,
      ended_at: expect.any(String),
      participants: [{ id: begun.meeting.created_by }, { id: jonas.userId, participantJid: String(jonas.userId) }],
      chatMessages: [
        { jid: String(jonas.userId), name: 'Jonas Weber', content: say.message },
        { content: expect.any(String) },
      ],
    },
    { ended: false },
  ])
})

test('whoever is taken out of a list has to leave its meeting, and people with its link stay', async () => {
  setUpVideoService()
  const { ask, listId, share, signIn, signInSample } = await openList()
  const { meeting } = await ask('POST meetings', { listId })
  const link = { meetingUuid: meeting.uuid }
  // Shared after the beginning: the changed access makes noteMembers add Jonas to the meeting's
  // members. Kenji gets no access to the list and has nothing but the uuid.
  const jonas = await share('jonas', 'listUser')
  const kenji = signIn(signInSample('kenji'))
  const codeOf = (answer: { error?: { code: string } } | null) => answer?.error?.code
  const codesOf = async (asked: typeof ask) => [
    codeOf(await asked('POST meetings/:meetingUuid/join', link)),
    codeOf(await asked('PUT meetings/:meetingUuid/presence', { seconds: 60 }, link)),
    codeOf(await asked('POST meetings/:meetingUuid/messages', { message: 'Hello' }, link)),
  ]
  expect([await codesOf(jonas.ask), await codesOf(kenji)].flat()).toEqual(Array(6).fill(undefined))
  const access = { listAllId: listId, accessAllId: jonas.accessUuid }
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', access)
  // Jonas still stands among the participants, but as a noted member without a right he is told
  // that the meeting has ended.
  expect(await codesOf(jonas.ask)).toEqual(Array(3).fill('MEETING1'))
  // Kenji has no right to the list either. He was never noted as a member, so nothing was taken
  // from him.
  expect(await codesOf(kenji)).toEqual(Array(3).fill(undefined))
  await share('jonas', 'listUser')
  expect(await codesOf(jonas.ask)).toEqual(Array(3).fill(undefined))
})

// Who reads the list sees its meeting and gets 403; to a stranger the list doesn't exist, hence
// 404 and no meeting seen.
test.each([
  ['who only reads', 'readOnlyListUser', 403, 1],
  ['a stranger', undefined, 404, 0],
])('%s begins and ends none', async (_who, roleId, statusCode, seen) => {
  setUpVideoService()
  const { ask, listId, share } = await openList()
  const jonas = await share('jonas', roleId)
  const { meeting } = await ask('POST meetings', { listId })
  const answers = [
    await jonas.ask('POST meetings', { listId }),
    await jonas.ask('DELETE meetings/:meetingUuid', { meetingUuid: meeting.uuid }),
  ]
  expect(answers).toMatchObject([{ error: { statusCode } }, { error: { statusCode } }])
  expect((await jonas.ask('GET users/me/meetings')).meetings).toHaveLength(seen)
})

test('a meeting ends when the last of those in it has left or vanished', async () => {
  setUpVideoService()
  const { ask, listId, share, runtime } = await openList()
  const jonas = await share('jonas', 'listUser')
  const stranger = await share('amira')
  const begin = async () => ({ meetingUuid: (await ask('POST meetings', { listId })).meeting.uuid })
  const countOngoing = async () => (await ask('GET users/me/meetings')).meetings.length
  const here = { seconds: 180 }
  const gone = { seconds: 0 }

  const first = await begin()
  await ask('PUT meetings/:meetingUuid/presence', here, first)
  // Jonas sends no presence: joining alone makes him count as there for ten minutes, so the
  // meeting outlasts the first one who leaves.
  await jonas.ask('POST meetings/:meetingUuid/join', first)
  await ask('PUT meetings/:meetingUuid/presence', gone, first)
  expect(await countOngoing()).toBe(1)
  expect(await stranger.ask('PUT meetings/:meetingUuid/presence', gone, first)).toMatchObject({
    error: { statusCode: 403 },
  })
  await jonas.ask('PUT meetings/:meetingUuid/presence', gone, first)
  expect(await countOngoing()).toBe(0)

  const second = await begin()
  // Replaces the ten minutes granted at the beginning with 180 seconds. Otherwise the look after
  // 190 seconds would still find somebody there.
  await ask('PUT meetings/:meetingUuid/presence', here, second)
  const { look } = attendance(runtime)
  // After 100 of the 180 seconds they still count as there. This look is also needed for the next:
  // a gap of more than 120 seconds between two looks is taken for a machine's sleep, after which
  // nobody's absence is known and the meeting would go on.
  await look(Date.now() + 100_000)
  expect(await countOngoing()).toBe(1)
  await look(Date.now() + 190_000)
  expect(await countOngoing()).toBe(0)
})
