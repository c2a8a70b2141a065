import { expect, onTestFinished, test, vi } from 'vitest'
import { type Application, applicationScope } from '../module'
import { ObservableValue, type Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { directive } from '../screen/elements'
import { pageServices, show } from '../testing'
import { doubleClick, longClick, onClickOutside } from './clicks'
import { lazyHref } from './href'
import { hand } from './testing'

function page(
  make: (scope: Scope) => (element: HTMLElement) => Stop | undefined,
  services: Application = pageServices(),
) {
  const scope = applicationScope(services)
  const place = show(
    <>
      <a id="inside" ref={directive(make(scope))} style="display: block; height: 40px" />
      <p id="outside">Outside</p>
      <p id="menu">Its menu</p>
    </>,
    scope,
  )
  return (id: string) => place.querySelector(`#${id}`) as HTMLElement
}
function stopClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('only a whole click outside counts as one', async () => {
  const heard = vi.fn()
  const find = page(scope => onClickOutside(scope, heard, { assumeInside: '#menu' }))
  const mouse = hand('mouse')
  for (const id of ['inside', 'menu']) await mouse.tap(find(id))
  find('outside').click()
  await mouse.down(find('inside'))
  await mouse.move(find('outside'))
  await mouse.up()
  expect(heard).not.toHaveBeenCalled()
  await mouse.tap(find('outside'))
  expect(heard).toHaveBeenCalledOnce()
})

test.each([
  [150, false, ['double']],
  [250, false, ['single', 'single']],
  [150, true, []],
])('two clicks %i ms apart (with Ctrl: %s) are %j', (pause, ctrlKey, told) => {
  stopClock()
  const heard: string[] = []
  const find = page(scope =>
    doubleClick(scope, { onClick: () => heard.push('single'), onDoubleClick: () => heard.push('double') }),
  )
  for (const wait of [pause, 1000]) {
    find('inside').dispatchEvent(new MouseEvent('click', { ctrlKey }))
    vi.advanceTimersByTime(wait)
  }
  expect(heard).toEqual(told)
})

test.each([
  ['pointermove', 2, 1],
  ['pointermove', 3, 0],
  ['pointercancel', 0, 0],
])('a long press with a %s of %i px is told %i times', (type, clientX, times) => {
  stopClock()
  const heard = vi.fn()
  const find = page(scope => longClick(scope, heard))
  find('inside').dispatchEvent(new PointerEvent('pointerdown', { isPrimary: true }))
  vi.advanceTimersByTime(499)
  window.dispatchEvent(new PointerEvent(type, { clientX }))
  vi.advanceTimersByTime(1000)
  expect(heard).toHaveBeenCalledTimes(times)
})

test.each([
  ['/lists/a', false, '/lists/a'],
  ['/lists/a', true, null],
  ['javascript:alert(1)', false, null],
])('a link to %s (disabled: %s) gets the address %s, and opens that in a new tab', (address, isDisabled, href) => {
  const openInNewTab = vi.fn()
  const link = page(
    scope => lazyHref(scope, () => address, { isDisabled$: ObservableValue(isDisabled) }),
    pageServices().provide('TavrikUrlService', { openInNewTab } as never),
  )('inside')
  link.dispatchEvent(new MouseEvent('click', { ctrlKey: true, cancelable: true }))
  expect([link.getAttribute('href'), openInNewTab.mock.lastCall?.[0] ?? null]).toEqual([href, href])
})
