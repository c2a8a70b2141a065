/** What must hold for every action. */
import { describe, expect, test } from 'vitest'
import { checkAction } from '#contract/check'
import type { ActionName, ActionObject, RequestName } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { makeHandlers } from '../../sdk/actions/find-handlers'
import type { AnyHandler } from '../../sdk/actions/handlers'
import type { Collaborators, Data } from '../../sdk/interfaces'
import { makeTavrikFetch } from '../../sdk/transport/tavrik-fetch'
import type { Case, Cases } from './cases'
import { type Device, openDevice } from './device'
import { type ActionRole, type ActionWorld, openWorld, roles } from './world'

/**
 * Gathers the top-level keys of all files of a language, so a text counts as present whichever
 * file holds it.
 */
const keysIn = (files: Record<string, object>) => new Set(Object.values(files).flatMap(texts => Object.keys(texts)))
const english = keysIn(import.meta.glob<object>('../../localization/en/*.json', { eager: true, import: 'default' }))
const german = keysIn(import.meta.glob<object>('../../localization/de/*.json', { eager: true, import: 'default' }))

/**
 * Goes by the names in `after`, so a new table counts as changed, but one that has vanished does
 * not.
 */
const changedTables = (before: Record<string, string>, after: Record<string, string>) =>
  Object.keys(after).filter(name => after[name] !== before[name])

/**
 * Prepares the world before the device opens, and takes `before` last. What `prepare` did is
 * therefore part of the starting state and not of the change under test.
 */
async function begin(name: ActionName, given: Case, role?: ActionRole) {
  const world = await openWorld(role)
  const { identifiers, payload, look } = await given.prepare(world)
  const device = await openDevice(world)
  // The copy keeps a look as it was, even if the device later changes the objects it came from.
  const lookOn = async (each: Device) => structuredClone(await look(each))
  return {
    world,
    device,
    action: { action: name, identifiers, payload } as ActionObject,
    before: await lookOn(device),
    lookOn,
    /** What the server has, as a device finds it that was never here. */
    async lookAnew() {
      const fresh = await openDevice(world)
      // The extra device is ended even when its look fails.
      return lookOn(fresh).finally(fresh.end)
    },
  }
}

/**
 * Resolves once the action is answered and the device has nothing left to send, and rejects if the
 * answer does. The uuid is what undoing needs.
 */
async function send(device: Device, action: ActionObject): Promise<string> {
  const { uuid, answer } = device.dispatch(action, { waitForServerResponse: true, manualErrorHandling: true })
  await answer
  await device.whenSent()
  return uuid
}

/**
 * Goes through one action's life on a connected device: refused and dropped, sent twice, told to a
 * second device, then undone and redone. Each step builds on the state that the one before has
 * left, so their order is fixed.
 */
async function tryOnline(name: ActionName, given: Case): Promise<void> {
  const { world, device, action, before, lookOn, lookAnew } = await begin(name, given)
  const other = await openDevice(world)
  // Looks once beforehand, so that the second device has loaded what it is later told about.
  await lookOn(other)

  // Has the server refuse each request of this device until `meddle` is called again.
  device.meddle((request, send) => {
    world.faults.refuseNext(request as RequestName, 'API_LIMIT_EXCEEDED')
    return send()
  })
  const refused = device.dispatch(action)
  await expect
    .poll(() => device.optimisticState.getQueue()[0]?.error?.code, {
      message: 'it stays queued when refused',
      interval: 5,
    })
    .toBe('D2')
  const { translateId } = await device.optimisticState.getActionErrorDetails(refused)
  expect([english.has(translateId), german.has(translateId)], `${translateId} has its texts`).toEqual([true, true])
  // Dropping the refused action must take back whatever the device showed for it.
  await device.optimisticState.dropAction(refused)
  expect(await lookOn(device), 'dropped').toEqual(before)

  // Such a case ends after one plain send: it is neither repeated nor undone, and no other device
  // is looked at.
  if (given.isLast) {
    device.meddle(undefined)
    await send(device, action)
    expect(await lookOn(device)).not.toEqual(before)
    return
  }

  const changedAgain: string[] = []
  // Sends each request twice and compares the tables between the two. The device gets the second
  // answer, so a repeat must also be answered in a way it can work with.
  device.meddle(async (_, send) => {
    await send()
    const once = world.fingerprint()
    const answer = await send()
    changedAgain.push(...changedTables(once, world.fingerprint()))
    return answer
  })
  const uuid = await send(device, action)
  // Undoing and redoing below go out once each, as usual.
  device.meddle(undefined)
  if (!given.isRepeated) expect(changedAgain, 'sent twice, it is done once').toEqual([])
  // A new device shows what the server really has, and this becomes the measure for both devices
  // that were open.
  const after = await lookAnew()
  expect(after, 'the server has changed it').not.toEqual(before)
  await expect.poll(() => lookOn(device), { message: 'answered', interval: 20 }).toEqual(after)
  if (!given.isUntold)
    await expect.poll(() => lookOn(other), { message: 'told to another device', interval: 20 }).toEqual(after)

  // An action that cannot be undone must say so when asked, not just leave things unchanged.
  if (!given.canBeUndone) {
    await expect(device.optimisticState.revertAction({ uuid })).rejects.toThrow('cannot be undone')
    return
  }
  // Undoing is an action with a uuid of its own. The first round reverts the action and must lead
  // back to `before`; the second reverts that undoing and must lead to `after`.
  let last = uuid
  for (const [what, expected] of Object.entries({ undone: before, redone: after })) {
    last = (await device.optimisticState.revertAction({ uuid: last })).addToTargetStack[0] as string
    await device.whenSent()
    expect(device.optimisticState.getQueue(), what).toEqual([])
    expect(await lookAnew(), `${what} on the server`).toEqual(expected)
    await expect.poll(() => lookOn(device), { message: what, interval: 20 }).toEqual(expected)
  }
}

/**
 * An action that is refused offline must leave no trace. One that is shown offline must survive a
 * restart and reach the server later with the very result that was shown.
 */
async function tryOffline(name: ActionName, given: Case): Promise<void> {
  const { world, device, action, before, lookOn, lookAnew } = await begin(name, given)
  // Cuts or restores the connection, then waits until the device itself has noticed.
  const connect = (each: Device, isThere: boolean) => {
    world.faults.cut(!isThere)
    // Connections that were cut fail once more when they are next used.
    return expect
      .poll(() => each.connectionChecker.checkConnection().then(each.connectionChecker.isOnline), { interval: 5 })
      .toBe(isThere)
  }
  await connect(device, false)

  if (given.offline === 'refused') {
    await expect(send(device, action)).rejects.toMatchObject({ key: 'NOT_AVAILABLE_OFFLINE' })
    expect(device.optimisticState.getQueue()).toEqual([])
    // Connected again before looking, since a look may have to ask the server.
    await connect(device, true)
    expect(await lookOn(device), 'nothing is shown').toEqual(before)
    return
  }
  // Without waiting for the server, the answer comes while the action is still queued.
  const { answer } = device.dispatch(action, { waitForServerResponse: false })
  await answer
  expect(device.optimisticState.getQueue(), 'it waits').toMatchObject([{ availableOffline: true, error: null }])
  const shown = await lookOn(device)
  expect(shown, 'it is shown at once').not.toEqual(before)
  device.end()

  // The same disk stands for a restart: the queued action and what it shows must come back from
  // there, still without a connection.
  const restarted = await openDevice(world, device.disk)
  expect(await lookOn(restarted), 'after a restart').toEqual(shown)
  await connect(restarted, true)
  await restarted.whenSent()
  expect(restarted.optimisticState.getQueue(), 'sent later').toEqual([])
  // What the device worked out on its own has to match what the server made of the action.
  expect(await lookAnew(), 'the server has what was shown').toEqual(shown)
  await expect.poll(() => lookOn(restarted), { message: 'answered', interval: 20 }).toEqual(shown)
}

/** Asks as the store would, for somebody who knows all that the owner knows. */
function makeRoads(world: ActionWorld, device: Device, given: ActionObject) {
  // Both roads carry the same action with the same uuid.
  const action = { ...checkAction(given), uuid: createUUID() }
  // Only the access token is replaced: requests go out as the asker, and every other resource is
  // undefined here.
  const data = { get: (resource: string) => (resource === 'ACCESS_TOKEN' ? world.asker.token : undefined) } as Data
  const tavrikFetch = makeTavrikFetch({ ...device, inMemoryDb: { getData: () => data } } as unknown as Collaborators)
  const ask = tavrikFetch.forAction(action)
  const handler = makeHandlers({ ...device, tavrikFetch }).get(action.action) as AnyHandler
  // What the handler may look up comes from the device, so a missing right has to be noticed by
  // the server and not by a lack of data.
  const call = {
    ...action,
    timestamp: new Date().toISOString(),
    data: device.optimisticState.getData(),
    ask,
    askQuietly: ask,
    updatePayload: async () => {},
    noteReplaced: () => {},
  }
  // `alone` goes through the action's own handler, `inBatch` through the common route for actions.
  // Their names turn up in the messages of `tryAs`.
  return { alone: () => handler.save(call), inBatch: () => ask('POST actions', { actions: [action] }) }
}

async function tryAs(role: ActionRole, name: ActionName, given: Case): Promise<void> {
  const { world, device, action } = await begin(name, given, role)
  const { alone, inBatch } = makeRoads(world, device, action)
  // Waits for the device to settle, so that its own synchronization does not count as a change
  // made by the action.
  await device.synchronization.whenIdle()
  const untouched = world.fingerprint()
  // For an allowed role it is enough that some table changes, and only the action's own road is
  // tried.
  if (given.allowed.includes(role)) {
    await alone()
    expect(changedTables(untouched, world.fingerprint()), 'it is carried out').not.toEqual([])
    return
  }
  // For other roles both roads must leave every table as it was. A road that succeeds counts as
  // 200 and passes too, provided that nothing has changed.
  for (const road of [alone, inBatch]) {
    const status = await road().then(
      () => 200,
      error => TavrikError.from(error).toRecord().statusCode,
    )
    expect(status, `${road.name}: no fault of the server`).toBeLessThan(500)
    expect(changedTables(untouched, world.fingerprint()), `${road.name}: nothing is changed`).toEqual([])
  }
}

/**
 * Gives each action one test online, one offline and one for each role. Each test opens its own
 * world through `begin`.
 */
export function testActions(cases: Cases): void {
  describe.each(Object.entries(cases) as [ActionName, Case][])('%s', (name, given) => {
    test('refused, sent twice, told, undone and redone', () => tryOnline(name, given))
    test('offline', () => tryOffline(name, given))
    test.each(roles)('as %s', role => tryAs(role, name, given))
  })
}
