import { expect, test, vi } from 'vitest'
import { openTestPage } from '../../testing'
import { makeBadge } from './badge'
import { desktopNeeds, makeDesktopService } from './desktop-service'
import { findLowestVersions, isAtLeast } from './versions'
import { makeVirtualDesktop } from './virtual-desktop'

test.each([
  ['base', 'app.example.com', '0.0.0', false, false],
  ['base', 'app.example.com', '1.1.1', false, true],
  ['base', 'app.example.com', '3.0', true, true],
  ['base', 'app.example.com', '10.0.1', true, true],
  ['recruiting', 'recruiting.example.com', '0.0.0', true, true],
  ['base', 'projects.example.com', '2.0.0', true, true],
] as const)('%s at %s: version %s', (appType, hostname, version, isLatest, showsPdf) => {
  const { latest, pdf } = findLowestVersions(appType, hostname)
  expect([isAtLeast(version, latest), isAtLeast(version, pdf)]).toEqual([isLatest, showsPdf])
})

test('Windows shows what is new over the button of the app, and takes it away again', () => {
  const { shell, seen } = makeVirtualDesktop('windows')
  const show = makeBadge(shell)
  const descriptions = [150, 1, 0].map(count => {
    show(count)
    return seen.overlay?.description
  })
  expect(descriptions).toEqual(['150 notifications', '1 notification', undefined])
  const setOverlay = vi.spyOn(shell.icon, 'setOverlayIconFromDataURL')
  show(0)
  expect(setOverlay).not.toHaveBeenCalled()
})

test('another product opens in its own desktop app where there is one, and older apps get what they can do', async () => {
  const { application } = await openTestPage()
  const needed = Object.fromEntries(desktopNeeds.map(name => [name, application.get(name)]))
  const open = (shell: object) => makeDesktopService({ ...needed, DesktopShell: shell } as never)
  const { shell, seen } = makeVirtualDesktop()
  const target = { url: `${location.origin}/c/x7?v=1`, appType: 'chat' } as const
  await open(shell).openUrlInApp(target)
  await open({ ...shell, getApplicationNameForProtocol: () => 'Tavchat' }).openUrlInApp(target)
  await open({ openUrl: shell.openUrl }).downloadFile({ shortId: 'f1' }).promise
  expect(seen.opened).toEqual([target.url, 'tavrik-chat:/c/x7?v=1', expect.stringMatching(/\/f1\?dl=true$/)])
  expect(application.get('ToastService').toasts$.getValue()).toEqual([])
})
