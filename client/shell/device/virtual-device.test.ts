import { expect, test, vi } from 'vitest'
import { followFullScreen } from '../desktop/full-screen'
import { makeVirtualDesktop } from '../desktop/virtual-desktop'
import { makeVirtualDevice } from './virtual-device'

test('a device keeps files where they were written, and loses a folder with all that is in it', async () => {
  const { files } = makeVirtualDevice().shell
  const cache = await files?.find(`${files.folders.cache}/`)
  const generated = await cache?.folder('generated', { create: true })
  const file = await generated?.file('a.txt', { create: true, exclusive: true })
  await file?.write(new Blob(['Hej'], { type: 'text/plain' }))
  const found = await files?.find(file?.address ?? '')
  expect([await (await found?.getFile())?.text(), found?.isFile, generated?.isFile]).toEqual(['Hej', true, false])
  await expect(generated?.file('a.txt', { create: true, exclusive: true })).rejects.toThrow('there already')
  await generated?.remove()
  await expect(files?.find(file?.address ?? '')).rejects.toMatchObject({ key: 'NOT_FOUND' })
})

test('a push is heard at once in the foreground, and waits in the tray otherwise', () => {
  const device = makeVirtualDevice()
  const heard = vi.fn()
  device.shell.push?.open({ sound: true }).onNotification(heard)
  device.receivePush({ id: 1 })
  device.pause()
  device.receivePush({ id: 2 })
  expect([heard.mock.calls, device.seen.tray]).toEqual([
    [[{ isForeground: true, data: { id: 1 } }]],
    [{ isForeground: false, data: { id: 2 } }],
  ])
})

test('full screen is followed, also through the window of an older shell', async () => {
  const desktop = makeVirtualDesktop()
  const isFullScreen$ = followFullScreen(desktop.shell)
  desktop.toggleFullScreen()
  await expect.poll(() => isFullScreen$.getValue()).toBe(true)

  const listeners = new Map<string, () => void>()
  let isFullScreen = false
  const older$ = followFullScreen({
    getCurrentWindow: () => ({
      isFullScreen: () => isFullScreen,
      on: (event, listener) => void listeners.set(event, listener),
    }),
  })
  isFullScreen = true
  listeners.get('enter-full-screen')?.()
  await expect.poll(() => older$.getValue()).toBe(true)
})
