/**
 * Leaves one control bright while the page around it is dimmed. It follows the control, and lets no click through: what
 * lies below is only shown.
 */
import type { Stop } from '#client/core'

const marginPx = 4

export function lightUp(anchor: HTMLElement, onPress?: () => void): Stop {
  const light = document.createElement(onPress ? 'button' : 'div')
  light.className = 'tavrik-onboarding-flow--highlighted'
  if (onPress) light.addEventListener('click', onPress)
  else light.style.pointerEvents = 'none'

  function place(): void {
    const { left, right, top, height } = anchor.getBoundingClientRect()
    // A row may be wider than what one sees of it.
    const frame = anchor.closest('.ui-scroll')?.getBoundingClientRect()
    const start = Math.max(left, frame?.left ?? 0)
    const end = Math.min(right, frame?.right ?? innerWidth)
    Object.assign(light.style, {
      left: `${start - marginPx}px`,
      top: `${top - marginPx}px`,
      width: `${end - start + 2 * marginPx}px`,
      height: `${height + 2 * marginPx}px`,
    })
  }
  place()
  document.body.append(light)
  const observer = new ResizeObserver(place)
  observer.observe(anchor)
  observer.observe(document.documentElement)
  return () => {
    observer.disconnect()
    light.remove()
  }
}
