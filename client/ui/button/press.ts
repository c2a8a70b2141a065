/**
 * What presses do that follow each other quickly, or come while the work of the first one is under way. It holds for
 * whatever people press, so no screen has to see to it.
 */
import { beginsSecondPress, carryOut, isSecondPress, isTooSoonFor, type Scope } from '#client/core'

/** Whatever does something at once. A box that is ticked in a form can be ticked off again as quickly. */
const buttons = 'button, a[href], [role=button], [role=option], [role=tab], [aria-haspopup], .ui-check--task'
/** Also where a button lies around it: a double press selects a word. */
const isText = (element: Element) =>
  (element as HTMLElement).isContentEditable || element.matches('textarea, input:not([type=checkbox], [type=radio])')
const dialogPages = '.tavrik-ui-dialog__page, .tavrik-ui-dialog-window'

const readPress = (event: Event) => {
  const { target } = event
  const element = target instanceof Element ? target : null
  const button = element && !isText(element) ? element.closest(buttons) : null
  return {
    event,
    isOnButton: Boolean(button),
    button,
    /** Of a tick or an icon, which each row has. Words say what is meant, and can lead on from page to page. */
    icon: button && !button.textContent ? button.tagName + button.innerHTML : null,
    /** The next entry has its own arrow, but of the same name. */
    repeatedName: button?.hasAttribute('data-repeats') ? button.ariaLabel : null,
    page: element?.closest(dialogPages) ?? null,
    cell: element?.closest('[role=gridcell]') ?? null,
  }
}

/**
 * Many people press everything twice. The second press counts on a button that `repeats` alone: on others it would make a
 * second one, or take back what the first did, and where that has moved, opened or closed something it is not meant for
 * what now lies under the pointer, unless somebody goes on from row to row. Beside buttons it counts where it stays in the
 * same page of a dialog, or outside of all, as when somebody selects a word. A cell that the first one has scrolled into
 * sight makes room for its neighbour, which takes none.
 */
export function ignoreSecondPresses(scope: Scope): void {
  let last = readPress(new Event('click'))
  const isOfNextRow = ({ event, button, icon, page }: typeof last) =>
    button !== last.button &&
    icon !== null &&
    icon === last.icon &&
    page === last.page &&
    !isTooSoonFor('nextRow', last.event.timeStamp, event)
  const isMeant = (press: typeof last) => {
    const { isOnButton, repeatedName, page, cell } = press
    const isOtherCell = cell !== null && last.cell?.isConnected === true && cell !== last.cell
    if (!isOnButton && !last.isOnButton) return page === last.page && !isOtherCell
    return (repeatedName !== null && repeatedName === last.repeatedName) || isOfNextRow(press)
  }
  const inCapture = { capture: true }
  scope.listen<MouseEvent>(
    window,
    'mousedown',
    event => {
      // It would take the focus from the field in which the next words belong.
      if (beginsSecondPress(event) && !isMeant(readPress(event))) event.preventDefault()
    },
    inCapture,
  )
  scope.listen<MouseEvent>(
    window,
    'click',
    event => {
      const press = readPress(event)
      if (!isSecondPress() || isMeant(press)) {
        last = press
        return
      }
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    inCapture,
  )
}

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
