import { expect, test } from 'vitest'
import { ObservableValue } from '#client/core'
import type { Reminder } from '#contract/reminders'
import { TavrikError } from '#shared/errors/errors'
import { fakeConnection } from '../../core/loading/testing'
import { makeReminderService } from './reminder-service'

const { connected, checkConnection } = fakeConnection()

test('of several reminders on an entry the next one is shown, and one that is done only when no other is left', async () => {
  const reminders = [
    { uuid: 'later', alarmDate: '2031-03-05T08:00:00Z', checked_at: null },
    { uuid: 'next', alarmDate: '2031-03-04T08:00:00Z', checked_at: null },
    { uuid: 'done', alarmDate: '2031-03-03T08:00:00Z', checked_at: '2031-03-03T09:00:00Z' },
  ].map(each => ({ ...each, listId: 1, entryId: 7, elementId: null }) as Reminder)
  // Makes a new service for each call, so no reminders are left over from the one before.
  const show = async (shown: readonly Reminder[]) => {
    const service = makeReminderService({
      TavrikStore: connected,
      ReminderModelService: { getRemindersForMe: async () => shown },
      AuthenticationService: { currentUser$: ObservableValue({}) },
    } as never)
    await service.loadReminders()
    return service.findReminder(7, null)?.uuid
  }
  // 'done' has the earliest alarm, 3 March, yet 'next' of 4 March is shown, because the done one
  // is passed over.
  expect(await show(reminders)).toBe('next')
  // The same in reverse order: the result must not depend on how the reminders arrive.
  expect(await show(reminders.toReversed())).toBe('next')
  expect(await show(reminders.slice(2))).toBe('done')
})

test('reminders come although their first request got lost, go with a list that is archived, and come back with it', async () => {
  // Collects the handlers by event name, so the test can raise the events itself.
  const handlers = new Map<string, (change: object) => void>()
  let isLost = true
  const service = makeReminderService({
    TavrikStore: { ...connected, reminders: () => ({ subscribe: () => {} }) },
    ReminderModelService: {
      async getRemindersForMe() {
        if (isLost) throw new TavrikError('NOT_AVAILABLE_OFFLINE')
        return [{ uuid: 'call', listId: 1 }]
      },
    },
    AuthenticationService: { currentUser$: ObservableValue({}) },
    ApplicationEventBus: { on: (name: string, handle: (change: object) => void) => handlers.set(name, handle) },
  } as never)
  service.init()
  // Lets the first request fail before the connection is back; otherwise it might already succeed
  // and prove nothing.
  await new Promise(resolve => setTimeout(resolve))
  isLost = false
  checkConnection()
  const held = () => service.getReminders().map(({ uuid }) => uuid)
  // Loading again takes time, so the result is polled for.
  await expect.poll(held).toEqual(['call'])
  handlers.get('tavrik-list-removed')?.({ list: { id: 1 } })
  // Checked without polling: the reminders must be gone as soon as the handler returns.
  expect(held()).toEqual([])
  handlers.get('tavrik-list-added')?.({ list: { id: 1 } })
  await expect.poll(held).toEqual(['call'])
})
