import { carryOut } from '#client/core'

/** Shorter work than this should not make a button flicker. */
const spinnerDelayMs = 200
const busyElements = new WeakSet<Element>()

/**
 * Makes a click handler of `onPress`. While a promise that it answered with is under way, the pressed element takes no
 * second press, and `aria-busy` makes it turn.
 */
export const pressOnce = (onPress: (event: MouseEvent) => unknown) => (event: MouseEvent) => {
  const element = event.currentTarget as Element
  // A second press on what has opened a dropdown closes it.
  const isToggle = element.classList.contains('tavrik-ui-dialog-toggle--open')
  if (busyElements.has(element) && !isToggle) {
    // Nor is it a press on the row around the button.
    event.preventDefault()
    event.stopPropagation()
    return
  }
  const work = onPress(event)
  if (!(work instanceof Promise)) return
  busyElements.add(element)
  const stopTurning = turn(element)
  const finish = () => {
    busyElements.delete(element)
    stopTurning()
  }
  carryOut(work.finally(finish))
}

/** Not while the work waits for people: a dialog that it opened has the focus until they have answered. */
function turn(element: Element): () => void {
  const life = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const update = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      const dialog = document.activeElement?.closest('[aria-modal=true]')
      if (!dialog || dialog.contains(element)) element.setAttribute('aria-busy', 'true')
      else element.removeAttribute('aria-busy')
    }, spinnerDelayMs)
  }
  update()
  document.addEventListener('focusin', update, { signal: life.signal })
  return () => {
    life.abort()
    clearTimeout(timer)
    element.removeAttribute('aria-busy')
  }
}
