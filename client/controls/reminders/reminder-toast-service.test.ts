/*
 * Runs the toast service against a fake screen, server and store, and checks which notices stand
 * after each event. `open` wires the fakes together and hands back two ways in: `tell` speaks as
 * the store, `change` as the list of held reminders. The screen is a map by toast key, so its size
 * and order show what was raised, dismissed or raised again. First loads and catching up are
 * asynchronous and are therefore polled; effects of `tell` and `change` are mostly checked
 * directly.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { ObservableValue, setTexts, TavrikChangeCallbackMixin } from '#client/core'
import type { Reminder } from '#contract/reminders'
import reminderTexts from '#localization/en/controls.reminders.json'
import coreTexts from '#localization/en/core.json'
import { fakeConnection } from '../../core/loading/testing'
import type { RemindersChange } from './reminder-service'
import { makeReminderToastService } from './reminder-toast-service'

/**
 * All share one `activated_at`, which the service compares to tell a repeated message from a
 * reminder that fell due anew.
 */
const due = (number: number): Reminder =>
  ({ uuid: `r${number}`, title: `Task ${number}`, appTypes: ['base'], activated_at: '2031-03-03' }) as never

interface ShownToast {
  message: unknown
  customDropdown?: { options: { onClick(): void }[] }
  dismiss?(): void
}

/** What stands on the screen, by its key. */
function open(reminders: readonly Reminder[]) {
  setTexts({ ...coreTexts, ...reminderTexts })
  const screen = new Map<string, ShownToast>()
  const { connected } = fakeConnection()
  // Does nothing until the service subscribes; then it is the service's own listener.
  let tell: (change: object) => void = () => {}
  const held = TavrikChangeCallbackMixin<RemindersChange>()
  const service = makeReminderToastService({
    TavrikStore: { ...connected, reminders: () => ({ subscribe: (hear: typeof tell) => (tell = hear) }) },
    ReminderService: {
      onChange: held.onChange,
      // Pages like the server: of seven, skip 0 and limit 5 give five reminders and a remaining
      // count of 2.
      getOverdueReminders: async ({ skip = 0, limit = 0 }) => ({
        reminders: reminders.slice(skip, skip + limit),
        remainingReminderCount: Math.max(0, reminders.length - skip - limit),
      }),
      postponeReminder: async () => {},
    },
    AuthenticationService: {
      currentUser$: ObservableValue({}),
      getUserSettings: () => ({ notificationSettings: { reminders: { toast: true } } }),
    },
    ToastService: {
      create(given: { uniqueKey: string; message: string; onClose?(): void }) {
        // The same object as `given`, so what `update` assigns below shows on the screen as well.
        const onScreen: ShownToast = given
        screen.set(given.uniqueKey, onScreen)
        // Calls `onClose` as well, since the service forgets a toast only there.
        const dismiss = () => {
          screen.delete(given.uniqueKey)
          given.onClose?.()
        }
        onScreen.dismiss = dismiss
        return { dismiss, update: (values: object) => void Object.assign(given, values) }
      },
    },
    globals: { appType: 'base' },
  } as never)
  service.init()
  const change = (oldReminders: readonly Reminder[], newReminders: readonly Reminder[]) =>
    held.triggerChange({ oldReminders, newReminders, changedReminders: [] })
  return { service, screen, tell: (change: object) => tell(change), change }
}

test('seven due reminders are five toasts and a count of two; one that was put off comes back', async () => {
  const { screen, tell } = open([1, 2, 3, 4, 5, 6, 7].map(due))
  // Five reminders and the toast that counts the other two.
  await expect.poll(() => screen.size).toBe(6)
  const rest = () => screen.get('reminder_aggregation')?.message
  const two = rest()
  expect([...screen.keys()].sort()).toEqual([
    'reminder_aggregation',
    ...[1, 2, 3, 4, 5].map(each => `reminder_r${each}`),
  ])

  screen.get('reminder_r2')?.customDropdown?.options[0]?.onClick()
  await expect.poll(() => screen.has('reminder_r2')).toBe(false)
  // The store tells of the same change, too: it counts once.
  tell({ changed: [due(2)] })
  // Four reminders and the count are left, and the count still says two: the second message about
  // the same reminder took nothing off.
  expect([screen.size, rest()]).toEqual([5, two])
  // Four are active, so there is a free place and it gets a toast again.
  tell({ activated: [due(2)] })
  expect(screen.has('reminder_r2')).toBe(true)
  // Now all five places are taken, so the eighth only raises the count to three.
  tell({ activated: [due(8)] })
  expect(rest()).not.toBe(two)
})

test('nobody is called to what was archived or taken from them, until they have it back', async () => {
  const all = [due(1), due(2)]
  const { screen, change } = open(all)
  const keys = () => [...screen.keys()]
  await expect.poll(keys).toEqual(['reminder_r1', 'reminder_r2'])
  change(all, [due(2)])
  expect(keys()).toEqual(['reminder_r2'])
  // It comes back at the end, because its old key was deleted from the map.
  change([due(2)], all)
  expect(keys()).toEqual(['reminder_r2', 'reminder_r1'])
  change(all, all)
  expect(keys()).toHaveLength(2)

  // Nor by an undo to a notice that they had closed, before it falls due again.
  screen.get('reminder_r1')?.dismiss?.()
  // Its notice was closed by hand before it went, so the service remembers it as closed and the
  // undo stays silent.
  change(all, [due(2)])
  change([due(2)], all)
  expect(keys()).toEqual(['reminder_r2'])
  change(all, [due(2)])
  // A later `activated_at` means that it fell due again, which outweighs the closing.
  change([due(2)], [{ ...due(1), activated_at: '2031-03-04' }, due(2)])
  expect(keys()).toEqual(['reminder_r2', 'reminder_r1'])
})

test('what fell due without a connection is shown with the next one, and what was ticked off stays away', async () => {
  const onServer = [due(1), due(2)]
  const { screen, tell } = open(onServer)
  const keys = () => [...screen.keys()]
  await expect.poll(keys).toEqual(['reminder_r1', 'reminder_r2'])
  tell({ changed: [due(1)] })
  // The fake server slices this very array on each call, so a push is seen by the next request.
  onServer.push(due(3))
  // The server still lists the first one with the old `activated_at`, so it is passed over and
  // only the third is new.
  tell({ reloadNeeded: true })
  await expect.poll(keys).toEqual(['reminder_r2', 'reminder_r3'])
  // Put off, and due again in the meantime.
  onServer[0] = { ...due(1), activated_at: '2031-03-04' }
  tell({ reloadNeeded: true })
  await expect.poll(keys).toEqual(['reminder_r2', 'reminder_r3', 'reminder_r1'])
})
