/**
 * Touch screens have no hover, and pressing shows too little under a finger: what is marked here looks tapped while it
 * is.
 * One set of listeners on the body serves the whole page, and only on phones and tablets.
 */
import type { Scope } from '#client/core'

const marked = 'tavrik-ui-mobile-tapped-class'
const tapped = 'tavrik-ui-mobile-tapped'
/**
 * In milliseconds. A touch that has not moved by then is a tap; a click that comes later than that after it never
 * comes.
 */
const untilTap = 75
const untilNoClick = 300

/** `<button {...showsTap()}>`: the look stays for this long after the click. */
export const showsTap = (milliseconds = 200) => ({ [marked]: '', 'tapped-class-timeout': milliseconds })

export function showTaps(scope: Scope, body: HTMLElement = document.body): void {
  let endCurrent = () => {}
  scope.own(() => endCurrent())
  scope.listen<TouchEvent>(
    body,
    'touchstart',
    event => {
      endCurrent()
      const element = tappedElement(event.target as Element)
      if (element) endCurrent = followTap(scope, body, element)
    },
    { passive: true },
  )
}

/** The innermost marked element under the finger, unless something on the way has a look of its own. */
function tappedElement(target: Element): HTMLElement | null {
  const element = target.closest<HTMLElement>(`[${marked}]`)
  const isOwnLink = target !== element && target.matches('a')
  const ignored = target.closest(`[${marked}-ignore]`)
  return !element || isOwnLink || (ignored && element.contains(ignored)) ? null : element
}

function followTap(scope: Scope, body: HTMLElement, element: HTMLElement): () => void {
  const tap = scope.child('tap')
  const cancel = () => {
    if (tap.isEnded) return
    element.classList.remove(tapped)
    tap.end()
  }
  tap.after(untilTap, () => element.classList.add(tapped))
  tap.listen(body, 'touchmove', cancel, { passive: true })
  tap.listen(body, 'touchend', () => tap.after(untilNoClick, cancel), { passive: true })
  tap.listen(body, 'click', () => {
    tap.end()
    element.classList.add(tapped)
    if (element.hasAttribute('keep-tapped-class')) return
    const time = Number.parseInt(element.getAttribute('tapped-class-timeout') ?? '', 10)
    scope.after(Number.isNaN(time) ? 200 : time, () => element.classList.remove(tapped))
  })
  return cancel
}
