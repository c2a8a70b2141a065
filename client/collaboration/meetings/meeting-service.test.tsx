/*
 * Runs the real meeting service on hand-made services, to check what the user and the server are
 * told when a meeting ends or can't be shown. `meet` joins a meeting in workspace 1, ends it and
 * returns the titles of the toasts; the tests vary the kind of workspace or replace single
 * functions.
 */
import { expect, test, vi } from 'vitest'
import { Application, ObservableValue } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { makeMeetingService } from './meeting-service'

/** A meeting in the phone app's own screen, which the user has begun, and which can't be ended for everybody. */
async function meet(resourceType: string, more: { startConference?: () => Promise<void>; ask?: object } = {}) {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const told: string[] = []
  const nothing = async () => {}
  // `more` comes last, so a test can put its own `startConference` here, and its own `ask` into
  // `HttpService` below.
  const native = { isSupported: () => true, startConference: nothing, disposeConference: nothing, ...more }
  const meeting = { uuid: 'standup', name: 'Standup', workspaceId: 1, created_by: 1 }
  const service = makeMeetingService({
    Injector: new Application().provide('JitsiMeetMobileService', native as never),
    AuthenticationService: { isRegistered$: ObservableValue(false), getCurrentUserId: () => 1 },
    WorkspacesAndListsLiveCache: { allWorkspacesById$: ObservableValue({ 1: { id: 1, resourceType } }) },
    TavrikConfirmService: { confirm: nothing },
    HttpService: { ask: nothing, ...more },
    ToastService: { create: ({ title }: { title: string }) => told.push(title) },
    TavrikStore: {
      meetings: () => ({}),
      joinOrCreateMeeting: async () => ({ domain: 'meet.example.org', roomName: 'standup', jwt: '', meeting }),
      destroyMeeting: () => Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE')),
    },
  } as never)
  await service.joinOrCreateMeeting({ workspace: { id: 1 } as never })
  await service.endCurrentMeeting()
  return told
}

test('who ends a meeting for everybody hears that it goes on, but not where the other of two may have ended it', async () => {
  // Ending it for everybody fails in both runs; only the kind of workspace differs, and with it
  // the number of toasts.
  expect(await meet('folder')).toHaveLength(1)
  expect(await meet('privateChat')).toEqual([])
})

test('the server hears last that somebody is not there whose meeting could not be shown', async () => {
  const heard: number[] = []
  await meet('folder', {
    startConference: () => Promise.reject(new Error('Blocked')),
    async ask(_: string, { seconds }: { seconds: number }) {
      // A request with 0 seconds takes 0 ms, any other 50 ms. Sent together, the 0 would be heard
      // first, so it comes second only if the service waits for the earlier request.
      await new Promise(resolve => setTimeout(resolve, seconds && 50))
      heard.push(seconds)
    },
  })
  // Requests may still be under way when `meet` returns, so the count is polled.
  await expect.poll(() => heard.length).toBe(2)
  expect(heard[1]).toBe(0)
})
