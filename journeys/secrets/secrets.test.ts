/** Every request that the server has, asked by everybody, with the ids of what he must not see. */
import { encode } from '@msgpack/msgpack'
import { expect, test } from 'vitest'
import { isReading, listWays, requestNames, send } from './asking'
import { findSecrets, openWorld, type Secret, type SecretsRole, type SecretsWorld, secrets, seenBy } from './world'

const others = (Object.keys(seenBy) as SecretsRole[]).filter(role => role !== 'owner')
const findForbidden = (role: SecretsRole, text: string) =>
  findSecrets(text).filter(secret => !(seenBy[role] as readonly Secret[]).includes(secret))
const settle = (world: SecretsWorld) => world.settle(isDone => expect.poll(isDone).toBe(true))

test.each(others)(
  'no answer tells %s what is hidden from him, and none is a fault of the server',
  { timeout: 300_000 },
  async role => {
    const world = await openWorld(role)
    const faults = new Set<string>()
    const seen = new Set<Secret>()
    for (const asked of requestNames.flatMap(name => listWays(world, name))) {
      const { status, text } = await send(world, asked)
      for (const secret of findSecrets(text)) seen.add(secret)
      for (const secret of findForbidden(role, text)) faults.add(`${asked.name} tells ${secret}`)
      if (status >= 500) faults.add(`${asked.name} fails`)
    }
    expect([...faults]).toEqual([])
    // So he was asked as who he is.
    expect([...seen].sort()).toEqual([...seenBy[role]].sort())
  },
)

/** They need a key from a mail or a link, a picture, somebody else's notification, or another site. */
const neverAnswered =
  /^GET (\/api\/scim|connections\/:provider|users\/me\/oauth|imports\/\w+\/data|auth\/(oauth|arrivals|:provider)|oauth\/(requests|authorize)|files\/:fileAllId\/thumbnail|lists\/:listAllId\/ical|ical\/events|users\/me\/notifications\/:)/

test('asked in the same ways, the owner gets an answer to every question, and every secret', {
  timeout: 300_000,
}, async () => {
  const world = await openWorld('owner')
  const answered = new Set<string>()
  const seen = new Set<Secret>()
  const questions = requestNames.filter(isReading)
  for (const asked of questions.flatMap(name => listWays(world, name))) {
    const { status, text } = await send(world, asked)
    if (status < 400) answered.add(asked.name)
    for (const secret of findSecrets(text)) seen.add(secret)
  }
  expect(questions.filter(name => !answered.has(name) && !neverAnswered.test(name))).toEqual([])
  expect([...seen].sort()).toEqual([...secrets].sort())
})

test.each(others)('no socket tells %s what is hidden from him, whichever rooms he joins', async role => {
  const world = await openWorld(role)
  const { socket, token: accessToken, documentId } = world
  await settle(world)
  // Until then it was his to hear.
  if (role === 'removed') socket.heard.length = 0
  const rooms = Object.entries({
    list: [world.listId, world.foreignListId],
    workspace: [world.workspaceId, world.foreignWorkspace.id],
    user: [world.mara.id, world.jonas.userId],
    organization: [world.organizationId],
  }).flatMap(([kind, ids]) => ids.map(id => `tavrik_room_${kind}_${id}`))
  socket.say({ messagetype: 'joinRooms', rooms, accessToken })
  const stateVectors = [{ workspaceId: documentId, stateVector: Uint8Array.of(0) }]
  socket.say({ messagetype: 'push', modelName: 'documentStateVectors', data: { stateVectors }, accessToken })
  await settle(world)
  await world.stir()
  await settle(world)

  const heard = socket.heard.map(message => ({ message, text: Buffer.from(encode(message)).toString() }))
  expect(heard.filter(({ text }) => findForbidden(role, text).length).map(({ message }) => message)).toEqual([])
  expect(heard.some(({ text }) => findSecrets(text).length)).toBe(seenBy[role].length > 0)
})
