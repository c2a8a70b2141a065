import { directive } from '#client/core'

/**
 * `ref={growsWithText}`: a textarea as high as its text, also in browsers that don't know `field-sizing: content`.
 * The text may be typed or set, and has other lines when the place around it becomes wider.
 */
export const growsWithText = directive<HTMLTextAreaElement>(element => {
  if (CSS.supports('field-sizing', 'content')) return undefined
  const grow = () => {
    element.style.height = 'auto'
    element.style.height = `${element.scrollHeight + element.offsetHeight - element.clientHeight}px`
  }
  // A page that sets the text causes no event.
  const { get, set } = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value') as PropertyDescriptor
  Object.defineProperty(element, 'value', {
    configurable: true,
    get,
    set(text: string) {
      set?.call(element, text)
      grow()
    },
  })
  let width = 0
  let frame = 0
  const observer = new ResizeObserver(() => {
    if (element.clientWidth === width) return
    width = element.clientWidth
    cancelAnimationFrame(frame)
    // Inside the observer the new height would count as an endless loop.
    frame = requestAnimationFrame(grow)
  })
  observer.observe(element)
  element.addEventListener('input', grow)
  return () => {
    cancelAnimationFrame(frame)
    observer.disconnect()
    element.removeEventListener('input', grow)
  }
})
