import { expect, onTestFinished, test, vi } from 'vitest'
import { applicationScope } from '../module'
import type { Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { directive } from '../screen/elements'
import { pageServices, show } from '../testing'
import { longClick } from './clicks'

function page(make: (scope: Scope) => (element: HTMLElement) => Stop | undefined) {
  const scope = applicationScope(pageServices())
  const place = show(<a id="inside" ref={directive(make(scope))} />, scope)
  return (id: string) => place.querySelector(`#${id}`) as HTMLElement
}
function stopClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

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
