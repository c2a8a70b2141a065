import { carryOut } from '#client/core'

/** Shorter work than this should not make a button flicker. */
const spinnerDelayMs = 200
const busyElements = new WeakSet<Element>()

/**
 * Makes a click handler of `onPress`. While a promise that it answered with is under way, the pressed element takes no
 * second press, and `aria-busy` makes it turn. An opened dialog is no such work: it goes to `carryOut`.
 */
export const pressOnce = (onPress: (event: MouseEvent) => unknown) => (event: MouseEvent) => {
  const element = event.currentTarget as Element
  if (busyElements.has(element)) {
    // Nor is it a press on the row around the button.
    event.preventDefault()
    event.stopPropagation()
    return
  }
  const work = onPress(event)
  if (!(work instanceof Promise)) return
  busyElements.add(element)
  const timer = setTimeout(() => element.setAttribute('aria-busy', 'true'), spinnerDelayMs)
  const finish = () => {
    clearTimeout(timer)
    busyElements.delete(element)
    element.removeAttribute('aria-busy')
  }
  carryOut(work.finally(finish))
}
