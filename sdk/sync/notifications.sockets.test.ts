/*
 * Calls the handlers for pushed notifications and connections directly and checks what is stored,
 * what is announced and in which order. Only the first test uses a real in-memory store; the
 * others pass just the few collaborators that their handler touches, hence the casts.
 */
import { expect, test, vi } from 'vitest'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { State } from '../storage/state'
import { openDisk } from '../storage/testing'
import makeHandlers from './notifications.sockets'

test('of pushed notifications those of this app are kept and announced, however they name it', async () => {
  const emitEvent = vi.fn()
  const inMemoryDb = makeInMemoryDb({ emitEvent }, openDisk().open())
  const follow = makeHandlers({ inMemoryDb, emitEvent, settings: { appType: 'base' } } as never)[
    'socket::push::notifications'
  ]
  const own = [
    { id: 1, appTypes: ['todos', 'base'] },
    { id: 2, appType: 'base' },
  ]
  // The action matters: 'update' would store the notifications as well, but announce nothing.
  follow?.({ action: 'create', data: [...own, { id: 3, appTypes: ['todos'] }, { id: 4, appType: 'todos' }] } as never)
  await expect
    .poll(() => emitEvent.mock.calls)
    .toEqual([[{ name: 'legacyEvent', args: ['tavrik-received-new-notifications', own] }]])
  expect(Object.keys(inMemoryDb.getData().get('NOTIFICATIONS', {}) ?? {})).toEqual(['1', '2'])
})

test('pages load the inbox anew once the device knows what is gone', async () => {
  const told: string[] = []
  // Finishes a moment late on purpose: a reload sent without waiting for it would come first in
  // the list.
  const command = async () => {
    await Promise.resolve()
    told.push('known')
  }
  const follow = makeHandlers({
    command,
    emitEvent: () => told.push('reload'),
    inMemoryDb: { update: async () => {}, getData: () => State.empty },
    settings: {},
  } as never)['socket::push::notifications']
  // A push without data stands for an inbox that has to be renewed as a whole.
  follow?.({ data: null } as never)
  await expect.poll(() => told).toEqual(['known', 'reload'])
})

test('pages load the reminders anew with each connection after the first: of what fell due meanwhile they heard nothing', () => {
  const emitEvent = vi.fn()
  const { online } = makeHandlers({ inMemoryDb: { update: async () => {} }, emitEvent, settings: {} } as never)
  // The first call only notes that there was a connection; the second is the one that counts as a
  // return.
  online?.(undefined)
  expect(emitEvent).not.toHaveBeenCalled()
  online?.(undefined)
  const reload = { resource: 'REMINDERS', identifiers: {}, changes: { reloadNeeded: true } }
  expect(emitEvent.mock.calls).toEqual([[{ name: 'resourceChanged', ...reload }]])
})
