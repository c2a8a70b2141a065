import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { openDocument } from '#server/documents/testing'
import { isReadable, joinUpdates } from '#shared/documents/content'
import { openText } from '#shared/documents/testing'
import { openDisk } from '../actions/testing'
import { openStore } from '../sync/testing'

type World = Awaited<ReturnType<typeof openDocument>>
const patiently = { interval: 20 }

/** A device with the document open, as an editor keeps it. */
async function openDevice({ url, workspaceId }: World, token: string, disk = openDisk()) {
  const store = await openStore({ url, token, disk: disk.data, parts: { queueStorage: () => disk.open() } })
  onTestFinished(store.end)
  const send = (update: Uint8Array) => store.command('updateDocument', { workspaceId, update })
  const text = openText((await store.command('getDocument', { workspaceId })).content)
  await send(text.encode())
  let heard = 0
  /** Takes in what the store has told since. */
  function follow(): string {
    for (const event of store.events.slice(heard))
      if (event.name === 'legacyEvent' && event.args[0] === `tavrik-document-update-${workspaceId}`)
        Y.applyUpdate(text.doc, (event.args[1] as { update: Uint8Array }).update)
    heard = store.events.length
    return text.getText()
  }
  return {
    ...store,
    token,
    disk,
    text,
    send,
    follow,
    write: (line: string) => send(text.addLine(line)),
    getQueue: () => store.optimisticState.getQueue(),
    /** The text of what lies on the disk. */
    async getStored(): Promise<string | undefined> {
      const record = (await disk.data.open().get('documents', workspaceId)) as { content?: Uint8Array } | undefined
      const later = (await disk.data.open().getAll('documents', workspaceId)) as { update?: Uint8Array }[]
      const updates = [record?.content, ...later.map(({ update }) => update)].filter(update => update !== undefined)
      return record && openText(joinUpdates(updates.filter(isReadable))).getText()
    },
    /** As the store does by itself, without the pauses. */
    async carryOn(): Promise<void> {
      await store.connectionChecker.checkConnection()
      for (const { uuid, error } of store.optimisticState.getQueue())
        if (error) await store.optimisticState.retryAction({ uuid })
    },
  }
}
type Device = Awaited<ReturnType<typeof openDevice>>

async function connect({ faults }: World, device: Device, isThere: boolean): Promise<void> {
  faults.cut(!isThere)
  await expect.poll(() => device.carryOn().then(device.connectionChecker.isOnline), patiently).toBe(isThere)
}
const onServer = (world: World) => openText(world.getContent()).getText()

test.each([1, 2, 3])(
  'two who write apart, with cuts, lost answers and restarts, end with all of it (seed %i)',
  async seed => {
    let state = seed
    const below = (limit: number) => {
      state = (state * 48_271) % 2_147_483_647
      return (state >> 4) % limit
    }
    const world = await openDocument()
    const devices = [await openDevice(world, world.token), await openDevice(world, await world.share('workspaceAdmin'))]
    for (const device of devices)
      await expect.poll(() => device.disk.data.open().get('documents', world.workspaceId)).toBeDefined()
    // Each letter is written once, so that it is known which ones must be there.
    const letters = new Set<string>()

    for (let step = 0; step < 150; step++) {
      const at = below(2)
      const device = devices[at] as Device
      const what = below(20)
      const letter = String.fromCharCode(0x4e00 + step)
      device.follow()
      const line = device.text.lines()[below(3)]
      const place = below(line?.length || 1)
      if (what < 11) {
        letters.add(letter)
        await (line ? device.send(device.text.change(() => line.insert(place, letter))) : device.write(letter))
      } else if (what < 14 && line?.length) {
        letters.delete(String(line)[place] as string)
        await device.send(device.text.change(() => line.delete(place, 1)))
      } else if (what === 14) world.faults.cut(!world.faults.isCut)
      else if (what === 15) world.faults.loseNextAnswer('PUT documents/:workspaceId')
      else if (what === 16) world.faults.cutNext('PUT documents/:workspaceId')
      else if (what === 17) {
        device.end()
        devices[at] = await openDevice(world, device.token, device.disk)
      } else await device.carryOn().then(() => new Promise(resolve => setTimeout(resolve, 30)))
    }

    world.faults.cut(false)
    const carryOn = () => Promise.all(devices.map(device => device.carryOn().then(device.getQueue)))
    await expect.poll(carryOn, patiently).toEqual([[], []])
    const text = onServer(world)
    expect([...text.replaceAll('\n', '')].sort()).toEqual([...letters].sort())
    for (const device of devices)
      await expect
        .poll(async () => [await carryOn(), device.follow(), await device.getStored()], patiently)
        .toEqual([[[], []], text, text])
  },
)

test('what is typed without a connection is one change, and outlives a full disk and a lost session', async () => {
  const world = await openDocument()
  const device = await openDevice(world, world.token)
  await connect(world, device, false)
  await device.write('One')
  await device.write('Two')
  device.disk.fill(true)
  await expect(device.write('Three')).rejects.toThrow('Full')
  device.disk.fill(false)
  await device.write('Four')
  expect(device.getQueue()).toHaveLength(1)
  expect(await device.command('getDocuments', undefined)).toMatchObject([{ text: 'One\nTwo\nThree\nFour' }])
  await device.command('internalLogout', undefined)
  expect(await device.command('getDocuments', undefined)).toEqual([])
  device.end()

  world.faults.cut(false)
  await expect.poll(() => fetch(world.url).then(() => true)).toBe(true)
  const returned = await openDevice(world, world.signInSample(), device.disk)
  await expect.poll(() => returned.carryOn().then(() => onServer(world)), patiently).toBe('One\nTwo\nThree\nFour')
})

test.each(['goes on', 'crashes'])(
  'what is typed while the last of it is on its way joins the next change, when the store %s',
  async then => {
    const world = await openDocument()
    let device = await openDevice(world, world.token)
    world.faults.delay('PUT documents/:workspaceId', 200)
    for (const line of ['One', 'Two', 'Three']) await device.write(line)
    expect(device.getQueue().map(({ wasSent = false }) => wasSent)).toEqual([true, false])
    if (then === 'crashes') {
      device.end()
      device = await openDevice(world, world.token, device.disk)
    }
    await expect
      .poll(() => [onServer(world), device.follow(), device.getQueue()], patiently)
      .toEqual(['One\nTwo\nThree', 'One\nTwo\nThree', []])
  },
)

test('whoever makes another line of one takes nothing away that only their store has heard of', async () => {
  const world = await openDocument()
  const mara = await openDevice(world, world.token)
  await mara.write('Three ba')
  await expect.poll(() => onServer(world)).toBe('Three ba')
  const jonas = await openDevice(world, await world.share('workspaceAdmin'))
  await jonas.send(jonas.text.change(() => jonas.text.lines()[0]?.insert('Three ba'.length, 'nds')))
  await expect.poll(mara.getStored, patiently).toBe('Three bands')
  await mara.send(
    mara.text.change(() => {
      const [marker] = mara.text.text.toDelta() as { insert: Y.XmlElement }[]
      marker?.insert.setAttribute('#type', 'heading')
    }),
  )
  await expect.poll(() => [onServer(world), mara.getQueue()], patiently).toEqual(['Three bands', []])
})

test('a reader follows without sending anything, keeps what is refused, and loses the copy with the document', async () => {
  const world = await openDocument()
  const writer = await openDevice(world, world.token)
  await writer.write('Agenda')
  await expect.poll(() => onServer(world)).toBe('Agenda')
  const reader = await openDevice(world, await world.share('readOnlyWorkspaceUser'))
  expect([reader.follow(), reader.getQueue()]).toEqual(['Agenda', []])
  await writer.write('Budget')
  await expect
    .poll(async () => [reader.follow(), await reader.getStored()], patiently)
    .toEqual(['Agenda\nBudget', 'Agenda\nBudget'])

  await reader.write('Mine')
  await expect.poll(() => reader.getQueue()[0]?.error?.statusCode).toBe(403)
  const refused = reader.getQueue()[0] as { uuid: string }
  expect((await reader.optimisticState.getActionErrorDetails(refused)).typed).toBe('Mine')
  await reader.optimisticState.dropAction(refused)
  expect((await reader.command('getDocument', { workspaceId: world.workspaceId })).text).toBe('Agenda\nBudget')

  await world.act('DEPRECATE_WORKSPACE', { id: world.workspaceId }, {})
  await expect.poll(reader.getStored, patiently).toBeUndefined()
})

test('a copy that cannot be read or has missed something is mended, and mends a server that was set back', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  const world = await openDocument()
  const { workspaceId } = world
  let device = await openDevice(world, world.token)
  await device.command('syncWorkspacesWithListsAndDocuments', undefined)
  await device.write('One')
  await expect.poll(device.getStored, patiently).toBe('One')

  await device.inMemoryDb.device.write([
    { store: 'documents', without: workspaceId },
    { store: 'documents', key: workspaceId, value: { workspaceId, content: Uint8Array.of(9, 9, 9) } },
  ])
  device.end()
  device = await openDevice(world, world.token, device.disk)
  await expect.poll(device.follow, patiently).toBe('One')
  await device.write('Two')
  await expect.poll(device.getStored, patiently).toBe('One\nTwo')

  world.runtime.database.exec('DELETE FROM documentUpdates')
  await device.command('syncDocuments', undefined)
  await expect.poll(() => onServer(world), patiently).toBe('One\nTwo')
})

test('what somebody goes on writing after another one has signed in is theirs, and arrives when they are back', async () => {
  const world = await openDocument()
  const device = await openDevice(world, world.token)
  const { uuid: userUuid } = device.inMemoryDb.getData().get('CURRENT_USER', {}) ?? {}
  await device.command('loginViaToken', { token: world.signInSample('kenji') })
  const update = device.text.addLine('Late')
  await device.command('updateDocument', { workspaceId: world.workspaceId, update, userUuid })
  expect([device.getQueue(), onServer(world).includes('Late')]).toEqual([[], false])
  await device.command('loginViaToken', { token: world.token })
  await expect.poll(() => onServer(world), patiently).toContain('Late')
})
