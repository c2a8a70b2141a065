import { memoryLocationPlugin, RejectType } from '@uirouter/core'
import { expect, test, vi } from 'vitest'
import { escapeHtml } from '#shared/text/escape'
import { type AppRules, makeAppRules } from './app-rules'
import { Application } from './module'
import { createRouter } from './router'
import { makeScriptInterface } from './script-interface'

function open() {
  const router = createRouter(memoryLocationPlugin)
  for (const name of ['index', 'login']) router.stateRegistry.register({ name, url: `/${name}` })
  router.urlService.listen()
  const services = {
    TavrikRouter: router,
    TavrikStore: { isOnline: true },
    AppRules: makeAppRules({ globals: { appType: 'todos' } } as never),
    AuthenticationService: { currentUser: null as { id: number } | null },
  }
  const application = new Application()
  for (const [name, service] of Object.entries(services)) application.provide(name as never, service as never)
  return { api: makeScriptInterface(application), services, router }
}

test('scripts reach the store, the present user and every helper', async () => {
  const { api, services } = open()
  services.AuthenticationService.currentUser = { id: 7 }
  expect(api.auth.getCurrentUser()).toEqual({ id: 7 })
  expect(api.store).toMatchObject({ isOnline: true })
  expect(await api.store.getSharedLists()).toEqual([])
  expect(
    ['hexToRgba', 'validateParameters', 'ChangeCallbackMixin', 'waterfall', 'pureReverse', 'HSLToHex'].filter(
      name => typeof api.utils[name] !== 'function',
    ),
  ).toEqual([])
  const { getNamespaceEventsFn, isAttributeTruthy } = api.utils as unknown as typeof import('./utils/for-scripts')
  const named = getNamespaceEventsFn('menu')
  expect([named(), named('click mouseup'), named(['click'])]).toEqual([
    '.menu',
    'click.menu mouseup.menu',
    'click.menu',
  ])
  expect(['', 'true', 'open', 'false'].map(open => isAttributeTruthy({ open }, 'open'))).toEqual([
    true,
    true,
    true,
    false,
  ])
  expect(isAttributeTruthy({}, 'open')).toBe(false)
  const { renderJson } = api.utils as unknown as typeof import('./utils/write-html')
  expect(
    renderJson([
      { tag: 'img', attributes: { alt: 'A "b" <c>' } },
      { classes: ['x', 'y'], style: { marginTop: 0 }, children: [{ tag: 'b', text: '<i>', html: '<u></u>' }] },
    ]),
  ).toBe(`<img alt="${escapeHtml("A 'b' <c>")}"/><div class="x y" style="margin-top:0;"><b>&lt;i&gt;</b></div>`)
  const { getTranslateValues } = api.utils as unknown as AppRules
  expect([getTranslateValues().entryType, getTranslateValues({ appType: 'base' }).entryType]).toEqual(['task', 'entry'])
})

test('an address of another host leads to a place in this page, and scripts hear of it or stop it', async () => {
  const { api, router } = open()
  const heard = vi.fn()
  const stop = api.router.onStateChangeStart({
    callback: (event: Event, to: { name: string }) => heard(event.type, to.name),
  })
  api.router.openUrl('https://elsewhere.example/index?a=1')
  await expect.poll(() => router.globals.current.name).toBe('index')
  expect(heard).toHaveBeenCalledExactlyOnceWith('stateChangeStart', 'index')
  stop()

  api.router.onStateChangeStart({ callback: () => {}, preventStateChange: true })
  await expect(router.stateService.go('login')).rejects.toMatchObject({ type: RejectType.ABORTED })
  expect(router.globals.current.name).toBe('index')
})

test('debug lines come and go', () => {
  const { api } = open()
  expect([api.ui.horizontalLine(10), api.ui.verticalLine()].map(line => line.getBoundingClientRect())).toMatchObject([
    { top: 10, height: 1, width: innerWidth },
    { left: 0, width: 1, height: innerHeight },
  ])
  api.ui.clearLines()
  expect(document.querySelector('.tavrik-debug-ui-line')).toBeNull()
})
