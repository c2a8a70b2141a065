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
    const { left, top, width, height } = anchor.getBoundingClientRect()
    Object.assign(light.style, {
      left: `${left - marginPx}px`,
      top: `${top - marginPx}px`,
      width: `${width + 2 * marginPx}px`,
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
