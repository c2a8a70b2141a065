/**
 * Works a region of a screen by the keyboard alone, such as a form: Tab goes from group to group, arrows from item to
 * item, Enter and Space do what a click would. While an item has the focus, Tab never leaves the region.
 *
 *     const navigates = directive(keyboardNavigation(scope))
 *     <div ref={navigates}>
 *       <section tvn-group><button tvn-item>…</button><label tvn-item tvn-delegate-focus>…<input type="text"
 * /></label></section>
 *     </div>
 *
 * Besides: `tvn-focus-next-on-enter` around a field goes on to the next item, `tvn-autofocus="false"` leaves an item
 * out when the first focus is given.
 */
import {
  canGetCaretPositionOfElement,
  getCaretPositionInElement,
  getPlainTextValueOfContentEditableElement,
  isSomeKindOfInput,
  type Scope,
  type Stop,
  tavrikIsOnMobile,
} from '#client/core'

interface NavigationOptions {
  /** Gives the focus to the first of the items that appear together. */
  autofocus?: boolean
  /** Also to those that come later. */
  continuousAutofocus?: boolean
}

const region = 'tavrik-keyboard-navigation'
const focusable =
  'a[href], button, input, textarea, select, details, [tabindex]:not([tabindex="-1"]), [contenteditable]'

/** In milliseconds: items that appear within it are one batch. */
const batchTime = 100

export const keyboardNavigation =
  (scope: Scope, { autofocus = window.self === window.top, continuousAutofocus = false }: NavigationOptions = {}) =>
  (container: HTMLElement): Stop => {
    const life = scope.child('keyboard navigation')
    container.setAttribute(region, '')
    const isOurs = (element: Element) => element.closest(`[${region}]`) === container
    const all = (mark: 'tvn-group' | 'tvn-item') =>
      [...container.querySelectorAll<HTMLElement>(`[${mark}]`)].filter(isOurs)
    /** The next one or the one before, round and round. */
    const beside = (elements: readonly HTMLElement[], present: Element | null, by: number) =>
      elements.at((elements.indexOf(present as HTMLElement) + by) % elements.length)

    life.listen<KeyboardEvent>(container, 'keydown', event => {
      const target = event.target as HTMLElement
      if (event.defaultPrevented || event.isComposing || !isOurs(target) || !all('tvn-group').length) return
      const item = target.closest<HTMLElement>('[tvn-item]')
      const step = item ? stepOf(event, target) : entries.includes(event.key) && ({ to: 'first' } as const)
      if (!step) return
      event.preventDefault()
      if (step.to === 'first') focusItem(all('tvn-item')[0])
      else if (step.to === 'item') focusItem(beside(all('tvn-item'), item, step.by))
      else if (step.to === 'group')
        focusItem(firstItemOf(beside(all('tvn-group'), target.closest('[tvn-group]'), step.by)))
      else item?.click()
    })

    const focusNewItems = (isNew: (item: HTMLElement) => boolean) => {
      if (container.contains(document.activeElement)) return
      focusItem(all('tvn-item').find(item => isNew(item) && item.getAttribute('tvn-autofocus') !== 'false'))
    }
    if (autofocus && !tavrikIsOnMobile) watchItems(life, container, continuousAutofocus, focusNewItems)
    return () => life.end()
  }

/** These lead into a region where nothing has the focus yet. */
const entries: readonly string[] = ['Tab', 'ArrowUp', 'ArrowDown']

type Step = { to: 'item' | 'group'; by: 1 | -1 } | { to: 'first' | 'press' }

/** Fields keep the keys that they need: the arrows until the caret stands at an end, Enter and Space always. */
function stepOf(event: KeyboardEvent, target: HTMLElement): Step | undefined {
  if (event.key === 'Tab') return { to: 'group', by: event.shiftKey ? -1 : 1 }
  if (event.shiftKey || event.ctrlKey || event.metaKey) return undefined
  const isField = isSomeKindOfInput(target)
  const by = arrowStepOf(event, target)
  if (by) return { to: 'item', by }
  switch (event.key) {
    case 'Enter':
      if (target.closest('[tvn-focus-next-on-enter]')) return { to: 'item', by: 1 }
      return isField ? undefined : { to: 'press' }
    case ' ':
      return isField ? undefined : { to: 'press' }
    default:
      return undefined
  }
}

/** To the neighbour before or behind, for an arrow that a field does not need itself. */
export function arrowStepOf(event: KeyboardEvent, target: HTMLElement): 1 | -1 | undefined {
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return undefined
  const isBack = event.key === 'ArrowUp' || event.key === 'ArrowLeft'
  if (!isBack && event.key !== 'ArrowDown' && event.key !== 'ArrowRight') return undefined
  const end = isBack ? 0 : textOf(target).length
  const isFree =
    !isSomeKindOfInput(target) || (canGetCaretPositionOfElement(target) && getCaretPositionInElement(target) === end)
  const by = isBack ? -1 : 1
  return isFree ? by : undefined
}

const textOf = (field: HTMLElement): string =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.value
    : getPlainTextValueOfContentEditableElement({ element: field })

const firstItemOf = (group: HTMLElement | undefined) =>
  group?.hasAttribute('tvn-item') ? group : group?.querySelector<HTMLElement>('[tvn-item]')

function focusItem(item: HTMLElement | null | undefined): void {
  if (!item || item.contains(document.activeElement)) return
  if (item.hasAttribute('tvn-delegate-focus')) {
    const inside = [...item.querySelectorAll<HTMLElement>(focusable)]
    inside.find(element => !element.hasAttribute('disabled') && !element.hasAttribute('aria-hidden'))?.focus()
    return
  }
  if (item.tabIndex < 0) item.tabIndex = 0
  item.focus()
}

/** Tells which items are new, once no more of them come for a while. */
function watchItems(
  scope: Scope,
  container: HTMLElement,
  isEndless: boolean,
  onNew: (isNew: (item: HTMLElement) => boolean) => void,
): void {
  let known = new Set<Element>()
  let giveUp: Stop = () => {}
  const wait = () => {
    giveUp()
    giveUp = scope.after(batchTime, () => {
      const present = new Set(container.querySelectorAll('[tvn-item]'))
      if (present.size && !isEndless) observer.disconnect()
      const before = known
      known = present
      onNew(item => !before.has(item))
    })
  }
  const observer = new MutationObserver(wait)
  observer.observe(container, { childList: true, subtree: true })
  scope.own(() => observer.disconnect())
  wait()
}
